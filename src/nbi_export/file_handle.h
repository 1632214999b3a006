#pragma once

#include "common/nbi_writer.h"
#include "pm_common/new_file.h"

#include <memory>
#include <optional>

namespace nbi_export {

// A text file whose first line contains the number of rows. Relative paths belong to the file service's tree.
class CCommFileHandle : public CNBIFile {
public:
    // The place in its folder is released when the file is finished.
    explicit CCommFileHandle(std::shared_ptr<void> place = {}) : m_place(std::move(place)) {}

    u32 setFilePath(const std::string& path);
    u32 writeHead(const std::string& heading);
    void writeText(std::string_view text, bool isRow); // writes nothing if the value could not be measured
    void writeStream(std::string_view rows, u32 rowCount);
    u32 finishFile(); // not 0: part of it could not be written, and the file was deleted
    const std::string& getFilePath() const { return m_path; }
    bool isFinished() const { return m_isFinished; }
    bool isListed() const { return m_place && m_hasReplaced; } // because it replaces an existing file

private:
    const std::shared_ptr<void> m_place;
    std::string m_path, m_heading;
    std::optional<NewFile> m_file;
    u32 m_rowCount = 0;
    bool m_isWhole = true, m_isFinished = false, m_hasReplaced = false;
};

} // namespace nbi_export
