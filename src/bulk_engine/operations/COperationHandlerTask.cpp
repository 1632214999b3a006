#include "bulk_engine/operations/COperationHandlerTask.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/CCollectionRspHelper.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/CUpdateInstanceStatStrategy.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/operations/plain_functions.h"
#include "collect_core/collections/first_load.h"
#include "messages/commands.h"
#include "pm_common/failure.h"

#include <algorithm>

using namespace qPMSServerCollector;
using namespace CCommonUtility;

namespace {

FirstLoad firstLoad;

// Gets the stored collections of a request. For the others, it returns what the request contains.
void getCollectionFromCollectionIndex(const QAsnCollectionConfigList& request, CollectionList& found,
                                      CollectionList& missing) {
    for (const auto& config : request) {
        const structCollectionIndex index = requests::keyOf(config.collectionIndex);
        CollectionPtr known;
        if (CCollectTaskInfo::getInstance()->getCollectionByIndex(index, known) == rc::Ok) {
            found.push_back(std::move(known));
            continue;
        }
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Get collection info from CCollectTaskInfo failed. ResID:%s, Period:%u, IndiGrp:%u",
                             index.strResID.c_str(), index.ulGranularity, index.ulIndiGroupID);
        auto record = std::make_shared<_stPMCollectionInfo>();
        record->oCollectionIndex = index;
        missing.push_back(std::move(record));
    }
}

// Resumes suspended collections, if a change request asks for it.
void resume(const QAsnCollectionConfigList& request) {
    CollectionList collections;
    for (const auto& config : request) {
        CollectionPtr known;
        if (config.monitorStatus == 1 &&
            CCollectTaskInfo::getInstance()->getCollectionByIndex(requests::keyOf(config.collectionIndex), known) ==
                rc::Ok &&
            (known->uMonitorStatus == EnCollectionStatus::Suspended ||
             known->uMonitorStatus == EnCollectionStatus::Ended))
            collections.push_back(std::move(known));
    }
    if (collections.empty()) return;
    FailureMap failures;
    constexpr u32 start = 4;
    if (const u32 code = CUpdateInstanceStatStrategy().updateInstanceStatus(collections, failures, start))
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "COperationHandlerTask::handleModifyCollectionReq :Method call  Failed : "
                             "updateInstanceStatus, ErrorCode :%u",
                             code);
}

} // namespace

void COperationHandlerTask::setInitStatus(bool initialised) { firstLoad.setDone(initialised); }

bool COperationHandlerTask::getInitStatus() { return firstLoad.isDone(); }

bool COperationHandlerTask::postpone(const std::function<void()>& again) { return firstLoad.postpone(again); }

bool COperationHandlerTask::postpone(const ZarvoCmdMSG& message) {
    return firstLoad.postpone(message, kOperationTaskMgr);
}

std::span<const CommandHandler<COperationHandlerTask>> COperationHandlerTask::commands() {
    using Task = COperationHandlerTask;
    static constexpr CommandHandler<Task> handlers[] = {
        {cmd::CreateCollections, &Task::handleCreateCollectionReq},
        {cmd::ModifyCollections, &Task::handleModifyCollectionReq},
        {cmd::UpdateCollectionStatus, &Task::handleUpdateCollStatusReq},
        {cmd::DeleteCollections, &Task::handleDeleteCollectionReq},
        {cmd::DeleteForExport, &Task::handleDeleteCollectionReqForExport},
        {cmd::GetLoad, &Task::getCollectionInfoBulk},
        {cmd::GetLoadPtn, &Task::getCollectionInfoBulk},
        {cmd::GetLoadTransmission, &Task::getCollectionInfoTransmission},
        {cmd::DeleteSchedules, &Task::deleteSchedulePolicy},
        {cmd::UpdateSchedule, &Task::updateSchedulePolicy},
        {cmd::UpdateTCATemplate, &Task::updateMonitorTemplate},
        {cmd::UpdateDataTemplate, &Task::updateMonitorTemplate},
        {cmd::DeleteTemplates, &Task::deleteTemplate},
        {cmd::SetCustomPeriod, &Task::setCustomPeriod},
    };
    return handlers;
}

void COperationHandlerTask::ZarvoTaskCmdRecv(ZarvoCmdMSG* message) {
    serveCommand(*this, *message, commands(), "Unknown command code found");
}

