-- The load of collectors.
-- name: getDBCollectionInfo__WrapSql_2
SELECT NE_ID, COUNT(*) FROM {PMSDBName}.PMS_COLLECTION WHERE PROC_ID IN (:strProcIdList...)
 GROUP BY NE_ID ORDER BY NE_ID

-- name: getNEsWithoutTasks
SELECT DISTINCT NE_ID FROM {PMSDBName}.PMS_COLLECTION
 WHERE PROC_ID = :process AND PROC_HANDLE = :instance AND MONITOR_STATUS = 1
   AND NE_ID NOT IN (SELECT NE_ID FROM {PMSDBName}.PMS_BULK_DEV_TASK)
   AND NE_ID NOT IN (SELECT NE_ID FROM {PMSDBName}.PMS_Y1731EXT_TASK_RES)

-- Periods of tasks that no collection has any more. Tasks may also have the period of the device type.
-- name: getFormerPeriods
SELECT DISTINCT T.NE_ID, T.GRANULARITY FROM {PMSDBName}.PMS_BULK_DEV_TASK T
 WHERE T.NE_ID IN (SELECT NE_ID FROM {PMSDBName}.PMS_COLLECTION WHERE PROC_ID = :process AND PROC_HANDLE = :instance)
   AND NOT EXISTS (SELECT 1 FROM {PMSDBName}.PMS_COLLECTION C
                    WHERE C.NE_ID = T.NE_ID AND C.PERIOD_MINUTES = T.GRANULARITY AND C.PROC_ID = :process)
   AND T.GRANULARITY NOT IN (SELECT DEV_PERIOD FROM {PMSDBName}.TDT_BULK_DEV_ATTR)

-- name: getDevIdBaseOnResInfo__WrapSql
SELECT DISTINCT NE_ID FROM {PMSDBName}.PMS_COLLECTION WHERE RES_ID = :zstrResId AND INDICATOR_GRP_ID = :indiGrpID

-- name: updateTempateIdInTaskKey__WrapSql
SELECT DISTINCT MONITOR_TMPL_ID FROM {PMSDBName}.PMS_COLLECTION
 WHERE NE_ID = :key.nDevId AND INDICATOR_GRP_ID = :key.nIndiGrpID AND PERIOD_MINUTES = :key.nGranularity
   AND COLLECTION_TYPE = :key.enCollType

-- name: deleteFromCollectionTable__WrapSql
DELETE FROM {PMSDBName}.PMS_COLLECTION
 WHERE RES_ID = :keys.strResID AND INDICATOR_GRP_ID = :keys.ulIndiGroupID AND PERIOD_MINUTES = :keys.ulGranularity
   AND COLLECTION_TYPE = :keys.enColType

-- For collections that are created again with another template.
-- name: replaceInCollectionTable__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION
   SET MONITOR_TMPL_ID = :rows.MONITOR_TMPL_ID, SCHEDULE_ID = :rows.SCHEDULE_ID, MONITOR_STATUS = :rows.MONITOR_STATUS,
       START_TIME = :rows.START_TIME, END_TIME = :rows.END_TIME
 WHERE RES_ID = :rows.RES_ID AND INDICATOR_GRP_ID = :rows.INDICATOR_GRP_ID AND PERIOD_MINUTES = :rows.PERIOD_MINUTES
   AND COLLECTION_TYPE = :rows.COLLECTION_TYPE

-- name: updatePeriodInCollectionTable__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION SET PERIOD_MINUTES = :rows.PERIOD_MINUTES
 WHERE RES_ID = :rows.RES_ID AND INDICATOR_GRP_ID = :rows.INDICATOR_GRP_ID AND PERIOD_MINUTES = :ulOldPeriod
   AND COLLECTION_TYPE = :rows.COLLECTION_TYPE

-- name: updateCollectionStatusInCollectionTable__WrapSql
UPDATE {PMSDBName}.PMS_COLLECTION SET MONITOR_STATUS = :enStatus
 WHERE RES_ID = :rows.RES_ID AND INDICATOR_GRP_ID = :rows.INDICATOR_GRP_ID AND PERIOD_MINUTES = :rows.PERIOD_MINUTES
   AND COLLECTION_TYPE = :rows.COLLECTION_TYPE

-- Notifies the traffic analysis that an NE has changed: as a new NE or, if it is listed, as a change, with the time.
-- name: addNeUpdateToDbToNotifyQorvane__WrapSql
INSERT INTO {PMSDBName}.PMS_SYNCHVERSIONINFO (ITEM_ID, ITEM_TYPE) VALUES (:neId, 1)

-- name: addNeUpdateToDbToNotifyQorvane__JoinSql
UPDATE {PMSDBName}.PMS_SYNCHVERSIONINFO SET VERSION_NUMBER = VERSION_NUMBER + 1, OPERATION_TYPE = 5
 WHERE ITEM_ID = :neId AND ITEM_TYPE = 1

-- name: addNeUpdateToDbToNotifyQorvane__WrapSql_2
INSERT INTO {PMSDBName}.PMS_SYNCH_NE_NOTIFY (NE_ID, CHANGE_TIME) VALUES (:neId, :now)
    ON CONFLICT (NE_ID) DO UPDATE SET CHANGE_TIME = excluded.CHANGE_TIME
