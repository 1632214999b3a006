/*
 * Turns collections into poll tasks and hands these to the schedule as one list. makeCollectTask
 * takes the input list apart from the front; for each entry, make fills the task's resource step
 * by step and returns a fate, which decides whether the entry is scheduled, reported as failed or
 * dropped. What is learned about a device on the way is kept in unread, silent and toEnable, so
 * that its other collections don't ask it again. Writes that merely enable resources are passed on
 * after the loop, before the tasks are sent.
 */
#include "snmp_collector/collection_tasks/new_collect_tasks.h"

#include "collect_core/library.h"
#include "dbgate/outage_watch.h"
#include "loggers/pms_logger.h"
#include "pm_common/inventory.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"

u32 NewCollectTasks::makeCollectTask(CollectionList& collections) {
    if (collections.empty()) {
        CPMSLogger::writeLog({EnLogLevel::Info},
                             "CSnmpCreateCollectionTask::makeCollectTask, The stPMCollection list is empty");
        return rc::Failed;
    }
    const auto operation = purpose == Test ? EnCollectTaskOper::Test : EnCollectTaskOper::Create;
    auto list = std::make_shared<CollectTaskList>();
    CollectionList polled;
    u32 result = rc::Ok;
    const dao::OutageWatch watch;
    while (!collections.empty() && !ZarvoIsExit()) {
        const auto entry = collections.begin();
        auto task = std::make_shared<StCollectTask>();
        task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(**entry);
        task->uCollectPeriod = (*entry)->oCollectionIndex.ulGranularity;
        task->isStored = purpose == Persistent;
        task->pCollectRes = std::make_shared<StCollectRes>();
        task->pCollectRes->pCollectTask = task;
        task->pCollectRes->oTestReply = testReply;
        u32 code = rc::Ok;
        const Fate fate = make(task, code);
        // The tasks built so far exist only in the local list, so returning here sends none of
        // them to the schedule.
        if (purpose == Persistent && watch.sawOutage()) return rc::NoConnection; // all of them are loaded again
        switch (fate) {
        case Fate::Polled:
            list->push_back({operation, std::move(task)});
            polled.splice(polled.end(), collections, entry);
            break;
        case Fate::Failed: failed.splice(failed.end(), collections, entry); break;
        // Counted, then removed like a dropped one: its task is not added to the list.
        case Fate::Qdvs: ++qdvsOnly; [[fallthrough]];
        case Fate::Dropped: collections.erase(entry); break;
        }
        // Dropped entries can carry a code too, so the result may be a failure although failed is
        // empty.
        if (code != rc::Ok) result = code;
    }
    // configureDevice is the last step of make that can fail, so toEnable has no task of a
    // collection that make refused.
    for (const auto& [devId, tasks] : toEnable) CSNMPCollectionProcessor::getInstance().writeDeviceConfiguration(tasks);
    // Entries are left over only if ZarvoIsExit ended the loop. This code then replaces that of an
    // earlier failure.
    if (!collections.empty()) result = rc::ProcessStopping;
    collections.splice(collections.begin(), polled);
    insertResTypeIDForIGID(collections); // cached for the schedule, so that it doesn't wait for the database
    if (list->empty() || applyCollectTaskList(std::move(list))) return result;
    CPMSLogger::writeLog({EnLogLevel::Error, rc::Failed},
                         "CSnmpCreateCollectionTask::makeCollectTask, Failed to send message.");
    // Nothing was handed to the schedule, so the entries that had got a task count as failed as
    // well.
    failed.splice(failed.end(), collections);
    return rc::Failed;
}

// Collections only work after their thresholds have been written. Resources can be enabled later, except for tests,
// which are polled immediately. If a device doesn't respond, its other collections are not tried.
Result NewCollectTasks::configureDevice(const ScheduledTask& task) {
    using enum CCommonFunction::EnDeviceWrites;
    const CollectionPtr collection = task->pStPMCollection->get();
    const auto writes = CCommonFunction::deviceWritesOf(*collection);
    const u32 devId = collection->oPMRes.uNeID;
    if (writes == None) return rc::Ok;
    // Grouped by device, so that makeCollectTask can pass on all writes of a device in one call. A
    // test doesn't take this branch and writes at once.
    if (writes == Enabling && purpose == Create) {
        toEnable[devId].push_back(task);
        return rc::Ok;
    }
    // After a timeout, collections with thresholds are refused without another attempt; others
    // pass without their write.
    if (silent.contains(devId)) return writes == Thresholds ? rc::DeviceTimeout : rc::Ok;
    const u32 code = CCommonFunction::handleDeviceConfiguraion(*collection, *task->pCollectRes, task->bActive);
    if (code == rc::DeviceTimeout) silent.insert(devId);
    return code;
}

