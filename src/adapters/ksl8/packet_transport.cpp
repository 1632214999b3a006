#include "adapters/ksl8/packet_transport.h"

#include "adapter_registry/mib_object.h"
#include "adapters/ksl8/qlt5400_tasks.h"
#include "adapters/ksl8/threshold_table.h"
#include "loggers/pms_logger.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "snmp/session.h"

#include <algorithm>
#include <cmath>

namespace ksl8 {

using namespace CKSL8RouterAdapterCommonFunctions;

namespace {

// Fractions are cut off later. Without rounding, 0.29 would become 28, because 0.29 * 100 is slightly less than 29.
double hundredths(double value) { return std::round(value * 1e6) / 1e4; }

// Converts the thresholds to the device's units: percentages are in hundredths, except for some resource types.
std::vector<StTaskThreshold> prepareTCAConfList(const stCollectionTask& task, u32 resTypeId) {
    constexpr u32 unscaled[] = {30025, 260002};
    std::vector<StTaskThreshold> thresholds = task.lstThreshold;
    if (std::ranges::find(unscaled, resTypeId) != std::end(unscaled)) return thresholds;
    for (StTaskThreshold& threshold : thresholds) {
        const auto indicator = std::ranges::find(task.vecIndicator, threshold.ulIndicatorID,
                                                 [](const IndicatorPtr& one) { return one->ulIndicatorID; });
        if (indicator == task.vecIndicator.end() || (*indicator)->strUnit != "%") continue;
        threshold.dFirstValue = hundredths(threshold.dFirstValue);
        threshold.dSecondValue = hundredths(threshold.dSecondValue);
    }
    return thresholds;
}

u32 getSupportedTCAConfList(u16 devTypeId, std::vector<StTaskThreshold>& thresholds) {
    if (thresholds.empty()) return rc::Ok;
    std::vector<u32> wanted, supported;
    for (const StTaskThreshold& threshold : thresholds) wanted.push_back(threshold.ulIndicatorID);
    const u32 code = CKSL8DBInterface::getSupportedIndicators(wanted, devTypeId, supported);
    std::erase_if(thresholds, [&](const StTaskThreshold& threshold) {
        return std::ranges::find(supported, threshold.ulIndicatorID) == supported.end();
    });
    return code;
}

// Writes thresholds to a task on a device.
class ThresholdWriter {
public:
    using Thresholds = std::span<const StTaskThreshold>;

    ThresholdWriter(const K8Device& device, const std::string& task, u32 objectType, const IndicatorCfgMap& numbers)
        : m_device(device),
          m_task(task),
          m_objectType(objectType),
          m_numbers(numbers) {}

    int refused = 0;
    bool isSilent = false; // if true, nothing more is sent

    void write(Thresholds batch, EnThresholdChange change) {
        if (send(batch, change) == 0) return;
        LogProcess::Info("Batch Threshold operation on device failed");
        for (std::size_t i = 0; i < batch.size(); ++i) {
            if (!isSilent && writeAlone(batch.subspan(i, 1), change)) continue;
            ++refused;
            CPMSLogger::writeLog({EnLogLevel::Info}, "OneByOne Threshold operation on device failed. Indicator ID: %u",
                                 batch[i].ulIndicatorID);
        }
    }

private:
    int send(Thresholds thresholds, EnThresholdChange change) {
        const int result = CKSL8ThresholdMibTable(m_device.session, m_device.record)
                               .changeThresholdOnDevice(m_task, m_objectType, thresholds, change, m_numbers);
        isSilent = result == snmp::Timeout;
        return result;
    }

    // If a row already exists, its values are changed. If it is missing, it is created.
    bool writeAlone(Thresholds one, EnThresholdChange change) {
        using enum EnThresholdChange;
        const int result = send(one, change);
        if (change == Delete) return bulk_statistics::isAsWanted(result, kDestroy);
        if (result == 0 || isSilent) return result == 0;
        if (change == Values && !m_hasAll) return true;
        return send(one, change == Add ? Values : Add) == 0;
    }

