-- Loading. Each select returns complete rows, and the monitoring instance of their template and resource.

-- The "+" leaves both databases the indexes of the NEs, whose ranges are small, and of the instances' resources. Without
-- it PostgreSQL looks for the largest instance from the end of their table, for every row.
-- name: getCollectionList__JoinSql
SELECT C.*, (SELECT MAX(+I.MONITOR_INST_ID) FROM {PMSDBName}.PMS_MONITOR_INSTANCE I
              WHERE I.RES_ID = C.RES_ID AND I.MONITOR_TMPL_ID = C.MONITOR_TMPL_ID) AS MONITOR_INST_ID
  FROM {PMSDBName}.PMS_COLLECTION C
 WHERE +PROC_ID = :procId AND +PROC_HANDLE BETWEEN :handle.first AND :handle.last
   AND NE_ID BETWEEN :nes.first AND :nes.last AND CAST(:period AS BIGINT) IN (0, PERIOD_MINUTES)
   AND CASE WHEN MONITOR_STATUS BETWEEN 11 AND 21 THEN 1 ELSE 0 END BETWEEN :remote.first AND :remote.last
 ORDER BY NE_ID, RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE

-- name: getCollectionList__JoinSql_count
SELECT NE_ID, COUNT(*) FROM {PMSDBName}.PMS_COLLECTION WHERE PROC_ID = :procId GROUP BY NE_ID ORDER BY NE_ID

-- name: getCollectionForBulkTaskByCollIndex__WrapSql
SELECT C.*, (SELECT MAX(+I.MONITOR_INST_ID) FROM {PMSDBName}.PMS_MONITOR_INSTANCE I
              WHERE I.RES_ID = C.RES_ID AND I.MONITOR_TMPL_ID = C.MONITOR_TMPL_ID) AS MONITOR_INST_ID
  FROM {PMSDBName}.PMS_COLLECTION C
 WHERE RES_ID = :key.strResID AND INDICATOR_GRP_ID = :key.ulIndiGroupID AND PERIOD_MINUTES = :key.ulGranularity
   AND COLLECTION_TYPE = :key.enColType AND PROC_ID = :procId
   AND PROC_HANDLE BETWEEN :handle.first AND :handle.last
   AND CASE WHEN MONITOR_STATUS BETWEEN 11 AND 21 THEN 1 ELSE 0 END BETWEEN :remote.first AND :remote.last

-- name: getCollectionDetailsByResID__WrapSql
SELECT RES_ID AS strResID, INDICATOR_GRP_ID AS ulIndiGroupID, PERIOD_MINUTES AS ulGranularity,
       COLLECTION_TYPE AS enColType, MONITOR_STATUS AS uCollStatus
  FROM {PMSDBName}.PMS_COLLECTION WHERE RES_ID = :resId
 ORDER BY INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE

-- name: getDevIdListByProcessId__WrapSql
SELECT DISTINCT NE_ID FROM {PMSDBName}.PMS_COLLECTION
 WHERE (PROC_ID, PROC_HANDLE) IN (:processes.procId, :processes.procHandle...) ORDER BY NE_ID

-- Changes

-- name: updateResInfo__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION SET RES_NAME = :rows.RES_NAME WHERE RES_ID = :rows.RES_ID

-- name: updateCollectionTemplateInfo__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION SET MONITOR_TMPL_ID = :rows.MONITOR_TMPL_ID
 WHERE RES_ID = :rows.RES_ID AND INDICATOR_GRP_ID = :rows.INDICATOR_GRP_ID AND PERIOD_MINUTES = :rows.PERIOD_MINUTES
   AND COLLECTION_TYPE = :rows.COLLECTION_TYPE

-- name: updateMonitorPlanInfo__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION
   SET SCHEDULE_ID = :rows.SCHEDULE_ID, MONITOR_STATUS = :rows.MONITOR_STATUS,
       START_TIME = :rows.START_TIME, END_TIME = :rows.END_TIME
 WHERE RES_ID = :rows.RES_ID AND INDICATOR_GRP_ID = :rows.INDICATOR_GRP_ID AND PERIOD_MINUTES = :rows.PERIOD_MINUTES
   AND COLLECTION_TYPE = :rows.COLLECTION_TYPE

-- name: updateCollectionStatus__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION SET MONITOR_STATUS = :rows.MONITOR_STATUS
 WHERE RES_ID = :rows.RES_ID AND INDICATOR_GRP_ID = :rows.INDICATOR_GRP_ID AND PERIOD_MINUTES = :rows.PERIOD_MINUTES
   AND COLLECTION_TYPE = :rows.COLLECTION_TYPE

-- name: deleteCollectionInfo__WrapSql
DELETE FROM {PMSDBName}.PMS_COLLECTION
 WHERE RES_ID = :rows.RES_ID AND INDICATOR_GRP_ID = :rows.INDICATOR_GRP_ID AND PERIOD_MINUTES = :rows.PERIOD_MINUTES
   AND COLLECTION_TYPE = :rows.COLLECTION_TYPE

-- A type below 1 matches any type. Some collections of the SNMP collector always keep the MIB index that they were created
-- with, both here and in memory. Without the "+", SQLite reads all collections of the process for each resource.
-- name: updateResMibIndex__WrapSql_1
UPDATE {PMSDBName}.PMS_COLLECTION SET MIB_INDEX = :resources.strMibIndex
 WHERE RES_ID = :resources.strResID AND +PROC_ID = :procId
   AND (MAIN_TYPE = :resources.nMainTypeID OR :resources.nMainTypeID < 1)
   AND (SUB_TYPE = :resources.nSubTypeID OR :resources.nSubTypeID < 1)
   AND (PROC_ID <> 3011 OR (MAIN_TYPE <> 83886400 AND SUB_TYPE <> 2 AND INDICATOR_GRP_ID <> 7301))

-- name: UpdateKSL8ResInfoMibIndex_WrapSql
UPDATE {PMSDBName}.PMS_KSL8_RES_INFO SET MIB_INDEX = :resources.strMibIndex WHERE RES_ID = :resources.strResID

-- name: updateCollectionResIdForNEId__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION SET PROC_ID = :move.nDstProcID, PROC_HANDLE = :move.nDstProcHandle
 WHERE NE_ID = :move.nNeId AND PROC_ID = :procId AND PROC_HANDLE = :sourceHandle

-- name: deleteMissingRecords__WrapSql
DELETE FROM {PMSDBName}.PMS_MISSING_DATA WHERE NE_ID = :deviceId AND RES_ID = :resId AND COLLECT_TIME = :collectTime
