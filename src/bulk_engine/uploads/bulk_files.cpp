#include "bulk_engine/uploads/bulk_files.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/scheduling/CBulkCache.h"
#include "bulk_engine/tasks/CFWDataReportListener.h"
#include "bulk_engine/uploads/CCommonFunctions.h"
#include "loggers/pms_logger.h"
#include "pm_common/clock.h"

namespace {

constexpr const char* kY1731Marker = "Y1731_EXT";

// "…PNM…D12_…": names created by the PM server.
std::optional<int> deviceInPnmName(std::string_view name) {
    const std::size_t begin = name.find('D', name.find("PNM"));
    if (begin == std::string_view::npos || name.find('_', begin) == std::string_view::npos) return std::nullopt;
    return std::atoi(name.data() + begin + 1);
}

} // namespace

std::string trapInfoOf(const StTransfer& transfer) {
    const refl::CDateTime now = CollectClock::instance().now();
    const std::tm fields = now.As_tm();
    const refl::CDateTime hour(now.secs() - fields.tm_min * 60 - fields.tm_sec, 0);
    return transfer.destination + "@FTPINDEX" + std::to_string(transfer.clientIndex) + "@FTPCLIENTFILE" +
           transfer.clientFiles + "@FTPSTATUS2@TRAPTYPE1@CURRTIME" + hour.AsString("%H:%M:%S %d/%m/%Y") + '@';
}

CDeviceAdaptorInterface* adapterOf(u32 devId, std::initializer_list<EnCollectorType> types) {
    DevicePtr device;
    if (CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device) != rc::Ok || !device) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the Device Info, for Device ID - %u", devId);
        return nullptr;
    }
    for (const EnCollectorType type : types)
        if (auto* const adapter = findAdapter({device->usDevTypeID, ADAPTER_INTER_FACE_TYPE::Config, type}))
            return adapter;
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "Failed to get the Device, Adapter for Device Type ID - %u, Adapter Type - %d",
                         device->usDevTypeID, static_cast<int>(ADAPTER_INTER_FACE_TYPE::Config));
    return nullptr;
}

std::optional<CollectTaskPtr> taskOfFile(const std::string& name, const std::set<u32>& groups) {
    StTaskKey key;
    if (CCommonFunctions::getTaskKeyFromFileName(name, key) != rc::Ok) {
        LogProcess::Warn("Failed to Get TaskKey From FileName, For Task ID - " + name);
        return std::nullopt;
    }
    CollectTaskPtr task;
    if (CCollectTaskInfo::getInstance()->getCollectTaskByKey(key, task)) return task;
    for (const u32 group : groups) { // the group in the name no longer exists
        StTaskKey other = key;
        other.nIndiGrpID = group;
        if (CCollectTaskInfo::getInstance()->getCollectTaskByKey(other, task)) return task;
    }
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "Failed to get Collection Task for stDevKey,Device ID:%u IndicatorGrpID:%u TemplateID:%u "
                         "Granularity:%u",
                         key.nDevId, key.nIndiGrpID, key.nTmplID, key.nGranularity);
    return std::nullopt;
}

std::optional<CollectTaskSet> tasksInRows(CDeviceAdaptorInterface& adapter, u32 devId, const std::set<int>& indexes) {
    std::map<int, taskInfo> rows;
    if (const u32 code = adapter.getTsakIndexMap(devId, rows)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "NO Entry present in TaskIndex Map , for Device ID - %u",
                             devId);
        return std::nullopt;
    }
    CollectTaskSet tasks;
    for (const int index : indexes)
        if (const auto row = rows.find(index); row != rows.end())
            if (auto task = taskOfFile(row->second.strTaskName, row->second.groups)) tasks.insert(std::move(*task));
    return tasks;
}

void giveToAdapter(CDeviceAdaptorInterface& adapter, const CollectTaskSet& tasks, const std::string& trapInfo) {
    if (tasks.empty()) return;
    LogProcess::Warn("Calling ParseBulkFile of DLM Adapter");
    if (adapter.parseBulkFile(tasks, *CFWDataReportListener::getInstance(), trapInfo) != rc::Ok)
        LogProcess::Warn("Failed to call parseBulkFile");
}

int parseDLMNoTrapFile(const std::string& name) {
    const std::string trapInfo = trapInfoOf({.destination = name});
    int devId = -1;
    std::set<int> indexes;
    if (name.find("PNM") == std::string::npos)
        CCommonFunctions::parseBulkFileName(trapInfo, devId, indexes);
    else {
        devId = deviceInPnmName(name).value_or(-1);
        CCommonFunctions::parseBulkFilePath(trapInfo, indexes);
    }
    if (devId <= 0) {
        LogProcess::Warn("Invalid Device Id: " + std::to_string(devId));
        return 0;
    }
    if (indexes.empty()) {
        LogProcess::Warn("No Task Information(Index) found In file Name :" + trapInfo);
        return 0;
    }
    const bool isY1731 = name.find(kY1731Marker) != std::string::npos;
    auto* const adapter =
        adapterOf(static_cast<u32>(devId), {isY1731 ? EnCollectorType::Y1731 : EnCollectorType::Bulk});
    if (!adapter) return 0;
    auto tasks = tasksInRows(*adapter, static_cast<u32>(devId), indexes);
    if (!tasks) return 0;
    if (isY1731 && !tasks->empty()) { // its file belongs to all tasks
        tasks->clear();
        CCollectTaskInfo::getInstance()->getCollectTasksByDevId(static_cast<u32>(devId), *tasks);
    }
    giveToAdapter(*adapter, *tasks, trapInfo);
    return 0;
}
