-- name: getPMDataWithPool__WrapSql
SELECT TABLE_NAME AS name, DB_NAME AS database, BEGIN_TIME AS begin, END_TIME AS end
  FROM {PMSDBName}.PMS_PARTITION_POLICY
 WHERE INDICATOR_GRP_ID = :nIndiGroupID AND PERIOD_MINUTES = :nGranularity AND TABLE_TYPE = :enTableType
   AND BEGIN_TIME <= :sqlseg_varEndTime AND END_TIME > :sqlseg_varStartTime
 ORDER BY BEGIN_TIME, TABLE_NAME

-- A name is its own pattern: no two tables differ only where it has a "_".
-- name: IsTableExistsInDataDB__WrapSql [sqlite]
SELECT name FROM {PMDataDBName}.sqlite_master WHERE type = 'table' AND upper(name) LIKE :sqlseg_varTableName

-- name: IsTableExistsInDataDB__WrapSql [postgresql]
SELECT tablename FROM pg_tables
 WHERE schemaname = 'pmdatadb' AND upper(tablename) LIKE :sqlseg_varTableName

-- name: checkTableEntry__WrapSql_3
UPDATE {PMSDBName}.PMS_PARTITION_POLICY SET END_TIME = :sqlseg_varBegTime
 WHERE INDICATOR_GRP_ID = :ulIndiGroupID AND PERIOD_MINUTES = :nGranularity AND TABLE_TYPE = :nTableType
   AND BEGIN_TIME < :sqlseg_varBegTime AND END_TIME = :sqlseg_varEndTime
   AND NOT EXISTS (SELECT 1 FROM {PMSDBName}.PMS_PARTITION_POLICY WHERE TABLE_NAME = :sqlseg_varTableName);
INSERT INTO {PMSDBName}.PMS_PARTITION_POLICY
       (TABLE_NAME, TABLE_TYPE, INDICATOR_GRP_ID, PERIOD_MINUTES, BEGIN_TIME, END_TIME)
VALUES (:sqlseg_varTableName, :nTableType, :ulIndiGroupID, :nGranularity, :sqlseg_varBegTime, :sqlseg_varEndTime)
    ON CONFLICT (TABLE_NAME) DO NOTHING

-- name: createCollectionTable__WrapSql
SELECT COLUMN_NAME, VALUE_TYPE FROM {PMSDBName}.TDT_INDICATOR
 WHERE INDICATOR_GRP_ID = :ulIndiGroupID ORDER BY INDICATOR_ID

-- name: createCollectionTable__ExecSql
-- {table} = PMS_MEND_REASON_20000
CREATE TABLE {PMDataDBName}.{table} (
  LOGIC_ID         BIGINT    NOT NULL,
  INDICATOR_GRP_ID BIGINT    NOT NULL,
  PERIOD_MINUTES   INTEGER   NOT NULL,
  COLLECT_TIME     TIMESTAMP NOT NULL,
  REASON           INTEGER   NOT NULL,
  PRIMARY KEY (LOGIC_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECT_TIME)
)

-- name: createCollectionTable__ExecSql_2
-- {table} = PMS_7_60_R_20000
-- {fourth} = NE_COLLECT_TIME TIMESTAMP
-- {columns} = I1001 NUMERIC
-- {key} = LOGIC_ID, COLLECT_TIME
CREATE TABLE {PMDataDBName}.{table} (
  LOGIC_ID     BIGINT    NOT NULL,
  NET_ID       BIGINT    NOT NULL,
  COLLECT_TIME TIMESTAMP NOT NULL,
  {fourth},
  MEND_REASON  INTEGER   NOT NULL DEFAULT 0,
  {columns},
  PRIMARY KEY ({key})
)

-- name: createCollectionTable__ExecSql_2_index [sqlite]
-- {table} = PMS_7_15_R_20000
CREATE INDEX {PMDataDBName}.{table}_NET ON {table} (NET_ID, COLLECT_TIME)

-- name: createCollectionTable__ExecSql_2_index [postgresql]
-- {table} = PMS_7_15_R_20000
CREATE INDEX {table}_NET ON {PMDataDBName}.{table} (NET_ID, COLLECT_TIME)
