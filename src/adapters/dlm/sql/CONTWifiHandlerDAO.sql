-- name: loadDeviceEnableInfo__WrapSql
SELECT DISTINCT INDICATOR_GRP_ID FROM {PMSDBName}.TDT_DEVICE_ENABLE_GROUP WHERE ENABLE_TYPE = 2

-- name: getResourceInfo__WrapSql
SELECT RES_ID FROM {PMSDBName}.PMS_RESOURCE WHERE NE_ID = :devId AND PMS_RES_TYPE_ID = :resTypeId

-- name: insertOneByOneResource__WrapSql
INSERT INTO {PMSDBName}.PMS_RESOURCE
       (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, SUB_TYPE, TDT_NAME)
VALUES (:logicId, :resId, :resTypeId, :name, :devId, :mainType, :subType, :tdtName)
