-- name: updateInstAlarmStatus__WrapSql
-- {strSVMonInstTBLName} = PMS_SV_100_MONINST
SELECT ALARM_STATUS FROM {PMSDBName}.{strSVMonInstTBLName} WHERE LOGIC_ID = :lResLogicID

-- Compares and writes in one statement, because two alarms may be raised at the same time.
-- name: updateInstAlarmStatus__WrapSql_2
-- {strSVMonInstTBLName} = PMS_SV_100_MONINST
UPDATE {PMSDBName}.{strSVMonInstTBLName} SET ALARM_STATUS = :usResAlarmStatus
 WHERE LOGIC_ID = :lResLogicID AND (ALARM_STATUS = 0 OR ALARM_STATUS >= :usResAlarmStatus)

-- name: clearInstAlarmStatus__WrapSql
-- {strSVMonInstTBLName} = PMS_SV_100_MONINST
-- {strActiveTCATable} = TCA_ALARM_20000
UPDATE {PMSDBName}.{strSVMonInstTBLName}
   SET ALARM_STATUS = COALESCE((SELECT NULLIF(MIN(ALARM_LEVEL), 0) FROM {PMDataDBName}.{strActiveTCATable}
                                 WHERE LOGIC_ID = :lResLogicID AND CLEARED_TIME IS NULL), :none)
 WHERE LOGIC_ID = :lResLogicID

-- name: getAlarmStatusForInstance__WrapSql
-- {strSVMonInstTBLName} = PMS_SV_100_MONINST
SELECT ALARM_STATUS FROM {PMSDBName}.{strSVMonInstTBLName} WHERE MONITOR_INST_ID = :ulInstanceID
