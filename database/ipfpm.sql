-- IP flow performance measurement (IPFPM): the MIB objects that the configurator writes and reads on the device of
-- seed.sql. Your own device types need similar rows, with the objects of their MIBs.

-- Device types and versions that support IPFPM have an indicator group of resource type 7200 or 7202.
INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (7200, 7200, 'IPFPM');
INSERT INTO TDT_DEVICE_TYPE_PROTOCOL (DEV_TYPE_ID, OS_VERSION, INDICATOR_GRP_ID) VALUES (100, '.*', 7200);

-- Devices without a version cannot be configured. Interfaces are found by their index.
UPDATE INV_DEVICE SET DETAIL_VERSION = 'V1.0' WHERE DEV_ID = 12;
INSERT INTO INV_OBJECT (OBJ_CLASS, RES_ID, DEV_ID, ATTRIBUTES) VALUES
  ('FixedNetworkLTP', 'NE=12,PORT=1', 12, '{"name": "eth0", "neNativeId": "NE=12", "portIndex": 1}');

-- The MIB tables of each operation, in the order in which they are written.
INSERT INTO TDT_IPFPM_BASE_CONFIG_ADAPT
  (DEV_TYPE_ID, ROLE, OPERATION_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID, PDU_SORT_NUM) VALUES
  (100, 1, 1, -1, '.*', 1, 1), -- create a measurement control point (MCP),
  (100, 1, 1, -1, '.*', 2, 2), -- with its key
  (100, 1, 5, -1, '.*', 3, 1), -- delete it
  (100, 0, 1,  4, '.*', 5, 1), -- flow detection: begin,
  (100, 0, 5,  4, '.*', 6, 1), -- end,
  (100, 0, 7,  4, '.*', 7, 1); -- query its result
INSERT INTO TDT_IPFPM_PM_CONFIG_ADAPT (DEV_TYPE_ID, MONITOR_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID) VALUES
  (100, 1, 1, '.*', 4); -- switch the measurement of a data collection point (DCP)

-- Their objects. The request contains the values with AttrKey as their key. The row status is 4 to create a row, 6 to
-- delete it.
INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, VbOrderNum, AttrRole, DataType, DefaultValue, OID, AttrKey) VALUES
  (1,  1,  1, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.1.1.8.1.1',       'zxIpfpmMcpInstId'),
  (1,  2,  2, 3,  2, '4', '1.3.6.1.4.1.32473.5.25.316.1.1.8.1.2',       ''),

  (2,  1,  1, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.1.1.7.1.1',       'zxIpfpmMcpAuthKeyId'),
  (2,  2,  2, 3,  2, '4', '1.3.6.1.4.1.32473.5.25.316.1.1.7.1.2',       ''),
  (2,  3,  3, 1, 10, '',  '1.3.6.1.4.1.32473.5.25.316.1.1.7.1.3',       'zxIpfpmMcpAuthKey'),

  (3,  1,  1, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.1.1.8.1.1',       'zxIpfpmMcpInstId'),
  (3,  2,  2, 3,  2, '6', '1.3.6.1.4.1.32473.5.25.316.1.1.8.1.2',       ''),

  (4,  1,  1, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.12.1.1',      'zxIpfpmDcpInstId'),
  (4,  2,  2, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.12.1.2',      'LossEnable'),
  (4,  3,  3, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.12.1.3',      'ForwardTlpId'),

  (5,  1,  1, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.1',      'zxGtpFlowIdentifyInstId'),
  (5,  2,  2, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.2',      'zxGtpFlowIdentifyInstIfIndex'),
  (5,  3,  3, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.3',      'zxGtpFlowIdentifyInstDirection'),
  (5,  4,  4, 3,  2, '4', '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.4',      ''),
  (5,  5,  5, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.5',      'zxGtpFlowIdentifyInstTimeRange'),
  (5,  6,  6, 1,  4, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.6',      'zxGtpFlowIdentifyInstInnerSourceIpAddress'),
  (5,  7,  7, 1,  4, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.7',      'zxGtpFlowIdentifyInstInnerDestIpAddress'),
  (5,  8,  8, 1,  4, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.8',      'zxGtpFlowIdentifyInstOuterSourceIpAddress'),
  (5,  9,  9, 1,  4, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.9',      'zxGtpFlowIdentifyInstOuterDestIpAddress'),

  (6,  1,  1, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.1',      'zxGtpFlowIdentifyInstId'),
  (6,  2,  2, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.2',      'zxGtpFlowIdentifyInstIfIndex'),
  (6,  3,  3, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.3',      'zxGtpFlowIdentifyInstDirection'),
  (6,  4,  4, 3,  2, '6', '1.3.6.1.4.1.32473.5.25.316.2.1.30.1.4',      ''),

  (7,  1,  1, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.1',      'zxGtpFlowIdentifyResultId'),
  (7,  2,  2, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.2',      'zxGtpFlowIdentifyResultIfIndex'),
  (7,  3,  3, 2,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.3',      'zxGtpFlowIdentifyResultDirection'),
  (7,  4,  4, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.4',      'zxGtpFlowIdentifyResultStat'),
  (7,  5,  5, 1,  4, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.5',      'zxGtpFlowIdentifyResultOuterDestIpAddress'),
  (7,  6,  6, 1,  4, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.6',      'zxGtpFlowIdentifyResultOuterSourceIpAddress'),
  (7,  7,  7, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.7',      'zxGtpFlowIdentifyResultOuterSourceIpPort'),
  (7,  8,  8, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.8',      'zxGtpFlowIdentifyResultOuterDestIpPort'),
  (7,  9,  9, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.9',      'zxGtpFlowIdentifyResultOuterIpProtocol'),
  (7, 10, 10, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.10',     'zxGtpFlowIdentifyResultOuterIpDscp'),
  (7, 11, 11, 1,  2, '',  '1.3.6.1.4.1.32473.5.25.316.2.1.31.1.11',     'zxGtpFlowIdentifyResultGtpTeId');
