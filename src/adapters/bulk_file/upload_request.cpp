#include "adapters/bulk_file/upload_request.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapter_registry/adapter_services.h"
#include "adapters/bulk_file/settings.h"
#include "collect_core/push/ftp_account.h"
#include "pm_common/clock.h"
#include "pm_common/failure.h"
#include "pm_common/nbi_files.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <algorithm>

namespace bulk_file {

namespace {

constexpr int kMostHours = 3;

refl::CDateTime hourOf(const refl::CDateTime& time) { return CColFrameProvidedUtil::getCollectPeriodStdTime(time, 60); }
int hoursBetween(refl::CDateTime since, refl::CDateTime now) {
    return static_cast<int>(std::chrono::duration_cast<std::chrono::hours>(hourOf(now) - hourOf(since)).count());
}

void mend(const Family& family, CDevInfoMgmt& tasks, const _StxFtpConfigInfo& server, u32 devId,
          const std::vector<TaskPtr>& wanted, const refl::CDateTime& now) {
    if (family.isMended && !family.isMended(*wanted.front())) return;
    CDeviceInfoMgr& devices = *CDeviceInfoMgr::getInstance();
    DevicePtr record;
    if (devices.getDeviceInfo(devId, record) != rc::Ok)
        return LogProcess::Warn("Failed to get device information for Device ID = " + std::to_string(devId));
    if (!devices.getDevConnStatus(devId, true))
        return LogProcess::Warn("Mending request ignored since device is off line : DevID = " + std::to_string(devId));
    if (record->stSnmpPara.iVersion == version3) devices.handleSNMPV3DeviceRegistration(*record);
    int status = 0;
    PPSnmp session(status);
    if (status != 0) return LogProcess::Warn("SNMP++ Session Creation Failed");

    std::set<stDevInfoKey> keys;
    for (const TaskPtr& task : wanted) keys.insert(task->key);
    const DeviceTurn turn(devId);
    UploadDevice device{family, session, record};
    const std::vector<StTaskDirectory> directories = readDirectories(device, tasks, keys);
    // A new hour may have begun while other devices didn't respond.
    const refl::CDateTime current = CollectClock::instance().now();
    const int hours = hoursToMend(wanted.back()->dtTaskTime, now) + hoursBetween(now, current); // of the last task
    for (int hour = 1; hour <= hours; ++hour) requestUpload(device, server, directories, hourOf(current), hour);
}

// Writes empty files for the hours since the oldest time, as far back as northbound files are kept.
void fillGap(const Family& family, u32 devId, const std::vector<TaskPtr>& wanted, const refl::CDateTime& now) {
    if (!family.emptyFiles) return;
    int gap = 0;
    for (const TaskPtr& task : wanted) gap = std::max(gap, hoursBetween(task->dtTaskTime, now));
    const int most = 24 * std::clamp(nbi::setting("PMS_NB_DLM_OLD_FILE_DELETION_DAYS_LIMIT"), 0, 36'500);
    for (int hour = 1; gap > kMostHours && hour < gap && hour <= most; ++hour)
        family.emptyFiles(devId, hourOf(now) - std::chrono::hours(hour));
}

void mendNow(const Family& family, CDevInfoMgmt& tasks) {
    _stFTPParam account;
    const u32 code = CxFtpConfig::GetFTPConfig(account, "");
    _StxFtpConfigInfo server{.strServerIP = account.strServerIP, .strUserName = account.strUserName}; // always uses FTP
    if (code != rc::Ok || server.strServerIP.empty() ||
        ZARVOAESCipher::encryptEx(account.strPassword, server.strPassword) != 0)
        return LogProcess::Error(code, "Getting FTP parameters failed, ignoring mending request.");
    sendFileMendingReqToDev(family, tasks, tasks.getAllTaskInfo(), server, CollectClock::instance().now());
}

} // namespace

std::vector<StTaskDirectory> readDirectories(const UploadDevice& device, CDevInfoMgmt& tasks,
                                             const std::set<stDevInfoKey>& wanted) {
    std::vector<StTaskDirectory> directories;
    TaskMibTable table(device.family, device.session, device.record);
    for (const stDevInfoKey& key : wanted) {
        const TaskPtr task = tasks.find(key); // a command may have deleted it in the meantime
        if (!task || task->iDevTaskIndex == 0) continue;
        if (table.setTaskOnDeviceToRunning(task->iDevTaskIndex) == rc::DeviceTimeout)
            break; // other devices are waiting for this thread
        std::int64_t current = 0;
        if (table.getCurDirPath(task->iDevTaskIndex, current) != rc::Ok || current <= 0) {
            LogProcess::Warn("Failed to get current directory path for DevID = " + std::to_string(task->key.ulDevID) +
                             " and Indicator group ID = " + std::to_string(task->iIndicatorGrpId));
            continue;
        }
        tasks.updateCurrDirInTaskIndexMap(task->key.ulDevID, task->iDevTaskIndex, std::to_string(current));
        directories.push_back({task->iDevTaskIndex, task->strTaskName, task->key.ulGranularity, current});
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
        table.resetFTPClientTable(device.uploads);
        device.isCleared = true;
        code = table.getFTPClientNextIndex(upload.index);
    }
    if (code != rc::Ok)
        return failure(code, "Failed to get FTP Client Next Index for Device ID = " + std::to_string(devId));
    if (hoursAgo == 0)
        LogProcess::Info("Sending destination filename : " + upload.destFile +
                         " client filename : " + upload.clientFile);
    else {
        LogProcess::Info("Sending destination filename for mend: " + upload.destFile);
        LogProcess::Info("Sending client filename for mend:" + upload.clientFile);
    }
    device.uploads.insert(upload.index); // it may also have begun if the device's answer is lost
    code = table.AddFtpInfoOnDevice(server, upload);
    if (code != rc::Ok) return failure(code, "Failed to set FTP information for Device ID = " + std::to_string(devId));
    return rc::Ok;
}

int hoursToMend(refl::CDateTime since, refl::CDateTime now) {
    const int gap = hoursBetween(since, now);
    return gap < 1 ? 0 : std::clamp(gap - (gap > 1), 1, kMostHours);
}

void sendFileMendingReqToDev(const Family& family, CDevInfoMgmt& tasks, const std::vector<TaskPtr>& late,
                             const _StxFtpConfigInfo& server, refl::CDateTime now) {
    std::map<u32, std::vector<TaskPtr>> devices;
    for (const TaskPtr& task : late)
        if (task->iDevTaskIndex != 0 && task->dtTaskTime.isValid() && hoursToMend(task->dtTaskTime, now) > 0)
            devices[task->key.ulDevID].push_back(task);
    for (const auto& [devId, wanted] : devices) {
        if (ZarvoIsExit()) return;
        fillGap(family, devId, wanted, now);
        mend(family, tasks, server, devId, wanted, now);
    }
}

CTimerHandlerTask::Registration mendAfterStart(const Family& family, CDevInfoMgmt& tasks) {
    if (bulkFileSetting("PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED") == 0) return {};
    return CTimerHandlerTask::instance()->registerForTimer(
        [&] { mendNow(family, tasks); }, bulkFileSetting("PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS"), 0);
}

} // namespace bulk_file
