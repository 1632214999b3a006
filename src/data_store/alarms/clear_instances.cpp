#include "data_store/alarms/clear_instances.h"
#include "data_store/alarms/instance_status.h"
#include "data_store/query.h"
#include "data_store/resources/resource_info.h"
#include "data_store/tables/alarm_tables.h"
#include "pm_common/devices.h"
#include "pm_common/inventory.h"
#include "pm_common/settings.h"
#include <algorithm>
#include <json/json.h>
#include <map>
#include <span>

namespace {

constexpr std::size_t REQUEST_ALARMS = 1000;
constexpr const char* FAULT_SERVICE = "/rest/fault/v1/alarms";
constexpr int FAULT_SERVICE_SECONDS = 60;

struct StructTCAClearInfo { // an open alarm; they are sent in this order
    std::string strResID;
    u32 ulResTypeID = 0;
    int nGranularity = 0;
    u32 ulIndicatorID = 0;
    int nAlarmLevel = 0;
    bool bIsHighTrigger = false;
    std::string strResName, strIndiName;
    friend auto operator<=>(const StructTCAClearInfo&, const StructTCAClearInfo&) = default;
};
using Resources = std::vector<structResInfo>;
using Alarms = std::vector<StructTCAClearInfo>;

u32 GetResInfoByInstIDLstFromDB(dao::CSqlSession& session, const std::list<u32>& instanceIds, Resources& resources) {
    return query(session, "CDBTCATableInterfaceDAO::GetResInfoByInstIDLstFromDB__WrapSql", {{"instIDLst", instanceIds}},
                 [&](structResInfo resource) { resources.push_back(std::move(resource)); },
                 {.failed = {rc::StatementFailed, Say::Error, "Cannot get resource info by instance id."},
                  .empty = {rc::NoRows, Say::Error, "Cannot get resource info from DB."}});
}

u32 GetResNameFromDB(dao::CSqlSession& session, Resources& resources) {
    Resources named;
    const u32 code = query(session, "CDBTCATableInterfaceDAO::GetResNameFromDB__WrapSql", {{"resInfoLst", resources}},
                           [&](structResInfo resource) { named.push_back(std::move(resource)); },
                           {.failed = {rc::StatementFailed, Say::Error, "Cannot get resource name."},
                            .empty = {rc::NoRows, Say::Error, "Cannot get resource name from DB."}});
    if (code == rc::Ok) resources = std::move(named);
    return code;
}

u32 GetTCAInfoFromDB(dao::CSqlSession& session, const std::string& activeTable, const Resources& resources,
                     Alarms& alarms) {
    return query(session, "CDBTCATableInterfaceDAO::GetTCAInfoFromDB__WrapSql",
                 {{"resInfoLst", resources}, {"activeTCAAlarmTableName", activeTable}},
                 [&](StructTCAClearInfo alarm) { alarms.push_back(std::move(alarm)); },
                 {.failed = {rc::StatementFailed, Say::Error, "Cannot get TCA info from DB."},
                  .empty = {rc::NoRows, Say::Warn, "No tca alarm data in DB."}});
}

void fillResourceNames(const Resources& resources, Alarms& alarms) {
    std::map<std::pair<std::string_view, u32>, const std::string*> names;
    for (const structResInfo& resource : resources)
        names.try_emplace({resource.strResID, resource.ulResTypeID}, &resource.strResName);
    for (StructTCAClearInfo& alarm : alarms) {
        const auto name = names.find({alarm.strResID, alarm.ulResTypeID});
        if (name != names.end())
            alarm.strResName = *name->second;
        else
            LogProcess::Warn("resName missing! resId is " + alarm.strResID + ", resTypeId is " +
                             std::to_string(alarm.ulResTypeID));
    }
}

u32 GetIndiNameFromDB(dao::CSqlSession& session, Alarms& alarms) {
    std::map<u32, std::string> names;
    for (const StructTCAClearInfo& alarm : alarms) names.try_emplace(alarm.ulIndicatorID);
    std::vector<u32> indicatorIds;
    for (const auto& [id, name] : names) indicatorIds.push_back(id);
    const u32 code =
        query(session, "CDBTCATableInterfaceDAO::GetIndiNameFromDB__WrapSql", {{"indicatorIdLst", indicatorIds}},
              [&](u32 id, std::string name) { names[id] = std::move(name); },
              {.failed = {rc::StatementFailed, Say::Error, "Get indicator name failed."},
               .empty = {rc::NoRows, Say::Error, "Cannot get indicator id from DB."}});
    for (StructTCAClearInfo& alarm : alarms) alarm.strIndiName = names[alarm.ulIndicatorID];
    return code;
}

u32 loadIndiIDALarmIDMap(dao::CSqlSession& session, std::map<u32, u32>& alarmIds) {
    return query(session, "CDBTCATableInterfaceDAO::loadIndiIDALarmIDMap__WrapSql", {},
                 [&](u32 indicatorId, u32 alarmId) { alarmIds.emplace(indicatorId, alarmId); });
}

std::string label(const char* key, const char* otherwise) {
    std::string text;
    return CPMSCommonFunctions::readResourceFile(key, text) == 0 ? text : otherwise;
}

std::string FormAlarmLocationText(const StructTCAClearInfo& alarm) {
    return label("PMS_ALARM_RES_NAME", "Resource Name") + "=" + alarm.strResName + ", " +
           label("PMS_ALARM_INDICATOR_NAME", "Indicator Name") + "=" + alarm.strIndiName + ", " +
           label("PMS_ALARM_GRANULARITY", "Granularity") + "=" + std::to_string(alarm.nGranularity) +
           label("PMS_ALARM_MINUTES", "Minutes") + ", " + label("PMS_ALARM_IS_HIGH_TRIGGER", "Threshold Type") + "=" +
           (alarm.bIsHighTrigger ? label("PMS_ALARM_HIGH_THRESHOLD", "High")
                                 : label("PMS_ALARM_LOW_THRESHOLD", "Low")) +
           ", " + label("PMS_ALARM_INDICATOR_ID", "Indicator ID") + "=" + std::to_string(alarm.ulIndicatorID);
}

Json::Value FormAlarmReqBody(std::span<const StructTCAClearInfo> alarms, const std::map<u32, u32>& alarmIds) {
    Json::Value body(Json::arrayValue);
    for (const StructTCAClearInfo& alarm : alarms) {
        u32 device = 0;
        std::string deviceName;
        CDeviceAdapterInterfaces::AdpFDN2DevID(alarm.strResID, device);
        CDeviceAdapterInterfaces::AdpDevID2FDN(device, deviceName);
        const auto alarmId = alarmIds.find(alarm.ulIndicatorID);
        Json::Value& record = body.append(Json::objectValue);
        record["category"] = 2;
        record["nativeMeDn"] = deviceName;
        record["nativeMoDn"] = alarm.strResID;
        record["originSystem"] = "PMS";
        record["originSystemType"] = "Fixed Network";
        record["originSystemId"] = "100";
        record["severity"] = alarm.nAlarmLevel;
        record["alarmGroupId"] = 0x0FFF3100;
        record["clearMatchStrategy"] = 4;
        record["moi"] = FormAlarmLocationText(alarm);
        record["alarmId"] = std::to_string(alarmId != alarmIds.end() ? alarmId->second : u32(alarm.nAlarmLevel) + 4096);
    }
    return body;
}

u32 clearAtFaultService(std::span<const StructTCAClearInfo> alarms, const std::map<u32, u32>& alarmIds) {
    constexpr int nothingToClear = 4;
    u32 code = rc::Ok;
    while (!alarms.empty()) {
        const auto part = alarms.first(std::min(alarms.size(), REQUEST_ALARMS));
        alarms = alarms.subspan(part.size());
        Json::Value answer;
        const int result = CPMSCommonFunctions::sendUrlbyIR("PUT", FAULT_SERVICE, answer,
                                                            FormAlarmReqBody(part, alarmIds), FAULT_SERVICE_SECONDS);
        if (result == 0 || result == nothingToClear) continue;
        LogProcess::Error(u32(result), std::string("[sendUrlbyIR] failed, url: ") + FAULT_SERVICE);
        code = rc::SendFailed;
    }
    return code;
}

Result DeleteTCAAlarmData(dao::CSqlSession& session, const std::string& activeTable, const Alarms& alarms) {
    const auto status = session.Delete("CDBTCATableInterfaceDAO::DeleteTCAAlarmData__WrapSql",
                                       {{"activeTCAAlarmTableName", activeTable}, {"alarms", alarms}});
    if (status.GetErrCode() != 0)
        LogProcess::Error(rc::StatementFailed, "Delete " + activeTable + " table failed! " + status.GetErrText());
    return codeOf(status);
}

Result UpdateSVAlarmStatus(dao::CSqlSession& session, const Alarms& alarms) {
    std::map<u32, std::vector<std::string>> resIds; // by resource type
    for (const StructTCAClearInfo& alarm : alarms) resIds[alarm.ulResTypeID].push_back(alarm.strResID);
    u32 code = rc::Ok;
    for (const auto& [resTypeId, ofType] : resIds) {
        const std::string table = CDBTCATableInterface::getSVMonInstTableName(resTypeId);
        const auto status = session.Update("CDBTCATableInterfaceDAO::ClearInstSVAlarmStatus__WrapSql",
                                           {{"svMonInstTBLName", table},
                                            {"instAlarmStatus", NO_OPEN_ALARM},
                                            {"resTypeId", resTypeId},
                                            {"resIdLst", ofType}});
        if (status.GetErrCode() == 0) continue;
        code = codeOf(status);
        LogProcess::Error(code, "Clear alarm status failed, table name is " + table + " " + status.GetErrText());
    }
    return code;
}

} // namespace

