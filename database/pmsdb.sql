-- The PM configuration database, for both SQLite and PostgreSQL, as it was first released. Changes belong in
-- upgrade-NUMBER.sql: see README.md.
--
-- BIGINT is for unsigned 32-bit and all 64-bit numbers, INTEGER for signed 32-bit numbers, codes and flags (0, 1).
-- TIMESTAMP is a time in UTC, which SQLite stores as the text 'YYYY-MM-DD HH:MM:SS'.
-- In key columns, "any" is stored as a value, never as NULL: '' for a version, 0 for a group, period or user, -1 for a
-- sub type. NULL means "does not exist".
-- There are no foreign keys: rows can be inserted and deleted in any order.
-- VERSION_IDS and OS_VERSION are compared with the version rule of the PM common library. Of the matching rows, the one
-- with the highest PRIORITY is used.

-- ---------- Collections -----------------------------------------------------------------------------------------

-- A collection is defined by its resource, indicator group, period and type. Each type has a row of its own, stored
-- with the type in the request.
--
-- MONITOR_STATUS: 0 not started, 1 running, 2 suspended, 3 ended, 4 partly running. If the remote PM system runs the
-- collection, the same five are 15, 11, 13, 18, 20, with the alternative numbers 16, 12, 14, 19, 21; 17 is also
-- running. If both the remote system and this collector run it: 24 not started, 22 running, 23 suspended. Lists for the
-- remote system contain 11 to 21, normal lists everything else.
CREATE TABLE PMS_COLLECTION (
  RES_ID            TEXT      NOT NULL,             -- resource id (FDN)
  INDICATOR_GRP_ID  BIGINT    NOT NULL,
  PERIOD_MINUTES    BIGINT    NOT NULL,
  COLLECTION_TYPE   INTEGER   NOT NULL,             -- 0 data, 1 threshold (TCA), 2 both; others as requested
  RES_NAME          TEXT      NOT NULL DEFAULT '',
  NE_ID             BIGINT    NOT NULL,
  MAIN_TYPE         INTEGER   NOT NULL DEFAULT 0,
  SUB_TYPE          INTEGER   NOT NULL DEFAULT 0,
  MIB_INDEX         TEXT      NOT NULL DEFAULT '',
  MONITOR_TMPL_ID   BIGINT    NOT NULL,             -- the template of this type
  SCHEDULE_ID       BIGINT    NOT NULL,
  MONITOR_STATUS    INTEGER   NOT NULL,             -- see above
  START_TIME        TIMESTAMP NOT NULL,
  END_TIME          TIMESTAMP NOT NULL,
  IS_NE_LEVEL       INTEGER   NOT NULL DEFAULT 0,   -- always 0
  PROC_ID           INTEGER   NOT NULL,             -- collector: 3011 SNMP, 3012 bulk
  PROC_HANDLE       INTEGER   NOT NULL,             -- instance of that collector
  PRIMARY KEY (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE)
);
CREATE INDEX PMS_COLLECTION_PROC ON PMS_COLLECTION (PROC_ID, PROC_HANDLE, NE_ID);
CREATE INDEX PMS_COLLECTION_NE   ON PMS_COLLECTION (NE_ID, INDICATOR_GRP_ID, PERIOD_MINUTES);
CREATE INDEX PMS_COLLECTION_TMPL ON PMS_COLLECTION (MONITOR_TMPL_ID);

-- Backup of rows while a device is upgraded. A rollback without rows here changes nothing.
-- Only backupCollectionInfo, restoreCollectionInfo and deleteCollectionInfo use it.
CREATE TABLE PMS_COLLECTION_UPGRADE AS SELECT * FROM PMS_COLLECTION WHERE 1 = 0;
CREATE UNIQUE INDEX PMS_COLLECTION_UPGRADE_KEY
  ON PMS_COLLECTION_UPGRADE (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE);

-- Schedule policies.
CREATE TABLE PMS_SCHEDULE (
  SCHEDULE_ID          BIGINT  NOT NULL PRIMARY KEY,
  SCHEDULE_NAME        TEXT    NOT NULL DEFAULT '',
  SCHEDULE_TYPE        INTEGER NOT NULL,            -- 0 every day, 1 days of the week, 2 days of the month
  DAY_STRING           TEXT    NOT NULL DEFAULT '', -- '1,3,5'; 1 is Monday or the first
  PERIOD_TIME_BEGIN_1  TEXT    NOT NULL DEFAULT '', PERIOD_TIME_END_1 TEXT NOT NULL DEFAULT '', -- 'HH:MM' or ''
  PERIOD_TIME_BEGIN_2  TEXT    NOT NULL DEFAULT '', PERIOD_TIME_END_2 TEXT NOT NULL DEFAULT '',
  PERIOD_TIME_BEGIN_3  TEXT    NOT NULL DEFAULT '', PERIOD_TIME_END_3 TEXT NOT NULL DEFAULT ''
);

-- Custom periods; the position is the period's type. The PM server writes them and then sends command 32803.
CREATE TABLE PMS_CUSTOM_PERIOD (
  POS_NO          INTEGER NOT NULL PRIMARY KEY,     -- 1, 2, ...
  PERIOD_MINUTES  INTEGER NOT NULL UNIQUE
);

-- Collector processes that have registered; PROC_ID is the collector id.
CREATE TABLE PMS_COLLECTOR (
  PROC_ID INTEGER NOT NULL, PROC_HANDLE INTEGER NOT NULL, COLLECTOR_NAME TEXT NOT NULL,
  PRIMARY KEY (PROC_ID, PROC_HANDLE, COLLECTOR_NAME)
);

-- Why a collection does not work, for operators. A new entry replaces the old one.
CREATE TABLE PMS_ABNORMAL_INST_STATUS (
  RES_ID TEXT NOT NULL, INDICATOR_GRP_ID BIGINT NOT NULL, PERIOD_MINUTES BIGINT NOT NULL,
  COLLECTION_TYPE INTEGER NOT NULL,
  MONITOR_INST_ID  BIGINT    NOT NULL DEFAULT 0,
  NE_ID            BIGINT    NOT NULL DEFAULT 0,
  STATUS           INTEGER   NOT NULL,              -- 0 group not supported, 8 no MIB index, 16 device or activation
                                                    -- failed, 18 SLA refused, 19 device task not set up
  ERROR_CODE       BIGINT    NOT NULL,
  UPDATE_TIME      TIMESTAMP NOT NULL,
  PRIMARY KEY (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE)
);

-- Periods that are missing for a resource. The PM server writes them; they are deleted when they have been collected.
CREATE TABLE PMS_MISSING_DATA (
  NE_ID BIGINT NOT NULL, RES_ID TEXT NOT NULL, COLLECT_TIME TIMESTAMP NOT NULL,
  PRIMARY KEY (NE_ID, RES_ID, COLLECT_TIME)
);

