#include "bulk_engine/operations/CRemoteCollectorHandler.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCommonUtility.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CDeleteBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "collect_core/collections/loading.h"
#include "collect_core/collections/retry_while_away.h"
#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/q_nedeployment.h"
#include "pm_common/command_handlers.h"
#include "pm_common/failure.h"
#include "zarvo_taskmgr/message_bus.h"

using namespace CCommonUtility;

CRemoteCollectorHandler* CRemoteCollectorHandler::getInstance() {
    static CRemoteCollectorHandler instance;
    return &instance;
}

u32 CRemoteCollectorHandler::handleMoveOutNEForRemote(const ZarvoCmdMSG& message) {
    q_nedeployment::QAsnMoveNEReq request;
    if (!AsnDecode(request, message.body))
        return failure(rc::DecodeFailed,
                       "CRemoteCollectorHandler::handleMoveOutNEForRemoteASN decode failed:QAsnMoveNEReq");
    CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Warn);
    const _StMoveNEInfo move{request.userID.asUnsigned(), request.neID.asUnsigned(), request.dstProcID,
                             request.dstProcHandle};
    const CProcID destination{static_cast<u16>(move.nDstProcID), static_cast<u16>(move.nDstProcHandle)};
    const auto bus = ZarvoAppMgr::Instance()->bus();
    if (!bus || !bus->isThere(destination)) return failure(rc::SendFailed, "The other collector is not running");
    const DeviceTurn turn(move.nNeId);
    // Adapters read from the rows what is on the devices, so they must be started before the rows change.
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTasksByDevId(move.nNeId, tasks);
    for (const auto& [id, part] : makeAdapterTaskMap(tasks, ADAPTER_INTER_FACE_TYPE::Config)) findAdapter(id);
    if (const u32 code = updateCollectionResIdForNEId(move, g_usProcHandle)) { // the NE stays here
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to Update the ProcHandle for NeId in DB %u", move.nNeId);
        return code;
    }
    CollectionErrorSet ignored; // they are logged
    if (const CollectionList collections = CCollectTaskInfo::getInstance()->getCollectionsOfDevice(move.nNeId);
        !collections.empty())
        COperationHandlerTask::deleteMonitoringCollection(collections, ignored, EnDeletion::DeviceMoved);
    CmdMSG forward(cmd::MoveNEsIn, destination, {});
    if (!AsnEncode(request, forward.body)) return failure(rc::Failed, "Encode Failed,  ASN Define: oAsnMoveNEReq");
    if (!CPMSCommunicator::getInstance()->sendAsyncMsg(std::move(forward)))
        return failure(rc::SendFailed,
                       "The other collector has just ended: the NE's devices get their tasks when it starts");
    return rc::Ok;
}

void CRemoteCollectorHandler::handleMoveInNEForRemote(const ZarvoCmdMSG& message) {
    q_nedeployment::QAsnMoveNEReq request;
    if (!decode(message, request, "ASN decode failed:QAsnMoveNEReq")) return;
    CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Warn);
    CollectionList collections;
    const DeviceTurn turn(request.neID.asUnsigned());
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(request.neID.asUnsigned()); // may have changed in the meantime
    collectorLib().forgetInternalDevice(request.neID.asUnsigned());
    const dao::OutageWatch watch;
    retryWhileDatabaseIsAway([&] {
        collections.clear();
        getCollectionList(request.dstProcID.asUnsigned(), request.dstProcHandle.asUnsigned(), collections,
                          request.neID.asUnsigned());
    });
    if (collections.empty()) {
        LogProcess::Warn("No Test Present to Move InCRemoteCollectorHandler::getCollectionListForNEID");
        return;
    }
    // The collections stay here whatever the device answers, because their rows belong to this collector.
    CDBCollectionMgmtInterface::followStore(collections);
    CollectionList left = collections;
    retryWhileDatabaseIsAway([&] { // repeats those that failed
        CollectionErrorSet errors;
        COperationHandlerTask::createCollection(left, errors, true);
        left = takeFailed(left, withoutWarnings(errors));
        return left.empty();
    });
    // The other collector may have deleted resources on the devices, but not from the adapters' tables. Adapters would
    // then assume that they are still measured.
    CollectionErrorSet ignored; // they are logged
    if (watch.sawOutage()) CDeleteBulkTaskStrategy().deleteBulkTaskFromDevice(collections, ignored);
    const bool isSetUp = retryWhileDatabaseIsAway([&] {
        CollectionErrorSet errors;
        const u32 code = CCreateBulkTaskStrategy().applyOnDevices(collections, errors);
        return code == rc::Ok && withoutWarnings(errors).empty();
    });
    if (!isSetUp || !left.empty()) LogProcess::Warn("Failed to create collection during Move In");
}
