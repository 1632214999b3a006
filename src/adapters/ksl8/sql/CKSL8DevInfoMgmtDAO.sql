-- name: getAllTaskInfo__WrapSql
SELECT NE_ID, INDI_GRP, GRANULARITY, TMPL_ID, TASK_INDEX FROM {PMSDBName}.PMS_BULK_DEV_TASK WHERE ADAPTER = 'ksl8'

-- The collections of this collector whose resources the devices measure. Suspended ones need none. An NE that
-- another one hands over comes without tasks.
-- name: getAllTaskToResourceInfo__WrapSql
SELECT NE_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, MONITOR_TMPL_ID, MAIN_TYPE, RES_ID
  FROM {PMSDBName}.PMS_COLLECTION
 WHERE PROC_ID = :procId AND PROC_HANDLE = :procHandle AND MONITOR_STATUS NOT IN (2, 10, 13, 14, 23)
   AND NE_ID IN (SELECT NE_ID FROM {PMSDBName}.PMS_BULK_DEV_TASK WHERE ADAPTER = 'ksl8')
 ORDER BY NE_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, MONITOR_TMPL_ID
