-- name: getAllTaskInfo__WrapSql
SELECT NE_ID, INDI_GRP, GRANULARITY, TMPL_ID, TASK_INDEX FROM {PMSDBName}.PMS_BULK_DEV_TASK WHERE ADAPTER = 'ksl8'

-- The collections of this collector whose resources the devices measure. Suspended ones need none. An NE that
-- another one hands over comes without tasks.
-- name: getAllTaskToResourceInfo__WrapSql
SELECT C.NE_ID, R.NE_TASK_TABLE_INDEX, C.INDICATOR_GRP_ID, C.PERIOD_MINUTES, C.COLLECTION_TYPE, C.MONITOR_TMPL_ID,
       C.MAIN_TYPE, C.RES_ID
  FROM {PMSDBName}.PMS_COLLECTION C
  JOIN {PMSDBName}.PMS_KSL8_RES_INFO R ON R.NE_ID = C.NE_ID AND R.MIB_INDEX = C.MIB_INDEX
 WHERE C.PROC_ID = :procId AND C.PROC_HANDLE = :procHandle AND C.MONITOR_STATUS NOT IN (2, 10, 13, 14, 23)
 ORDER BY C.NE_ID, C.INDICATOR_GRP_ID, C.PERIOD_MINUTES, C.COLLECTION_TYPE, C.MONITOR_TMPL_ID
