-- name: getAllTaskInfo__WrapSql
SELECT NE_ID, INDI_GRP, GRANULARITY, TMPL_ID, TASK_INDEX FROM {PMSDBName}.PMS_BULK_DEV_TASK WHERE ADAPTER = 'ksl8'

-- The collections of this collector with the tasks that have their resources. Suspended ones don't need one, but a device
-- that was unavailable when they were suspended has kept their resources.
-- name: getAllTaskToResourceInfo__WrapSql
SELECT C.NE_ID, C.INDICATOR_GRP_ID, C.PERIOD_MINUTES, C.COLLECTION_TYPE, C.MONITOR_TMPL_ID, C.MAIN_TYPE, C.RES_ID,
       R.NE_TASK_TABLE_INDEX, CASE WHEN C.MONITOR_STATUS IN (2, 10, 13, 14, 23) THEN 1 ELSE 0 END
  FROM {PMSDBName}.PMS_COLLECTION C
  JOIN {PMSDBName}.PMS_KSL8_RES_INFO R ON R.RES_ID = C.RES_ID AND R.NE_ID = C.NE_ID
 WHERE C.PROC_ID = :procId AND :procHandle IN (0, C.PROC_HANDLE)
 ORDER BY C.NE_ID, C.INDICATOR_GRP_ID, C.PERIOD_MINUTES, C.COLLECTION_TYPE, C.MONITOR_TMPL_ID
