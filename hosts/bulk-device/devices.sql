-- For demonstrations and tests, to be run after the seed data: devices that write statistics files, each with one
-- resource.
INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, PM_MODE) VALUES
  (13, 2390, 1, 'The DSLAM', '127.0.0.2', 0), (14, 1252, 1, 'The router', '127.0.0.3', 1);
INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT) VALUES (13, 1, 1161), (14, 1, 1161);
INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (13), (14);
INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, TDT_NAME, MIB_INDEX) VALUES
  (2, 'NE=13,LINE=1', 90060, 'line 1', 13, 6, 'ACCESS', '1'),
  (3, 'NE=14,MP=1', 90173, 'measurement point 1', 14, 1731, 'Router', '1');
UPDATE PMS_ID_VALUE SET ID_VALUE = 3 WHERE ID_NAME = 'LogicID';
