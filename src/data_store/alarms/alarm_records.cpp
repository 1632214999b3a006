#include "data_store/alarms/alarm_records.h"
#include "common/result_codes.h"
#include "data_store/query.h"
#include "data_store/resources/logic_ids.h"
#include "pm_common/database.h"
#include "typereflect/Value.h"
#include <map>

namespace {

enum { TCA_ALARM = 1, TREND_ALARM = 2 };

double numberIn(const std::string& value) { return refl::CValue(value).as<double>(); }

struct ClosedAlarm { // the members have the names of the columns
    std::string RES_ID;
    int GRANULARITY = 0;
    u32 INDICATOR_GRP_ID = 0, INDICATOR_ID = 0;
    bool IS_HIGH = false;
    int ALARM_LEVEL = 0;
    refl::CDateTime RAISED_TIME, CLEARED_TIME;
    double CLEAR_VALUE = 0;
    u32 QORVANE_CLEAR_ALARM_ID = 0;
    long LOGIC_ID = -1; // set when it is needed
};
using ClosedAlarms = std::vector<ClosedAlarm>;

ClosedAlarms closedNow(const std::list<StructTCAAlarmInfo>& records) {
    const refl::CDateTime now;
    ClosedAlarms alarms;
    alarms.reserve(records.size());
    for (const StructTCAAlarmInfo& record : records) {
        const auto& key = record.stAlarmKey;
        if (!record.alarmTime.isValid()) {
            LogProcess::Warn("Raised Alarm ResId = " + key.strResID +
                             " ,Granularity = " + std::to_string(key.nGranularity) +
                             " ,Indicator Group id = " + std::to_string(key.ulIndiGroupID) +
                             "  Indicator Id = " + std::to_string(key.ulIndicatorID) + ", Raise Time - ");
            continue;
        }
        alarms.push_back({.RES_ID = key.strResID,
                          .GRANULARITY = key.nGranularity,
                          .INDICATOR_GRP_ID = key.ulIndiGroupID,
                          .INDICATOR_ID = key.ulIndicatorID,
                          .IS_HIGH = key.bIsHighTrigger,
                          .ALARM_LEVEL = record.alarmLevel,
                          .RAISED_TIME = record.alarmTime,
                          .CLEARED_TIME = now,
                          .CLEAR_VALUE = numberIn(record.strIndicatorValue),
                          .QORVANE_CLEAR_ALARM_ID = record.ulQorvaneAlarmId});
    }
    return alarms;
}

// Alarms whose resource has no logic id are skipped.
Result addLogicIds(ClosedAlarms& alarms) {
    CLogicIdInfo& cache = CLogicIdInfo::getInstance();
    std::map<u32, std::vector<std::size_t>> byGroup;
    for (std::size_t i = 0; i < alarms.size(); ++i) byGroup[alarms[i].INDICATOR_GRP_ID].push_back(i);
    for (const auto& [group, places] : byGroup) {
        std::vector<std::string_view> resIds;
        for (const std::size_t i : places) resIds.push_back(alarms[i].RES_ID);
        std::vector<long> logicIds(places.size(), -1);
        long resTypeId = 0;
        u32 code = cache.getResTypeIDByIndiGroupID(group, resTypeId);
        if (code == rc::Ok) code = cache.getPresentLogicIds(resIds, resTypeId, logicIds);
        if (code != rc::Ok && code != rc::Failed) return code;
        for (std::size_t i = 0; i < places.size(); ++i) alarms[places[i]].LOGIC_ID = logicIds[i];
    }
    std::erase_if(alarms, [](const ClosedAlarm& alarm) {
        if (alarm.LOGIC_ID != -1) return false;
        LogProcess::Error(rc::Failed, " Failed to get the logic id Based on the resource id " + alarm.RES_ID);
        return true;
    });
    return rc::Ok;
}

// Creates the work table and fills it.
dao::CExecStatus createTCATempTable(const ClosedAlarms& alarms, const std::string& table, dao::CSqlSession& session) {
    auto status = session.ExecAnySql_Impl("CDBTCATableInterfaceDAO::createTCATempTable__JoinSql", {dao::CParam(table)});
    if (status.GetErrCode() == 0)
        status =
            session.ExecAnySql_Impl("CDBTCATableInterfaceDAO::createTCATempTable__JoinSql_2", {dao::CParam(table)});
    if (status.GetErrCode() == 0)
        status = session.Insert("CDBTCATableInterfaceDAO::createTCATempTable__WrapSql",
                                {{"strTCATmpTableName", table}, {"alarms", alarms}});
    return status;
}

dao::CExecStatus updateTCAAlarmTable(const std::string& workTable, const std::string& activeTable,
                                     dao::CSqlSession& session) {
    return session.Update("CDBTCATableInterfaceDAO::updateTCAAlarmTable__JoinSql",
                          {{"strActiveTable", activeTable}, {"strTCATempTableName", workTable}});
}

} // namespace

