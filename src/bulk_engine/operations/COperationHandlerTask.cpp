/*
 * Receives the commands for collections and finds their handlers in a table. The handlers for
 * creating, modifying and changing the status refuse if needed, decode the request, leave the work
 * to a strategy class, and answer with the errors gathered by collection. Creation passes through
 * three methods: createCollection() takes new and persistent collections, createOnDevices() goes
 * through the new ones device by device, and changeExisting() first converts those that the store
 * already has in another form. They all share the store, so the order of their steps matters.
 */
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
#include "bulk_engine/scheduling/next_period.h"
#include "collect_core/collections/first_load.h"
#include "collect_core/collections/loading.h"
#include "dbgate/outage_watch.h"
#include "messages/commands.h"
#include "pm_common/failure.h"

#include <algorithm>

using namespace qPMSServerCollector;
using namespace CCommonUtility;

namespace {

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
        // The key is enough, because an error entry is made from nothing else.
        auto record = std::make_shared<_stPMCollectionInfo>();
        record->oCollectionIndex = index;
        missing.push_back(std::move(record));
    }
}

// Returns those that only the remote PM system collects, although they will be collected here.
CollectionList exportedOf(const CollectionList& wanted) {
    std::set<structCollectionIndex> here;
    for (const CollectionPtr& collection : wanted)
        if (collection->usQDVSInstance != 1) here.insert(collection->oCollectionIndex);
    CollectionList exported;
    // The first collection gives the device, so the list must not be empty and must be for a
    // single device.
    getQDVSCollectionList(ZarvoGetProcId(), g_usProcHandle, exported, wanted.front()->oPMRes.uNeID);
    // Example: A is wanted here and B for the remote PM system, which already has A, B and C. Just
    // A is returned: B stays where it is, and C wasn't asked for.
    exported.remove_if([&](const CollectionPtr& one) { return !here.contains(one->oCollectionIndex); });
    return exported;
}

// Resumes suspended collections, if a change request asks for it.
void resume(const QAsnCollectionConfigList& request) {
    CollectionList collections;
    for (const auto& config : request) {
        CollectionPtr known;
        // Collections with another status are skipped, so one that is running isn't started again.
        if (config.monitorStatus == 1 &&
            CCollectTaskInfo::getInstance()->getCollectionByIndex(requests::keyOf(config.collectionIndex), known) ==
                rc::Ok &&
            (known->uMonitorStatus == EnCollectionStatus::Suspended ||
             known->uMonitorStatus == EnCollectionStatus::Ended))
            collections.push_back(std::move(known));
    }
    if (collections.empty()) return;
    CollectionErrorSet errors; // they are logged
    // The same value that handleUpdateCollStatusReq() compares with to tell the adapters to start
    // instead of stop.
    constexpr u32 start = 4;
    if (const u32 code = CUpdateInstanceStatStrategy().updateInstanceStatus(collections, errors, start))
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "COperationHandlerTask::handleModifyCollectionReq :Method call  Failed : "
                             "updateInstanceStatus, ErrorCode :%u",
                             code);
}

} // namespace

// The state is kept in a singleton and not in this task, so all tasks see the same value.
void COperationHandlerTask::setInitStatus(bool initialised) { FirstLoad::getInstance().setDone(initialised); }

bool COperationHandlerTask::getInitStatus() { return FirstLoad::getInstance().isDone(); }

std::span<const CommandHandler<COperationHandlerTask>> COperationHandlerTask::commands() {
    using Task = COperationHandlerTask;
    // Must be static, since the returned span refers to it after the function has ended.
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
    // Comes before decoding, so that a refused request changes nothing. The template argument is
    // the type of the answer.
    if (refuseForNow<QAsnCreateCollectionExRsp>(message)) return;
    QAsnCreateCollectionReq request;
    CollectionErrorSet errors;
    u32 code = rc::Ok;
    // A failure in any of these branches doesn't return: the answer below is sent in each case.
    if (!AsnDecode(request, message.body))
        code = failure(rc::DecodeFailed, "QAsnCreateCollectionReq Decode failed.");
    else if (const RequestRecords records = getCollectionListFromReqObj(request); records.code != rc::Ok)
        addErrors(records.failed, rc::Ok, errors); // if one can't be decoded, none is created
    else {
        const auto apply = std::mem_fn(&CDeviceAdaptorInterface::ApplyConfigOnDevice);
        // If this returns true, it has handled the collections and set the code, and they must not
        // be created a second time.
        if (!handleQxBulkCollection(records.collections, apply, errors, code))
            code = createCollection(records.collections, errors, false);
        if (code != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Error, code},
                                 "Call createCollection failed. PMCollection.size: %zu,ErrPMCollection.size: %zu",
                                 records.collections.size(), errors.size());
    }
    _StColOperResponse response;
    fillColOperResponse(response, errors, code);
    CCollectionRspHelper::getInstance()->sendCreateCollectionRsp(this, response, &message);
}