    const K8Device& m_device;
    const std::string& m_task;
    const u32 m_objectType;
    const IndicatorCfgMap& m_numbers;
    // Routers only have thresholds for indicators that were added to the template later.
    const bool m_hasAll = CCommonDBInterface::isQLT5400DevType(m_device.record->usDevTypeID);
};

} // namespace

u32 CKSL8PTNDeviceTaskAdapter::setThresholdForTCAInstance(const K8Device& device, const std::string& taskIndex,
                                                          const stCollectionTask& task, EnThresholdChange change) {
    return task.enCollType == EnCollectionType::Tca ? setThresholdInfoOnDevice(device, taskIndex, task, change)
                                                    : u32{rc::Ok};
}

u32 CKSL8PTNDeviceTaskAdapter::setThresholdInfoOnDevice(const K8Device& device, const std::string& taskIndex,
                                                        const stCollectionTask& task, EnThresholdChange change) {
    constexpr std::size_t atOnce = 40;
    u32 resTypeId = 0;
    if (const u32 code = m_tasks.database().getResTypeIDByIndiGroupID(task.ulIndiGroupID, resTypeId)) return code;
    std::vector<StTaskThreshold> thresholds = prepareTCAConfList(task, resTypeId);
    if (const u32 code = getSupportedTCAConfList(device.record->usDevTypeID, thresholds)) return code;
    const u32 objectType = getObjectTypeID(*device.record, task.ulIndiGroupID);
    if (objectType == 0) return failure(rc::Failed, "Object TypeId is not present");

    ThresholdWriter writer(device, taskIndex, objectType, m_tasks.database().getIndicatorCfgMap(1));
    for (std::span<const StTaskThreshold> left = thresholds; !left.empty() && !writer.isSilent;) {
        const auto batch = left.first(std::min(left.size(), atOnce));
        writer.write(batch, change);
        left = left.subspan(batch.size());
    }
    if (!writer.isSilent && (writer.refused == 0 || writer.refused < std::ssize(thresholds))) return rc::Ok;
    const u32 code = writer.isSilent ? rc::DeviceTimeout : rc::DeviceRefused;
    return failure(code, "Failed to set Threshold information on device. Device ID : " + std::to_string(task.ulDevID) +
                             ", Task Index: " + taskIndex);
}

u32 CKSL8PTNDeviceTaskAdapter::changeThresholds(const stCollectionTask& task, EnThresholdChange change) {
    using enum EnCollectionStatus;
    if (std::ranges::all_of(task.lstCollection, [](const CollectionPtr& collection) {
            return collection->uMonitorStatus == Suspended || collection->uMonitorStatus == Inactive;
        }))
        return rc::Ok; // they get their thresholds when they are resumed
    stK8DevInfoKey key;
    if (const u32 code = m_tasks.keyOf(task, key)) return code;
    return withDevice(task.ulDevID, [&](const K8Device& device) -> u32 {
        if (key.ulCollectionType == kTwamp) {
            if (task.lstThreshold.empty()) return rc::Ok;
            const u32 code =
                CKSL8ThresholdMibTable(device.session, device.record)
                    .getIdAndValueAndSetOnDevice(prepareTCAConfList(task, kTwamp), task.lstCollection, change);
            return code == rc::Ok ? code : failure(rc::Failed, "enableTCAMibAndSetOnDevice Failed");
        }
        const std::string taskIndex = m_tasks.getTaskIndex(key);
        if (taskIndex.empty()) return failure(rc::Failed, "Task index not present in memory");
        return setThresholdForTCAInstance(device, taskIndex, task, change);
    });
}

Result CKSL8PTNDeviceTaskAdapter::handleChangeOIDRequest(const stCollectionTask& task, EnThresholdChange change) {
    return changeThresholds(task, change);
}

Result CKSL8PTNDeviceTaskAdapter::handleChangeTCARequest(const stCollectionTask& task) {
    return changeThresholds(task, EnThresholdChange::Values);
}

Result CKSL8PTNDeviceTaskAdapter::handleModifyCustPeriodOnDefTask(const stCollectionTask& task, u32 periodId) {
    constexpr const char* names[] = {"mon_modifiablecycle_first", "mon_modifiablecycle_second"};
    constexpr u32 secondsPerMinute = 60;
    if (periodId < 1 || periodId > std::size(names)) return failure(rc::Failed, "Invalid custom period ID");
    const u32 code = withDevice(task.ulDevID, [&](const K8Device& device) -> u32 {
        return CKSL8QLT5400TaskMibTable(device.session, device.record)
            .checkAndModifyDefaultCustomTask(names[periodId - 1], task.ulDevGranularity * secondsPerMinute);
    });
    return code == rc::Ok ? code : failure(code, "Failed to modify default custom period task");
}

} // namespace ksl8
