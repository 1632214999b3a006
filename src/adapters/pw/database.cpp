/*
 * Reads and writes the adapter's tables with named SQL statements. Reads hand each row to a
 * callback that fills the caller's containers, while writes open their own session and return a
 * result code or log the failure. Only the mapping from TYPE and PRI to resource types and
 * indicator groups is held in the object itself. The constructor loads it and nothing changes it
 * afterwards, so lookups take no lock.
 */
#include "adapters/pw/database.h"

#include "adapters/pw/common_functions.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "data_store/query.h"
#include "pm_common/failure.h"

#include <algorithm>

namespace pw {

// ---- tasks on devices

u32 CPWDBInterface::getAllTaskInfo(std::map<stPWTaskNameKey, std::string>& names,
                                   std::map<u32, std::string>& uploadServers) {
    // The kind of a task isn't read as a column but recognized by its name. "n10123_g15_y1731_0"
    // doesn't contain this text, so it is the device's normal task.
    constexpr std::string_view evpn = "i10000_y1731_0";
    return query("CPWDBInterfaceDAO::getAllTaskInfo__WrapSql", {},
                 [&](u32 devId, std::string name, std::string uploadServer) {
                     // A row without an address must not overwrite the one from another row of the
                     // same device. If several rows have one, the last counts.
                     if (!uploadServer.empty()) uploadServers[devId] = std::move(uploadServer);
                     // This has to be found out before the name is moved into the map.
                     const bool isEVPN = name.find(evpn) != std::string::npos;
                     // The first name for a device and kind is kept, and further rows with the
                     // same key are ignored.
                     names.try_emplace({devId, isEVPN}, std::move(name));
                 },
                 {.failed = {rc::QueryFailed}});
}

u32 CPWDBInterface::getAllTaskToResourceInfo(ResourceUsers& users) {
    return query("CPWDBInterfaceDAO::getAllTaskToResourceInfo__WrapSql",
                 {{"procId", kBulkCollectorProcess}, {"procHandle", g_usProcHandle.load()}},
                 [&](u32 devId, std::string task, u32 mainType, std::string resId, u32 group, u32 period, int type) {
                     // A user is the combination of group, period and collection type. Each row
                     // adds one resource, so the users of a task build up row by row.
                     users.add({group, period, static_cast<EnCollectionType>(type)}, devId, task, {{mainType, resId}});
                 },
                 {.failed = {rc::QueryFailed}});
}

Result CPWDBInterface::insertTaskInfo(const stPWDevCollectKey& key) {
    dao::CSqlSession session;
    return codeOfWrite(session.Insert(
        "CPWDBInterfaceDAO::insertTaskInfo__WrapSql",
        {{"devId", key.ulDevID}, {"task", key.strTaskIndex}, {"group", key.ulIndiGrpID}, {"period", key.ulPeriod}}));
}

Result CPWDBInterface::setUploadServer(u32 devId, const std::string& address) {
    dao::CSqlSession session;
    return codeOfWrite(
        session.Update("CPWDBInterfaceDAO::setUploadServer__WrapSql", {{"devId", devId}, {"address", address}}));
}

Result CPWDBInterface::deleteTaskInfo(u32 devId, const std::string& task) {
    dao::CSqlSession session;
    return codeOfWrite(
        session.Delete("CPWDBInterfaceDAO::deleteTaskInfo__WrapSql", {{"devId", devId}, {"task", task}}));
}

Result CPWDBInterface::insertTaskResourceInfoToDB(u32 devId, const std::string& task,
                                                  const std::vector<PwResKey>& resources, EnCollectionType type) {
    // Nothing to store is a success. UpdtResourceInfo relies on this when the task already has all
    // the resources.
    if (resources.empty()) return rc::Ok;
    dao::CSqlSession session;
    return codeOfWrite(
        session.Insert("CPWDBInterfaceDAO::insertTaskResourceInfoToDB__WrapSql",
                       {{"devId", devId}, {"task", task}, {"resources", resources}, {"type", static_cast<int>(type)}}));
}

// A failure is only logged, so the caller can't tell that rows have remained.
void CPWDBInterface::deleteTaskResourceInfoFrmDB(u32 devId, const std::string& task,
                                                 const std::vector<PwResKey>& resources) {
    if (resources.empty()) return;
    dao::CSqlSession session;
    const auto status = session.Delete("CPWDBInterfaceDAO::deleteTaskResourceInfoFrmDB__WrapSql",
                                       {{"devId", devId}, {"task", task}, {"resources", resources}});
    if (status.GetErrCode() != 0)
        LogProcess::Warn("WARNING !!!: Some Resources Failed to Deleted from DB: " + status.GetErrText());
}

u32 CPWDBInterface::GetTestPathTypeByIndiGrpID(u32 indiGrpId, bool& isEVPN) {
    constexpr u32 evpn = 10000;
    // A group without a row counts as normal if the query itself succeeds. If there are several
    // rows, the last one decides.
    isEVPN = false;
    return query("CPWDBInterfaceDAO::GetTestPathTypeByIndiGrpID_WrapSql", {{"group", indiGrpId}},
                 [&](u32 type) { isEVPN = type == evpn; },
                 {.failed = {rc::StatementFailed, Say::Error, "Get test path id by indigrpid failed."}});
}

bool CPWDBInterface::isMeasuredRemotely(u32 devId, const std::string& resId) {
    int collections = 0;
    const u32 code = query("CPWDBInterfaceDAO::isMeasuredRemotely__WrapSql", {{"devId", devId}, {"resId", resId}},
                           [&](int count) { collections = count; });
    // A failed query counts as measured, because switching off a MEG that is still in use would be
    // worse than leaving it on.
    return code != rc::Ok || collections > 0;
}

// ---- resources found on devices

u32 CPWDBInterface::loadResourceInfo(std::vector<StDevResource>& resources) {
    return query("CPWDBInterfaceDAO::loadResourceInfo__WrapSql", {},
                 [&](u32 devId, std::string resId, u32 resTypeId, std::string resName) {
                     // The columns arrive in a different order from the fields of StDevResource:
                     // here the type comes before the ID.
                     resources.push_back({devId, resTypeId, {std::move(resId), std::move(resName)}});
                 });
}

// The device's name is looked up at the time of writing and stored with the resource. It is empty
// if the device is unknown.
Result CPWDBInterface::updatePMSDBTbl(u32 devId, u32 resTypeId, int mainType, int subType,
                                      const std::string& description, const StResource& resource) {
    dao::CSqlSession session;
    return codeOfWrite(session.Insert("CPWDBInterfaceDAO::insertResourceInfo__WrapSql",
                                      {{"devId", devId},
                                       {"resId", resource.resID},
                                       {"resType", resTypeId},
                                       {"resName", resource.resName},
                                       {"mainType", mainType},
                                       {"subType", subType},
                                       {"devName", CPWAdapterCommonFunctions::getDeviceNameByDevid(devId)},
                                       {"description", description}}),
                       rc::InsertFailed);
}

Result CPWDBInterface::deleteOneResource(const StDevResource& resource) {
    dao::CSqlSession session;
    // A resource is identified by device, ID and type. Its name plays no part, so it may have
    // changed since it was loaded.
    return codeOfWrite(session.Delete(
        "CPWDBInterfaceDAO::deleteOneResource__WrapSql",
        {{"devId", resource.devId}, {"resId", resource.resource.resID}, {"resType", resource.resTypeId}}));
}

Result CPWDBInterface::insertHostNameInfo(const std::vector<StHostName>& names) {
    // An empty list is a success and runs no statement.
    if (names.empty()) return rc::Ok;
    dao::CSqlSession session;
    return codeOfWrite(session.Insert("CPWDBInterfaceDAO::insertHostNameInfo__WrapSql", {{"names", names}}),
                       rc::QueryFailed, "Fail to insert Host name info.");
}

// ---- lines of history files

CPWDBInterface& CPWDBInterface::getInstance() {
    // The object is never deleted, so it can still be used while other static objects are
    // destroyed at exit. The language makes sure that concurrent first calls create only one.
    static auto& instance = *new CPWDBInterface;
    return instance;
}

CPWDBInterface::CPWDBInterface() {
    // A failure is only logged. The object then works with the rows it has read, if any, and
    // doesn't try again.
    if (const u32 code = loadResourceDescriptionMapping()) failure(code, "loadIndicatorInfoMapping failed");
}

u32 CPWDBInterface::loadResourceDescriptionMapping() {
    return query("CPWDBInterfaceDAO::loadResourceDescriptionMapping__WrapSql", {},
                 [&](std::string type, std::string priority, u32 resTypeId, u32 indiGrpId) {
                     // The priority is copied here because the next line moves it. The first one
                     // for each group is kept, which is what getResourceDescription returns.
                     m_descriptions.try_emplace(indiGrpId, priority);
                     auto& types = m_types[{std::move(type), std::move(priority)}];
                     // Repeated rows must not lead to repeated results. The pair (5, 7) read twice
                     // for the same TYPE and PRI is stored once, while (5, 8) is added as a second
                     // entry.
                     if (std::ranges::find(types, std::pair(resTypeId, indiGrpId)) == types.end())
                         types.emplace_back(resTypeId, indiGrpId);
                 },
                 {.failed = {rc::Failed}});
}

u32 CPWDBInterface::getResTypeToIndicatorMapping(const std::string& type, const std::string& priority,
                                                 std::vector<std::pair<u32, u32>>& found) const {
    const auto types = m_types.find({type, priority});
    if (types == m_types.end()) return rc::Failed;
    // Entries that are already in the caller's list are kept.
    found.insert(found.end(), types->second.begin(), types->second.end());
    return rc::Ok;
}

void CPWDBInterface::getResourceDescription(u32 indiGrpId, std::string& priority) const {
    // For an unknown group the text isn't touched, so the caller's own value remains as the
    // default.
    if (const auto found = m_descriptions.find(indiGrpId); found != m_descriptions.end()) priority = found->second;
}

} // namespace pw