namespace CDBTCATableInterface {

Result updateTCADataToDB(const std::list<StructTCAAlarmInfo>& records, const std::string& activeTable) {
    if (activeTable.empty()) return rc::NoAlarmTable;
    ClosedAlarms alarms = closedNow(records), failed;
    if (const u32 code = addLogicIds(alarms)) return code;
    dao::CSqlSession session;
    return writeAll(alarms, failed, rc::StatementFailed, [&](const ClosedAlarms& part) {
        return session.Update("CDBTCATableInterfaceDAO::updateTCADataToDB__WrapSql",
                              {{"strActiveTable", activeTable}, {"alarms", part}});
    });
}

Result updateTCADataToDBBulk(const std::list<StructTCAAlarmInfo>& records, const std::string& activeTable) {
    if (records.empty()) {
        LogProcess::Warn("Empty input list");
        return rc::Failed;
    }
    std::string workTable;
    CPMSCommonFunctions::generateTmpTableName(workTable, "TMP_TCA_");
    dao::CSqlSession session;
    auto status = createTCATempTable(closedNow(records), workTable, session);
    if (status.GetErrCode() != 0)
        LogProcess::Info("failed to create Temp Table for update alarm: " + status.GetErrText());
    else if (status = updateTCAAlarmTable(workTable, activeTable, session); status.GetErrCode() != 0)
        LogProcess::Info("failed to update Alarm tca table: " + status.GetErrText());
    CPMSCommonFunctions::dropTable(workTable, session);
    return codeOf(status);
}

Result singleInsertTCAInfo(const std::list<StructTCAAlarmInfo>& records, const std::vector<long>& logicIds,
                           const std::vector<long>& resTypeIds, const std::string& activeTable,
                           dao::CSqlSession& session) {
    struct RaisedAlarm {
        long LOGIC_ID, PMS_RES_TYPE_ID;
        std::string RES_ID;
        int GRANULARITY;
        u32 INDICATOR_GRP_ID, INDICATOR_ID;
        bool IS_HIGH;
        int ALARM_LEVEL, ALARM_TYPE;
        double TRIGGER_VALUE;
        refl::CDateTime RAISED_TIME;
        u32 QORVANE_RAISE_ALARM_ID;
    };
    const refl::CDateTime now;
    std::vector<RaisedAlarm> alarms;
    std::size_t i = 0;
    for (const StructTCAAlarmInfo& record : records) {
        const std::size_t place = i++;
        if (logicIds[place] == 0) continue;
        const auto& key = record.stAlarmKey;
        if (!record.alarmTime.isValid()) LogProcess::Warn("Invalid Date Given in the request2");
        alarms.push_back({logicIds[place], resTypeIds[place], key.strResID, key.nGranularity, key.ulIndiGroupID,
                          key.ulIndicatorID, key.bIsHighTrigger, record.alarmLevel,
                          key.bIsTrendAlarm ? TREND_ALARM : TCA_ALARM, numberIn(record.strIndicatorValue),
                          record.alarmTime.isValid() ? record.alarmTime : now, record.ulQorvaneAlarmId});
    }
    const auto status = session.Insert("CDBTCATableInterfaceDAO::singleInsertTCAInfo__WrapSql",
                                       {{"strActiveTable", activeTable}, {"alarms", alarms}});
    if (status.GetErrCode() != 0) LogProcess::Error(codeOf(status), status.GetErrText());
    return codeOf(status);
}

} // namespace CDBTCATableInterface
