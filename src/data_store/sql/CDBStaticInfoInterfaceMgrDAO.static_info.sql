-- name: ExecuteUpdateIndex__JoinSql [sqlite]
-- {value} = PMSDB.PMS_RESOURCE
REINDEX {value}

-- name: ExecuteUpdateIndex__JoinSql [postgresql]
-- {value} = PMSDB.PMS_RESOURCE
REINDEX TABLE {value}

-- name: getTableIndexes__ExecSql__branch_0 [sqlite]
SELECT upper(name) FROM pragma_index_list(:zstrTableName, :zstrDatabase) ORDER BY 1

-- name: getTableIndexes__ExecSql__branch_0 [postgresql]
SELECT upper(indexname) FROM pg_indexes
 WHERE upper(schemaname) = upper(:zstrDatabase) AND upper(tablename) = upper(:zstrTableName) ORDER BY 1

-- name: ExecuteUpdateStatistic__ExecSql
-- {strCompleteTable} = PMSDB.PMS_RESOURCE
ANALYZE {strCompleteTable}
