#include "nbi_export/kwts_writer.h"

#include "common/result_codes.h"
#include "nbi_export/old_folders.h"
#include "nbi_export/settings.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"

#include <algorithm>

namespace nbi_export {

namespace {

std::string allDays() { return nbi::sharedDirectory() + "/nbiinterface"; }

std::string deviceType(int deviceId) {
    std::string name;
    if (CDeviceAdapterInterfaces::GetDevTypeNameByDevID(u32(deviceId), name) != 0)
        LogProcess::Debug("Could not get device type Name, device id :" + std::to_string(deviceId));
    return name;
}

} // namespace

u32 KWTSCommonFileWriter_R::createFolderHandle(const CNBIConfigData&, CNBIDataHandle& data, int) {
    data.folderPath = allDays() + "/" + data.collectionTime.AsString("%Y%m%d");
    if (CPMSCommonFunctions::createDir(data.folderPath) != 0)
        LogProcess::Warn("Error code- " + std::to_string(rc::NoFtpDirectory) +
                         ", OUTPUT_DATA_FILE_ERROR:Failed to create the directory: " + data.folderPath);
    return rc::Ok;
}

NBIFilePtr KWTSCommonFileWriter_R::createHandle(const CNBIConfigData& config, const CNBIDataHandle& data, int) {
    const std::string type = deviceType(data.deviceId);
    const refl::CDateTime nameTime = data.collectionTime - std::chrono::minutes(config.fileTimeOffsetMins);
    std::string name = asFileName(data.headText + "_" + type + "_" + data.nameTagText + nameTime.AsString("_%H%M.csv"));
    std::ranges::replace(name, ' ', '_');
    return start(data.folderPath + "/" + name,
                 data.headText + "," + data.headSuffix + "," + type + "," + data.nameTagText + "," +
                     data.collectionTime.AsString("%Y-%m-%d %H:%M"),
                 data.titleLine);
}

void KWTSCommonFileWriter_R::PrepareForPushOrPull(NBIFilePtr& handle, const CNBIConfigData& config, int) {
    if (!handle) {
        failure(rc::MissingRecord, "File Handle pointer is NULL !!!!");
        return;
    }
    const auto& file = static_cast<const CCommFileHandle&>(*handle);
    if (file.isFinished())
        m_pushTask.addMsgToQueue({{{config.pushHost, config.pushUser, config.pushPassword, config.pushRemoteDir,
                                    config.pushProtocol, config.pushRetryCount, config.pushPort}},
                                  {{file.getFilePath(), ""}}});
    handle.reset();
}

u32 KWTSCommonFileWriter_R::clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData& config) {
    if (setting("DATA_SAVE_STYLE") == 2)
        LogProcess::Debug("Data saved in file so no need to delete");
    else
        removeOldDays(allDays(), now, config.keepDaysLongPeriod);
    return rc::Ok;
}

} // namespace nbi_export
