#include "nbi_export/provisio_writer.h"

#include "common/result_codes.h"
#include "loggers/operation_log.h"
#include "nbi_export/file_format.h"
#include "nbi_export/settings.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/new_file.h"
#include "pm_common/old_entries.h"

#include <atomic>
#include <filesystem>
#include <optional>

namespace fs = std::filesystem;
using namespace std::chrono_literals;

namespace nbi_export {

struct StProvisioFile {
    StProvisioFile(const std::string& path, NBRows rows) : path(path), rows(std::move(rows)), file(path) {}

    const std::string path;
    NBRows rows;
    std::mutex lock;             // for the next two
    std::optional<NewFile> file; // until the end of the period
    bool isWhole = true;
    std::atomic<int> waiting = 0; // tables of rows
};

namespace {

std::string createDir(const char* key) {
    std::string directory = CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, key, "DEFAULT_DIR");
    if (!nbi::isConfigured(directory)) directory = nbi::northboundDirectory("") + "/northbound/provisio";
    if (const int code = CPMSCommonFunctions::createDirRec(directory); code != 0) {
        failure(u32(code), "Creation of this directory is not successful : " + directory);
        return {};
    }
    return directory;
}

u32 zipAndRemoveCsvFile(const std::string& csv, const std::string& compressed) {
    if (CPMSCommonFunctions::runCommand(5, csv, "", "") != 0 ||
        CPMSCommonFunctions::movePath(csv + ".gz", compressed) != 0)
        return failure(rc::Failed, "Cannot compress " + csv);
    nbi::changeFilePermissionAndOwner(compressed);
    CLogInterface::writeOperationLog("rm -f " + csv + " from CProvisioFileWriter::zipAndRemoveCsvFile");
    return rc::Ok;
}

u32 addToFilelist(const std::string& name, const refl::CDateTime& periodEnd) {
    const std::string directory = createDir("FILELIST_SAVED_PATH");
    if (directory.empty()) return rc::NoFolder;
    // A period that ends at midnight belongs to the previous day.
    const std::string list = directory + "/FileList" + (periodEnd - 1min).AsString("_%d_%m_%Y.txt");
    if (addToList(list, name)) return rc::Ok;
    return failure(rc::FileNotWritten, "OUTPUT_DATA_FILE_ERROR:Error in opening the fileList.txt for " + list);
}

// The day in a file's name, "…<marker>DD_MM_YYYY…", as YYYYMMDD. A name without one is never old.
int getFileDate(const std::string& name, const std::string& marker) {
    int day = 0, month = 0, year = 0;
    const std::size_t at = name.find(marker);
    const bool isThere =
        at != std::string::npos && std::sscanf(name.c_str() + at + marker.size(), "%d_%d_%d", &day, &month, &year) == 3;
    return isThere ? year * 10000 + month * 100 + day : kNoDay;
}

// Compresses finished files for which this has failed, for example because the disk was full or the process was killed.
void handOnLeftovers(const std::string& directory) {
    std::vector<fs::path> files;
    std::error_code error;
    for (fs::directory_iterator entry(directory, error), end; !error && entry != end; entry.increment(error))
        if (entry->path().extension() == ".csv") files.push_back(entry->path());
    for (const fs::path& csv : files) {
        const int day = getFileDate(csv.filename(), "_CM_");
        const fs::path compressed = fs::path(csv).replace_extension("gz");
        if (day != kNoDay && zipAndRemoveCsvFile(csv, compressed) == rc::Ok)
            addToFilelist(compressed.filename(), refl::CDateTime(day / 10000, day / 100 % 100, day % 100, 12));
    }
}

} // namespace

std::shared_ptr<StProvisioFile> CProvisioFileWriter::current() {
    const std::lock_guard lock(m_lock);
    return m_file;
}

