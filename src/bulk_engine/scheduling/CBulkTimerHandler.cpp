/*
 * Requests the files of Y.1731 devices from one adapter at regular intervals. Each tick finds the
 * devices of the configured types, plans their polling, drops those that are not online and builds
 * one task per device that has upload settings. The adapter gets all tasks in one call, together
 * with the listener for the results. The class itself keeps only the first-tick flag between
 * ticks, so a failed tick has no effect on how the next one builds its request.
 */
#include "bulk_engine/scheduling/CBulkTimerHandler.h"

#include "adapter_registry/CAdapterFactory.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/settings.h"
#include "bulk_engine/tasks/CFWDataReportListener.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "device_info/lookups.h"
#include "device_info/pm_mode_poller.h"
#include "device_info/polling/poll_schedule.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"

namespace {

constexpr StAdapterIdentifier kPWAdapter{3000, ADAPTER_INTER_FACE_TYPE::Data, EnCollectorType::Y1731};
constexpr u32 kPeriod = 15;
constexpr int kPMModeThreads = 5;

// Goes back to the start of the current hour and then adds one. 10:37:12 becomes 10:00:00 and then
// 11:00:00; exactly 10:00:00 gives 11:00:00 as well, so the result is always later than the input.
refl::CDateTime nextFullHour(refl::CDateTime now) {
    const std::tm fields = now.As_tm();
    return refl::CDateTime(now.secs() - fields.tm_min * 60 - fields.tm_sec, 0) + std::chrono::hours(1);
}

// If the statuses can't be read, the list stays unchanged and all devices count as online.
// Otherwise it is rebuilt from the answer: devices missing there are dropped without a message,
// and the ids end up sorted and unique.
void keepOnline(std::list<u32>& devIds) {
    std::list<std::string> nodeIds;
    for (const u32 devId : devIds) nodeIds.push_back(std::to_string(devId));
    std::map<u32, int> statuses;
    if (PMSGetNodeStatusByNodeIDList(nodeIds, statuses, false) != rc::Ok) return;
    devIds.clear();
    for (const auto& [devId, status] : statuses)
        if (status == DEV_POLL_STATUS_ONLINE)
            devIds.push_back(devId);
        else
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "Device status reported as not on-line. DeviceID::DevStatus %u::%d", devId, status);
}

} // namespace

// Gives 0 to 899 seconds. At 10:07:30 it is 60 * (20 - 7) - 30 = 750, which leads to 10:20:00. At
// 10:03:00 it is 60 * 17 = 1020, and the remainder 120 leads to 10:05:00 instead of 10:20:00.
long secondsToFirstTick(refl::CDateTime now) {
    const std::tm fields = now.As_tm();
    return (60 * (20 - fields.tm_min % 15) - fields.tm_sec) % 900;
}

CBulkTimerHandler::CBulkTimerHandler(ZarvoTaskMgr* manager, const char* name) : ZarvoGnlTask(manager, name) {
    if (CPWGetDevPMMode::getInstance()->activate(kPMModeThreads) != 0)
        LogProcess::Warn("Failed to active CPWGetDevPMMode threads");
}

void CBulkTimerHandler::start(refl::CDateTime now) { SetTaskTimeInterval(secondsToFirstTick(now)); }

void CBulkTimerHandler::ZarvoTaskTimeInterval(long timerId) {
    // The timer set by start has an interval that fits only the first tick. It must be deleted
    // before the regular one is set, or both would go on firing. The period is read here once, so
    // a later change of the setting has no effect on this object.
    if (std::exchange(m_bFirstTick, false)) {
        DelTaskTimeInterval(timerId);
        SetTaskTimeInterval(60l * engineSetting("PW_BULK_COLLECT_PERIOD"));
    }
    handle_timeout();
}

void CBulkTimerHandler::handle_timeout() {
    CollectTaskSet tasks;
    // An empty set without an error is possible too, for example if no device is online. The tick
    // ends here in both cases.
    if (fillCollectionRequest(tasks) != rc::Ok || tasks.empty())
        return LogProcess::Warn("Failed to fill the collection request!");
    CDeviceAdaptorInterface* const adapter = findAdapter(kPWAdapter);
    if (!adapter)
        return CPMSLogger::writeLog({EnLogLevel::Warn},
                                    "Failed to get the Device , uDevTypeId - %u, enAdapterType - %d",
                                    kPWAdapter.DevTypeId, static_cast<int>(kPWAdapter.enAdapterType));
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "PMS calling the interface getPerfData , DevTypeID - %u, enAdapterType - %d, CollectTask Size "
                         ": %zu",
                         kPWAdapter.DevTypeId, static_cast<int>(kPWAdapter.enAdapterType), tasks.size());
    CxFTPConfigInfo::fetchXFTPConfig();
    if (adapter->getPerfData(tasks, *CFWDataReportListener::getInstance()) != rc::Ok)
        LogProcess::Warn("Failed to get the Perf Data");
}

u32 CBulkTimerHandler::fillCollectionRequest(CollectTaskSet& tasks) {
    std::list<u32> devIds;
    if (const u32 code = getSupportPWBulkDevID(devIds)) {
        LogProcess::Warn("Failed to get the device id which support pw bulk");
        return code;
    }
    const refl::CDateTime hour = nextFullHour(CollectClock::instance().now());
    // Runs before keepOnline, so devices that are offline now are planned for polling as well. All
    // of them get the same hour, which is calculated once before the loop.
    for (const u32 devId : devIds) {
        CSnmpDevPollSchedule::getInstance()->pushDevPollTask({devId, hour});
        CPWGetDevPMMode::getInstance()->addDevToPollList(devId);
    }
    keepOnline(devIds);
    if (devIds.empty()) {
        LogProcess::Warn("No Online Devices Found for Y1731 !!!");
        return rc::Ok;
    }
    std::map<u32, _StxFtpConfigInfo> configs;
    if (const u32 code = getFtpConfigs(devIds, configs, kBulkCollectorProcess)) {
        LogProcess::Warn("Failed in getFtpConfig !!!!");
        return code;
    }
    // Only devices with an entry in configs get a task; the others are left out of this tick.
    for (auto& [devId, config] : configs) {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = devId;
        task->ulDevGranularity = kPeriod;
        task->oXFtpConfig = std::move(config);
        tasks.insert(std::move(task));
    }
    return rc::Ok;
}

// A type whose devices can't be looked up is skipped and named in one common warning, for example
// "172,178". The call fails only if no type yields a device.
u32 CBulkTimerHandler::getSupportPWBulkDevID(std::list<u32>& devIds) {
    const std::string types =
        CPMSCommonFunctions::getKwtsConfigValue("PW_BULK_DEVTYPE", "1252,1328,1331,1335,172,178,1332,1342");
    std::string unknown;
    for (const std::string& type : CPMSCommonFunctions::SplitStr(types, ",")) {
        std::list<u32> ofType;
        if (PMSGetDevIDByDevTypeID(static_cast<u16>(std::strtol(type.c_str(), nullptr, 10)), ofType) == rc::Ok)
            devIds.splice(devIds.end(), ofType);
        else
            unknown += (unknown.empty() ? "" : ",") + type;
    }
    if (!unknown.empty())
        LogProcess::Warn("CPWDataCollectionAdapter::getSupportPWBulkDevID,failed to get device id by device type id, "
                         "the type id is " +
                         unknown);
    return devIds.empty() ? rc::Failed : rc::Ok;
}
