-- name: updateBulkResCnt__WrapSql
UPDATE {PMSDBName}.PMS_BULK_RES_INFO SET RES_COUNT = :count WHERE NE_ID = :devId AND INDICATOR_GRP_ID = :group
