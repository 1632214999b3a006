/*
 * Writes the configuration of collections to devices on worker threads, and remembers in m_missed
 * what a silent device didn't get. writeDeviceConfiguration() selects the tasks on the caller's
 * thread and queues one piece of work for them; writeWhatWasMissed() later feeds the remembered
 * tasks into the same method. Since devices can be slow, m_lock is held only while m_missed is
 * used and never during a request to a device.
 */
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CDevOperation.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/settings.h"

using CCommonFunction::deviceWritesOf, CCommonFunction::EnDeviceWrites;

namespace {

// Whether the device responds, as far as is known. If it didn't, it is polled again.
bool answers(u32 devId) {
    // A device that isn't found counts as silent. A status of online is taken as it is, without a
    // poll, so a device that has just failed is noticed only by the next request.
    auto& devices = CSnmpDeviceInfo::getInstance();
    DevicePtr device;
    if (devices.getDevInfoByDevID(devId, device) != rc::Ok) return false;
    if (device->ucDevStatus) return true;
    const bool isOnline = devices.getDevConnStatus(devId, true);
    devices.setDevStatus(devId, isOnline);
    return isOnline;
}

} // namespace

CSNMPCollectionProcessor& CSNMPCollectionProcessor::getInstance() {
    static CSNMPCollectionProcessor instance;
    return instance;
}

CSNMPCollectionProcessor::CSNMPCollectionProcessor() { activate(setting("SNMP_COLL_PROCESSOR_THREAD_COUNT")); }

// An exception ends just this piece of work; without the catch it would leave the worker's
// function. The rest of the tasks in that piece are not handled.
void CSNMPCollectionProcessor::processMsg(std::function<void()>& work) {
    try {
        work();
    } catch (const std::exception& e) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Catch Exception in CSNMPCollectionProcessor processor: %s", e.what());
    }
}

void CSNMPCollectionProcessor::writeDeviceConfiguration(const std::vector<ScheduledTask>& ofOneDevice) {
    std::vector<std::pair<ScheduledTask, std::shared_ptr<StCollectRes>>> writes; // with the current resources
    for (const ScheduledTask& task : ofOneDevice) {
        if (deviceWritesOf(*task->pStPMCollection->get()) == EnDeviceWrites::None) continue;
        // The change has no content, but it replaces the record, so a worker that compares its
        // older pointer with the current one sees that it is outdated.
        task->pStPMCollection->change([](auto&) {}); // a write that is in progress is then repeated
        // The resource is stored together with the task because the task may have been given
        // another one by the time the worker runs.
        writes.emplace_back(task, task->pCollectRes);
    }
    if (writes.empty()) return;
    addMsgToQueue([this, writes = std::move(writes)] {
        bool isSilent = false;
        for (const auto& [task, resource] : writes) {
            const CollectionPtr collection = task->pStPMCollection->get();
            const u32 devId = collection->oPMRes.uNeID;
            // Once the device is silent, the remaining tasks skip this block and are only
            // remembered. If the first of three times out, all three end up in m_missed after one
            // request. The poll after the write comes before the test for the time-out, so that it
            // is made in that case too and updates the device's status.
            if (!isSilent) {
                isSilent = !answers(devId);
                if (ZarvoIsExit()) return;
                const u32 code = isSilent
                                     ? u32{rc::DeviceOffline}
                                     : CCommonFunction::handleDeviceConfiguraion(*collection, *resource, task->bActive);
                if (code != rc::Ok)
                    CPMSLogger::writeLog(
                        {EnLogLevel::Error, code},
                        "updateCollectionConf, Failed. to set the Modify template on device Dev ID: %u", devId);
                // A data collection may have been merged with the thresholds in the meantime.
                if (task->pStPMCollection->get()->oCollectionIndex.enColType != EnCollectionType::Tca)
                    task->bActive = true;
                // After a time-out, the device is polled: it may only have ignored this request.
                isSilent = isSilent || !answers(devId) || code == rc::DeviceTimeout;
            }
            // If thresholds were written again in the meantime, a late packet of this request may have undone that.
            const bool isOutdated =
                deviceWritesOf(*collection) == EnDeviceWrites::Thresholds && task->pStPMCollection->get() != collection;
            // Other errors of a device that still answers are not repeated, as they have been
            // logged above.
            if (!isSilent && !isOutdated) continue;
            const std::lock_guard lock(m_lock);
            m_missed[devId].insert(task);
        }
    });
}

void CSNMPCollectionProcessor::writeWhatWasMissed() {
    std::vector<std::vector<ScheduledTask>> due;
    {
        const std::lock_guard lock(m_lock);
        for (auto entry = m_missed.begin(); entry != m_missed.end();) {
            std::set<ScheduledTask>& tasks = entry->second;
            // The key is read from the current record, because the type of a collection can change
            // while its task waits here.
            std::erase_if(tasks, [](const ScheduledTask& task) { // deleted in the meantime
                const structCollectionIndex key = task->pStPMCollection->get()->oCollectionIndex;
                return !CMonitoringCollTaskMgr::getInstance().isRegistered(key, key.enColType);
            });
            DevicePtr device;
            // Only a known device that is marked offline keeps waiting. Tasks of an unknown device
            // are tried, and the worker puts them back if it is still unknown.
            if (!tasks.empty() && CSnmpDeviceInfo::getInstance().getDevInfoByDevID(entry->first, device) == rc::Ok &&
                !device->ucDevStatus) {
                ++entry;
                continue;
            }
            if (!tasks.empty()) due.emplace_back(tasks.begin(), tasks.end());
            entry = m_missed.erase(entry);
        }
    }
    // This is done after the lock is released, because the workers need it to add tasks. What no
    // longer needs a write is filtered out again there.
    for (const auto& tasks : due) writeDeviceConfiguration(tasks);
}
