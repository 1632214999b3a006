#pragma once

#include "adapters/bulk_file/nb_file_formats.h"
#include "pm_common/nbi_files.h"
#include "pm_common/threads.h"

// Northbound files with all that a device measured in an hour. Those without rows tell that nothing is missing: others
// are not written, for nobody hands over what was measured.
namespace bulk_file {

// ---- what goes into a file

struct StBulkIndiValues { // of an object in one period
    std::string_view moId, moType;
    std::vector<std::string_view> values; // in the order of the names; "`…": could not be measured
};
struct StAllTaskReport { // what a task tells of an object
    std::vector<std::string_view> meNames;
    std::vector<std::optional<StBulkIndiValues>> periods;
};
struct StNBDLMData { // becomes a file
    u32 devId = 0;
    EnNBFileType type = EnNBFileType::None;
    refl::CDateTime start = refl::CDateTime::Null(), end = refl::CDateTime::Null();
    int granularity = 60; // minutes
    std::map<std::pair<int, int>, std::vector<StAllTaskReport>> objects;
    std::shared_ptr<const void> memory; // in which the texts lie
};

// ---- what tells the files of one family from those of the next

struct StLeftovers {                         // folders of an earlier process below PMS_TEMP, tidied with the first file
    std::span<const std::string_view> moved; // their files go into the new file's folder
    std::span<const std::string_view> queued; // these are for the compressor, where files are spread over folders
};
struct StNBFileKind {
    EnNBFileType type;
    std::string_view word;         // in the file's name
    std::string_view base;         // setting: the directory above nbinterface
    std::string_view archive;      // folder of finished files
    std::string_view staging = {}; // folder below PMS_TEMP; none: files go straight into `archive`
    const StLeftovers* leftovers = nullptr;
    bool givesWay = false; // old archives may be removed on a full disk
};
struct NBFileFamily {
    std::string_view writer; // its name in log texts
    std::span<const StNBFileKind> kinds;
    GroupFormats& (*formats)();
    bool joinsReports = false; // of one object into a row
    bool (*namesDevicesById)() = [] { return false; };
};

struct stNBFileGenInfo { // a file that was written, or a folder of old ones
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

    bool generateNBFile(const StNBDLMData&); // false: the log tells why, and there is no file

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

// The folders in `root`, with their paths, but for one.
ZARVO_API std::vector<std::string> subfolders(const std::string& root, const std::string& except = "");

} // namespace bulk_file
