-- name: getNeMgrInfoFromDB__WrapSql
SELECT VERSION_IDS, OS_VERSION, PRIORITY, UFIRSTVALUE, USECONDVALUE, NE_INDICATOR_GRP_ID, PERIOD_LIST, EXTRA_TEXT
  FROM {PMSDBName}.TDT_NE_MGR_INDI_GROUP
 WHERE DEV_TYPE_ID = :in_stDevVer_usDevTypeID AND INDICATOR_GRP_ID = :uIndiGroupID

-- name: getAllNEList__WrapSql
SELECT DISTINCT NE_ID FROM {PMSDBName}.PMS_COLLECTION
 WHERE PROC_ID = :ulProcessID AND PROC_HANDLE = :g_nSnmpColProcHandle

-- name: getNElstFromDBByColType__WrapSql
SELECT DISTINCT NE_ID FROM {PMSDBName}.PMS_COLLECTION
 WHERE PROC_HANDLE = :g_nSnmpColProcHandle AND COLLECTION_TYPE = :iColType

-- name: getNElstFromDBByColType__WrapSql1
SELECT DISTINCT NE_ID FROM {PMSDBName}.PMS_COLLECTION

-- Operands are stored in the same form as in formulas, with "@" and the rule, but queried without them.
-- name: getMibOIDInfoFromDB__WrapSql
SELECT MIB_INFO, MIB_VALUE FROM {PMSDBName}.TDT_MIB_OID
 WHERE OID IN (:sqlseg_varStringOid, :sqlseg_varStringOid1)
    OR (OID >= CAST(:sqlseg_varStringOid1 AS TEXT) || '@' AND OID < CAST(:sqlseg_varStringOid1 AS TEXT) || 'A')

-- name: getMxUDevTypeMap__WrapSql
SELECT MXU_DEV_TYPE_ID, DEV_TYPE_ID FROM {PMSDBName}.TDT_DEVICE_TYPE WHERE MXU_DEV_TYPE_ID IS NOT NULL
