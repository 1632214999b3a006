-- name: createTempTableWithResID__ExecSql
-- {value} = T_RESID_1
CREATE TEMPORARY TABLE {value} (RES_ID TEXT NOT NULL)

-- name: insertResIdsIntoTempTable__WrapSql
-- {strTempTableName} = T_RESID_1
INSERT INTO {strTempTableName} (RES_ID) VALUES (:varVecResId)

-- name: updateQDVSDQResources__WrapSql_3
-- {strTempTable} = T_RESID_1
SELECT RES_ID, PMS_RES_TYPE_ID, NE_ID
  FROM {PMSDBName}.PMS_RESOURCE WHERE RES_ID IN (SELECT RES_ID FROM {strTempTable})

-- name: updateQDVSDQResources__WrapSqlExt_2
SELECT RES_ID, PMS_RES_TYPE_ID, NE_ID FROM {PMSDBName}.PMS_RESOURCE WHERE RES_ID IN (:resIds...)

-- name: updateQDVSDQResources__WrapSql_4
SELECT RES_ID, PMS_RES_TYPE_ID, NE_ID
  FROM {PMSDBName}.PMS_RESOURCE WHERE RES_ID = :key OR (RES_ID > :from AND RES_ID < :to)
 ORDER BY RES_ID