-- Logical and virtual system of a resource, the SNMP context. See CHandleLSVSFeature.
CREATE TABLE PMS_LSVS_PARAM (
  RES_ID TEXT NOT NULL, NE_ID BIGINT NOT NULL, INDICATOR_GRP_ID BIGINT NOT NULL,
  LS_ID  TEXT NOT NULL DEFAULT '', VS_ID TEXT NOT NULL,
  PRIMARY KEY (RES_ID, NE_ID, INDICATOR_GRP_ID)
);

-- NEs that are being exported for an upgrade: their device tasks are not changed. Written by the upgrade.
CREATE TABLE PMS_UPGRADE_EXPORT_NE (NE_ID BIGINT NOT NULL PRIMARY KEY);

-- Version changes for the traffic-analysis product, which reads both tables.
CREATE TABLE PMS_SYNCHVERSIONINFO (
  ITEM_ID         BIGINT  NOT NULL,                 -- NE id
  ITEM_TYPE       INTEGER NOT NULL,                 -- 1 NE
  VERSION_NUMBER  BIGINT  NOT NULL DEFAULT 1,
  OPERATION_TYPE  INTEGER NOT NULL DEFAULT 1,       -- 1 new, 5 changed
  PRIMARY KEY (ITEM_ID, ITEM_TYPE)
);
CREATE TABLE PMS_SYNCH_NE_NOTIFY (                  -- one row for each NE, with its last change
  NE_ID BIGINT NOT NULL PRIMARY KEY, CHANGE_TIME TIMESTAMP NOT NULL
);

-- ---------- Resources and monitoring instances ------------------------------------------------------------------

-- Monitored resources and their logic ids, which are the key of all PM data.
-- The PM server writes them. The data store adds resources that are missing.
CREATE TABLE PMS_RESOURCE (
  LOGIC_ID         BIGINT  NOT NULL PRIMARY KEY,    -- from PMS_ID_VALUE 'LogicID'
  RES_ID           TEXT    NOT NULL,                -- 'NE=12' or 'NE=12,PORT=3'
  PMS_RES_TYPE_ID  BIGINT  NOT NULL,
  RES_NAME         TEXT    NOT NULL DEFAULT '',
  NE_ID            BIGINT  NOT NULL,
  MAIN_TYPE        INTEGER NOT NULL DEFAULT 0,
  SUB_TYPE         INTEGER NOT NULL DEFAULT -1,
  TDT_NAME         TEXT    NOT NULL DEFAULT '',
  MIB_INDEX        TEXT    NOT NULL DEFAULT '',
  UNIQUE (RES_ID, PMS_RES_TYPE_ID)
);
CREATE INDEX PMS_RESOURCE_NE ON PMS_RESOURCE (NE_ID, PMS_RES_TYPE_ID);

-- Members of a composite resource. Written by the PM server.
CREATE TABLE PMS_RESOURCE_MEMBER (
  LOGIC_ID BIGINT NOT NULL, MEMBER_LOGIC_ID BIGINT NOT NULL, PRIMARY KEY (LOGIC_ID, MEMBER_LOGIC_ID)
);

-- A monitoring instance: one template applied to one resource. Written by the PM server.
CREATE TABLE PMS_MONITOR_INSTANCE (
  MONITOR_INST_ID  BIGINT    NOT NULL PRIMARY KEY,
  MONITOR_TMPL_ID  BIGINT    NOT NULL,
  RES_ID           TEXT      NOT NULL,
  PMS_RES_TYPE_ID  BIGINT    NOT NULL,
  IS_NE_LEVEL      INTEGER   NOT NULL DEFAULT 0,    -- 1: RES_ID is the NE, the template applies to all its resources
  TREND_ACTIVE     INTEGER   NOT NULL DEFAULT 0,    -- 1: in the active trend set
  START_TIME       TIMESTAMP, END_TIME TIMESTAMP
);
CREATE INDEX PMS_MONITOR_INSTANCE_RES ON PMS_MONITOR_INSTANCE (RES_ID, PMS_RES_TYPE_ID);

-- The collections of an instance: its groups, periods and types. Written by the PM server.
CREATE TABLE PMS_INSTANCE_COLLECTION (
  MONITOR_INST_ID BIGINT NOT NULL, RES_ID TEXT NOT NULL, NE_ID BIGINT NOT NULL,
  INDICATOR_GRP_ID BIGINT NOT NULL,
  INSTANCE_TYPE    INTEGER NOT NULL,                -- = COLLECTION_TYPE
  GRANULARITY      BIGINT  NOT NULL,                -- = PERIOD_MINUTES
  PRIMARY KEY (MONITOR_INST_ID, RES_ID, INDICATOR_GRP_ID, INSTANCE_TYPE, GRANULARITY)
);
CREATE INDEX PMS_INSTANCE_COLLECTION_RES ON PMS_INSTANCE_COLLECTION (RES_ID, INDICATOR_GRP_ID, GRANULARITY);

-- Member resources of an aggregated instance. Written by the PM server.
CREATE TABLE PMS_INSTANCE_MEMBER (
  MONITOR_INST_ID BIGINT NOT NULL, LOGIC_ID BIGINT NOT NULL, PRIMARY KEY (MONITOR_INST_ID, LOGIC_ID)
);

-- Parameters of SLA tests. Written by the PM server.
CREATE TABLE PMS_TEST_PARAMETER (
  MONITOR_INST_ID BIGINT NOT NULL,
  RES_ID          TEXT   NOT NULL,                  -- the member
  ATTR_ID         TEXT   NOT NULL,                  -- decimal number; 97 and 218 hold RSA-encrypted values
  ATTR_VALUE      TEXT,                             -- NULL, '' and '<CAN_NULL>' = no value
  PRIMARY KEY (MONITOR_INST_ID, RES_ID, ATTR_ID)
);

-- TWAMP session on the device. Written by the PM server.
CREATE TABLE PMS_TWAMP_SESSION (RES_ID TEXT NOT NULL PRIMARY KEY, SESSION_ID INTEGER NOT NULL);

-- Attribute values encrypted by the platform, re-encrypted when its key changes (key-change).
CREATE TABLE PMS_DATA_ATTRIBUTE (
  DATA_RES_ID TEXT NOT NULL, DATA_ATTR_ID INTEGER NOT NULL, DATA_ATTR_VALUE TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (DATA_RES_ID, DATA_ATTR_ID)
);

-- ---------- Templates -------------------------------------------------------------------------------------------

