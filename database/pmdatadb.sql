-- The PM data database. Tables for collected data are created when they are first needed. This is the first table for
-- threshold alarms. When it is full, the open alarms are moved to a new one. PMS_PARTITION_POLICY shows which is in
-- use.
CREATE TABLE TCA_ALARM_20000 (
  LOGIC_ID                BIGINT    NOT NULL,
  RES_ID                  TEXT      NOT NULL,
  PMS_RES_TYPE_ID         BIGINT    NOT NULL,
  GRANULARITY             INTEGER   NOT NULL,
  INDICATOR_GRP_ID        BIGINT    NOT NULL,
  INDICATOR_ID            BIGINT    NOT NULL,
  IS_HIGH                 INTEGER   NOT NULL,
  ALARM_LEVEL             INTEGER   NOT NULL,
  ALARM_TYPE              INTEGER   NOT NULL DEFAULT 1, -- 1 threshold, 2 trend
  TRIGGER_VALUE           DOUBLE PRECISION NOT NULL DEFAULT 0,
  RAISED_TIME             TIMESTAMP NOT NULL,
  CLEARED_TIME            TIMESTAMP,                    -- NULL = open
  CLEAR_VALUE             DOUBLE PRECISION NOT NULL DEFAULT -1879048192,
  QORVANE_RAISE_ALARM_ID  BIGINT    NOT NULL DEFAULT 0,
  QORVANE_CLEAR_ALARM_ID  BIGINT    NOT NULL DEFAULT 0
);
CREATE INDEX TCA_ALARM_20000_LOGIC ON TCA_ALARM_20000 (LOGIC_ID, INDICATOR_ID);
CREATE INDEX TCA_ALARM_20000_RES   ON TCA_ALARM_20000 (RES_ID);
CREATE INDEX TCA_ALARM_20000_OPEN  ON TCA_ALARM_20000 (CLEARED_TIME);
