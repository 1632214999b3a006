#include "adapters/ksl8/northbound_writer.h"

#include "files/vyk.h"
#include "loggers/utility_logger.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/nbi_format.h"
#include "pm_common/nbi_profile.h"
#include "pm_common/new_file.h"

#include <set>

namespace ksl8 {

u32 createFolderHandle(const CNBIConfigData& config, CNBIDataHandle& data) {
    const std::string root =
        VYK::getAbsolutePath((config.nbiFileGenPath.empty() ? "pms" : config.nbiFileGenPath) + "/data");
    data.folderPath = root + '/' + std::to_string(data.groupId) + '/' + std::to_string(data.granularity) +
                      data.collectionTime.AsString("/%Y%m%d/%H%M");
    if (!root.empty() && CPMSCommonFunctions::createDir(data.folderPath) == 0) return rc::Ok;
    return failure(rc::DiskFull, "The folder cannot be created: " + data.folderPath);
}

std::string getFileName(const CNBIDataHandle& data) {
    return data.folderPath + "/PM_IG" + std::to_string(data.groupId) + '_' + std::to_string(data.deviceId) + '_' +
           std::to_string(data.granularity) + data.collectionTime.AsString("_%Y%m%d_%H%M.csv");
}

u32 getRecordsAndGeneratefiles(const StCollectionReport& report, const CNBIDataHandle& data) {
    constexpr std::size_t roomForCount = 12;
    std::string count = std::to_string(report.lstResource.size());
    count.resize(roomForCount, ' ');
    std::string text = data.headText + ',' + data.headSuffix + ',' + count + '\n' + data.titleLine;
    const std::string time = data.collectionTime.AsString("%Y-%m-%d %H:%M:%S");
    for (const StReportResource& resource : report.lstResource) {
        appendLabels(text, data, resource, time);
        const std::size_t columns = std::min(report.lstIndicator.size(), resource.lstValue.size());
        for (std::size_t i = 0; i < columns; ++i) {
            text += ',';
            appendField(text, resource.lstValue[i].value_or(""));
        }
        text += '\n';
    }
    NewFile file(getFileName(data));
    if (!file) return failure(rc::FileNotWritten, "OUTPUT_DATA_FILE_ERROR:File Error in opening file : " + file.path());
    if (file.append(text) && file.finish()) return rc::Ok;
    return failure(rc::NoSpaceLeft, "No disk space available to create new files.");
}

void KSLFileWriter::processMsg(ReportSet& reports) {
    const CUtilityLogger duration("KSLFileWriter::processMsg,Generate NBI Files");
    CNBIConfigData config;
    CNBIProfileParser::getNBIConfigData(config);
    std::set<std::string> folders;
    for (const auto& report : reports) {
        if (!report) {
            failure(rc::MissingRecord, "File is NULL");
            continue;
        }
        CNBIDataHandle data = m_labels.setDataHandle(*report);
        u32 code = createFolderHandle(config, data);
        if (code == rc::Ok) code = getRecordsAndGeneratefiles(*report, data);
        if (code == rc::Ok)
            folders.insert(data.folderPath);
        else
            failure(code, "Failed to generate files. IndiGroupID:" + std::to_string(data.groupId) + ",Periods:" +
                              std::to_string(data.granularity) + "DevId:" + std::to_string(data.deviceId));
    }
    const std::lock_guard lock(m_archives); // whichever thread archives a folder last includes all files
    for (const std::string& folder : folders) CPMSCommonFunctions::putArchiveOnServer(folder, "KSL ");
}

} // namespace ksl8