void COperationHandlerTask::handleCreateCollectionReq(const ZarvoCmdMSG& message) {
    if (refuseForNow<QAsnCreateCollectionExRsp>(message)) return;
    _StColOperResponse response;
    QAsnCreateCollectionReq request;
    RequestRecords records;
    u32 code = rc::Ok;
    if (!AsnDecode(request, message.body))
        code = failure(rc::DecodeFailed, "QAsnCreateCollectionReq Decode failed.");
    else
        records = getCollectionListFromReqObj(request);

    auto& [collections, failed, convertCode] = records;
    if (code == rc::Ok && convertCode == rc::Ok) { // if one can't be decoded, none is created
        const auto apply = std::mem_fn(&CDeviceAdaptorInterface::ApplyConfigOnDevice);
        if (!handleQxBulkCollection(collections, apply, response, code))
            code = createCollection(collections, failed, response, false);
        if (code != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "Call createCollection failed. PMCollection.size: %zu,ErrPMCollection.size: %zu",
                                 collections.size(), failed.size());
    }
    fillColOperResponse(response, collections, failed, code);
    CCollectionRspHelper::getInstance()->sendCreateCollectionRsp(this, response, &message);
}

u32 COperationHandlerTask::createCollection(CollectionList& collections, CollectionList& failed,
                                            _StColOperResponse& response, bool isPersistent) {
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Create collection request received.Collection list size = %zu",
                         collections.size());
    if (collections.empty()) {
        LogProcess::Warn("zlstPMCollection is empty.");
        return rc::EmptyRequest;
    }
    if (!isPersistent) {
        if (dao::IsAway()) { // it is unknown which collections exist
            fillCollectionResults(collections, rc::NoConnection, response);
            failed.splice(failed.end(), collections);
            return rc::NoConnection;
        }
        CollectionList offline;
        checkDevStatusOfCollection(collections, offline);
        fillCollectionResults(offline, rc::DeviceOffline, response);
        failed.splice(failed.end(), offline);
        if (collections.empty()) {
            LogProcess::Warn("zlstPMCollection is empty after Call CCommonUtility::checkDevStatusOfCollection.");
            return rc::DeviceOffline;
        }
    }
    const u32 code = isPersistent ? CCreateBulkTaskStrategy().createInstance(collections, failed, response, true)
                                  : createOnDevices(collections, failed, response);
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Call CCreateBulkTaskStrategy::createInstance failed");
    return code;
}

u32 COperationHandlerTask::createOnDevices(CollectionList& collections, CollectionList& failed,
                                           _StColOperResponse& response) {
    const auto create = [](CollectionList wanted, CollectionErrorSet& errors) {
        takeBackExported(wanted);
        errors = takeNewTemplates(wanted);
        takeFailed(wanted, errors);
        if (wanted.empty()) return errors.rbegin()->ulErrCode;
        CollectionList refused;
        _StColOperResponse told;
        const u32 code = CCreateBulkTaskStrategy().createInstance(wanted, refused, told, false);
        for (const StColOperEntry& entry : told.lstFailed) errors.insert({entry.oIndex, entry.ulCode});
        return code;
    };
    CollectionErrorSet errors;
    const u32 code = forEachDevice(collections, create, errors);
    addErrors(response, errors);
    std::erase_if(errors, [](const _StCollectionError& error) { return error.ulErrCode == kOnlyWarns; });
    for (auto& [why, refused] : takeFailed(collections, errors)) failed.splice(failed.end(), refused);
    return collections.empty() ? code : u32{rc::Ok};
}

CollectionErrorSet COperationHandlerTask::takeNewTemplates(const CollectionList& wanted) {
    std::map<structCollectionIndex, CollectionPtr> created;
    CollectionList stored;
    CollectionPtr known;
    for (const CollectionPtr& collection : wanted)
        if (collection->usQDVSInstance != 1 &&
            CCollectTaskInfo::getInstance()->getCollectionByIndex(collection->oCollectionIndex, known) == rc::Ok &&
            known->templateId() != collection->templateId()) {
            created.emplace(collection->oCollectionIndex, collection);
            stored.push_back(known);
        }
    if (stored.empty()) return {};
    const auto replace = [&](_stPMCollectionInfo& record) {
        const u16 servedBy = record.usQDVSInstance;
        record = *created.at(record.oCollectionIndex);
        record.usQDVSInstance = servedBy;
    };
    return CModifyBulkTaskStrategy().changeRecords(stored, replace,
                                                   CDBCollectionMgmtInterface::replaceInCollectionTable);
}

