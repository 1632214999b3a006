#include "adapters/bulk_file/nb_file_writer.h"

#include "adapter_registry/adapter_services.h"
#include "adapters/bulk_file/nb_file_rows.h"
#include "pm_common/clock.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"

#include <algorithm>
#include <filesystem>

namespace fs = std::filesystem;

namespace bulk_file {

namespace {

std::string rootOf(const StNBFileKind& kind) {
    return nbi::northboundDirectory(CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, kind.base, ""));
}

std::string getDevName(u32 devId) {
    std::string name;
    if (CDeviceAdapterInterfaces::GetDevNameByDevID(devId, name) == 0 && !name.empty()) return name;
    LogProcess::Warn("Fail to get devName with devID " + std::to_string(devId));
    return std::to_string(devId);
}

std::string describe(const StNBDLMData& data) {
    return "The DevID is: " + std::to_string(data.devId) + ", DLM File Type is " +
           std::to_string(static_cast<int>(data.type)) + ", collection start time is " +
           data.start.AsString("%Y-%m-%d %H:%M") + ", collection end time is " + data.end.AsString("%Y-%m-%d %H:%M");
}

bool createDirectory(const std::string& path) {
    const int code = CPMSCommonFunctions::createDir(path);
    if (code == 0) return true;
    LogProcess::Warn("Directory name " + path + " does not existed, Creation of this directory is not successful");
    return false;
}

// Also moves the files in subfolders. False: some files could not be moved.
bool moveFiles(const std::string& from, const std::string& to) {
    std::vector<fs::path> files;
    std::error_code error;
    for (fs::recursive_directory_iterator entry(from, error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == ".csv") files.push_back(entry->path());
    bool isMoved = !error;
    for (const fs::path& file : files) isMoved = CPMSCommonFunctions::movePath(file, to) == 0 && isMoved;
    return isMoved;
}

// Deletes a folder, except for files that another collector is writing.
void removeFolder(const fs::path& folder) {
    const auto old = fs::file_time_type::clock::now() - std::chrono::hours(1);
    std::error_code error, gone;
    for (fs::directory_iterator entry(folder, error), end; !error && entry != end; entry.increment(error))
        if (entry->is_directory(gone))
            removeFolder(entry->path());
        else if (fs::last_write_time(entry->path(), gone) < old)
            fs::remove(entry->path(), gone);
    fs::remove(folder, gone); // only if it is empty
}

void handleOldDirectoriesDeletion(const std::string& root, const std::string& current) {
    const std::vector<std::string> folders = subfolders(root, current);
    if (folders.empty() || !createDirectory(root + "/" + current)) return;
    for (const std::string& folder : folders)
        if (moveFiles(folder, root + "/" + current))
            removeFolder(folder);
        else
            LogProcess::Warn("Failed to Exec Cmd: " + folder);
}

} // namespace

std::vector<std::string> subfolders(const std::string& root, const std::string& except) {
    std::list<std::string> names;
    if (CPMSCommonFunctions::getDirectoryList(root, names) != 0) LogProcess::Warn("Invalid Directory Path:" + root);
    std::vector<std::string> folders;
    for (const std::string& name : names)
        if (name != except) folders.push_back(root + "/" + name);
    return folders;
}

bool NBFileWriter::generateNBFile(const StNBDLMData& data) {
    const std::string writer(m_family.writer);
    const auto kind = std::ranges::find(m_family.kinds, data.type, &StNBFileKind::type);
    if (kind == m_family.kinds.end()) {
        LogProcess::Warn("Error NB file type received in " + writer + "::generateFileName. " + describe(data));
        return false;
    }
    const FormatPtr format = m_family.formats().format(data.type);
    if (!format) {
        LogProcess::Warn("No Header information Present for FileType : " + std::to_string(static_cast<int>(data.type)));
        return false;
    }
    const std::string folder = createDirForNBDLMFile(*kind, data);
    if (folder.empty()) {
        LogProcess::Warn("OUTPUT_DATA_FILE_ERROR:Fail to create the directory for NB DLM file in " + writer +
                         "::processMsg. " + describe(data));
        return false;
    }
    const std::string device = getDevName(data.devId),
                      name = nbi::filePrefix() + "_" +
                             asFileName(m_family.namesDevicesById() ? std::to_string(data.devId) : device) + "_" +
                             std::string(kind->word) + data.end.AsString("_%d_%m_%Y_%H_%M");
    if (!write(folder + "/" + name + ".csv", name, device, data, *format)) {
        LogProcess::Warn("Fail to write NB DLM file in " + writer + "::processMsg. " + describe(data));
        return false;
    }
    LogProcess::Info("Writing into the file is success " + writer + "::processMsg. " + describe(data) +
                     " and complete path is " + folder + "/" + name + ".csv");
    m_written({folder, data.devId, data.type, data.end});
    return true;
}

// Returns the folder for the file; "" if it can't be created.
std::string NBFileWriter::createDirForNBDLMFile(const StNBFileKind& kind, const StNBDLMData& data) {
    const std::string root = rootOf(kind), archive = root + "/" + std::string(kind.archive);
    if (!createDirectory(archive)) return {};
    if (kind.staging.empty()) return archive;

    const std::string staging = root + "/PMS_TEMP/", timeFolder = data.end.AsString("%d_%m_%Y_%H_%M");
    std::string folder = staging + std::string(kind.staging) + "/" + timeFolder;
    const int count = kind.leftovers->queued.empty() ? 0 : nbi::setting("DSL_FOLDER_COUNT");
    if (count > 1) folder += "/" + std::to_string(data.devId % u32(count) + 1);
    tidy(*kind.leftovers, staging, timeFolder, count > 1);
    return createDirectory(folder) ? folder : "";
}

void NBFileWriter::tidy(const StLeftovers& leftovers, const std::string& staging, const std::string& timeFolder,
                        bool isSpread) {
    const std::lock_guard lock(m_tidying); // no thread may write into a folder that is being cleaned up
    if (!m_tidied.insert(&leftovers).second) return;
    if (!isSpread && !leftovers.moved.empty()) {
        for (const std::string_view family : leftovers.moved)
            if (!m_family.namesDevicesById() || family != "GPON")
                handleOldDirectoriesDeletion(staging + std::string(family), timeFolder);
        return;
    }
    const refl::CDateTime hour = CColFrameProvidedUtil::getCollectPeriodStdTime(refl::CDateTime::Now(), 60);
    for (const std::string_view family : leftovers.queued)
        for (const std::string& old : subfolders(staging + std::string(family), timeFolder))
            for (const std::string& folder : subfolders(old)) {
                LogProcess::Info("Add directory to compress :" + folder);
                m_written({folder, 0, EnNBFileType::Dsl, hour});
            }
}

bool NBFileWriter::write(const std::string& path, const std::string& name, const std::string& device,
                         const StNBDLMData& data, const StFileFormat& format) const {
    if (CPMSCommonFunctions::isFileExists(path)) LogProcess::Info("Error, duplicate file exists :" + path);
    NewFile file(path);
    if (!file) {
        LogProcess::Warn("Error in opening file :" + path);
        return false;
    }
    std::vector<std::string> archives;
    for (const StNBFileKind& kind : m_family.kinds)
        if (kind.givesWay) archives.push_back(rootOf(kind) + "/" + std::string(kind.archive));

    std::string text;
    const auto flush = [&] {
        const bool isWritten = nbi::append(file, text, archives);
        text.clear();
        return isWritten;
    };
    appendHeader(text, format.header,
                 {{"FileName", name},
                  {"SupplierID", nbi::supplierId()},
                  {"EmsID", nbi::emsId()},
                  {"DeviceID", device},
                  {"FileVersionNum", "2"},
                  {"FileCreationTime", CollectClock::instance().now().AsString("%d%m%Y%H%M%S")}});
    RowWriter rows(m_family, format, device);
    rows.writeBodyHeader(text);
    if (!rows.writeBodyData(text, data, flush)) return false;
    text += "EOF\n";
    return flush() && file.finish();
}

} // namespace bulk_file