namespace CDBTCATableInterface {

Result ClearTCAAlarmByInstIDLst(const std::list<u32>& instanceIds) {
    dao::CSqlSession session;
    std::string activeTable;
    Resources resources;
    Alarms alarms;
    u32 code = GetResInfoByInstIDLstFromDB(session, instanceIds, resources);
    if (code == rc::Ok) code = GetResNameFromDB(session, resources);
    if (code == rc::Ok) code = getActualTableForTCAlarm(session, activeTable);
    if (code == rc::Ok) code = GetTCAInfoFromDB(session, activeTable, resources, alarms);
    if (code == rc::Ok) code = GetIndiNameFromDB(session, alarms);
    std::map<u32, u32> alarmIds; // without these ids, the fault service would keep alarms that are deleted here
    if (code == rc::Ok) code = loadIndiIDALarmIDMap(session, alarmIds);
    if (code != rc::Ok) return code;

    fillResourceNames(resources, alarms);
    std::ranges::sort(alarms);
    const auto [first, last] = std::ranges::unique(alarms);
    alarms.erase(first, last);

    const u32 sent = clearAtFaultService(alarms, alarmIds);
    code = DeleteTCAAlarmData(session, activeTable, alarms);
    if (code == rc::Ok) code = UpdateSVAlarmStatus(session, alarms);
    return code != rc::Ok ? code : sent;
}

} // namespace CDBTCATableInterface
