/*
 * Starts and stops real-time collections on request and sends the result back. For a start, the
 * request is decoded, offline devices are sorted out, and CCreateBulkTaskStrategy creates the
 * rest, while failures gather in one error set for the response. A stop request names just
 * sessions and NEs, so temporary tasks are built from it and grouped by device type, because each
 * type has its own adapter, which then deletes them on the devices.
 */
#include "bulk_engine/tasks/CBulkRTPTask.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectionRspHelper.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "messages/commands.h"
#include "messages/realtimeperformance.h"
#include "pm_common/capabilities.h"
#include "pm_common/failure.h"

using namespace RealTimePerformance;

namespace {

// Creates a task for each NE of each session, grouped by device type.
std::map<u16, CollectTaskSet> getRTPDelCollectTask(const AsnUpdateRTPStatusReqLst& sessions) {
    std::map<u16, CollectTaskSet> tasks;
    for (const AsnUpdateRTPStatusReq& session : sessions)
        for (const AsnNEProcInfo& ne : session.lstProcInfo) {
            const u32 neId = ne.neID.asUnsigned();
            DevicePtr device;
            if (const u32 code = CDeviceInfoMgr::getInstance()->getDeviceInfo(neId, device)) {
                CPMSLogger::writeLog({EnLogLevel::Warn},
                                     "CDeviceInfoMgr::getDeviceInfo Call Failed, DevId: %u,  ErrorCode : %u", neId,
                                     code);
                // An unknown device is skipped, so that the session's other NEs are still handled.
                continue;
            }
            // This collection isn't taken from the store. It carries just the NE and the client's
            // session, which is all that the request tells the adapter about what to delete.
            auto collection = std::make_shared<_stPMCollectionInfo>();
            collection->oPMRes.uNeID = collection->oCollectionIndex.uNeID = neId;
            collection->lstExtAttr = {{std::string(CLIENT_SESSION_ID), std::to_string(session.requestID.asUnsigned())}};
            auto task = std::make_shared<stCollectionTask>();
            task->ulDevID = neId;
            task->nOperType = stCollectionTask::RealTime;
            task->lstCollection.push_back(std::move(collection));
            // The lookup may succeed without a device; its task is then grouped under type 0.
            tasks[device ? device->usDevTypeID : 0].insert(std::move(task));
        }
    return tasks;
}

// Adds one entry for the whole set. It lists the NE of each error but holds a single code, so the
// last one stands for all: errors with codes 5 and 7, in this order, give both NEs and code 7. The
// optional list is created here, so it stays absent while nothing fails.
void fillErrInfoList(const CollectionErrorSet& errors, AsnUpdateRTPStatusResponse& response) {
    AsnErrInfo& info = response.errList.getOrCreate().Append();
    for (const _StCollectionError& error : errors) {
        info.objID.push_back(error.oCollectionIndex.uNeID);
        info.errCode = error.ulErrCode;
    }
}

} // namespace

std::span<const CommandHandler<CBulkRTPTask>> CBulkRTPTask::commands() {
    // Static, because the returned span points into this array after the call has ended.
    static constexpr CommandHandler<CBulkRTPTask> handlers[] = {
        {cmd::StartBulkRTP, &CBulkRTPTask::handleRTPCollectionReq},
        {cmd::StopBulkRTP, &CBulkRTPTask::handleDeleteRTPCollectionReq},
    };
    return handlers;
}

void CBulkRTPTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "CBulkRTPTask::ZarvoTaskCmdRecvUnknown command code found");
}

void CBulkRTPTask::handleRTPCollectionReq(const ZarvoCmdMSG& message) {
    qPMSServerCollector::QAsnCreateCollectionReq request;
    CollectionErrorSet errors;
    u32 code = rc::Ok;
    if (!AsnDecode(request, message.body))
        code = failure(rc::DecodeFailed, "QAsnCreateCollectionReq Decode failed.");
    else {
        auto [collections, failed, conversion] = CCommonUtility::getRTPCollectionListFromReqObj(request);
        code = createRTPCollection(collections, errors);
        if (code != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "Call createRTPCollection failed. PMCollection.size() - %zu, ErrPMCollection.size() - "
                                 "%zu.",
                                 collections.size(), errors.size());
        addErrors(failed, code, errors);
    }
    // Reached after a decoding failure too, so that the client gets an answer. The error set is
    // empty then, and the code alone tells what happened.
    _StColOperResponse response;
    CCommonUtility::fillColOperResponse(response, errors, code);
    CCollectionRspHelper::getInstance()->sendCreateCollectionRsp(this, response, &message);
}

// Shortens the caller's list: offline devices are taken out and recorded as errors. The return
// code describes the request as a whole, so it can be Ok while some collections are listed in
// errors.
u32 CBulkRTPTask::createRTPCollection(CollectionList& collections, CollectionErrorSet& errors) {
    if (collections.empty()) {
        LogProcess::Warn("zlstPMCollection is empty.");
        return rc::EmptyRequest;
    }
    CollectionList offline;
    CCommonUtility::checkDevStatusOfCollection(collections, offline);
    addErrors(offline, rc::DeviceOffline, errors);
    // If all devices are offline, there is nothing to create and the whole request fails. If some
    // are, creation goes on with the others.
    if (collections.empty()) {
        LogProcess::Warn("zlstPMCollection is empty after Call CCommonUtility::checkDevStatusOfCollection.");
        return rc::DeviceOffline;
    }
    const u32 code = CCreateBulkTaskStrategy().createRTPInstance(collections, errors);
    return code == rc::Ok ? code : failure(code, "Call CCreateBulkTaskStrategy::createRTPInstance failed");
}

void CBulkRTPTask::handleDeleteRTPCollectionReq(const ZarvoCmdMSG& message) {
    AsnUpdateRTPStatusReqLst request;
    AsnUpdateRTPStatusResponse response;
    if (!AsnDecode(request, message.body)) response.errorResponse = failure(rc::DecodeFailed, "ASN Decode Failed");
    for (const auto& [devTypeId, tasks] : getRTPDelCollectTask(request)) {
        const bool isBehindManager = CSnmpTypeMap::getInstance()->getCollectionMethod(devTypeId) == 2;
        // The collector type is part of the adapter's key, so a device type with collection method
        // 2 has to be looked up under NeChannel rather than under this process's own type.
        CDeviceAdaptorInterface* const adapter =
            findAdapter({devTypeId, ADAPTER_INTER_FACE_TYPE::Config,
                         isBehindManager ? EnCollectorType::NeChannel : g_enCollectorType.load()});
        if (!adapter) {
            CPMSLogger::writeLog({EnLogLevel::Warn}, "failed to get the Device ,Adapter for Device Type ID - %u",
                                 devTypeId);
            // The other device types in the request are still handled.
            continue;
        }
        CollectionErrorSet errors;
        // Captures the adapter pointer by value. The tasks and the error set are passed in by
        // forEachDevice for each call.
        const auto end = [=](const CollectTaskSet& ofDevice, CollectionErrorSet& failed) {
            return adapter->DeleteConfigOnDevice(ofDevice, failed);
        };
        const u32 code = forEachDevice(tasks, end, errors);
        // Both are checked, because single devices can be listed as errors even if the overall
        // code is Ok.
        if (code != rc::Ok || !errors.empty()) {
            LogProcess::Warn(" Failed to delete RTP task ");
            fillErrInfoList(errors, response);
        }
    }
    // One response covers all device types, so it is sent after the loop, and also if decoding
    // failed.
    CPMSCommonFunctions::sendResponseMsg(this, response, &message);
}
