#include "nbi_export/dlm_writer.h"

#include "common/result_codes.h"
#include "nbi_export/dlm_archives.h"
#include "nbi_export/file_format.h"
#include "nbi_export/settings.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/new_file.h"

#include <atomic>
#include <filesystem>

namespace fs = std::filesystem;

namespace nbi_export {

namespace {

std::atomic<bool> g_oldFoldersAreDone = false;

struct DLMFile : CNBIFile {
    DLMFile(const std::string& path, const CNBIDataHandle& data)
        : file(path),
          northbound(nbi::northboundDirectory(data.baseDir)),
          archives(northbound + "/" + modelGroup(data.deviceType)),
          deviceName(data.deviceName) {}

    NewFile file;
    const std::string northbound, archives; // directories
    const std::string deviceName;
    std::optional<NBRows> rows;
    bool isWhole = true;
    std::string text; // of the latest rows; its memory is reused for the next ones
};

// Creates the staging folder of a data set, and returns its path; "" after a failure.
std::string createSYSDirectories(const std::string& northbound, const CNBIDataHandle& data) {
    const std::string group = modelGroup(data.deviceType);
    std::string folder = northbound + "/PMS_TEMP/" + group + "_SYS/" + data.collectionTime.AsString("%d_%m_%Y_%H_%M");
    if (const int count = nbi::setting("DSL_FOLDER_COUNT"); count > 1 && group == "DSLAM")
        folder += "/" + std::to_string(data.deviceId % count + 1);
    const int code = CPMSCommonFunctions::createDir(folder);
    if (code == 0) return folder;
    failure(u32(code), "Directory name:" + folder + " does not existed, Creation of this directory is not successful");
    return {};
}

// Writes all of the text. If the disk is full, old archives are deleted.
u32 write(DLMFile& open, std::string_view text) {
    if (open.isWhole) {
        std::vector<std::string> archives;
        for (const std::string group : kModelGroups) archives.push_back(open.northbound + "/" + group);
        open.isWhole = nbi::append(open.file, text, archives);
    }
    return open.isWhole ? u32(rc::Ok) : u32(rc::NoOldArchive);
}

// Files that an earlier process has staged are archived with the others, and their folders are deleted.
void handleOldDirDeletion(const std::string& northbound, CPMSDLMFileCompressor& compressor) {
    for (const std::string group : kModelGroups) {
        std::error_code error;
        fs::recursive_directory_iterator entry(northbound + "/PMS_TEMP/" + group + "_SYS", error), end;
        for (; !error && entry != end; entry.increment(error))
            if (std::error_code gone; entry->is_directory(gone))
                compressor.addDirectoryToCompress(entry->path(), northbound + "/" + group);
    }
}

} // namespace

CPMSDLMFileWriter_R::CPMSDLMFileWriter_R(std::shared_ptr<CPMSDLMFileCompressor> compressor)
    : m_compressor(std::move(compressor)),
      m_deleter(nbi::setting("PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE") ? CPMSDLMDataFileDeleter::getInstance()
                                                                          : nullptr) {}

NBIFilePtr CPMSDLMFileWriter_R::createHandle(const CNBIConfigData& config, const CNBIDataHandle& data, int) {
    const std::string northbound = nbi::northboundDirectory(data.baseDir),
                      folder = createSYSDirectories(northbound, data);
    if (folder.empty()) return {};
    if (!g_oldFoldersAreDone.exchange(true)) handleOldDirDeletion(northbound, *m_compressor);

    const std::string name = asFileName(config.supplierId + "_" + config.emsId + "_" + data.deviceName + "_SYS" +
                                        data.collectionTime.AsString("_%d_%m_%Y_%H_%M"));
    const std::string path = folder + "/" + name + ".csv";
    if (CPMSCommonFunctions::isFileExists(path)) {
        LogProcess::Warn("File already exists: " + path);
        return {};
    }
    auto open = std::make_unique<DLMFile>(path, data);
    if (!open->file) {
        LogProcess::Warn("Failed to create file,Null Pointer: " + path);
        return {};
    }
    const bool hasFormat = writeHeader(open->text, config, EnNBFileType::Sys,
                                       {{"FileName", name},
                                        {"SupplierID", config.supplierId},
                                        {"EmsID", config.emsId},
                                        {"DeviceID", data.deviceName},
                                        {"FileVersionNum", "2"},
                                        {"FileCreationTime", refl::CDateTime::Now().AsString("%d%m%Y%H%M%S")}});
    if (hasFormat) open->rows = writeBodyHeader(open->text, config, EnNBFileType::Sys);
    if (!open->rows || write(*open, open->text) != rc::Ok) return {};
    return open;
}

u32 CPMSDLMFileWriter_R::writeData(const NBIFilePtr& file, const DLMSysRows& rows) {
    if (!file) return failure(rc::NoFileHandle, "writeData: Can not get file handle.");
    auto& open = static_cast<DLMFile&>(*file);
    std::string& text = open.text;
    text.clear();
    for (const auto& [moType, row] : rows) {
        appendRow(text, *open.rows, {open.deviceName, row.moId, moType, row.endTime}, row.values);
        text += ",\n";
    }
    return write(open, text);
}

u32 CPMSDLMFileWriter_R::finishHandle(NBIFilePtr& file, const CNBIDataHandle&, bool success, int) {
    if (!file) return failure(rc::NoFileHandle, "finishHandle: Can not get file handle.");
    const NBIFilePtr taken = std::move(file);
    auto& open = static_cast<DLMFile&>(*taken);
    if (!success) return failure(rc::DataSetGivenUp, "Input false, file closed.");
    if (const u32 code = write(open, "EOF\n"); code != rc::Ok) return code;
    if (!open.file.finish()) return failure(rc::Failed, "Cannot finish " + open.file.path());
    LogProcess::Warn("File write completed: " + open.file.path());
    m_compressor->addDirectoryToCompress(fs::path(open.file.path()).parent_path(), open.archives);
    return rc::Ok;
}

void doneWithOldFolders(bool done) { g_oldFoldersAreDone = done; }

} // namespace nbi_export