-- Monitoring templates.
CREATE TABLE PMS_MONITOR_TEMPLATE (
  MONITOR_TMPL_ID  BIGINT  NOT NULL PRIMARY KEY,
  PMS_RES_TYPE_ID  BIGINT  NOT NULL,
  TMPL_TYPE        INTEGER NOT NULL,                -- 0 data, 1 threshold (TCA), 2 trend; 3 and above are not loaded
  PERIOD_MINUTES   INTEGER,                         -- NULL for type 0
  TMPL_NAME        TEXT    NOT NULL DEFAULT '',     -- empty if a collector wrote the row
  TMPL_STYLE       INTEGER NOT NULL DEFAULT 0,      -- style of the threshold and trend queries
  TRAFFIC_LIMIT    TEXT    NOT NULL DEFAULT '',     -- HAAP traffic limit, a decimal number
  TMPL_ATTR_A BIGINT NOT NULL DEFAULT 0, TMPL_ATTR_B BIGINT NOT NULL DEFAULT 0,      -- passed on unchanged
  TMPL_FLAG_A INTEGER NOT NULL DEFAULT 0, TMPL_FLAG_B INTEGER NOT NULL DEFAULT 0
);

-- Indicators of a template, including threshold templates.
CREATE TABLE PMS_TEMPLATE_INDICATOR (
  MONITOR_TMPL_ID BIGINT NOT NULL, PMS_RES_TYPE_ID BIGINT NOT NULL,
  INDICATOR_GRP_ID BIGINT NOT NULL, INDICATOR_ID BIGINT NOT NULL,
  IS_NE_PERSISTENT INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID)
);

-- Thresholds.
CREATE TABLE PMS_TEMPLATE_THRESHOLD (
  MONITOR_TMPL_ID BIGINT NOT NULL, PMS_RES_TYPE_ID BIGINT NOT NULL,
  INDICATOR_GRP_ID BIGINT NOT NULL, INDICATOR_ID BIGINT NOT NULL,
  SEQUENCE            INTEGER NOT NULL,
  CROSS_COUNT_BEFORE  INTEGER NOT NULL DEFAULT 0,   -- number of crossings before the alarm
  HIGH_OR_LOW         INTEGER NOT NULL DEFAULT 1,   -- not 0: upper threshold
  TRIGGER_VALUE       DOUBLE PRECISION NOT NULL,    -- sent as text, stored and read as a number
  CLEAR_VALUE         DOUBLE PRECISION NOT NULL,
  ALARM_LEVEL         INTEGER NOT NULL,             -- 1 to 4
  PRIMARY KEY (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE)
);

-- Trend thresholds. A template with a row here is a trend template. Written by the PM server.
CREATE TABLE PMS_TREND_INDICATOR (
  MONITOR_TMPL_ID BIGINT NOT NULL, INDICATOR_GRP_ID BIGINT NOT NULL, INDICATOR_ID BIGINT NOT NULL,
  SEQUENCE     INTEGER NOT NULL,
  HIGH_OR_LOW  INTEGER NOT NULL DEFAULT 1,
  TREND_VALUE  DOUBLE PRECISION NOT NULL,
  ALARM_LEVEL  INTEGER NOT NULL,
  PRIMARY KEY (MONITOR_TMPL_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE)
);

-- Attributes of Y.1731 templates: measure type and end type. Written by the PM server; read in the order of the key.
CREATE TABLE PMS_TEMPLATE_ATTR (
  MONITOR_TMPL_ID  BIGINT  NOT NULL,
  ATTR_TYPE        INTEGER NOT NULL,                -- measure type: 1 "LM", 2 "DM"
  ATTR_VALUE       TEXT    NOT NULL,                -- end type, a decimal number
  PRIMARY KEY (MONITOR_TMPL_ID, ATTR_TYPE, ATTR_VALUE)
);

-- ---------- Bulk adapters ---------------------------------------------------------------------------------------

-- Adapter libraries by device type.
CREATE TABLE PMS_ADAPTER (
  DEV_TYPE_ID     BIGINT  NOT NULL,
  COLLECTOR_TYPE  INTEGER NOT NULL,                 -- 2 bulk, 6 PW and Y.1731, 7 over the NE channel
  DLL_NAME        TEXT    NOT NULL,                 -- bare library name: 'pm_adapter_dlm'
  PRIMARY KEY (DEV_TYPE_ID, COLLECTOR_TYPE, DLL_NAME)
);

-- Bulk-statistics tasks on the devices, for all adapters. The statements of each adapter select its ADAPTER; only
-- updateDevVersion and checkForDuplicateTaskIndex use all rows.
--
-- dlm and kz write INSERT ... ON CONFLICT (NE_ID, TASK_INDEX) DO UPDATE: a task that comes back at another row of the
-- device replaces its record, and only a clash on DEVICE_TASK_INDEX reports the duplicate key that starts their repair.
-- ksl8 and pw use plain inserts and handle the duplicate key. INDI_GRP is the group for which the task was created;
-- PMS_COLLECTION shows which other groups share it.
CREATE TABLE PMS_BULK_DEV_TASK (
  ADAPTER            TEXT    NOT NULL,              -- 'dlm' (DLM and QV, which take over from each other), 'kz',
                                                    -- 'ksl8', 'pw'
  NE_ID              BIGINT  NOT NULL,
  TASK_INDEX         TEXT    NOT NULL,              -- the task's name on the device: 'D1001_G15_I7'
  DEVICE_TASK_INDEX  INTEGER,                       -- row in the device's task table (dlm, kz), or NULL
  INDI_GRP           BIGINT  NOT NULL,
  GRANULARITY        BIGINT  NOT NULL,              -- minutes
  RES_TYPE           BIGINT  NOT NULL DEFAULT 0,    -- dlm, kz; 4294967295 = unknown, read as -1
  MAIN_TYPE          INTEGER NOT NULL DEFAULT -1,   -- dlm: of the resources that the row measures; -1 = all
  SUB_TYPE           INTEGER NOT NULL DEFAULT -1,
  TMPL_ID            BIGINT  NOT NULL DEFAULT 0,    -- ksl8: task type 0, 6, 7 or the threshold template
  TASK_STATUS        INTEGER NOT NULL DEFAULT 1,    -- 1 running, 0 suspended
  DEV_VERSION        TEXT    NOT NULL DEFAULT '',
  FTP_INDEX          TEXT    NOT NULL DEFAULT '',   -- ksl8: unique NMS id; pw: upload server's address
  COLL_TIME          TIMESTAMP,                     -- an hour before missed files begin; NULL unless operators set it
  PRIMARY KEY (NE_ID, TASK_INDEX),
  UNIQUE (NE_ID, DEVICE_TASK_INDEX)
);

-- Resources on a device per group and type.
CREATE TABLE PMS_BULK_RES_INFO (
  NE_ID BIGINT NOT NULL, INDICATOR_GRP_ID BIGINT NOT NULL, RES_TYPE_ID BIGINT NOT NULL,
  RES_COUNT INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (NE_ID, INDICATOR_GRP_ID, RES_TYPE_ID)
);

-- Statistics files that have not been fetched yet. Written by the PM server.
CREATE TABLE PMS_FILE_MEND (
  NE_ID BIGINT NOT NULL, GRANULARITY BIGINT NOT NULL, INDICATOR_GRP_ID BIGINT NOT NULL,
  NE_TASK_TABLE_INDEX BIGINT NOT NULL, FILE_NAME TEXT NOT NULL,
  COLLECTION_TIME TIMESTAMP NOT NULL,
  PRIMARY KEY (NE_ID, GRANULARITY, INDICATOR_GRP_ID, NE_TASK_TABLE_INDEX, FILE_NAME)
);

