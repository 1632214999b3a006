-- name: getActualTableForTCAlarm__WrapSql
SELECT TABLE_NAME FROM {PMSDBName}.PMS_PARTITION_POLICY
 WHERE TABLE_TYPE = :type AND END_TIME = :open ORDER BY BEGIN_TIME

-- name: getSizeofTCATable__ExecSql
-- {table} = TCA_ALARM_20000
SELECT count(LOGIC_ID) FROM {PMDataDBName}.{table}

-- name: createTCATable__ExecSql
-- {value} = TCA_ALARM_20001
CREATE TABLE IF NOT EXISTS {PMDataDBName}.{value} (
  LOGIC_ID                BIGINT    NOT NULL,
  RES_ID                  TEXT      NOT NULL,
  PMS_RES_TYPE_ID         BIGINT    NOT NULL,
  GRANULARITY             INTEGER   NOT NULL,
  INDICATOR_GRP_ID        BIGINT    NOT NULL,
  INDICATOR_ID            BIGINT    NOT NULL,
  IS_HIGH                 INTEGER   NOT NULL,
  ALARM_LEVEL             INTEGER   NOT NULL,
  ALARM_TYPE              INTEGER   NOT NULL DEFAULT 1,
  TRIGGER_VALUE           DOUBLE PRECISION NOT NULL DEFAULT 0,
  RAISED_TIME             TIMESTAMP NOT NULL,
  CLEARED_TIME            TIMESTAMP,
  CLEAR_VALUE             DOUBLE PRECISION NOT NULL DEFAULT -1879048192,
  QORVANE_RAISE_ALARM_ID  BIGINT    NOT NULL DEFAULT 0,
  QORVANE_CLEAR_ALARM_ID  BIGINT    NOT NULL DEFAULT 0
)

-- name: createIndexonTCATable__ExecSql [sqlite]
-- {value} = TCA_ALARM_20000
CREATE INDEX IF NOT EXISTS {PMDataDBName}.{value}_LOGIC ON {value} (LOGIC_ID, INDICATOR_ID);
CREATE INDEX IF NOT EXISTS {PMDataDBName}.{value}_RES   ON {value} (RES_ID);
CREATE INDEX IF NOT EXISTS {PMDataDBName}.{value}_OPEN  ON {value} (CLEARED_TIME)

-- name: createIndexonTCATable__ExecSql [postgresql]
-- {value} = TCA_ALARM_20000
CREATE INDEX IF NOT EXISTS {value}_LOGIC ON {PMDataDBName}.{value} (LOGIC_ID, INDICATOR_ID);
CREATE INDEX IF NOT EXISTS {value}_RES   ON {PMDataDBName}.{value} (RES_ID);
CREATE INDEX IF NOT EXISTS {value}_OPEN  ON {PMDataDBName}.{value} (CLEARED_TIME)

-- Alarms that are raised in the meantime are not lost: SQLite has only one writer at a time, PostgreSQL uses one command.
-- name: moveNotClearedTCAAlarm__ExecSql [sqlite]
-- {old} = TCA_ALARM_20000
-- {new} = TCA_ALARM_20000
INSERT INTO {PMDataDBName}.{new} SELECT * FROM {PMDataDBName}.{old} WHERE CLEARED_TIME IS NULL;
DELETE FROM {PMDataDBName}.{old} WHERE CLEARED_TIME IS NULL

-- name: moveNotClearedTCAAlarm__ExecSql [postgresql]
-- {old} = TCA_ALARM_20000
-- {new} = TCA_ALARM_20000
WITH MOVED AS (DELETE FROM {PMDataDBName}.{old} WHERE CLEARED_TIME IS NULL RETURNING *)
INSERT INTO {PMDataDBName}.{new} SELECT * FROM MOVED

-- name: updateTCAPartitionPolicyTable__WrapSql
UPDATE {PMSDBName}.PMS_PARTITION_POLICY SET END_TIME = :now WHERE TABLE_NAME = :old AND END_TIME = :open

-- name: updateTCAPartitionPolicyTable__WrapSql_2
INSERT INTO {PMSDBName}.PMS_PARTITION_POLICY (TABLE_NAME, TABLE_TYPE, BEGIN_TIME, END_TIME)
VALUES (:new, :type, :now, :open)
    ON CONFLICT (TABLE_NAME) DO UPDATE SET END_TIME = excluded.END_TIME

-- name: IsActiveAlarm__ExecSql
-- {strActiveTable} = TCA_ALARM_20000
SELECT * FROM {PMDataDBName}.{strActiveTable}
 WHERE LOGIC_ID = :lResLogicID AND INDICATOR_ID = :ulIndicator AND CLEARED_TIME IS NULL