void COperationHandlerTask::handleModifyCollectionReq(const ZarvoCmdMSG& message) {
    if (refuseForNow<QAsnModifyCollectionRsp>(message)) return;
    QAsnModifyCollectionReq request;
    if (!decode(message, request,
                "Decode Failed in COperationHandlerTask::handleModifyCollectionReq() - ASN Structure - "
                "QAsnModifyCollectionReq"))
        return;
    CCollectionRspHelper& helper = *CCollectionRspHelper::getInstance();
    QAsnModifyCollectionRsp answer;
    const auto send = [&] { CPMSCommonFunctions::sendResponseMsg(this, answer, &message); };
    CollectionList found, missing;
    getCollectionFromCollectionIndex(request.modifyCollectionLst, found, missing);
    if (found.empty()) {
        helper.fillErrInfoReturn(missing, answer.response, rc::Ok);
        answer.response.result = u32{rc::Failed};
        return send();
    }
    CollectionList offline;
    checkDevStatusOfCollection(found, offline);
    constexpr int templateHasChanged = 0;
    for (const AsnTinyInt operation : request.operationList)
        if (operation == templateHasChanged) tellNewTemplatesWhenDue(offline);
    if (found.empty()) {
        helper.fillErrInfoReturn(offline, answer.response, rc::DeviceOffline);
        return send();
    }
    request.modifyCollectionLst.remove_if([&](const auto& config) {
        const structCollectionIndex index = requests::keyOf(config.collectionIndex);
        return std::ranges::any_of(offline, [&](const auto& one) { return one->oCollectionIndex == index; });
    });
    for (const AsnTinyInt operation : request.operationList)
        if (CModifyBulkTaskStrategy().processModifyRequest(request, operation.asUnsigned(), answer.response) !=
            rc::Ok) {
            LogProcess::Warn("Failed to modify Bulk Collection");
            send(); // it is sent again at the end
        }
    resume(request.modifyCollectionLst);
    if (!offline.empty()) {
        helper.fillErrInfoReturn(offline, answer.response, rc::DeviceOffline);
        if (answer.response.result == 0) answer.response.result = 2;
    }
    send();
}

void COperationHandlerTask::handleUpdateCollStatusReq(const ZarvoCmdMSG& message) {
    if (refuseForNow<QAsnUpdateCollectionStateRsp>(message)) return;
    _StColOperResponse response;
    QAsnUpdateCollectionStateReq request;
    CollectionList collections, exported;
    FailureMap failures;
    if (decode(message, request,
               "COperationHandlerTask::handleUpdateCollStatusReq : Decode Failed : QAsnUpdateCollectionStateReq"))
        collections = getUpdateCollectionList(request);
    for (auto next = collections.begin(); next != collections.end();) // run by the remote PM system
        if (const auto entry = next++; (*entry)->usQDVSInstance == 1)
            exported.splice(exported.end(), collections, entry);

    u32 taskStatus = 0;
    if (!collections.empty() && convCollStatusToTaskStatus(request.collectionOpType, taskStatus) == rc::Ok) {
        const auto change = [=](CDeviceAdaptorInterface& adapter, const CollectTaskSet& tasks,
                                CollectionErrorSet& errors) {
            return adapter.updateCollectionStatus(taskStatus == 4, tasks, errors);
        };
        u32 code = rc::Ok;
        if (!handleQxBulkCollection(collections, change, response, code))
            code = CUpdateInstanceStatStrategy().updateInstanceStatus(collections, failures, taskStatus);
        if (code != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "COperationHandlerTask::handleUpdateCollStatusReq : "
                                 "CUpdateInstanceStatStrategy::updateInstanceStatus Call Failed, ErrorCode : %u",
                                 code);
    }
    fillCollectionResults(exported, rc::Ok, response);
    fillColOperResponse(response, collections, failures);
    CCollectionRspHelper::getInstance()->sendUpdateCollectionStateRsp(this, response, &message);
}

void COperationHandlerTask::getCollectionInfoBulk(const ZarvoCmdMSG& message) {
    qVIVArevevaduLoad::QAsnCollectionInfoRsp answer;
    if (CDBCollectionMgmtInterface::getDBCollectionInfo({ZarvoGetProcId()}, answer) != rc::Ok)
        LogProcess::Warn("Failed to get the collection infoFunction: getDBCollectionInfo()");
    CPMSCommonFunctions::sendResponseMsg(this, answer, &message);
}

void COperationHandlerTask::getCollectionInfoTransmission(const ZarvoCmdMSG& message) {
    qVIVArevevaduLoad::QAsnCollectionInfoRsp answer;
    if (CDBCollectionMgmtInterface::getDBCollectionInfo({188, 185, 184, 181}, answer) != rc::Ok)
        LogProcess::Warn("Failed to get the collection infoFunction: getDBCollectionInfo()");
    CPMSCommonFunctions::sendResponseMsg(this, answer, &message);
}