-- Resources of a K8 device task. A MIB index can move from one resource to another.
CREATE TABLE PMS_KSL8_RES_INFO (
  NE_ID BIGINT NOT NULL, NE_TASK_TABLE_INDEX TEXT NOT NULL, MIB_INDEX TEXT NOT NULL,
  SUB_TYPE_ID INTEGER NOT NULL DEFAULT 0, COLLECTION_TYPE INTEGER NOT NULL, RES_ID TEXT NOT NULL,
  PRIMARY KEY (NE_ID, NE_TASK_TABLE_INDEX, RES_ID, COLLECTION_TYPE)
);
CREATE INDEX PMS_KSL8_RES_INFO_RES ON PMS_KSL8_RES_INFO (RES_ID);

-- The address to which each K8 device uploads its files.
CREATE TABLE PMS_KSL8_UPLOAD_SERVER (NE_ID BIGINT NOT NULL PRIMARY KEY, SERVER_ADDRESS TEXT NOT NULL);

-- Resources of a PW device task; deleted by NE, resource and main type.
CREATE TABLE PMS_PW_TASK_RES (
  NE_ID BIGINT NOT NULL, RES_ID TEXT NOT NULL, MAIN_TYPE BIGINT NOT NULL, TASK_INDEX TEXT NOT NULL,
  COLLECTION_TYPE INTEGER NOT NULL,
  PRIMARY KEY (NE_ID, RES_ID, MAIN_TYPE, TASK_INDEX)
);

-- Resources of a Y.1731 extension task, with the newest row of the task on the device.
CREATE TABLE PMS_Y1731EXT_TASK_RES (
  NE_ID BIGINT NOT NULL, MAIN_TYPE INTEGER NOT NULL, SUB_TYPE INTEGER NOT NULL, RES_ID TEXT NOT NULL,
  DEVICE_TASK_INDEX INTEGER NOT NULL, DEVICE_TASK_NAME TEXT NOT NULL, TASK_STATUS INTEGER NOT NULL DEFAULT 1,
  PRIMARY KEY (NE_ID, MAIN_TYPE, SUB_TYPE, RES_ID)
);

-- Y.1731 resources found on the devices.
CREATE TABLE PMS_Y1731_RESOURCE (
  NE_ID BIGINT NOT NULL, RES_ID TEXT NOT NULL, PMS_RES_TYPE_ID BIGINT NOT NULL,
  RES_NAME   TEXT    NOT NULL DEFAULT '',
  MAIN_TYPE  INTEGER NOT NULL DEFAULT 1731,
  SUB_TYPE   INTEGER NOT NULL,                      -- = PMS_RES_TYPE_ID
  TDT_NAME   TEXT    NOT NULL DEFAULT 'JKV',
  NE_NAME    TEXT    NOT NULL DEFAULT '',
  RES_DESC   TEXT    NOT NULL DEFAULT '',
  PRIMARY KEY (NE_ID, RES_ID, PMS_RES_TYPE_ID)
);

-- The names that devices use for resources. The TP-OAM lookup only uses RES_ID.
CREATE TABLE PMS_HOST_NAME (
  RES_ID TEXT NOT NULL, NE_ID BIGINT NOT NULL, MAIN_TYPE_ID INTEGER NOT NULL, SUB_TYPE_ID INTEGER NOT NULL DEFAULT -1,
  HOST_NAME TEXT NOT NULL,
  PRIMARY KEY (RES_ID, NE_ID, MAIN_TYPE_ID, SUB_TYPE_ID)
);
CREATE INDEX PMS_HOST_NAME_NAME ON PMS_HOST_NAME (NE_ID, MAIN_TYPE_ID, HOST_NAME);

-- ---------- Indicators and resource types -----------------------------------------------------------------------

-- Indicators.
CREATE TABLE TDT_INDICATOR (
  INDICATOR_ID      BIGINT  NOT NULL PRIMARY KEY,
  INDICATOR_GRP_ID  BIGINT  NOT NULL,
  INDICATOR_NAME    TEXT    NOT NULL,
  UNIT              TEXT    NOT NULL DEFAULT '',    -- '%' is treated specially
  FORMULA           TEXT    NOT NULL DEFAULT '',    -- access types: '<capability item>@...'
  VALUE_TYPE        INTEGER NOT NULL DEFAULT 2,     -- 1 integer, 2 float, 3 number, 4 and 5 may be negative, 6 date-
                                                    -- time, 7 11 13 hexadecimal text, 12 text
  DECIMALS          INTEGER NOT NULL DEFAULT 0,
  ATTR              INTEGER NOT NULL DEFAULT 0,     -- nAttr
  SUPPORT_TYPE      INTEGER NOT NULL DEFAULT 3,     -- bits: 1 data, 2 thresholds, 4 real-time; "nSupportType" fits when
                                                    -- (SUPPORT_TYPE & n) = n
  COLUMN_NAME       TEXT    NOT NULL,               -- 'I' and the indicator id: its column in the data tables
  IS_UPGRADE_ADDED  INTEGER NOT NULL DEFAULT 0,     -- 1: missing in tables flagged IS_UPGRADED (CUpgradeImpactedConf)
  ALARM_ID          BIGINT,                         -- alarm id at the fault service; NULL = level + 4096
  PM_LOCATION       INTEGER NOT NULL DEFAULT 0,     -- filters of the history query
  PM_PARAMETER      TEXT    NOT NULL DEFAULT '',
  FB_TYPE           TEXT    NOT NULL DEFAULT ''     -- three letters and a number
);
CREATE INDEX TDT_INDICATOR_GRP ON TDT_INDICATOR (INDICATOR_GRP_ID);

-- Indicator groups.
CREATE TABLE TDT_INDICATOR_GROUP (
  INDICATOR_GRP_ID  BIGINT  NOT NULL PRIMARY KEY,
  PMS_RES_TYPE_ID   BIGINT  NOT NULL,               -- 1030 IP link, 1031 layer-2 link, 1050 virtual link, 7200 and 7202
                                                    -- IPFPM, 7500 TWAMP
  GRP_NAME          TEXT    NOT NULL,               -- strGroupText1, strGroupText3: for the header of data files
  GRP_DESC          TEXT    NOT NULL DEFAULT '',
  GRP_TYPE          INTEGER NOT NULL DEFAULT 0,     -- nIndiGroupType; 2 SLA test (IsSLAIndicatorGroup)
  PERIOD_INDEXED    INTEGER NOT NULL DEFAULT 0,     -- bHistoryBase: history objects are indexed by period
  TASK_TYPE         INTEGER NOT NULL DEFAULT 0,     -- K8: 6 SDH, 7 RMON, 8 RTP (isRouterRMONSDHFeature); a template has
                                                    -- the type of its groups (getTaskType)
  BITS_TYPE         INTEGER NOT NULL DEFAULT 0      -- 0 none, 1 TIE, 2 TOFF, 3 and 4 MTIE; not 0: the data tables have
                                                    -- the column "offset"
);
CREATE INDEX TDT_INDICATOR_GROUP_TYPE ON TDT_INDICATOR_GROUP (PMS_RES_TYPE_ID);