u32 CProvisioFileWriter::initialProcessing(const CNBIConfigData& config, const CNBIDataHandle& data) {
    const std::string directory = createDir("BASE_DIR_PROVISIO");
    if (directory.empty()) return rc::Failed;
    handOnLeftovers(directory);
    const std::string name = nbi::filePrefix() + "_CM" + data.fileTime.AsString("_%d_%m_%Y_%H_%M");
    const std::string path = directory + "/" + name;
    if (CPMSCommonFunctions::isFileExists(path + ".csv") || CPMSCommonFunctions::isFileExists(path + ".gz")) {
        LogProcess::Warn("File already exists: " + path);
        return rc::Failed;
    }
    std::string header;
    const bool hasFormat = writeHeader(header, config, EnNBFileType::Provisio,
                                       {{"FileName", name},
                                        {"SupplierID", nbi::supplierId()},
                                        {"EmsID", nbi::emsId()},
                                        {"FileVersionNum", "01"},
                                        {"FileCreationTime", refl::CDateTime::Now().AsString("%d%m%Y%H%M%S")}});
    const auto rows = hasFormat ? writeBodyHeader(header, config, EnNBFileType::Provisio) : std::nullopt;
    if (!rows) return rc::Failed;
    const auto file = std::make_shared<StProvisioFile>(path + ".csv", *rows);
    if (!*file->file || !file->file->append(header)) {
        LogProcess::Warn("Failed to create file: " + path);
        return rc::Failed;
    }
    const std::lock_guard lock(m_lock);
    m_file = file;
    return rc::Ok;
}

void CProvisioFileWriter::addDataToQueue(std::unique_ptr<ProvisioRows> rows) {
    const auto file = current();
    if (!rows || !file) {
        LogProcess::Debug("Incorrect input");
        return;
    }
    ++file->waiting;
    addMsgToQueue({file, std::move(rows)});
}

void CProvisioFileWriter::processMsg(StProvisioRequest& request) {
    StProvisioFile& file = *request.file;
    std::string text;
    for (const auto& [device, row] : *request.rows) {
        appendRow(text, file.rows, {device, row.moId, row.moType, row.endTime}, row.values);
        text += '\n';
    }
    {
        const std::lock_guard lock(file.lock);
        if (!file.file)
            LogProcess::Debug("Incorrect input");
        else if (!file.file->append(text))
            file.isWhole = false;
    }
    --file.waiting;
    m_written.signal();
}

u32 CProvisioFileWriter::finalProcessing(const CNBIDataHandle& data) {
    const auto file = current();
    if (!file) {
        LogProcess::Debug("finalProcessing: Can not get file handle.");
        return rc::Ok;
    }
    const refl::CDateTime next = data.collectionTime + std::chrono::minutes(data.granularity);
    LogProcess::Warn("Next Gen time: " + next.AsString("%Y-%m-%d  %H:%M:%S"));
    const auto time = std::max<std::chrono::milliseconds>(next - refl::CDateTime::Now() - 2min, 5s);
    if (!m_written.waitFor(time, [&] { return file->waiting == 0; }))
        LogProcess::Warn("Time out happened, final processing will start");
    {
        const std::lock_guard lock(m_lock);
        m_file.reset();
    }
    const std::string path = file->path, compressed = fs::path(path).replace_extension("gz");
    {
        const std::lock_guard lock(file->lock);
        const bool isDone = file->isWhole && file->file->append("EOF\n") && file->file->finish();
        file->file.reset();
        if (!isDone) return failure(rc::Failed, "Cannot write " + path);
    }
    LogProcess::Debug("File write completed: " + path);
    if (const u32 code = zipAndRemoveCsvFile(path, compressed); code != rc::Ok) return code;
    return addToFilelist(fs::path(compressed).filename(), data.collectionTime);
}

u32 CProvisioFileWriter::clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData&) {
    const int days = setting("PMS_NB_PROVISIO_OLD_FILE_DELETION_DAYS_LIMIT");
    for (const auto& [folder, marker] : {std::pair("BASE_DIR_PROVISIO", "_CM_"), {"FILELIST_SAVED_PATH", "FileList_"}})
        deleteOldEntries(
            createDir(folder), days, [&](const fs::path& path) { return getFileDate(path.filename(), marker); }, now);
    return rc::Ok;
}

} // namespace nbi_export
