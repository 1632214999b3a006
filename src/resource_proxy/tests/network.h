/*
 * Fills a test database with the devices, user rights, ports, links and end points that the
 * resource tests query. A test creates one Network object, whose constructor sends a single SQL
 * text to run; afterwards the test may call run again to add rows of its own. The rows are tied
 * together by plain text: a link names its NEs as "NE=12" and its ports by RES_ID, such as p12, so
 * an ID that is changed in one row must be changed in the rows that refer to it.
 */
#pragma once

// Links of every kind between NE-12 and NE-13; user 7 only manages NE-12, user 1 all devices.
#include "dbgate/testing/installation.h"

struct Network : TestInstallation {
    // The base class is constructed first, so run can already be used here. The raw literal ends
    // at the first closing parenthesis that is followed by a double quote, so the SQL must not
    // contain that pair.
    Network() {
        // Rows to know before editing: l3 starts at NE-14, whose type 300 gets no indicators here.
        // l5 ends at NE=99, which has no device row, and its far port is empty; l6 lacks the key
        // for the far port. i2 has a near address that differs from that of its port p12, while i1
        // agrees with it. The bandwidth of l2 is not a number, and the AS number of NE-13 does not
        // fit a signed 32-bit integer. User 7 is also given device 90.
        run(R"(
INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES
  (300, 'Old router', 'Router'), (9999, 'Outside switch', ''), (256, 'Outside router', '');
INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (9999, 4, 'os4');
INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES
  (30, 1030, 'IP links'), (31, 1031, 'L2 links'), (50, 1050, 'Virtual links');
INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA) VALUES
  (100, 3001, 1, 30, 'x'), (100, 3002, 1, 30, 'x'), (100, 3101, 1, 31, 'x'), (100, 5001, 1, 50, 'x');
INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR, MAC_ADDR, AS_NUMBER) VALUES
  (13, 100, 1, 'V1.3', 'NE-13', '10.0.0.13', '00-13', 4200000000), (14, 300, 1, '', 'NE-14', '10.0.0.14', '', 0),
  (90, 9999, 4, '', 'Edge_a', '10.0.0.90', '', 0), (91, 9999, 4, '', 'Edge-b', '', '', 0),
  (92, 256, 0, '', 'Core', '10.0.0.92', '', 0);
INSERT INTO PLT_USER_DEVICE VALUES (7, 12), (7, 90);
INSERT INTO PMS_Y1731_RESOURCE (NE_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, SUB_TYPE) VALUES
  (12, 'NE=12,MEP=1', 5, 'MEP 1', 5), (12, 'NE=12,MEP=2', 5, '', 5), (13, 'NE=13,MEP=1', 5, 'MEP 3', 5),
  (12, 'NE=12,MEP=7', 6, 'MEP 7', 6);
INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
  ('FixedNetworkLTP', 'p12', 12, '{"name": "GE0/0/1", "nativeId": "NE=12,VR=5,PORT=1", "neNativeId": "NE=12", "portIndex": 17,
    "IP.addrv4": "192.0.2.1/24", "IP.addrv6": "2001:db8::1  ", "description": "to Ulm", "bandwidth": 2.5}'),
  ('FixedNetworkLTP', 'p13', 13, '{"name": "GE0/0/1", "nativeId": "NE=13,VR=0,PORT=1", "neNativeId": "NE=13", "portIndex": 12,
    "IP.addrv4": "192.0.2.2", "IP.addrv6": "fe80::1", "description": "to Bonn"}'),
  ('FixedNetworkLink', 'l1', 12, '{"typeId": 204, "nativeId": "a:77:b", "name": "Ulm-Bonn", "operateState": 0, "bandwidth": 100,
    "refAEndNE": "NE=12", "refZEndNE": "NE=13", "aEndME": "NE=12", "zEndME": "NE=13", "refAEndLTP": "p12", "refZEndLTP": "p13",
    "IP.aEndIP": "192.0.2.1", "IP.zEndIP": "192.0.2.2"}'),
  ('FixedNetworkLink', 'l2', 13, '{"typeId": 204, "nativeId": "a:78:b", "name": "Bonn-Ulm", "operateState": 1, "bandwidth": "much",
    "refAEndNE": "NE=13", "refZEndNE": "NE=12", "aEndME": "NE=13", "zEndME": "NE=12", "refAEndLTP": "p13", "refZEndLTP": "p12"}'),
  ('FixedNetworkLink', 'l3', 14, '{"typeId": 204, "nativeId": "old", "refAEndNE": "NE=14", "refZEndNE": "NE=12",
    "aEndME": "NE=14", "zEndME": "NE=12", "refAEndLTP": "p12", "refZEndLTP": "p12"}'),
  ('FixedNetworkLink', 'l4', 12, '{"typeId": 105, "nativeId": "layer2", "name": "L2", "refAEndNE": "NE=12", "refZEndNE": "NE=13",
    "aEndME": "NE=12", "zEndME": "NE=13", "refAEndLTP": "p12", "refZEndLTP": "p13"}'),
  ('FixedNetworkLink', 'l5', 12, '{"typeId": 0, "nativeId": "virtual", "name": "V", "refAEndNE": "NE=12", "refZEndNE": "NE=99",
    "aEndME": "NE=12", "zEndME": "NE=99", "refAEndLTP": "p12", "refZEndLTP": ""}'),
  ('FixedNetworkLink', 'l6', 12, '{"typeId": 0, "nativeId": "half", "refAEndNE": "NE=12", "refZEndNE": "NE=13",
    "aEndME": "NE=12", "zEndME": "NE=13", "refAEndLTP": "p12"}'),
  ('IGPLink', 'i1', 12, '{"nativeId": "igp", "name": "IGP", "aEndME": "NE=12", "zEndME": "NE=13", "aEndLtpId": "p12",
    "zEndLtpId": "p13", "aEndIPv4": "192.0.2.1/24", "zEndIPv4": "192.0.2.2"}'),
  ('IGPLink', 'i2', 12, '{"nativeId": "elsewhere", "aEndME": "NE=12", "zEndME": "NE=13", "aEndLtpId": "p12",
    "zEndLtpId": "p13", "aEndIPv4": "198.51.100.1", "zEndIPv4": "192.0.2.2"}'),
  ('MEP', 'm12', 12, '{"mdName": "md", "maName": "ma", "mepID": 8, "ifLocal": "FALSE"}'),
  ('MEP', 'm13', 13, '{"mdName": "md", "maName": "ma", "mepID": 8, "ifName": "GE0/0/1", "ifLocal": "TRUE"}');
)");
    }
};
