#include "adapters/pw/device_tasks.h"
#include "adapters/pw/history_files.h"
#include "pm_common/failure.h"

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
    if (const u32 code = CPWDevInfoMgmt::getInstance().getFilesFromDevice(request)) {
        failure(code, "Failed to get Files from device id = " + std::to_string(task.ulDevID));
        return;
    }
    processFileRequest(request);
}

void CPWGetHisFile::processFileRequest(stFileInfo& request) {
    const stCollectionTask& task = *request.lstCollectTask.front();
    request.strFilePath = std::filesystem::path(task.oXFtpConfig.strBaseDir) /
                          bulk_statistics::uploadFolder("Y1731", task.ulDevID) / request.strFilePath;
    LogProcess::Warn("Collection Started for Y1731  DeviceID = " + std::to_string(task.ulDevID) +
                     ",Device File = " + request.strFilePath);
}

} // namespace pw
