#include "nbi_export/file_handle.h"

#include "common/constants.h"
#include "common/result_codes.h"
#include "files/vyk.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"

#include <cerrno>
#include <cstring>
#include <filesystem>

namespace nbi_export {

namespace {

constexpr std::string_view kRoomForCount = "            ";

// A file of the other type, "data.txt" next to "data.csv", is replaced too.
std::string twinOf(const std::string& path) { return std::filesystem::path(path).replace_extension(".csv"); }

} // namespace

u32 CCommFileHandle::setFilePath(const std::string& path) {
    const std::string local = VYK::getAbsolutePath(path);
    for (const std::string& old : {local, twinOf(local)}) {
        if (!CPMSCommonFunctions::isFileExists(old)) continue;
        if (CPMSCommonFunctions::isDirectoryExists(old)) return rc::FileInTheWay;
        LogProcess::Warn("VYK file already exist: " + path + "(csv) Overwriting file.");
        m_hasReplaced = true;
    }
    m_path = path;
    m_file.emplace(local);
    if (*m_file) return rc::Ok;
    m_file.reset();
    return failure(rc::FileNotWritten, "Open File Failed! - " + path);
}

u32 CCommFileHandle::writeHead(const std::string& heading) {
    if (!m_file) {
        LogProcess::Warn("File not open: " + m_path);
        return rc::FileNotWritten;
    }
    m_heading = heading + ",";
    writeStream(m_heading + std::string(kRoomForCount) + "\n", 0);
    return rc::Ok;
}

void CCommFileHandle::writeText(std::string_view text, bool isRow) {
    writeStream(text.starts_with(INVALID_VALUE_TEXT) ? "" : text, isRow ? 1 : 0);
}

void CCommFileHandle::writeStream(std::string_view rows, u32 rowCount) {
    m_rowCount += rowCount;
    if (!m_isWhole || !m_file || m_file->append(rows)) return;
    m_isWhole = false; // finishFile returns this to the caller
    LogProcess::Warn("Cannot write " + m_path + ": " + std::strerror(errno));
}

u32 CCommFileHandle::finishFile() {
    m_isFinished =
        m_isWhole && m_file && m_file->writeOver(" " + m_heading + std::to_string(m_rowCount)) && m_file->finish();
    if (!m_isFinished) {
        m_file.reset();
        return failure(rc::FileNotWritten, "OUTPUT_DATA_FILE_ERROR: Open File Failed! - " + m_path);
    }
    const std::string twin = twinOf(m_file->path());
    if (twin != m_file->path()) VYK::unlink(twin);
    return rc::Ok;
}

} // namespace nbi_export
