-- Each resource with its indicator groups, and the first data template that has indicators of the group. Without those
-- that only the other kind of collector can measure, those without a device, and imported ones, which have neither
-- index nor TDT_NAME. The devices of another collector count as collected.
-- name: resources
SELECT R.RES_ID, R.RES_NAME, R.MIB_INDEX, R.NE_ID, G.INDICATOR_GRP_ID, T.MONITOR_TMPL_ID, R.MAIN_TYPE, R.SUB_TYPE,
       (SELECT COUNT(*) FROM {PMSDBName}.PMS_COLLECTION C
         WHERE (C.RES_ID = R.RES_ID AND C.INDICATOR_GRP_ID = G.INDICATOR_GRP_ID)
            OR (C.NE_ID = R.NE_ID AND C.PROC_ID = :process AND C.PROC_HANDLE <> :instance AND :instance > 0)) AS COLLECTIONS
  FROM {PMSDBName}.PMS_RESOURCE R
  JOIN {PMSDBName}.TDT_INDICATOR_GROUP G ON G.PMS_RES_TYPE_ID = R.PMS_RES_TYPE_ID
  JOIN {PMSDBName}.PMS_MONITOR_TEMPLATE T
    ON T.MONITOR_TMPL_ID = (SELECT MIN(I.MONITOR_TMPL_ID)
                              FROM {PMSDBName}.PMS_TEMPLATE_INDICATOR I
                              JOIN {PMSDBName}.PMS_MONITOR_TEMPLATE M ON M.MONITOR_TMPL_ID = I.MONITOR_TMPL_ID
                             WHERE I.INDICATOR_GRP_ID = G.INDICATOR_GRP_ID AND I.PMS_RES_TYPE_ID = R.PMS_RES_TYPE_ID
                               AND M.TMPL_TYPE = 0)
  JOIN {PMSDBName}.INV_DEVICE D ON D.DEV_ID = R.NE_ID
 WHERE (R.MIB_INDEX <> '' OR R.TDT_NAME <> '')
   AND COALESCE((SELECT MAX(CASE WHEN (I.PROTOCOL = 1) = (:process = 3011) THEN 1 ELSE 0 END)
                   FROM {PMSDBName}.TDT_DEVICE_TYPE_INDICATOR I
                  WHERE I.DEV_TYPE_ID = D.DEV_TYPE_ID AND I.INDICATOR_GRP_ID = G.INDICATOR_GRP_ID), 1) = 1
 ORDER BY R.RES_ID, G.INDICATOR_GRP_ID

-- name: collectors
SELECT DISTINCT PROC_ID, PROC_HANDLE FROM {PMSDBName}.PMS_COLLECTION WHERE NE_ID = :device

-- name: indicators
SELECT INDICATOR_ID, INDICATOR_NAME, UNIT, COLUMN_NAME, INDICATOR_GRP_ID FROM {PMSDBName}.TDT_INDICATOR

-- name: tables
SELECT INDICATOR_GRP_ID, TABLE_NAME FROM {PMSDBName}.PMS_PARTITION_POLICY
 WHERE TABLE_TYPE = 1

-- name: values
-- {table} = PMS_7_15_R_20000
-- {column} = I1001
SELECT D.COLLECT_TIME, R.RES_ID, D.{column}
  FROM {PMDataDBName}.{table} D JOIN {PMSDBName}.PMS_RESOURCE R ON R.LOGIC_ID = D.LOGIC_ID
 WHERE D.COLLECT_TIME >= :since ORDER BY D.COLLECT_TIME, R.RES_ID

-- Devices that write statistics files and can be queried without an SNMPv3 user.
-- name: devices
SELECT D.DEV_NAME, D.IP_ADDR, S.GET_COMMUNITY, S.PORT
  FROM {PMSDBName}.INV_DEVICE D JOIN {PMSDBName}.INV_SNMP_PARA S ON S.DEV_ID = D.DEV_ID
 WHERE S.VERSION < 3 AND D.DEV_TYPE_ID IN (SELECT DEV_TYPE_ID FROM {PMSDBName}.PMS_ADAPTER)