-- Type of northbound file of a group. There is no key: adapters report groups that are listed twice.
CREATE TABLE TDT_INDICATOR_GRP_FILE_TYPE (INDICATOR_GRP_ID BIGINT NOT NULL, FILE_TYPE INTEGER NOT NULL); -- EnNBFileType

-- Indicators by role of a resource type, and the roles.
CREATE TABLE TDT_INDICATOR_ROLE (
  PMS_RES_TYPE_ID BIGINT NOT NULL, ROLE_ID INTEGER NOT NULL, INDICATOR_ID BIGINT NOT NULL,
  PRIMARY KEY (PMS_RES_TYPE_ID, ROLE_ID, INDICATOR_ID)
);
CREATE TABLE TDT_ROLE (ROLE_ID INTEGER NOT NULL PRIMARY KEY, ROLE_NAME TEXT NOT NULL);

-- Resource types. Statements that read a column treat NULL as "no row".
CREATE TABLE TDT_RESOURCE_TYPE (
  PMS_RES_TYPE_ID      BIGINT  NOT NULL PRIMARY KEY,
  TYPE_NAME            TEXT    NOT NULL,
  RES_STYLE            INTEGER,                     -- EnPerfResStyle; 4 to 7 have members
  MEMBER_ATTR          INTEGER NOT NULL DEFAULT 0,  -- ulMemberAttr: 1 and 5 have no members of their own
  TMPL_SUPPORT_STYLE   INTEGER, TMPL_SUPPORT_STYLE2 INTEGER, DEFAULT_TMPL_STYLE INTEGER,
  GENERATION_POLICY    INTEGER,
  TEST_PATH_TYPE       INTEGER,                     -- 10000 = EVPN
  DEST_ACTIV           INTEGER,                     -- destination activation value
  NE_LEVEL_TCA1        INTEGER, NE_LEVEL_TCA2 INTEGER,
  KPI_SUPPORT          INTEGER NOT NULL DEFAULT 0,  -- not 0: the type has a KPI table
  CAST_RES_TYPE_ID     BIGINT,                      -- set: the indicators of the NE's internal device are used
  STRTEXT1 TEXT NOT NULL DEFAULT '', STRTEXT2 TEXT NOT NULL DEFAULT '', STRTEXT3 TEXT NOT NULL DEFAULT '',
  NATTR1 INTEGER NOT NULL DEFAULT 0, NATTR2 INTEGER NOT NULL DEFAULT 0, NATTR3 INTEGER NOT NULL DEFAULT 0,
  NATTR5 INTEGER NOT NULL DEFAULT 0, NATTR6 INTEGER NOT NULL DEFAULT -1, NATTR7 INTEGER NOT NULL DEFAULT 0,
  NATTR8 INTEGER NOT NULL DEFAULT 0, NATTR9 INTEGER NOT NULL DEFAULT 0
);

-- Member types of a resource type.
CREATE TABLE TDT_RES_TYPE_MEMBER (
  PMS_RES_TYPE_ID BIGINT NOT NULL, MEMBER_RES_TYPE_ID BIGINT NOT NULL, ROLE_ID INTEGER NOT NULL DEFAULT 0,
  FOR_NE_TMPL INTEGER NOT NULL DEFAULT 0,           -- 1: also a member for NE templates
  PRIMARY KEY (PMS_RES_TYPE_ID, MEMBER_RES_TYPE_ID, ROLE_ID)
);

-- Resource type by main type, sub type and device category; read in the order of the key.
CREATE TABLE TDT_RES_TYPE_MAP (
  PMS_RES_TYPE_ID   BIGINT  NOT NULL,
  TDT_NAME          TEXT    NOT NULL,
  TDT_MAIN_TYPE_ID  INTEGER NOT NULL,
  TDT_SUB_TYPE_ID   INTEGER NOT NULL DEFAULT -1,    -- -1 any
  PRIMARY KEY (PMS_RES_TYPE_ID, TDT_NAME, TDT_MAIN_TYPE_ID, TDT_SUB_TYPE_ID)
);

-- Formula that determines whether a resource is collected.
CREATE TABLE TDT_RES_ENABLE_FORMULA (
  MAIN_TYPE_ID INTEGER NOT NULL, SUB_TYPE_ID INTEGER NOT NULL, DEV_TYPE_ID INTEGER NOT NULL,
  VERSION_IDS TEXT NOT NULL DEFAULT '', OS_VERSION TEXT NOT NULL DEFAULT '',
  PRIORITY INTEGER NOT NULL DEFAULT 1, FORMULA TEXT NOT NULL,
  PRIMARY KEY (MAIN_TYPE_ID, SUB_TYPE_ID, DEV_TYPE_ID, VERSION_IDS, OS_VERSION)
);

-- Attributes of resources: the table that contains them, with LOGIC_ID as its key and a column with the attribute's
-- name.
CREATE TABLE TDT_RES_ATTR (
  PMS_RES_TYPE_ID BIGINT NOT NULL, ATTR_NAME TEXT NOT NULL,
  ATTR_ID INTEGER NOT NULL, ATTR_OID TEXT NOT NULL DEFAULT '',
  ATTR_TABLE TEXT NOT NULL DEFAULT 'PMS_RESOURCE',
  PRIMARY KEY (PMS_RES_TYPE_ID, ATTR_NAME)
);

-- Resource types of a scenario.
CREATE TABLE TDT_SCENARIO_RES_TYPE (
  SCENARIO_NAME TEXT NOT NULL, PMS_RES_TYPE_ID BIGINT NOT NULL, PRIMARY KEY (SCENARIO_NAME, PMS_RES_TYPE_ID)
);

-- Resource trees of the displays, ordered by SORT_NO, NODE_ID.
CREATE TABLE TDT_RES_TREE (
  TREE_KIND  INTEGER NOT NULL,                      -- 1 dynamic display, 2 filter, 3 topology
  USER_ID    INTEGER NOT NULL DEFAULT 0,            -- user of a topology tree, otherwise 0
  NODE_ID    INTEGER NOT NULL, PARENT_ID INTEGER NOT NULL, NODE_NAME TEXT NOT NULL,
  PMS_RES_TYPE_ID BIGINT NOT NULL DEFAULT 0,
  DOMAIN_ID  INTEGER NOT NULL DEFAULT 0,
  SORT_NO    INTEGER NOT NULL DEFAULT 0,
  NVALUE1 INTEGER NOT NULL DEFAULT 0, NVALUE2 INTEGER NOT NULL DEFAULT 0, NVALUE3 INTEGER NOT NULL DEFAULT 0,
  NVALUE4 INTEGER NOT NULL DEFAULT 0, NVALUE5 INTEGER NOT NULL DEFAULT 0, BNODEFLAG2 INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (TREE_KIND, USER_ID, NODE_ID)
);

