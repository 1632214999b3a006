/*
 * Tells the manager of access devices to start or stop the WiFi measurement for a task, and stores
 * terminals as resources. Both notifications go through tellManager, which builds the request from
 * the task's key and only logs a failure, so callers can't react to one. The resource functions
 * work apart from that: removeExistingResources drops what the database already holds, because
 * insertBulkONTWifiResource gives up at the first duplicate.
 */
#include "adapters/dlm/CONTWifiHandler.h"

#include "adapter_registry/adapter_services.h"
#include "data_store/query.h"
#include "messages/commands.h"
#include "messages/qpmsaccess.h"
#include "pm_common/database.h"
#include "pm_common/loaded.h"

namespace dlm::CONTWifiHandler {

namespace {

constexpr CProcID kAccessManager{30, 0};
constexpr std::chrono::seconds kPatience{60};

template <class Request, class Response>
void tellManager(const bulk_file::stDevInfoKey& task, u32 command, const char* failed) {
    Request request;
    request.lstNEID.push_back(task.ulDevID);
    request.period = task.ulGranularity;
    request.resType.resMainType = task.nType;
    std::list<std::pair<int, int>> types;
    // The task's own type is the fallback: without an ACCESS entry, the main type stays nType and
    // the subtype keeps its default. Of several entries, only the first counts.
    CPMSCommonDBUtility::getResMainTypeSubTypeListByResTypeIdAndTDTName(static_cast<u32>(task.nType), "ACCESS", types);
    if (!types.empty()) {
        request.resType.resMainType = types.front().first;
        request.resType.resSubType = types.front().second;
    }
    Response response;
    if (const u32 code =
            CDeviceAdapterProvidedUtil::sendMsgToNeMgr(request, response, command, kAccessManager, kPatience))
        LogProcess::Error(code, failed);
}

refl::CGnlClass parametersOf(const structResInfo& resource) {
    return {{"logicId", resource.nLogicId},    {"resId", resource.strResID},    {"resTypeId", resource.ulResTypeID},
            {"name", resource.strResName},     {"devId", resource.ulDevID},     {"mainType", resource.ulMainTypeID},
            {"subType", resource.ulSubTypeID}, {"tdtName", resource.strTDTName}};
}

} // namespace

bool isIndicatorGrpEnabled(u32 indicatorGrpId) {
    // Never destroyed, so threads that still run while the process ends can go on using it.
    static auto& enabled = *new Loaded<std::set<u32>>;
    return enabled
        .get("CONTWifiHandlerDAO::loadDeviceEnableInfo__WrapSql",
             [](std::set<u32>& groups, const Row& row) { groups.insert(row[0].as<u32>()); })
        .contains(indicatorGrpId);
}

void notifyONTWifiCreateInstance(const bulk_file::stDevInfoKey& task) {
    tellManager<qPMSACCESS::QAsnStartDLMMeasureReq, qPMSACCESS::QAsnStartDLMMeasureRsp>(
        task, cmd::StartDLMMeasure, "[ONT WIFI]Failed to send message to Access NeMgr for Start Measure");
}
void notifyONTWifiDelInstance(const bulk_file::stDevInfoKey& task) {
    tellManager<qPMSACCESS::QAsnDeleteDLMMeasureReq, qPMSACCESS::QAsnDeleteDLMMeasureRsp>(
        task, cmd::DeleteDLMMeasure, "[ONT WIFI]Failed to send message to Access NeMgr for Delete Measure");
}

u32 getResourceInfo(u32 devId, u32 resTypeId, std::vector<std::string>& resIds) {
    // A failed query and an empty result both give rc::NoRows, so callers can't tell them apart by
    // the code.
    return query("CONTWifiHandlerDAO::getResourceInfo__WrapSql", {{"devId", devId}, {"resTypeId", resTypeId}},
                 [&](std::string resId) { resIds.push_back(std::move(resId)); },
                 {.failed = {rc::NoRows},
                  .empty = {rc::NoRows, Say::Info,
                            "No resource information found DevID = " + std::to_string(devId) +
                                ", ResType =" + std::to_string(resTypeId) + ','}});
}

void removeExistingResources(std::vector<structResInfo>& resources, u32 resTypeId, u32 devId) {
    std::vector<std::string> known;
    // The list stays untouched unless the query returns rc::Ok, which also covers a device without
    // stored resources.
    if (resources.empty() || getResourceInfo(devId, resTypeId, known) != rc::Ok) return;
    std::set<std::string> seen(known.begin(), known.end());
    // Inserting while checking also removes doubles within the list: with A known and the
    // resources A, B, B, only the first B stays.
    std::erase_if(resources, [&](const structResInfo& resource) { return !seen.insert(resource.strResID).second; });
}

u32 insertOneByOneResource(const structResInfo& resource, dao::CSqlSession& session) {
    const dao::CExecStatus status =
        session.Insert("CONTWifiHandlerDAO::insertOneByOneResource__WrapSql", parametersOf(resource));
    if (status.GetErrCode() == 0) return rc::Ok;
    // Reported by its own code and without a log entry, so that a caller can treat an existing
    // resource differently from a real failure.
    if (status.GetDBMSErrCode() == dao::CExecStatus::DuplicateKey) return rc::SeveralRows;
    LogProcess::Warn("Failed to insert resource infointo data base for ResID - " + resource.strResID + ',');
    return rc::InsertFailed;
}

u32 insertBulkONTWifiResource(const std::vector<structResInfo>& resources, dao::CSqlSession& session) {
    dao::CTransaction transaction(session);
    for (const structResInfo& resource : resources)
        if (const u32 code = insertOneByOneResource(resource, session)) {
            LogProcess::Error(rc::InsertFailed, "Failed to insert resource data PMS_RESOURCE table,Total Count: " +
                                                    std::to_string(resources.size()));
            // Returning here skips Commit, which is what keeps the rows inserted so far from
            // staying. The caller gets the code of the row that failed, so a duplicate shows as
            // rc::SeveralRows.
            return code;
        }
    // An empty list has nothing to commit and counts as success.
    return resources.empty() || transaction.Commit().GetErrCode() == 0 ? rc::Ok : rc::InsertFailed;
}

} // namespace dlm::CONTWifiHandler
