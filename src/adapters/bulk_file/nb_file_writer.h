#pragma once

#include "adapters/bulk_file/nb_file_formats.h"
#include "pm_common/nbi_files.h"
#include "pm_common/threads.h"

// Northbound files with everything that a device has measured in an hour. Currently only files without rows are
// written, to show that nothing is missing, because nothing passes on measured values.
namespace bulk_file {

// ---- the contents of a file

struct StBulkIndiValues { // the values of an object in a period
    std::string_view moId, moType;
    std::vector<std::string_view> values; // in the order of the names; "`…": could not be measured
};
struct StAllTaskReport { // a task's report on an object
    std::vector<std::string_view> meNames;
    std::vector<std::optional<StBulkIndiValues>> periods;
};
struct StNBDLMData { // the contents of a file
    u32 devId = 0;
    EnNBFileType type = EnNBFileType::None;
    refl::CDateTime start = refl::CDateTime::Null(), end = refl::CDateTime::Null();
    int granularity = 60; // minutes
    std::map<std::pair<int, int>, std::vector<StAllTaskReport>> objects;
    std::shared_ptr<const void> memory; // owns the texts
};

// ---- how the files of different families differ

struct StLeftovers { // folders of an earlier process below PMS_TEMP, which are cleaned up with the first file
    std::span<const std::string_view> moved;  // their files are moved to the new file's folder
    std::span<const std::string_view> queued; // passed to the compressor, if files are spread over folders
};
struct StNBFileKind {
    EnNBFileType type;
    std::string_view word;         // in the file's name
    std::string_view base;         // setting: the directory above nbinterface
    std::string_view archive;      // folder of finished files
    std::string_view staging = {}; // folder below PMS_TEMP; empty: files are written directly to `archive`
    const StLeftovers* leftovers = nullptr;
    bool givesWay = false; // old archives may be deleted if the disk is full
};
struct NBFileFamily {
    std::string_view writer; // name for log texts
    std::span<const StNBFileKind> kinds;
    GroupFormats& (*formats)();
    bool joinsReports = false; // combines reports on the same object into a row
    bool (*namesDevicesById)() = [] { return false; };
};

struct stNBFileGenInfo { // a file that was written, or a folder of old files
    std::string directory;
    u32 devId = 0;
    EnNBFileType type = EnNBFileType::None;
    refl::CDateTime end = refl::CDateTime::Null(); // of its period

    friend auto operator<=>(const stNBFileGenInfo& a, const stNBFileGenInfo& b) {
        return std::tie(a.devId, a.type, a.end) <=> std::tie(b.devId, b.type, b.end);
    }
};

class ZARVO_API NBFileWriter : public RequestWorkers<StNBDLMData> {
public:
    using Written = std::function<void(stNBFileGenInfo)>;
    NBFileWriter(const NBFileFamily& family, Written written) : m_family(family), m_written(std::move(written)) {}
    ~NBFileWriter() override { stop(); }

    bool generateNBFile(const StNBDLMData&); // false: there is no file, and the log has the reason

private:
    void processMsg(StNBDLMData& data) override { generateNBFile(data); }
    std::string createDirForNBDLMFile(const StNBFileKind&, const StNBDLMData&);
    void tidy(const StLeftovers&, const std::string& staging, const std::string& timeFolder, bool isSpread);
    bool write(const std::string& path, const std::string& name, const std::string& device, const StNBDLMData&,
               const StFileFormat&) const;

    const NBFileFamily& m_family;
    const Written m_written;
    std::mutex m_tidying;
    std::set<const StLeftovers*> m_tidied;
};

// Returns the paths of all folders in `root` except one.
ZARVO_API std::vector<std::string> subfolders(const std::string& root, const std::string& except = "");

} // namespace bulk_file
