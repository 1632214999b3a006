/*
 * Takes one device file through fixed steps: it is loaded as a whole, the subclass reads and saves
 * it, and then it may be deleted. Lines are views into m_text, which therefore must not change
 * after openFile. The conversion of time texts is independent of this.
 */
#include "adapters/pw/device_file_parser.h"

#include "adapters/pw/settings.h"
#include "pm_common/failure.h"

#include <ctime>
#include <filesystem>
#include <fstream>

namespace fs = std::filesystem;

namespace pw {

namespace {

constexpr u32 kNoFile = rc::NothingToDelete;      // this code has several meanings
constexpr std::uintmax_t kLargestFile = 16 << 20; // much more than a device writes in a period

// Also deletes the folder if this was its last file.
void deleteTempFile(const fs::path& path) {
    std::error_code notEmpty;
    // With an error code, removing a folder that still has files fails without an exception.
    if (fs::remove(path, notEmpty) && path.has_parent_path()) fs::remove(path.parent_path(), notEmpty);
}

} // namespace

u32 CPWBulkDataParser::parseFile(const std::string& path, const CollectTaskSet& tasks) {
    if (tasks.empty()) return rc::Failed;
    m_devId = (*tasks.begin())->ulDevID;
    // Each step needs the one before, and the file is deleted only after its data is saved.
    if (openFile(path) == rc::Ok && parseSysInfo() == rc::Ok && parseValue() == rc::Ok && saveDataToDB() == rc::Ok &&
        deletesReadFiles())
        deleteTempFile(path);
    return rc::Ok;
}

u32 CPWBulkDataParser::openFile(const std::string& path) {
    std::error_code error;
    if (!fs::exists(path, error)) return failure(kNoFile, "Bulk File does not exists ,File name : " + path);
    const std::uintmax_t size = fs::file_size(path, error);
    std::ifstream file(path, std::ios::binary);
    // The size is checked before memory is allocated for it.
    if (!file || error || size > kLargestFile)
        return failure(rc::DataFileNotOpened, "OUTPUT_DATA_FILE_ERROR:Open Bulk File failed ,File name : " + path);
    m_text.resize(size);
    file.read(m_text.data(), static_cast<std::streamsize>(size));
    // The file may have become shorter since its size was read.
    m_text.resize(static_cast<std::size_t>(file.gcount()));
    m_rest = m_text;
    return rc::Ok;
}

std::string_view CPWBulkDataParser::getOneLine() {
    // The last line needs no line break: "ab\ncd" gives "ab", then "cd", then "".
    const std::size_t end = std::min(m_rest.find('\n'), m_rest.size());
    const std::string_view line = m_rest.substr(0, end);
    m_rest.remove_prefix(std::min(end + 1, m_rest.size()));
    return line;
}

u32 changeStringToDataTime(const std::string& text, refl::CDateTime& time) {
    // strptime doesn't set tm_isdst, and -1 means that daylight saving time is unknown.
    std::tm fields{.tm_isdst = -1};
    const char* const rest = ::strptime(text.c_str(), "%Y-%m-%d %H:%M:%S", &fields);
    if (!rest) return rc::Failed;
    const refl::CDateTime read(fields, false);
    if (!read.isValid()) return failure(rc::InvalidTime, "CPWBulkDataParser::changeStringToDataTime");
    time = read;
    return rc::Ok;
}

} // namespace pw
