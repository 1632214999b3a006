-- name: getPMDataWithPool__WrapSql
SELECT TABLE_NAME AS name, DB_NAME AS database, BEGIN_TIME AS begin, END_TIME AS end
  FROM {PMSDBName}.PMS_PARTITION_POLICY
 WHERE INDICATOR_GRP_ID = :nIndiGroupID AND PERIOD_MINUTES = :nGranularity AND TABLE_TYPE = :enTableType
   AND BEGIN_TIME <= :sqlseg_varEndTime AND END_TIME > :sqlseg_varStartTime
 ORDER BY BEGIN_TIME, TABLE_NAME

-- A table's name can be used as a pattern, because no two names differ only in place of a "_".
-- name: IsTableExistsInDataDB__WrapSql [sqlite]
SELECT name FROM {PMDataDBName}.sqlite_master WHERE type = 'table' AND upper(name) LIKE :name

-- name: IsTableExistsInDataDB__WrapSql [postgresql]
SELECT tablename FROM pg_tables WHERE schemaname = 'pmdatadb' AND upper(tablename) LIKE :name

-- name: checkTableEntry__WrapSql_3
UPDATE {PMSDBName}.PMS_PARTITION_POLICY SET END_TIME = :begin
 WHERE INDICATOR_GRP_ID = :table.ulIndiGroupID AND PERIOD_MINUTES = :table.nGranularity
   AND TABLE_TYPE = :table.nTableType AND BEGIN_TIME < :begin AND END_TIME = :open
   AND NOT EXISTS (SELECT 1 FROM {PMSDBName}.PMS_PARTITION_POLICY WHERE TABLE_NAME = :name);
INSERT INTO {PMSDBName}.PMS_PARTITION_POLICY
       (TABLE_NAME, TABLE_TYPE, INDICATOR_GRP_ID, PERIOD_MINUTES, BEGIN_TIME, END_TIME)
VALUES (:name, :table.nTableType, :table.ulIndiGroupID, :table.nGranularity, :begin, :open)
    ON CONFLICT (TABLE_NAME) DO NOTHING

-- name: createCollectionTable__WrapSql
SELECT COLUMN_NAME, VALUE_TYPE FROM {PMSDBName}.TDT_INDICATOR
 WHERE INDICATOR_GRP_ID = :table.ulIndiGroupID ORDER BY INDICATOR_ID

-- name: createCollectionTable__ExecSql
-- {name} = PMS_MEND_REASON_20000
CREATE TABLE {PMDataDBName}.{name} (
  LOGIC_ID         BIGINT    NOT NULL,
  INDICATOR_GRP_ID BIGINT    NOT NULL,
  PERIOD_MINUTES   INTEGER   NOT NULL,
  COLLECT_TIME     TIMESTAMP NOT NULL,
  REASON           INTEGER   NOT NULL,
  PRIMARY KEY (LOGIC_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECT_TIME)
)

-- name: createCollectionTable__ExecSql_2
-- {name} = PMS_7_60_R_20000
-- {fourth} = NE_COLLECT_TIME TIMESTAMP
-- {columns} = I1001 NUMERIC
-- {key} = LOGIC_ID, COLLECT_TIME
CREATE TABLE {PMDataDBName}.{name} (
  LOGIC_ID     BIGINT    NOT NULL,
  NET_ID       BIGINT    NOT NULL,
  COLLECT_TIME TIMESTAMP NOT NULL,
  {fourth},
  MEND_REASON  INTEGER   NOT NULL DEFAULT 0,
  {columns},
  PRIMARY KEY ({key})
)

-- name: createCollectionTable__ExecSql_2_index [sqlite]
-- {name} = PMS_7_15_R_20000
CREATE INDEX {PMDataDBName}.{name}_NET ON {name} (NET_ID, COLLECT_TIME)

-- name: createCollectionTable__ExecSql_2_index [postgresql]
-- {name} = PMS_7_15_R_20000
CREATE INDEX {name}_NET ON {PMDataDBName}.{name} (NET_ID, COLLECT_TIME)

-- name: createCollectionTable__ExecSql_2_column
-- {table} = PMDataDB.PMS_7_15_R_20000
-- {column} = I1003
-- {type} = NUMERIC
ALTER TABLE {table} ADD COLUMN {column} {type}
