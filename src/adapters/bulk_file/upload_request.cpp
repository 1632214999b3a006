#include "adapters/bulk_file/upload_request.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapter_registry/adapter_services.h"
#include "pm_common/failure.h"
#include "zarvo_taskmgr/process.h"

#include <algorithm>

namespace bulk_file {

namespace {

constexpr int kMostHours = 3;

refl::CDateTime hourOf(const refl::CDateTime& time) { return CColFrameProvidedUtil::getCollectPeriodStdTime(time, 60); }

void mend(const Family& family, CDevInfoMgmt& tasks, const _StxFtpConfigInfo& server, u32 devId,
          const std::vector<TaskPtr>& wanted, const refl::CDateTime& now) {
    CDeviceInfoMgr& devices = *CDeviceInfoMgr::getInstance();
    DevicePtr record;
    if (devices.getDeviceInfo(devId, record) != rc::Ok)
        return LogProcess::Warn("Failed to get device information for Device ID = " + std::to_string(devId));
    if (!devices.getDevConnStatus(devId, true))
        return LogProcess::Warn("Mending request ignored since device is off line : DevID = " + std::to_string(devId));
    int status = 0;
    PPSnmp session(status);
    if (status != 0) return LogProcess::Warn("SNMP++ Session Creation Failed");

    UploadDevice device{family, session, record};
    const std::vector<StTaskDirectory> directories = readDirectories(device, tasks, wanted);
    const int hours = hoursToMend(wanted.back()->dtTaskTime, now); // the last task decides
    for (int hour = 1; hour <= hours; ++hour) requestUpload(device, server, directories, hourOf(now), hour);
}

} // namespace

std::vector<StTaskDirectory> readDirectories(const UploadDevice& device, CDevInfoMgmt& tasks,
                                             const std::vector<TaskPtr>& wanted) {
    std::vector<StTaskDirectory> directories;
    TaskMibTable table(device.family, device.session, device.record);
    for (const TaskPtr& task : wanted) {
        table.setTaskOnDeviceToRunning(task->iDevTaskIndex);
        std::int64_t current = 0;
        if (table.getCurDirPath(task->iDevTaskIndex, current) != rc::Ok || current == 0) {
            LogProcess::Warn("Failed to get current directory path for DevID = " + std::to_string(task->key.ulDevID) +
                             " and Indicator group ID = " + std::to_string(task->iIndicatorGrpId));
            continue;
        }
        tasks.updateCurrDirInTaskIndexMap(task->key.ulDevID, task->iDevTaskIndex, std::to_string(current));
        directories.push_back({task->iDevTaskIndex, task->key.ulGranularity, current});
    }
    return directories;
}

u32 requestUpload(UploadDevice& device, const _StxFtpConfigInfo& server, std::span<const StTaskDirectory> directories,
                  refl::CDateTime thisHour, int hoursAgo) {
    const u32 devId = device.record->ulDevId;
    StFtpClientRow upload = device.family.upload(devId, directories, thisHour - std::chrono::hours(hoursAgo), hoursAgo);
    if (upload.clientFile.empty()) return rc::Ok;

    FtpMibTable table(device.family, device.session, device.record);
    u32 code = table.getFTPClientNextIndex(upload.index);
    if (code == rc::DeviceTableFull && !device.isCleared) {
        table.resetFTPClientTable();
        device.isCleared = true;
        code = table.getFTPClientNextIndex(upload.index);
    }
    if (code != rc::Ok)
        return failure(code, "Failed to get FTP Client Next Index for Device ID = " + std::to_string(devId));
    LogProcess::Info("Sending client filename for mend:" + upload.clientFile);
    code = table.AddFtpInfoOnDevice(server, upload);
    return code == rc::Ok ? code
                          : failure(code, "Failed to set FTP information for Device ID = " + std::to_string(devId));
}

int hoursToMend(refl::CDateTime since, refl::CDateTime now) {
    const auto gap = std::chrono::duration_cast<std::chrono::hours>(hourOf(now) - hourOf(since)).count();
    return gap < 1 ? 0 : static_cast<int>(std::clamp<std::int64_t>(gap - (gap > 1), 1, kMostHours));
}

void sendFileMendingReqToDev(const Family& family, CDevInfoMgmt& tasks, const _StxFtpConfigInfo& server,
                             refl::CDateTime now) {
    std::map<u32, std::vector<TaskPtr>> devices;
    for (const TaskPtr& task : tasks.getAllTaskInfo())
        if (task->iDevTaskIndex != 0 && task->dtTaskTime.isValid() && hoursToMend(task->dtTaskTime, now) > 0)
            devices[task->key.ulDevID].push_back(task);
    for (const auto& [devId, wanted] : devices) {
        if (ZarvoIsExit()) return;
        mend(family, tasks, server, devId, wanted, now);
    }
}

} // namespace bulk_file