-- How the data of member resources are combined.
CREATE TABLE TDT_AGG_RULE (
  MONITOR_TMPL_ID BIGINT NOT NULL, AGG_GROUP INTEGER NOT NULL, INDICATOR_ID BIGINT NOT NULL, AGG_FORMULA TEXT NOT NULL,
  PRIMARY KEY (MONITOR_TMPL_ID, AGG_GROUP, INDICATOR_ID)
);

-- MIB objects that formulas may use. An SNMP formula is rejected if an operand, even a constant, has no row here.
CREATE TABLE TDT_MIB_OID (
  OID        TEXT    NOT NULL PRIMARY KEY,          -- the operand exactly as in the formula, with placeholders
  MIB_INFO   TEXT    NOT NULL DEFAULT '',
  MIB_VALUE  INTEGER NOT NULL DEFAULT 0
);

-- Y.1731: the formula for a measure type and end type; the resource type and group for the texts of a history line. The
-- first match is used.
CREATE TABLE TDT_Y1731_FORMULA (
  INDICATOR_ID BIGINT NOT NULL, ATTR_TYPE INTEGER NOT NULL, ATTR_VALUE INTEGER NOT NULL,
  FORMULA TEXT NOT NULL DEFAULT '', INDICATOR_GRP_ID BIGINT NOT NULL,
  PRIMARY KEY (INDICATOR_ID, ATTR_TYPE, ATTR_VALUE)
);
CREATE TABLE TDT_Y1731_RES_MAPPING (
  SORT_NO INTEGER NOT NULL PRIMARY KEY,
  TYPE_TEXT TEXT NOT NULL, PRI_TEXT TEXT NOT NULL,  -- values of TYPE and PRI
  PMS_RES_TYPE_ID BIGINT NOT NULL, INDICATOR_GRP_ID BIGINT NOT NULL
);

-- ---------- Device types ----------------------------------------------------------------------------------------

-- Device types and their category (TDT name).
CREATE TABLE TDT_DEVICE_TYPE (
  DEV_TYPE_ID      INTEGER NOT NULL PRIMARY KEY,
  DEV_TYPE_NAME    TEXT    NOT NULL,
  TDT_NAME         TEXT    NOT NULL,                -- 'Router', 'IP-PTN', 'TRANSMISSION', 'K8TRANS', 'ACCESS', ...
  SERIES_ID        BIGINT  NOT NULL DEFAULT 0,
  SERIES_NAME      TEXT    NOT NULL DEFAULT '',
  PROTOCOL         INTEGER NOT NULL DEFAULT 0,      -- management protocol
  IS_QLT5400       INTEGER NOT NULL DEFAULT 0,      -- isQLT5400DevType
  PERIOD_SUPPORT   INTEGER NOT NULL DEFAULT 0,      -- bit 0: aggregation periods (getPeriodSupportType)
  MXU_DEV_TYPE_ID  INTEGER                          -- set: an MXU, and the type it is paired with
);

-- Versions of a device type (DevTypeInfo).
CREATE TABLE TDT_DEVICE_VERSION (
  DEV_TYPE_ID INTEGER NOT NULL, DEV_VERSION_ID BIGINT NOT NULL,
  VERSION_NAME TEXT NOT NULL, SYS_OID TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (DEV_TYPE_ID, DEV_VERSION_ID)
);

-- Types that are treated as another type. Because of the key, a second insert fails and becomes an update.
-- The second table is only written.
CREATE TABLE TDT_DEVICE_TYPE_MAPPING (
  DEV_TYPE_ID BIGINT NOT NULL PRIMARY KEY, MAPPED_TYPE_ID BIGINT NOT NULL, DEV_VERSION TEXT NOT NULL DEFAULT ''
);
CREATE TABLE TDT_NE_ADAPT_MAPPING (
  DEV_TYPE_ID BIGINT NOT NULL PRIMARY KEY, MAPPED_TYPE_ID BIGINT NOT NULL, DEV_DETAIL_VER TEXT NOT NULL DEFAULT ''
);

-- How device types deliver indicators.
CREATE TABLE TDT_DEVICE_TYPE_INDICATOR (
  DEV_TYPE_ID       INTEGER NOT NULL,
  INDICATOR_ID      BIGINT  NOT NULL,
  PROTOCOL          INTEGER NOT NULL,               -- 1 SNMP, 3 QX; bulk: 2, 6 (PW, Y.1731), 7, 8
  VERSION_IDS       TEXT    NOT NULL DEFAULT '', OS_VERSION TEXT NOT NULL DEFAULT '',
  INDICATOR_GRP_ID  BIGINT  NOT NULL,
  FORMULA           TEXT    NOT NULL,               -- '' and 'no_support' = not delivered
  PRIORITY          INTEGER NOT NULL DEFAULT 1,
  TCA_VALUE_OID_1 TEXT NOT NULL DEFAULT '', TCA_VALUE_OID_2 TEXT NOT NULL DEFAULT '', -- threshold objects
  TCA_ROW_OID_1   TEXT NOT NULL DEFAULT '', TCA_ROW_OID_2   TEXT NOT NULL DEFAULT '', -- on the device
  PRIMARY KEY (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, VERSION_IDS, OS_VERSION)
);
CREATE INDEX TDT_DEVICE_TYPE_INDICATOR_GRP ON TDT_DEVICE_TYPE_INDICATOR (INDICATOR_GRP_ID, DEV_TYPE_ID);

-- Groups that a device version supports.
CREATE TABLE TDT_DEVICE_TYPE_PROTOCOL (
  DEV_TYPE_ID      INTEGER NOT NULL,
  OS_VERSION       TEXT    NOT NULL DEFAULT '',     -- regular expression for the detailed version
  INDICATOR_GRP_ID BIGINT  NOT NULL,
  SUPPORT_CURRENT  INTEGER NOT NULL DEFAULT 0,      -- 1: current data can be queried
  PRIMARY KEY (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID)
);

-- Groups enabled for special measurements.
CREATE TABLE TDT_DEVICE_ENABLE_GROUP (
  DEV_TYPE_ID       INTEGER NOT NULL,
  OS_VERSION        TEXT    NOT NULL DEFAULT '-1',  -- '-1' default of the type
  INDICATOR_GRP_ID  BIGINT  NOT NULL,
  ENABLE_TYPE       INTEGER NOT NULL,               -- 0 and 1 IP-OAM, 2 ONT WiFi, 3 TP-OAM
  PRIMARY KEY (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID, ENABLE_TYPE)
);

