/*
 * Creates and deletes collection tasks on devices and tells each device where to upload its files.
 * The last server that a device accepted is kept in m_uploadServers under m_xftpLock, and its
 * address also in the database unless persistence is off. hasOldUploadServer compares this record
 * with the current settings, and handleXftpParaOnDevice changes the device first and the record
 * afterwards. Incomplete or forgotten records are harmless, since they make the device count as
 * outdated and get its server again.
 */
#include "adapters/ksl8/device_access.h"
#include "adapters/ksl8/device_tasks.h"
#include "adapters/ksl8/qlt5400_tasks.h"
#include "adapters/ksl8/settings.h"
#include "adapters/ksl8/upload_table.h"
#include "common/constants.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"

// Everything that the adapter writes to devices, except for resources and thresholds.
namespace ksl8 {

using namespace CKSL8RouterAdapterCommonFunctions;

// Returns the name of the task, or "" if it could not be created; `result` then holds the reason.
// It doesn't enter the task in m_tasks, which is left to the caller.
std::string CKSL8DevInfoMgmt::CreateTaskOnDevice(const K8Device& device, const stK8DevInfoKey& key, u32 templateId,
                                                 int& result, u32 realTimeId) {
    // The early returns below report this value, since no request has been made by then.
    result = kRefused;
    // A period of 0 is valid only for QLT5400 devices. A device id of 0 is never valid.
    if (key.ulDevID == 0 ||
        (key.ulGranularity == 0 && !CCommonDBInterface::isQLT5400DevType(device.record->usDevTypeID))) {
        LogProcess::Info("CKSL8DevInfoMgmt::CreateTaskOnDevice, Device Key is not valid");
        return {};
    }
    // Names of real-time tasks don't contain the id, so these can be created even while the
    // database is unavailable.
    const std::optional<std::string> nmsId = realTimeId == 0 ? m_database.uniqueNmsId() : "";
    if (!nmsId) {
        LogProcess::Warn("No task is created without the unique NMS id, because another system could use it");
        return {};
    }
    const std::string name = getTaskName(key, *nmsId, realTimeId);
    // Some indicator groups need a task type on routers too, so the device type alone doesn't
    // decide which table is used.
    const bool hasTaskTypes = CCommonDBInterface::isQLT5400DevType(device.record->usDevTypeID) ||
                              CCommonDBInterface::isRouterRMONSDHFeature(key.ulIndiGrpID);
    result =
        hasTaskTypes
            ? CKSL8QLT5400TaskMibTable(device.session, device.record)
                  .AddTaskInfoOnDevice(key, name, templateId, realTimeId)
            : CKSL8TaskMibTable(device.session, device.record).AddTaskInfoOnDevice(key, name, templateId, realTimeId);
    // A task that already exists under this name is as good as a new one, because the name is
    // derived from the key. Repeating the call is therefore harmless.
    if (result == kDone || result == kStandsAlready) return name;
    LogProcess::Info("CKSL8DevInfoMgmt::CreateTaskOnDevice, Failed to set Task info on device");
    return {};
}

Result CKSL8DevInfoMgmt::deleteTaskInfoOnDevice(const K8Device& device, const std::string& taskIndex) {
    const int result = CKSL8TaskMibTable(device.session, device.record).deleteTaskInfoOnDevice(taskIndex);
    if (!bulk_statistics::isAsWanted(result, kDestroy))
        return failure(static_cast<u32>(result),
                       "CKSL8DevInfoMgmt::deleteTaskInfoOnDevice Failed to set template info on device");
    // Here the result is acceptable but nothing was deleted, so the task was already gone. A
    // device that lost its tasks has probably lost its upload server too, and without the record
    // it gets the server again.
    if (result != kDone) forgetUploadServer(device.record->ulDevId); // the device was reset
    return rc::Ok;
}

// ---- the upload server

static bool isOwnAddress(const std::string& address) {
    std::string local;
    CPMSCommonFunctions::getLocalIPAddress(address, local);
    return !address.empty() && local == address;
}

bool CKSL8DevInfoMgmt::isPMServerVpnTypeChanged(int vpnType) {
    const std::lock_guard lock(m_xftpLock);
    return std::exchange(m_vpnType, vpnType) != vpnType;
}

// Returns a copy, so that no lock is held during the slow requests to the device. An unknown
// device yields an empty address and an invalid time.
CKSL8DevInfoMgmt::StUploadServer CKSL8DevInfoMgmt::uploadServerOf(u32 devId) const {
    const std::lock_guard lock(m_xftpLock);
    const auto found = m_uploadServers.find(devId);
    return found != m_uploadServers.end() ? found->second : StUploadServer{};
}

bool CKSL8DevInfoMgmt::hasOldUploadServer(u32 devId, const _StxFtpConfigInfo& settings) const {
    {
        const std::shared_lock lock(m_lock);
        // The other fields of the searched key are zero, so this finds the first task of the
        // device, provided that keys are ordered by device first. If the device has none, it finds
        // one of a later device or the end.
        const auto task = m_tasks.lower_bound({devId});
        if (task == m_tasks.end() || task->first.ulDevID != devId) return false; // it has no files to upload
    }
    if (settings.strServerIP.empty()) return false;
    // After a restart the record holds only the address from the database. Its time is invalid, so
    // the device counts as outdated until the settings have been sent once.
    const StUploadServer told = uploadServerOf(devId);
    // Compares for equality, because the clock may have been set back.
    if (!told.changed.isValid() || told.changed != settings.varUpdateTime || told.protocol != settings.nProtocolType)
        return true;
    // If the old address is also ours, the uploads still arrive here.
    return told.address != settings.strServerIP && !isOwnAddress(told.address);
}

// Brings the device from the server it was told to the wanted one. Add does nothing if both are
// equal, Update always sends the settings, and Remove only takes the server away.
Result CKSL8DevInfoMgmt::handleXftpParaOnDevice(const K8Device& device, const _StxFtpConfigInfo& settings,
                                                EnXftpOperation operation) {
    CKSL8FtpMibTable table(device.session, device.record);
    const u32 devId = device.record->ulDevId;
    const StUploadServer told = uploadServerOf(devId),
                         wanted{settings.strServerIP,
                                settings.varUpdateTime.isValid() ? settings.varUpdateTime : refl::CDateTime::Now(),
                                settings.nProtocolType};
    // If nothing is recorded, the device may still have the server of the current settings, so
    // that address is tried.
    if (operation == EnXftpOperation::Remove)
        return removeUpload(table, devId, told.address.empty() ? wanted.address : told.address);

    const int vpnType = setting("PM_SERVER_VPN_TYPE");
    const std::string folder = bulk_statistics::uploadFolder("KSL", devId), directory = "ftproot/" + folder;
    if (operation == EnXftpOperation::Add && !isPMServerVpnTypeChanged(vpnType) && told == wanted) return rc::Ok;
    // The folder has to exist before the device hears of it. If it can't be made, the device keeps
    // its previous settings.
    if (const u32 code = bulk_statistics::makeUploadFolder(settings, folder)) return code;
    const bool hasMoved = told.address != wanted.address;
    u32 code = rc::Ok;
    // With no earlier server the address is empty, and removeUpload returns rc::Ok without a
    // request.
    if (hasMoved) code = removeUpload(table, devId, told.address);
    // Only a timeout ends the change here. If the device refuses to drop the old server, the new
    // one is added all the same.
    if (code == rc::DeviceTimeout) return code;
    if (code != rc::Ok) LogProcess::Warn("The device keeps its upload server " + told.address);
    // Starting from a failure leads to addUpload unless an update succeeds. A moved server is thus
    // added at once, while an unmoved one is updated first and added only if the device refuses
    // the update.
    code = rc::Failed;
    if (!hasMoved && operation == EnXftpOperation::Update)
        code = table.updateFtpParameter(settings, directory, vpnType);
    if (code != rc::Ok && code != rc::DeviceTimeout) code = addUpload(table, settings, directory, vpnType);
    if (code != rc::Ok) return code;
    {
        const std::lock_guard lock(m_xftpLock);
        m_uploadServers[devId] = wanted;
    }
    // The database holds only the address, so it needs no write if just the time or protocol
    // changed. A failed write doesn't undo the change, because the device and the record in memory
    // are already right.
    if (hasMoved && setting("IS_MIMIC_PERSISTENT") != 1)
        if (const u32 code = CKSL8DBInterface::setUploadServer(devId, wanted.address))
            failure(code, "The device will get its upload server again after a restart");
    return rc::Ok;
}

void CKSL8DevInfoMgmt::forgetUploadServer(u32 devId) {
    const std::lock_guard lock(m_xftpLock);
    m_uploadServers.erase(devId);
}

Result CKSL8DevInfoMgmt::removeUpload(CKSL8FtpMibTable& table, u32 devId, const std::string& address) {
    if (address.empty()) return rc::Ok; // no server was ever set
    // A refusal is only logged, and the FTP entry is still removed below. That second step decides
    // whether the server counts as removed.
    if (const u32 code = table.DelUploadConfigOnDevice(address)) {
        failure(code, "CKSL8DevInfoMgmt::Del Upload config on Device failed");
        if (code == rc::DeviceTimeout) return code; // the next request would time out too
    }
    if (const u32 code = table.DelFtpInfoOnDevice(address)) {
        const std::lock_guard lock(m_xftpLock);
        // The device still has the server, so its address is kept for another attempt. Without a
        // valid time the record counts as outdated.
        m_uploadServers[devId] = {address};
        return failure(code, "CKSL8DevInfoMgmt::Del FTP Info on Device failed");
    }
    forgetUploadServer(devId);
    return setting("IS_MIMIC_PERSISTENT") != 1 ? CKSL8DBInterface::removeUploadServer(devId) : Result(rc::Ok);
}

// Sets the FTP entry first and the upload entry second. Each is updated if it can't be added, so
// that leftovers of an earlier attempt don't block the new settings.
Result CKSL8DevInfoMgmt::addUpload(CKSL8FtpMibTable& table, const _StxFtpConfigInfo& settings,
                                   const std::string& directory, int vpnType) {
    if (const u32 code = table.AddFtpInfoOnDevice(settings, directory, vpnType)) { // it may already exist
        LogProcess::Info("CKSL8DevInfoMgmt::Add FTP Info on Device failed");
        if (code == rc::DeviceTimeout) return code;
        if (const u32 code = table.updateFtpParameter(settings, directory, vpnType))
            return failure(code, "CKSL8DevInfoMgmt:Update FTP Info failed");
    }
    if (table.AddUploadConfigOnDevice(settings) != rc::Ok)
        if (const u32 code = table.UpdateUploadConfigOnDevice(settings))
            return failure(code, "CKSL8DevInfoMgmt::Add Upload config on Device failed");
    return rc::Ok;
}

} // namespace ksl8
