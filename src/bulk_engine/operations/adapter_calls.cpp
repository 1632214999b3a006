#include "bulk_engine/operations/adapter_calls.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/retry_while_away.h"
#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/threads.h"

#include <algorithm>
#include <ranges>
#include <semaphore>

namespace {

// Threads that help commands with their devices, shared by all: each of them needs a database connection. A command
// only gets some of them, because its devices may be silent.
std::counting_semaphore<> freeHelpers(32);
constexpr std::size_t kThreadsOfACommand = 16; // its own and 15 helpers

u32 deviceOf(const CollectTaskPtr& task) { return task->ulDevID; }
u32 deviceOf(const CollectionPtr& collection) { return collection->oPMRes.uNeID; }

void addErrors(const CollectTaskSet& tasks, u32 code, CollectionErrorSet& errors) {
    for (const CollectTaskPtr& task : tasks) addErrors(task->lstCollection, code, errors);
}

template <class Part> u32 forEachPart(const Part& all, const DeviceWork<Part>& work, CollectionErrorSet& errors) {
    std::map<u32, Part> parts;
    for (const auto& one : all) {
        Part& part = parts[deviceOf(one)];
        part.insert(part.end(), one);
    }
    const auto devIds = std::views::keys(parts);
    std::mutex lock;
    std::set<u32> finished;
    u32 result = rc::Ok;
    forEachDevice({devIds.begin(), devIds.end()}, [&](u32 devId) {
        CollectionErrorSet found;
        const u32 code = work(parts.at(devId), found);
        const std::lock_guard guard(lock);
        errors.merge(found);
        if (code != rc::Ok) result = code;
        finished.insert(devId);
    });
    for (const auto& [devId, part] : parts)
        if (!finished.contains(devId)) addErrors(part, ZarvoIsExit() ? rc::ProcessStopping : rc::Failed, errors);
    return result;
}

} // namespace

void forEachDevice(const std::list<u32>& devIds, const std::function<void(u32)>& work) {
    WorkQueue<u32> waiting;
    for (const u32 devId : devIds) waiting.push(devId);
    const auto workOnNext = [&] { // false: no device is left
        const std::optional<u32> devId = ZarvoIsExit() ? std::nullopt : waiting.tryPop();
        if (devId)
            callLogged("the work on a device", [&] {
                const DeviceTurn turn(*devId);
                work(*devId);
            });
        return devId.has_value();
    };
    const auto help = [&] {
        while (workOnNext()) {
        }
        freeHelpers.release();
    };
    std::vector<std::jthread> helpers;
    const std::size_t threads = DeviceTurn::isTaken() ? 1 : std::min(kThreadsOfACommand, devIds.size());
    do // other commands may have released helpers in the meantime
        while (helpers.size() + 1 < threads && freeHelpers.try_acquire())
            if (!callLogged("the start of a thread", [&] { helpers.emplace_back(help); })) {
                freeHelpers.release();
                break;
            }
    while (workOnNext());
}

void undo(u32 devId, const std::function<void()>& work) {
    const dao::OutageWatch watch;
    work();
    if (!watch.sawOutage()) return;
    const auto inTurn = [=] { forEachDevice({devId}, [&](u32) { work(); }); };
    FollowUps::inDatabase().add([=] { retryWhileDatabaseIsAway(inTurn); }, std::chrono::seconds(0));
}

u32 forEachDevice(const CollectTaskSet& tasks, const DeviceWork<CollectTaskSet>& work, CollectionErrorSet& errors) {
    return forEachPart(tasks, work, errors);
}

u32 forEachDevice(const CollectionList& collections, const DeviceWork<CollectionList>& work,
                  CollectionErrorSet& errors) {
    return forEachPart(collections, work, errors);
}

void addErrors(const CollectionList& collections, u32 code, CollectionErrorSet& errors) {
    for (const CollectionPtr& collection : collections) errors.insert({collection->oCollectionIndex, code});
}

bool isSilent(const CollectionErrorSet& errors) {
    return std::ranges::any_of(errors, [](const _StCollectionError& error) {
        return error.ulErrCode == rc::DeviceOffline || error.ulErrCode == rc::DeviceTimeout;
    });
}

bool findDeviceType(u32 devId, u16& devTypeId) {
    structDeviceInfo device;
    if (CDeviceInfoMgr::getInstance()->getSummary(devId, device) != rc::Ok) return false;
    devTypeId = device.usDevTypeID;
    return true;
}

void setCollectorTypeByTask(const stCollectionTask& task, StAdapterIdentifier& id) {
    if (task.enCollectorType != EnCollectorType::None)
        id.enCollectionType =
            task.enCollectorType == EnCollectorType::Snmp ? EnCollectorType::Bulk : task.enCollectorType;
    else if (CSnmpTypeMap::getInstance()->getCollectionMethod(static_cast<u16>(id.DevTypeId)) == 2)
        id.enCollectionType = EnCollectorType::NeChannel;
}

AdapterTaskMap makeAdapterTaskMap(const CollectTaskSet& tasks, ADAPTER_INTER_FACE_TYPE type) {
    AdapterTaskMap byAdapter;
    std::map<u32, u16> types;
    for (const CollectTaskPtr& task : tasks) {
        auto known = types.find(task->ulDevID);
        if (known == types.end()) {
            u16 devTypeId = 0;
            if (!findDeviceType(task->ulDevID, devTypeId)) continue;
            known = types.emplace(task->ulDevID, devTypeId).first;
        }
        StAdapterIdentifier id{known->second, type, g_enCollectorType};
        setCollectorTypeByTask(*task, id);
        byAdapter[id].insert(task);
    }
    return byAdapter;
}

u32 callAdapters(const CollectTaskSet& tasks, const AdapterCall& call, CollectionErrorSet& errors) {
    const auto callForDevice = [&](const CollectTaskSet& ofDevice, CollectionErrorSet& found) {
        const dao::OutageWatch watch;
        const AdapterTaskMap byAdapter = makeAdapterTaskMap(ofDevice, ADAPTER_INTER_FACE_TYPE::Config);
        if (byAdapter.empty()) {
            const u32 code = watch.sawOutage() ? u32{rc::NoConnection} : call.noDeviceCode;
            if (code != rc::Ok) addErrors(ofDevice, code, found);
            return code;
        }
        u32 result = rc::Ok;
        for (const auto& [id, part] : byAdapter) {
            const int type = int(id.enAdapterType);
            CollectionErrorSet refused;
            u32 code = call.noAdapterCode;
            if (CDeviceAdaptorInterface* adapter = findAdapter(id)) {
                code = call.call(*adapter, part, refused);
                if (code != rc::Ok || !refused.empty())
                    CPMSLogger::writeLog({EnLogLevel::Warn}, call.refused, id.DevTypeId, type, type, code);
            } else {
                CPMSLogger::writeLog({EnLogLevel::Warn}, call.noAdapter, id.DevTypeId, type, type);
                addErrors(part, code, refused);
            }
            found.merge(refused);
            if (code != rc::Ok) result = code;
        }
        return result;
    };
    return forEachDevice(tasks, callForDevice, errors);
}