// Later steps use what earlier ones stored in the resource: group, device, plan, then the collect
// resource. The device is written to last, so that a collection refused by an earlier step leaves
// no configuration behind on it.
NewCollectTasks::Fate NewCollectTasks::make(const ScheduledTask& scheduled, u32& code) {
    StCollectTask& task = *scheduled;
    const CollectionPtr collection = task.pStPMCollection->get();
    const structCollectionIndex& key = collection->oCollectionIndex;
    StCollectRes& resource = *task.pCollectRes;
    const u32 devId = collection->oPMRes.uNeID;
    // Ends make with the right fate for the purpose. For a stored collection, code is left alone,
    // so that one bad row doesn't turn the result of the whole load into a failure.
    const auto fail = [&](u32 failure, const char* why) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "%s Res id: %s, IndiGrpId: %u", why, key.strResID.c_str(),
                             key.ulIndiGroupID);
        if (purpose == Persistent) { // marks the task as not collectable
            task.bCollectable = false;
            return Fate::Polled;
        }
        code = failure;
        return Fate::Failed;
    };

    if (const u32 failure = getIndicatorGroupDetailByID(key.ulIndiGroupID, resource.pIndiGroupInfo))
        return fail(failure, "Get indi group info failed.");

    const dao::OutageWatch inventory(CPMSCommonFunctions::inventoryFailures);
    // Must be read before the lookup. If changes() is 7 now, the device is awaited from change 8,
    // so a change that arrives while the lookup runs still counts as a reason to try again. Read
    // afterwards, it would be missed.
    const u32 nextChange = CSnmpDeviceInfo::getInstance().changes() + 1;
    const auto earlier = unread.find(devId);
    const u32 lookup =
        earlier != unread.end()
            ? earlier->second.code
            : CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, resource.pDeviceInfo, purpose == Persistent);
    const bool withoutSnmpPara = lookup == rc::NoSnmpParameters;
    if (lookup != rc::Ok) {
        code = lookup;
        const bool isAway = lookup == rc::NeManagerUnreachable || inventory.sawOutage();
        // try_emplace keeps the entry of the first failure. For later collections of the device,
        // that entry's awaited decides between Dropped and Failed, not the value of isAway
        // computed just now.
        const Unread& device = unread.try_emplace(devId, Unread{lookup, isAway ? 0 : nextChange}).first->second;
        CPMSLogger::writeLog(
            {EnLogLevel::Error, lookup},
            withoutSnmpPara ? "Get dev SNMP param Failed. dev Id: %u" : "Get dev info Failed. dev Id: %u", devId);
        abnormal.add(*collection, EnAbnormal::DeviceFailed, lookup);
        return withoutSnmpPara || device.awaited == 0 ? Fate::Dropped : Fate::Failed; // Dropped: loaded later
    }
    const DevicePtr device = resource.pDeviceInfo->get();
    applyHaapPeriod(task);

    bool partial = false;
    if (planOfCollection(*task.pStPMCollection->get(), *device, resource.pPlan, partial) != rc::Ok) {
        if (purpose != Persistent) abnormal.add(*collection, EnAbnormal::NoIndicators, 0);
        return fail(rc::IndicatorNotSupported, "Get indi info failed.");
    }
    if (purpose != Persistent) {
        // The formula is worked out on a copy of the resource; only the resulting text is put into
        // the task's record.
        _stPMCollectionResource enabled = collection->oPMRes;
        if (const u32 failure = getResEnableInfo(deviceVersion(*device), enabled))
            return fail(failure, "Get Res Enable Formula info failed.");
        task.pStPMCollection->change(
            [&](_stPMCollectionInfo& record) { record.oPMRes.strEnableFormula = enabled.strEnableFormula; });
    }
    if (const u32 failure = makeCollectResourceObject(task, purpose == Persistent))
        return fail(failure, "Make collect Resource failed.");
    // Loading stored collections skips this step and writes nothing to the devices here.
    if (purpose != Persistent)
        if (const u32 failure = configureDevice(scheduled)) {
            abnormal.add(*collection, EnAbnormal::DeviceFailed, failure);
            return fail(failure, "Device Configuration failed.");
        }
    // Reported only now, when no later step can refuse the collection.
    if (partial) {
        unsupported.push_back(key);
        abnormal.add(*collection, EnAbnormal::NoIndicators, 0);
    }
    // The value 1 means that only the remote PM system collects it, so no task is needed, but the
    // device has been configured by now. With 2, it is polled here as well.
    return collection->usQDVSInstance == 1 ? Fate::Qdvs : Fate::Polled;
}