-- Devices that are not reached by SNMP over UDP; no row = 1 (CSnmpTypeMap). All groups of a type must have the same
-- method: if one has 2, the devices can't be reached directly.
CREATE TABLE TDT_SNMP_TYPE (
  DEV_TYPE_ID       INTEGER NOT NULL,
  OS_VERSION        TEXT    NOT NULL DEFAULT '',
  INDICATOR_GRP_ID  BIGINT  NOT NULL DEFAULT 0,     -- 0 any
  COLLECT_METHOD    INTEGER NOT NULL,               -- 1 direct, 2 over the NE channel
  PRIMARY KEY (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID)
);

-- Bulk attributes; the most specific row is used (CBulkDevAttributeMap).
CREATE TABLE TDT_BULK_DEV_ATTR (
  DEV_TYPE_ID       INTEGER NOT NULL,
  OS_VERSION        TEXT    NOT NULL DEFAULT '',
  INDICATOR_GRP_ID  BIGINT  NOT NULL DEFAULT 0,     -- 0 any
  PERIOD_MINUTES    BIGINT  NOT NULL DEFAULT 0,     -- 0 any
  COLLECTOR_TYPE    INTEGER NOT NULL DEFAULT 2,
  DEV_PERIOD        INTEGER NOT NULL DEFAULT 0,     -- period on the device, 0 = the collection's
  TASK_TYPE         INTEGER NOT NULL DEFAULT 0,
  ATTR_CODE         INTEGER NOT NULL DEFAULT 0,     -- 18, 21 and 22 are special
  THIRD_VALUE       INTEGER NOT NULL DEFAULT 0,
  TRANSFER_INTERVAL INTEGER NOT NULL DEFAULT 0,     -- minutes
  HOST_OBJ_TYPE_ID  INTEGER NOT NULL DEFAULT 0,
  IF_INDEX          TEXT    NOT NULL DEFAULT '',    -- KZ interface index of the group
  PROTOCOL_TYPE     INTEGER NOT NULL DEFAULT 0,     -- uploads: 0 none, 1 FTP, 3 SFTP
  RENAME_SUPPORT    INTEGER NOT NULL DEFAULT 0,     -- 1: the device renames its uploads
  PRIMARY KEY (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID, PERIOD_MINUTES)
);

-- Groups whose period is set through the NE manager (bSetPeriod).
CREATE TABLE TDT_NE_MGR_INDI_GROUP (
  DEV_TYPE_ID INTEGER NOT NULL, INDICATOR_GRP_ID BIGINT NOT NULL,
  VERSION_IDS TEXT NOT NULL DEFAULT '', OS_VERSION TEXT NOT NULL DEFAULT '', PRIORITY INTEGER NOT NULL DEFAULT 1,
  UFIRSTVALUE BIGINT NOT NULL DEFAULT 0, USECONDVALUE BIGINT NOT NULL DEFAULT 0,
  NE_INDICATOR_GRP_ID BIGINT NOT NULL,              -- the group's id at the NE manager
  PERIOD_LIST TEXT NOT NULL DEFAULT '', EXTRA_TEXT TEXT NOT NULL DEFAULT '',
  PRIMARY KEY (DEV_TYPE_ID, INDICATOR_GRP_ID, VERSION_IDS, OS_VERSION)
);

-- IPFPM: MIB tables to write for a device, ordered by PDU_SORT_NUM, ADAPT_PRIORITY descending, MIB_TABLE_ID
CREATE TABLE TDT_IPFPM_BASE_CONFIG_ADAPT (
  DEV_TYPE_ID         INTEGER NOT NULL,
  ROLE                INTEGER NOT NULL,             -- 0 flow detection, 1 to 6 base configuration
  OPERATION_TYPE      INTEGER NOT NULL,             -- 1 create, 5 delete, 6 change, 7 query
  SCENE               INTEGER NOT NULL DEFAULT -1,  -- -1 any, 4 flow detection
  OS_VERSION          TEXT    NOT NULL,             -- regular expression, or a text with 'Section='
  MIB_TABLE_ID        INTEGER NOT NULL,             -- -1: nothing for this device
  PDU_SORT_NUM        INTEGER NOT NULL DEFAULT 1,
  ADAPT_PRIORITY      INTEGER NOT NULL DEFAULT 1,
  IS_MULTI_MIB_TABLE  INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (DEV_TYPE_ID, ROLE, OPERATION_TYPE, SCENE, OS_VERSION, PDU_SORT_NUM, MIB_TABLE_ID)
);
CREATE TABLE TDT_IPFPM_PM_CONFIG_ADAPT (
  DEV_TYPE_ID INTEGER NOT NULL, MONITOR_TYPE INTEGER NOT NULL, SCENE INTEGER NOT NULL, OS_VERSION TEXT NOT NULL,
  MIB_TABLE_ID INTEGER NOT NULL, PDU_SORT_NUM INTEGER NOT NULL DEFAULT 1, ADAPT_PRIORITY INTEGER NOT NULL DEFAULT 1,
  PRIMARY KEY (DEV_TYPE_ID, MONITOR_TYPE, SCENE, OS_VERSION, PDU_SORT_NUM, MIB_TABLE_ID)
);
CREATE TABLE TDT_IPFPM_SLA_PARAM (                  -- the MIB objects of those tables
  MibTableID     INTEGER NOT NULL, AttrID INTEGER NOT NULL,
  AttrRole       INTEGER NOT NULL DEFAULT 1,        -- 1 column, 2 index, 3 row status or enable
  OID            TEXT    NOT NULL,                  -- without instance
  DataType       INTEGER NOT NULL,                  -- 1 text, 2 and 3 Integer32, 4 IpAddress, 5 OID, 6 MAC, 8 Gauge32,
                                                    -- 10 secret
  DefaultValue   TEXT    NOT NULL DEFAULT '',
  AttrKey        TEXT    NOT NULL DEFAULT '',       -- key of the value in the request
  VbOrderNum     INTEGER NOT NULL DEFAULT 1,
  IsMultiSetOID  INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (MibTableID, AttrID)
);

-- ---------- Settings, inventory and other tables of the platform ------------------------------------------------

-- Settings in the database. Without a row, the default in the program applies. Operators can change them; they are read
-- with getKwtsConfigValueFromDB and getKwtsConfigIntValueFromDB.
CREATE TABLE PMS_CONFIG (
  SECTION    TEXT NOT NULL,                         -- 'PM', 'PM_COLLECT_CORE', 'TRANS'
  CFG_KEY    TEXT NOT NULL,
  CFG_VALUE  TEXT NOT NULL,
  PRIMARY KEY (SECTION, CFG_KEY)
);

-- Named numbers: counters, which are increased in one statement, and fixed ids.
-- 'LogicID', 'GtpFlowIdentifyInstID' (getMaxId); 'UniqueNMSId', which is inserted once; 'Upgrade', the last upgrade
-- script that was run.
CREATE TABLE PMS_ID_VALUE (ID_NAME TEXT NOT NULL PRIMARY KEY, ID_VALUE BIGINT NOT NULL);

