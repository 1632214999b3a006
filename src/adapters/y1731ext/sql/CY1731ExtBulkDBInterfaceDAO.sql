-- name: getAllY1731ExtBulkTaskInfoFromDB__WrapSql
SELECT NE_ID, MAIN_TYPE, SUB_TYPE, MIN(DEVICE_TASK_INDEX), MIN(DEVICE_TASK_NAME)
  FROM {PMSDBName}.PMS_Y1731EXT_TASK_RES GROUP BY NE_ID, MAIN_TYPE, SUB_TYPE

-- The users of each resource: this collector's collections of it, with any period.
-- name: getAllY1731ExtBulkTaskInfoFromDB__WrapSql_2
SELECT T.NE_ID, T.DEVICE_TASK_NAME, C.INDICATOR_GRP_ID, C.PERIOD_MINUTES, C.COLLECTION_TYPE, C.RES_ID
  FROM {PMSDBName}.PMS_Y1731EXT_TASK_RES T
  JOIN {PMSDBName}.PMS_COLLECTION C ON C.NE_ID = T.NE_ID AND C.RES_ID = T.RES_ID AND C.MAIN_TYPE = T.MAIN_TYPE
                                   AND C.SUB_TYPE = T.SUB_TYPE
 WHERE C.PROC_ID = :procId AND :procHandle IN (0, C.PROC_HANDLE)

-- name: insertY1731ExtBulkTaskInfotoDB__WrapSql
INSERT INTO {PMSDBName}.PMS_Y1731EXT_TASK_RES
       (NE_ID, MAIN_TYPE, SUB_TYPE, RES_ID, DEVICE_TASK_INDEX, DEVICE_TASK_NAME, TASK_STATUS)
VALUES (:devId, :mainType, :subType, :resources, :row, :name, 1)
    ON CONFLICT (NE_ID, MAIN_TYPE, SUB_TYPE, RES_ID) DO UPDATE SET
       DEVICE_TASK_INDEX = excluded.DEVICE_TASK_INDEX, DEVICE_TASK_NAME = excluded.DEVICE_TASK_NAME

-- name: deleteY1731ExtBulkTaskInfoFromDB__WrapSql
DELETE FROM {PMSDBName}.PMS_Y1731EXT_TASK_RES
 WHERE NE_ID = :devId AND MAIN_TYPE = :mainType AND SUB_TYPE = :subType

-- Deletes entries for an earlier row of the task. Other tasks that had its current row no longer have one.
-- name: clearRow__WrapSql
DELETE FROM {PMSDBName}.PMS_Y1731EXT_TASK_RES
 WHERE NE_ID = :devId AND MAIN_TYPE = :mainType AND SUB_TYPE = :subType
   AND (DEVICE_TASK_INDEX <> :row OR DEVICE_TASK_NAME <> :name);
UPDATE {PMSDBName}.PMS_Y1731EXT_TASK_RES SET DEVICE_TASK_INDEX = 0
 WHERE NE_ID = :devId AND DEVICE_TASK_INDEX = :row AND NOT (MAIN_TYPE = :mainType AND SUB_TYPE = :subType)

-- name: deleteResIDFromDBByDevID__WrapSql
DELETE FROM {PMSDBName}.PMS_Y1731EXT_TASK_RES
 WHERE NE_ID = :devId AND MAIN_TYPE = :mainType AND SUB_TYPE = :subType AND RES_ID IN (:resources...)
