#pragma once

#include "nbi_export/file_handle.h"

namespace nbi_export {

// Shared by the common and the KWTS writer: text files, and a list of them in each folder.
class TextFileWriter : public CNBIFileWriter, public CNBIFileCleaner {
public:
    u32 getWriterType() const override { return 0; }
    void writeData(const NBIFilePtr&, std::string_view row) override;
    void writeData(const NBIFilePtr&, std::string_view rows, u32 rowCount) override;
    u32 finishHandle(NBIFilePtr&, const CNBIDataHandle&, bool success, int storageMode) override;

protected:
    // Opens the file and writes its header. Null if this fails; then nothing remains.
    static NBIFilePtr start(const std::string& path, const std::string& heading, const std::string& titleLine,
                            std::shared_ptr<void> place = {});
};

} // namespace nbi_export