-- All tables that are created at run time, except temporary ones.
CREATE TABLE PMS_PARTITION_POLICY (
  TABLE_NAME        TEXT      NOT NULL PRIMARY KEY,
  DB_NAME           TEXT      NOT NULL DEFAULT 'PMDataDB',
  TABLE_TYPE        INTEGER   NOT NULL,             -- 1 raw, 2 peak, 3 aggregated, 4 maximum, 5 minimum, 6 negative
                                                    -- periods, 9 mend reason, 10 threshold alarms
  INDICATOR_GRP_ID  BIGINT    NOT NULL DEFAULT 0,
  PERIOD_MINUTES    INTEGER   NOT NULL DEFAULT -1,
  BEGIN_TIME        TIMESTAMP NOT NULL,
  END_TIME          TIMESTAMP NOT NULL DEFAULT '2037-01-01 12:00:00', -- in use
  IS_UPGRADED       INTEGER   NOT NULL DEFAULT 0    -- 1: created before an upgrade added columns
);
CREATE INDEX PMS_PARTITION_POLICY_GRP ON PMS_PARTITION_POLICY (INDICATOR_GRP_ID, PERIOD_MINUTES, TABLE_TYPE);

-- The device inventory. CDeviceAdapterInterfaces and the simulated NE managers and inventory service read it.
CREATE TABLE INV_DEVICE (
  DEV_ID            BIGINT  NOT NULL PRIMARY KEY,   -- NE id; native id 'NE=<id>'
  DEV_TYPE_ID       INTEGER NOT NULL,
  DEV_VERSION_ID    BIGINT  NOT NULL DEFAULT 0,
  DETAIL_VERSION    TEXT    NOT NULL DEFAULT '',
  DEV_NAME          TEXT    NOT NULL,
  IP_ADDR           TEXT    NOT NULL, SUBNET_MASK TEXT NOT NULL DEFAULT '', MAC_ADDR TEXT NOT NULL DEFAULT '',
  PORT              INTEGER NOT NULL DEFAULT 0,
  PROTOCOL          INTEGER NOT NULL DEFAULT 0,     -- with IS_GATEWAY of the account determines proxy collection
  NE_MGR_PROC       INTEGER NOT NULL DEFAULT 126,   -- process of the NE manager that owns the device
  PM_MODE           INTEGER NOT NULL DEFAULT 2,     -- Y.1731: 1 enabled, 2 not
  AS_NUMBER         BIGINT  NOT NULL DEFAULT 0,
  TIME_ZONE         TEXT    NOT NULL DEFAULT '',    -- 'CET-1CEST,M3.5.0,M10.5.0/3'; '' = the server's
  INTERNAL_TYPE_ID  INTEGER, INTERNAL_VERSION TEXT  -- internal device
);
CREATE INDEX INV_DEVICE_IP   ON INV_DEVICE (IP_ADDR);
CREATE INDEX INV_DEVICE_TYPE ON INV_DEVICE (DEV_TYPE_ID, DEV_VERSION_ID);

-- SNMP parameters. Secrets are encrypted by the platform.
CREATE TABLE INV_SNMP_PARA (
  DEV_ID               BIGINT  NOT NULL PRIMARY KEY,
  VERSION              INTEGER NOT NULL,            -- 0 v1, 1 v2c, 3 v3
  GET_COMMUNITY        TEXT    NOT NULL DEFAULT '', SET_COMMUNITY TEXT NOT NULL DEFAULT '', -- secret
  PORT                 INTEGER NOT NULL DEFAULT 161,
  STATUS_POLL_INTERVAL INTEGER NOT NULL DEFAULT 0, CONF_POLL_INTERVAL INTEGER NOT NULL DEFAULT 0,
  TIMEOUT              INTEGER NOT NULL DEFAULT 3,  -- seconds
  RETRIES              INTEGER NOT NULL DEFAULT 2,
  USE_GET_BULK         INTEGER NOT NULL DEFAULT 0, MIN_REPEAT INTEGER NOT NULL DEFAULT 0,
  MAX_REPEAT INTEGER NOT NULL DEFAULT 0,
  USER_NAME TEXT NOT NULL DEFAULT '', CONTEXT_NAME TEXT NOT NULL DEFAULT '', CONTEXT_ID TEXT NOT NULL DEFAULT '',
  AUTH_PROTOCOL        INTEGER NOT NULL DEFAULT 1,  -- 1 none, 2 MD5, 3 SHA-1, 4 to 7 SHA-224 to SHA-512
  AUTH_PWD             TEXT    NOT NULL DEFAULT '', -- secret
  PRIV_PROTOCOL        INTEGER NOT NULL DEFAULT 1,  -- 1 none, 2 DES, 4 AES-128, 20 AES-192, 21 AES-256;
                                                    -- rejected: 3 3DES, 9 IDEA
  PRIV_PWD             TEXT    NOT NULL DEFAULT '', -- secret
  LOCATION TEXT NOT NULL DEFAULT '', ENGINE_ID TEXT NOT NULL DEFAULT ''
);

-- Device accounts: management channel and file transfer.
CREATE TABLE INV_DEV_ACCESS (
  DEV_ID          BIGINT  NOT NULL PRIMARY KEY,
  IS_GATEWAY      INTEGER NOT NULL DEFAULT 0,
  GATEWAY_DEV_ID  BIGINT  NOT NULL DEFAULT 0,
  LOGIN_USER      TEXT    NOT NULL DEFAULT '', LOGIN_PWD TEXT NOT NULL DEFAULT '',   -- secret
  FTP_PROTOCOL    INTEGER NOT NULL DEFAULT 1,       -- iProctocolType: 0 FTP, otherwise SFTP
  FTP_USER        TEXT    NOT NULL DEFAULT '', FTP_PWD   TEXT NOT NULL DEFAULT ''    -- secret
);

-- Ports, links and other objects of the inventory service, and the resources for getResIdbyIndex.
CREATE TABLE INV_OBJECT (
  OBJ_CLASS   TEXT   NOT NULL,                      -- 'FixedNetworkLTP', 'FixedNetworkLink', 'IGPLink', ...
  RES_ID      TEXT   NOT NULL,
  DEV_ID      BIGINT NOT NULL DEFAULT 0,            -- the NE that holds it; a link's A end
  ATTRIBUTES  TEXT   NOT NULL,                      -- JSON object, names as the service answers them: {"nativeId": ...,
                                                    -- "name": ...}
  PRIMARY KEY (OBJ_CLASS, RES_ID)
);
CREATE INDEX INV_OBJECT_DEV ON INV_OBJECT (DEV_ID);

-- Devices that a user may manage (ZarvoGetMngDevice); device 0 = all. Administrators need no row.
CREATE TABLE PLT_USER_DEVICE (USER_ID INTEGER NOT NULL, DEV_ID BIGINT NOT NULL, PRIMARY KEY (USER_ID, DEV_ID));
