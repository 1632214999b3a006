#include "bulk_engine/operations/adapter_calls.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "dbgate/outage_watch.h"
#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/threads.h"

#include <algorithm>

namespace {

constexpr int kDevicesAtOnce = 16;

void addErrors(const CollectTaskSet& tasks, u32 code, CollectionErrorSet& errors) {
    for (const CollectTaskPtr& task : tasks)
        for (const CollectionPtr& collection : task->lstCollection) errors.insert({collection->oCollectionIndex, code});
}

class DeviceWorkers : public ItemPool<CollectTaskSet> { // each item contains the tasks of a device
public:
    explicit DeviceWorkers(const std::function<void(const CollectTaskSet&)>& work) : m_work(work) {}
    std::set<u32> done;

private:
    void process(CollectTaskSet& tasks) override {
        m_work(tasks);
        const std::lock_guard lock(m_lock);
        done.insert((*tasks.begin())->ulDevID);
    }
    const std::function<void(const CollectTaskSet&)>& m_work;
    std::mutex m_lock;
};

} // namespace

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

void forEachDevice(const CollectTaskSet& tasks, const std::function<void(const CollectTaskSet&)>& work,
                   CollectionErrorSet& errors) {
    if (tasks.empty()) return;
    std::map<u32, CollectTaskSet> byDevice;
    for (const CollectTaskPtr& task : tasks) byDevice[task->ulDevID].insert(task);
    DeviceWorkers workers(work);
    std::vector<CollectTaskSet> devices;
    for (const auto& [devId, part] : byDevice) devices.push_back(part);
    workers.open(std::move(devices), int(std::min<std::size_t>(kDevicesAtOnce, byDevice.size())));
    workers.wait();
    for (const auto& [devId, part] : byDevice)
        if (!workers.done.contains(devId)) addErrors(part, ZarvoIsExit() ? rc::ProcessStopping : rc::Failed, errors);
}

u32 callAdapters(const CollectTaskSet& tasks, const AdapterCall& call, CollectionErrorSet& errors) {
    std::mutex lock;
    u32 result = rc::Ok;
    CollectionErrorSet found;
    const auto callForDevice = [&](const CollectTaskSet& ofDevice) {
        const dao::OutageWatch watch;
        const AdapterTaskMap byAdapter = makeAdapterTaskMap(ofDevice, ADAPTER_INTER_FACE_TYPE::Config);
        if (byAdapter.empty() && watch.sawOutage()) { // otherwise the device was deleted
            const std::lock_guard guard(lock);
            addErrors(ofDevice, rc::NoConnection, found);
            result = rc::NoConnection;
        }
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
            const std::lock_guard guard(lock);
            found.merge(refused);
            if (code != rc::Ok) result = code;
        }
    };
    forEachDevice(tasks, callForDevice, found);
    errors.merge(found);
    return result;
}
