-- An instance of a network element, such as 'NE=12', applies to all its resources of this type.
-- name: GetResInfoByInstIDLstFromDB__WrapSql
SELECT RES_ID AS strResID, PMS_RES_TYPE_ID AS ulResTypeID
  FROM {PMSDBName}.PMS_MONITOR_INSTANCE WHERE MONITOR_INST_ID IN (:instIDLst...)
UNION
SELECT R.RES_ID, R.PMS_RES_TYPE_ID
  FROM {PMSDBName}.PMS_MONITOR_INSTANCE I
  JOIN {PMSDBName}.PMS_RESOURCE R
    ON R.NE_ID = CAST(SUBSTR(I.RES_ID, 4) AS BIGINT) AND R.PMS_RES_TYPE_ID = I.PMS_RES_TYPE_ID
 WHERE I.MONITOR_INST_ID IN (:instIDLst...) AND I.IS_NE_LEVEL = 1

-- name: GetResNameFromDB__WrapSql
SELECT RES_ID AS strResID, PMS_RES_TYPE_ID AS ulResTypeID, RES_NAME AS strResName
  FROM {PMSDBName}.PMS_RESOURCE
 WHERE (RES_ID, PMS_RES_TYPE_ID) IN (:resInfoLst.strResID, :resInfoLst.ulResTypeID...)

-- name: GetTCAInfoFromDB__WrapSql
-- {activeTCAAlarmTableName} = TCA_ALARM_20000
SELECT RES_ID AS strResID, PMS_RES_TYPE_ID AS ulResTypeID, INDICATOR_ID AS ulIndicatorID, GRANULARITY AS nGranularity,
       ALARM_LEVEL AS nAlarmLevel, IS_HIGH AS bIsHighTrigger
  FROM {PMDataDBName}.{activeTCAAlarmTableName}
 WHERE (RES_ID, PMS_RES_TYPE_ID) IN (:resInfoLst.strResID, :resInfoLst.ulResTypeID...) AND CLEARED_TIME IS NULL

-- name: GetIndiNameFromDB__WrapSql
SELECT INDICATOR_ID, INDICATOR_NAME FROM {PMSDBName}.TDT_INDICATOR WHERE INDICATOR_ID IN (:indicatorIdLst...)

-- name: loadIndiIDALarmIDMap__WrapSql
SELECT INDICATOR_ID, ALARM_ID FROM {PMSDBName}.TDT_INDICATOR WHERE ALARM_ID IS NOT NULL

-- Only deletes alarms that were sent, not those that were raised since.
-- name: DeleteTCAAlarmData__WrapSql
-- {activeTCAAlarmTableName} = TCA_ALARM_20000
DELETE FROM {PMDataDBName}.{activeTCAAlarmTableName}
 WHERE RES_ID = :alarms.strResID AND PMS_RES_TYPE_ID = :alarms.ulResTypeID AND INDICATOR_ID = :alarms.ulIndicatorID
   AND GRANULARITY = :alarms.nGranularity AND ALARM_LEVEL = :alarms.nAlarmLevel AND IS_HIGH = :alarms.bIsHighTrigger
   AND CLEARED_TIME IS NULL

-- name: ClearInstSVAlarmStatus__WrapSql
-- {svMonInstTBLName} = PMS_SV_100_MONINST
UPDATE {PMSDBName}.{svMonInstTBLName} SET ALARM_STATUS = :instAlarmStatus
 WHERE LOGIC_ID IN (SELECT LOGIC_ID FROM {PMSDBName}.PMS_RESOURCE
                     WHERE PMS_RES_TYPE_ID = :resTypeId AND RES_ID IN (:resIdLst...))
