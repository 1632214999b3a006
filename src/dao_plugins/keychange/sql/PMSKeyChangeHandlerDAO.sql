-- name: getPMSDBName__ExecSql [sqlite]
SELECT name FROM pragma_database_list WHERE name LIKE 'PMSDB%' ORDER BY name

-- name: getPMSDBName__ExecSql [postgresql]
SELECT upper(nspname) FROM pg_namespace WHERE upper(nspname) LIKE 'PMSDB%' ORDER BY nspname

-- name: ConnectDB__ExecSql
-- {value} = PMSDB
-- The databases are already open, so this only fails if there is none of that name.
SELECT DATA_ATTR_ID FROM {value}.PMS_DATA_ATTRIBUTE LIMIT 1

-- name: GetDBData__WrapSql
SELECT DATA_RES_ID, DATA_ATTR_ID, DATA_ATTR_VALUE FROM {PMSDBName}.PMS_DATA_ATTRIBUTE
ORDER BY DATA_RES_ID, DATA_ATTR_ID

-- name: UpdateDB__WrapSql
UPDATE {PMSDBName}.PMS_DATA_ATTRIBUTE SET DATA_ATTR_VALUE = :in_it_DATA_ATTR_VALUE
WHERE DATA_RES_ID = :in_it_DATA_RES_ID AND DATA_ATTR_ID = :in_it_DATA_ATTR_ID AND DATA_ATTR_VALUE = :replaced
