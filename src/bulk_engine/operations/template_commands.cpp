// Handles the PM server's messages about templates, schedules and custom periods. Those that no collection uses are
// removed from the caches.
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/scheduling/CBulkCache.h"
#include "collect_core/collections/first_load.h"
#include "collect_core/library.h"
#include "collect_core/templates/template_checks.h"
#include "messages/asnrcgetsyncdata.h"
#include "messages/commands.h"

using namespace qPMSServerCollector;
using namespace qPMSServerCollectorBase;

namespace {

constexpr const char* kUndecodable = "Decode Failed in Delte Schedule Policy COperationHandlerTask::ZarvoTaskCmdRecv";
constexpr const char* kNotDeleted = "COperationHandlerTask::updateMibIndex,Failed to delete the schedule policy";

bool isUsed(u32 id, EnCheckType use) { return checkIfTemplateUsed(id, ZarvoGetProcId(), g_usProcHandle, use); }

// Reads the ids in a deletion that are not in use.
bool readUnused(const ZarvoCmdMSG& message, EnCheckType use, std::list<u32>& ids) {
    // Returns false if the message can't be decoded or names no ids. If all ids are in use, the
    // result is true with an empty list, and the callers run the deletion without ids.
    QAsnDelTmplScheduleNotfy request;
    if (!decode(message, request, kUndecodable)) return false;
    if (request.lstDeletedIDs.empty()) {
        LogProcess::Warn("COperationHandlerTask::updateMibIndex The delete schedule notification has empty list");
        return false;
    }
    // Ids in use are skipped without a message, so one of them doesn't prevent the deletion of the
    // others.
    for (const AsnTinyInt id : request.lstDeletedIDs)
        if (!isUsed(id.asUnsigned(), use)) ids.push_back(id.asUnsigned());
    return true;
}

} // namespace

void COperationHandlerTask::deleteSchedulePolicy(const ZarvoCmdMSG& message) {
    // All handlers here begin with this check: a message taken over by the first load must not be
    // handled now as well.
    if (FirstLoad::getInstance().postpone(message)) return;
    std::list<u32> ids;
    if (readUnused(message, EnCheckType::SchedulePolicy, ids) && delSchedulePolicy(ids) != rc::Ok)
        LogProcess::Warn(kNotDeleted);
}

void COperationHandlerTask::deleteTemplate(const ZarvoCmdMSG& message) {
    if (FirstLoad::getInstance().postpone(message)) return;
    std::list<u32> ids;
    // && keeps the deletion from running after a failed read, which isn't reported a second time.
    if (readUnused(message, EnCheckType::Template, ids) && delMonitoringTemplate(ids) != rc::Ok)
        LogProcess::Warn(kNotDeleted);
}

// The new contents in the message aren't used, only the id. A policy that no collection uses is
// dropped from the cache, and one in use stays as it is.
void COperationHandlerTask::updateSchedulePolicy(const ZarvoCmdMSG& message) {
    if (FirstLoad::getInstance().postpone(message)) return;
    ASNRCGetSyncData::AsnScheduleInfo request;
    if (!decode(message, request, kUndecodable)) return;
    const u32 id = request.schedulePolicyID.asUnsigned();
    if (isUsed(id, EnCheckType::SchedulePolicy))
        LogProcess::Warn("The Schedule is being Used, will not be deleted or Modified");
    else if (delSchedulePolicy({id}) != rc::Ok)
        LogProcess::Warn(kNotDeleted);
}

// Unlike a schedule policy, a template in use is reloaded at once, so that its collections see the
// new contents. An unused one is dropped.
void COperationHandlerTask::updateMonitorTemplate(const ZarvoCmdMSG& message) {
    if (FirstLoad::getInstance().postpone(message)) return;
    QAsnPerfDataTemplate data; // it is not defined which of the two commands contains which type
    QAsnPerfTCATemplate thresholds;
    // The first attempt fails quietly, because the message may just as well contain the other
    // type. Only if the second fails too is it an error. `data` must not be read unless isData is
    // set.
    const bool isData = AsnDecode(data, message.body);
    if (!isData && !decode(message, thresholds, "Decode Failed in updateMonitorTemplate")) return;
    const u32 id = (isData ? data.templateID : thresholds.templateID).asUnsigned();
    // Done for used and unused templates alike, before the decision below.
    CBulkCache::getInstance()->reloadTemplateAttr(id);
    if (!isUsed(id, EnCheckType::Template)) {
        if (delMonitoringTemplate({id}) != rc::Ok)
            LogProcess::Warn("COperationHandlerTask::updateMonitorTemplate,delMonitoringTemplate::Failed to update the "
                             "Monitoring template");
    } else if (updateTempateInfo(id) == rc::Ok)
        LogProcess::Warn("The Template is being Used, Template Info has been updated");
    else
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to update Template Info, Template ID - %u", id);
}

// An unreadable request is still answered, with DecodeFailed as its code. After a successful
// change the answer repeats the decoded periods with code 0.
void COperationHandlerTask::setCustomPeriod(const ZarvoCmdMSG& message) {
    if (FirstLoad::getInstance().postpone(message)) return;
    LogProcess::Warn("Change custom period::Received request from  server");
    Pms_Server_Collector::AsnSetPmsCustPeriodInfo request; // also used for the answer
    if (!decode(message, request,
                "Decode Failed in CModifyBulkTaskStrategy::getAsnCustPeriodObjFromReq() - ASN Structure - "
                "AsnSetPmsCustPeriodInfoReq"))
        request.oError.errorCode = u32{rc::DecodeFailed};
    else if (CModifyBulkTaskStrategy().modifyPeriodOnDevice(
                 CModifyBulkTaskStrategy::getAsnCustPeriodObjFromReq(request.lstCustPeriod)) != rc::Ok) {
        // Ends the handling here, so the answer below is sent only after success or a decoding
        // error.
        LogProcess::Warn("Custom Period Modification has failed..");
        return;
    } else
        request.oError.errorCode = 0;

    // Starts from the sender's address and then replaces only the process and the task manager;
    // the other fields stay as replyAddress set them.
    StReceiverIdentity receiver = replyAddress(message, cmd::CustomPeriodSet);
    receiver.procId = 3010; // always the PM server, whichever of its processes sent the request
    receiver.taskMgrId = 5;
    if (CPMSCommonFunctions::sendExternalReqMsg(request, receiver,
                                                {.procId = ZarvoGetProcId(),
                                                 .procHandle = ZarvoGetProcHandle(),
                                                 .deskId = ZarvoGetDeskId(),
                                                 .taskMgrId = kOperationTaskMgr}) != 0)
        LogProcess::Warn("Send response to server has failed.");
}
