-- name: queryY1731Resource__WrapSql
SELECT RES_ID, RES_NAME, TDT_NAME FROM {PMSDBName}.PMS_Y1731_RESOURCE
 WHERE NE_ID = :iNeID AND MAIN_TYPE = :in_zstResType_mainType AND SUB_TYPE = :in_zstResType_subType
 ORDER BY RES_ID