u32 COperationHandlerTask::createCollection(const CollectionList& collections, CollectionErrorSet& errors,
                                            bool isPersistent) {
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Create collection request received.Collection list size = %zu",
                         collections.size());
    if (collections.empty()) {
        LogProcess::Warn("zlstPMCollection is empty.");
        return rc::EmptyRequest;
    }
    // A set, so that the zone of each device is read once: 5 collections on 2 devices give 2 IDs.
    std::set<u32> devIds;
    for (const CollectionPtr& collection : collections) devIds.insert(collection->oPMRes.uNeID);
    NextPeriods::readZones({devIds.begin(), devIds.end()});
    // Persistent collections already exist on their devices, so these are not contacted, and the
    // list may be for several devices. New ones must be split by device first, because
    // createInstance() then takes the device from the first collection.
    const u32 code = isPersistent ? CCreateBulkTaskStrategy().createInstance(collections, errors, true)
                                  : createOnDevices(collections, errors);
    if (code != rc::Ok)
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Call CCreateBulkTaskStrategy::createInstance failed");
    return code;
}

u32 COperationHandlerTask::createOnDevices(CollectionList collections, CollectionErrorSet& errors) {
    if (dao::IsAway()) { // it is unknown which collections exist
        addErrors(collections, rc::NoConnection, errors);
        return rc::NoConnection;
    }
    CollectionList offline;
    // Moves the collections of devices that don't respond to `offline`. The others go on, so one
    // dead device doesn't stop the request.
    checkDevStatusOfCollection(collections, offline);
    addErrors(offline, rc::DeviceOffline, errors);
    if (collections.empty()) {
        LogProcess::Warn("zlstPMCollection is empty after Call CCommonUtility::checkDevStatusOfCollection.");
        return rc::DeviceOffline;
    }
    // Creates the collections of one device. The copy of the list shrinks as collections are
    // refused.
    const auto create = [](CollectionList wanted, CollectionErrorSet& refused) {
        // Must exist before the first query, or an outage during exportedOf() would not be
        // noticed.
        const dao::OutageWatch watch;
        // Kept until the lambda ends, so that changeExisting() and createInstance() find these
        // collections in the store and treat them as existing.
        const ExportedCollections exported(exportedOf(wanted));
        // Must come before anything else is added to `refused`, as the assignment replaces its
        // contents.
        refused = changeExisting(wanted);
        if (watch.sawOutage()) { // then nothing is sent to the devices
            // During an outage the list of exported collections may be incomplete, so a collection
            // could be taken for new although it exists.
            addErrors(wanted, rc::NoConnection, refused);
            return u32{rc::NoConnection};
        }
        // Any entry takes a collection out here, even a warning, so it isn't sent to the device
        // again. Those changed without an entry go on to createInstance(), where they count as
        // known.
        takeFailed(wanted, refused);
        // If none is left, each one was removed because of an entry, so `refused` has a last
        // element.
        return wanted.empty() ? refused.rbegin()->ulErrCode
                              : CCreateBulkTaskStrategy().createInstance(wanted, refused, false);
    };
    const u32 code = forEachDevice(collections, create, errors);
    // Decides on success. Example: of 4 collections, 1 is offline and 1 is refused, so 2 remain
    // and the result is rc::Ok. The code of a device is returned only if none remains.
    takeFailed(collections, withoutWarnings(errors));
    return collections.empty() ? code : u32{rc::Ok};
}

// Returns the errors of collections that could not be changed. An empty set also means that there
// was nothing to change.
CollectionErrorSet COperationHandlerTask::changeExisting(const CollectionList& wanted) {
    std::map<structCollectionIndex, CollectionPtr> created;
    CollectionList stored;
    CollectionPtr known;
    // Selects what is wanted here and stored, but is collected only by the remote PM system or has
    // another template. Example: with template 5 stored and 8 wanted, it is changed. With 5 and 5
    // it is left to createInstance(), unless it was remote.
    for (const CollectionPtr& collection : wanted)
        if (collection->usQDVSInstance != 1 &&
            CCollectTaskInfo::getInstance()->getCollectionByIndex(collection->oCollectionIndex, known) == rc::Ok &&
            (known->usQDVSInstance == 1 || known->templateId() != collection->templateId())) {
            // Filled together with `stored`, so that the lookup with at() below finds a record for
            // each of them.
            created.emplace(collection->oCollectionIndex, collection);
            stored.push_back(known);
        }
    if (stored.empty()) return {};
    const auto replace = [&](_stPMCollectionInfo& record) {
        // Must be read before the next line overwrites the record.
        const u16 servedBy = record.usQDVSInstance;
        record = *created.at(record.oCollectionIndex);
        // A value other than 1 is kept: 2 stays 2 even if the request has 0. But 1 gives way to
        // the new value, because the collection is now collected here.
        if (servedBy != 1) record.usQDVSInstance = servedBy;
    };
    // If the device or the table rejects a change, the collection gets its former record back, so
    // the store never keeps a change that was reported as failed.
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
        // Must follow the call, which sets the result to 0 for rc::Ok.
        answer.response.result = u32{rc::Failed};
        return send();
    }
    CollectionList offline;
    checkDevStatusOfCollection(found, offline);
    // The same number as the first case in CModifyBulkTaskStrategy::processModifyRequest().
    constexpr int templateHasChanged = 0;
    // Devices that are offline can't be changed now. A new template is noted for them, so that
    // they get it later, although the answer reports them as offline.
    for (const AsnTinyInt operation : request.operationList)
        if (operation == templateHasChanged) tellNewTemplatesWhenDue(offline);
    if (found.empty()) {
        missing.splice(missing.end(), offline);
        helper.fillErrInfoReturn(missing, answer.response, rc::DeviceOffline);
        return send();
    }
    // The strategies work from the request and not from `found`, so offline collections must be
    // removed here too. Otherwise they would be changed or resumed below.
    request.modifyCollectionLst.remove_if([&](const auto& config) {
        const structCollectionIndex index = requests::keyOf(config.collectionIndex);
        return std::ranges::any_of(offline, [&](const auto& one) { return one->oCollectionIndex == index; });
    });
    // The operations run in the order of the request and write to the same answer. A failure
    // doesn't stop those that follow.
    for (const AsnTinyInt operation : request.operationList)
        if (CModifyBulkTaskStrategy().processModifyRequest(request, operation.asUnsigned(), answer.response) !=
            rc::Ok) {
            LogProcess::Warn("Failed to modify Bulk Collection");
            send(); // it is sent again at the end
        }
    // Comes after the changes, so that collections start again with their new settings.
    resume(request.modifyCollectionLst);
    if (!offline.empty()) {
        // Adds entries to those of the operations and leaves their result alone. The next line
        // then turns 0 into 2, while a failure such as 1 stays.
        helper.fillErrInfoReturn(offline, answer.response, rc::DeviceOffline);
        if (answer.response.result == 0) answer.response.result = 2;
    }
    send();
}

