/*
 * Extends the common test database by one SQL script, which runs after the base class has been
 * constructed. The tests take many of their expected values from these rows, so a changed row
 * usually needs a changed test.
 */
#pragma once

#include "dbgate/testing/installation.h"

// Has a second device type, whose capabilities depend on version and group, and a device of this type in another time
// zone.
class PmInstallation : public TestInstallation {
public:
    explicit PmInstallation(Database product = Database::Sqlite) : TestInstallation(product) {
        // An empty version, group 0 and period 0 make a row general: it applies where no more
        // specific row does. Of the bulk attributes, V8.2.1 with group 81 and 15 minutes fits all
        // four rows, and the last one is the most specific. The highest possible device ID is used
        // on purpose, as it doesn't fit into a signed 32-bit integer.
        run(R"(
INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME, IS_QLT5400, PERIOD_SUPPORT) VALUES
  (200, 'K8 router', 'K8TRANS', 1, 1);
INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME, SYS_OID) VALUES (200, 3, 'V8', '1.3.6.1.4.1.1');
INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID, COLLECT_METHOD) VALUES
  (200, 'V8.*', 0, 1), (200, 'V8.*', 7, 2);
INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, TASK_TYPE, BITS_TYPE) VALUES
  (81, 100, 'SDH', 6, 0), (82, 100, 'RMON', 7, 0), (83, 100, 'Clock', 0, 3);
INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME, IS_UPGRADE_ADDED) VALUES
  (8201, 82, 'Packets', 'I8201', 1);
INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTOR_TYPE, PROTOCOL_TYPE) VALUES
  (200, '', 0, 0, 1, 3), (200, '', 81, 0, 2, 1), (200, '', 81, 15, 3, 1), (200, 'Section=8.2,', 81, 15, 4, 1);
INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, OS_VERSION, INDICATOR_GRP_ID, FORMULA, PRIORITY) VALUES
  (200, 8201, 7, '', 82, 'x', 1), (200, 8202, 2, 'V8.*', 82, 'x', 2), (200, 8203, 1, '', 81, 'x', 1),
  (200, 8204, 2, '', 83, 'no_support', 1);
INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR, TIME_ZONE, AS_NUMBER) VALUES
  (4294967295, 200, 3, 'V8.2.1', 'NE-max', '10.0.0.9', 'JST-9', 65001);
)");
    }
};
