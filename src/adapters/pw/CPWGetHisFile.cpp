#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapters/pw/device_tasks.h"
#include "adapters/pw/history_files.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/failure.h"
#include "pm_common/snmp_requests.h"

#include <filesystem>

namespace pw {

CPWGetHisFile::CPWGetHisFile(int threads) { activate(threads); }

void CPWGetHisFile::processMsg(stFileInfo& request) {
    if (request.lstCollectTask.empty()) return LogProcess::Warn("Empty Collect Task List received !!!");
    const stCollectionTask& task = *request.lstCollectTask.front();
    if (task.oXFtpConfig.strServerIP.empty()) {
        failure(rc::Failed, "File directory is empty for NE_ID = " + std::to_string(task.ulDevID));
        return;
    }
    const Neighbour neighbour = neighbourOf(task.ulDevID);
    {
        const std::lock_guard lock(m_silentLock);
        if (!request.isBehindOthers && m_silent.contains(neighbour)) {
            request.isBehindOthers = true;
            return addMsgToQueue(std::move(request), kSilent);
        }
    }
    const u32 code = CPWDevInfoMgmt::getInstance().getFilesFromDevice(request);
    {
        const std::lock_guard lock(m_silentLock);
        if (code == rc::DeviceTimeout)
            m_silent.insert(neighbour);
        else
            m_silent.erase(neighbour);
    }
    if (code != rc::Ok) {
        failure(code, "Failed to get Files from device id = " + std::to_string(task.ulDevID));
        return;
    }
    processFileRequest(request);
}

CPWGetHisFile::Neighbour CPWGetHisFile::neighbourOf(u32 devId) {
    DevicePtr device;
    CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device);
    if (device && CPMSCommonFunctions::isBehindNeChannel(*device)) return {NEP::OwnerOf(devId), 0};
    return {{}, devId};
}

void CPWGetHisFile::processFileRequest(stFileInfo& request) {
    const stCollectionTask& task = *request.lstCollectTask.front();
    request.strFilePath = std::filesystem::path(task.oXFtpConfig.strBaseDir) /
                          bulk_statistics::uploadFolder("Y1731", task.ulDevID) / request.strFilePath;
    LogProcess::Warn("Collection Started for Y1731  DeviceID = " + std::to_string(task.ulDevID) +
                     ",Device File = " + request.strFilePath);
}

} // namespace pw