void COperationHandlerTask::handleUpdateCollStatusReq(const ZarvoCmdMSG& message) {
    if (refuseForNow<QAsnUpdateCollectionStateRsp>(message)) return;
    QAsnUpdateCollectionStateReq request;
    CollectionList collections;
    CollectionErrorSet errors;
    // If decoding fails, both lists stay empty: nothing is changed, and an answer is still sent.
    if (decode(message, request,
               "COperationHandlerTask::handleUpdateCollStatusReq : Decode Failed : QAsnUpdateCollectionStateReq"))
        collections = getUpdateCollectionList(request);
    // A copy, because the answer below must cover all collections of the request, including those
    // that are not handled here.
    CollectionList here = collections;
    here.remove_if([](const CollectionPtr& one) { return one->usQDVSInstance == 1; }); // run by the remote PM system

    u32 taskStatus = 0;
    if (!here.empty() && convCollStatusToTaskStatus(request.collectionOpType, taskStatus) == rc::Ok) {
        // For collections that handleQxBulkCollection() takes over. The adapters get a flag
        // instead of the status: true for 4, false for any other.
        const auto change = [=](CDeviceAdaptorInterface& adapter, const CollectTaskSet& tasks,
                                CollectionErrorSet& refused) {
            return adapter.updateCollectionStatus(taskStatus == 4, tasks, refused);
        };
        u32 code = rc::Ok;
        if (!handleQxBulkCollection(here, change, errors, code))
            code = CUpdateInstanceStatStrategy().updateInstanceStatus(here, errors, taskStatus);
        if (code != rc::Ok)
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "COperationHandlerTask::handleUpdateCollStatusReq : "
                                 "CUpdateInstanceStatStrategy::updateInstanceStatus Call Failed, ErrorCode : %u",
                                 code);
    }
    _StColOperResponse response;
    // Must come first, since the next call adds only collections without an entry. Example: if 1
    // of 3 is refused, it keeps its code and the other 2 get rc::Ok. Collections of the remote PM
    // system also get rc::Ok, as nothing was tried for them.
    fillColOperResponse(response, errors, rc::NoneSucceeded); // the entries have the details
    fillCollectionResults(collections, rc::Ok, response);
    CCollectionRspHelper::getInstance()->sendUpdateCollectionStateRsp(this, response, &message);
}

void COperationHandlerTask::getCollectionInfoBulk(const ZarvoCmdMSG& message) {
    qVIVArevevaduLoad::QAsnCollectionInfoRsp answer;
    // If the query fails, the answer is sent all the same, with its counts not filled in.
    if (CDBCollectionMgmtInterface::getDBCollectionInfo({ZarvoGetProcId()}, answer) != rc::Ok)
        LogProcess::Warn("Failed to get the collection infoFunction: getDBCollectionInfo()");
    CPMSCommonFunctions::sendResponseMsg(this, answer, &message);
}

void COperationHandlerTask::getCollectionInfoTransmission(const ZarvoCmdMSG& message) {
    qVIVArevevaduLoad::QAsnCollectionInfoRsp answer;
    // Counts the collections of these four processes together, not those of the process that runs
    // this, which is the difference from getCollectionInfoBulk().
    if (CDBCollectionMgmtInterface::getDBCollectionInfo({188, 185, 184, 181}, answer) != rc::Ok)
        LogProcess::Warn("Failed to get the collection infoFunction: getDBCollectionInfo()");
    CPMSCommonFunctions::sendResponseMsg(this, answer, &message);
}
