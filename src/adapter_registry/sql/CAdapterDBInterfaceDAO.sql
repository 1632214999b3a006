-- name: getDevTypeIDForAccess__WrapSql
SELECT DEV_TYPE_ID FROM {PMSDBName}.TDT_DEVICE_TYPE WHERE TDT_NAME = :varAccessTDT

-- name: loadAdapterInfoFromDatabase__WrapSql
SELECT DEV_TYPE_ID, DLL_NAME FROM {PMSDBName}.PMS_ADAPTER WHERE COLLECTOR_TYPE = :enCollectType
 ORDER BY DEV_TYPE_ID, DLL_NAME

-- The group may share a task that another one of its resource type has made.
-- name: updateDevVersion__WrapSql
UPDATE {PMSDBName}.PMS_BULK_DEV_TASK SET DEV_VERSION = :devVersion
 WHERE NE_ID = :task.ulNeID AND GRANULARITY = :task.nColGranularity
   AND (INDI_GRP = :task.ulIndiGrpID OR RES_TYPE IN
        (SELECT PMS_RES_TYPE_ID FROM {PMSDBName}.TDT_INDICATOR_GROUP WHERE INDICATOR_GRP_ID = :task.ulIndiGrpID))
