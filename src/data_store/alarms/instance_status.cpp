#include "data_store/alarms/instance_status.h"
#include "common/result_codes.h"
#include "data_store/query.h"
#include "data_store/resources/logic_ids.h"
#include "data_store/tables/alarm_tables.h"
#include "pm_common/failure.h"

namespace {

// Calls write(table of the instances, logic id, alarm) for each alarm.
template <class Write> u32 forEachAlarm(const std::list<StructTCAAlarmInfo>& alarms, const Write& write) {
    CLogicIdInfo& cache = CLogicIdInfo::getInstance();
    u32 code = rc::Ok;
    for (const StructTCAAlarmInfo& alarm : alarms) {
        long resTypeId = 0, logicId = -1;
        code = cache.getResTypeIDByIndiGroupID(alarm.stAlarmKey.ulIndiGroupID, resTypeId);
        if (code == rc::Ok) code = cache.updateLogicIdByResID(alarm.stAlarmKey.strResID, resTypeId, logicId);
        if (code != rc::Ok) continue;
        const dao::CExecStatus status =
            write(CDBTCATableInterface::getSVMonInstTableName(u32(resTypeId)), logicId, alarm);
        code = codeOf(status);
        if (code != rc::Ok) LogProcess::Error(code, status.GetErrText());
    }
    return code;
}

} // namespace

namespace CDBTCATableInterface {

Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>& raised) {
    dao::CSqlSession session;
    return forEachAlarm(raised, [&](const std::string& table, long logicId, const StructTCAAlarmInfo& alarm) {
        const refl::CGnlClass params{
            {"strSVMonInstTBLName", table}, {"lResLogicID", logicId}, {"usResAlarmStatus", alarm.alarmLevel}};
        const auto status = session.Update("CDBTCATableInterfaceDAO::updateInstAlarmStatus__WrapSql_2", params);
        if (status.GetErrCode() == 0 && status.GetRowsDone() == 0 && LogProcess::isWarnEnabled())
            query(session, "CDBTCATableInterfaceDAO::updateInstAlarmStatus__WrapSql", params, [&](int current) {
                LogProcess::Warn("Current AlarmLevel:" + std::to_string(current) +
                                 ",new AlarmLevel:" + std::to_string(alarm.alarmLevel) +
                                 ",Logic_ID:" + std::to_string(logicId) + ".No need to update Alarm Status.");
            });
        return status;
    });
}

Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>& cleared) {
    dao::CSqlSession session;
    std::string activeTable;
    u32 code = getActualTableForTCAlarm(session, activeTable);
    if (code == rc::Ok && activeTable.empty()) code = rc::NoAlarmTable;
    if (code != rc::Ok) return failure(code, " get active tca alarm table failed.");
    return forEachAlarm(cleared, [&](const std::string& table, long logicId, const StructTCAAlarmInfo&) {
        return session.Update("CDBTCATableInterfaceDAO::clearInstAlarmStatus__WrapSql",
                              {{"strSVMonInstTBLName", table},
                               {"strActiveTCATable", activeTable},
                               {"lResLogicID", logicId},
                               {"none", NO_OPEN_ALARM}});
    });
}

u32 getAlarmStatusForInstance(int& status, const std::string& instanceTable, u32 instanceId,
                              dao::CSqlSession& session) {
    int found = 0;
    const u32 code = query(session, "CDBTCATableInterfaceDAO::getAlarmStatusForInstance__WrapSql",
                           {{"strSVMonInstTBLName", instanceTable}, {"ulInstanceID", instanceId}},
                           [&](int current) { found = current; }, {.failed = {rc::StatementFailed, Say::Error}});
    if (code == rc::Ok) status = found;
    return code;
}

std::string getSVMonInstTableName(u32 resTypeId) { return "PMS_SV_" + std::to_string(resTypeId) + "_MONINST"; }

} // namespace CDBTCATableInterface
