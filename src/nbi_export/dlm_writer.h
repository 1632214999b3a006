#pragma once

#include "common/nbi_writer.h"
#include "nbi_export/dlm_archives.h"

namespace nbi_export {

// DLM SYS files: one for each device and collection time, which are gathered in archives. On a full disk the oldest
// archives make room.
class CPMSDLMFileWriter_R : public CNBIFileWriter {
public:
    explicit CPMSDLMFileWriter_R(std::shared_ptr<CPMSDLMFileCompressor> = CPMSDLMFileCompressor::getInstance());

    u32 getWriterType() const override { return 1; }
    NBIFilePtr createHandle(const CNBIConfigData&, const CNBIDataHandle&, int storageMode) override;
    u32 writeData(const NBIFilePtr&, const DLMSysRows&) override;
    u32 finishHandle(NBIFilePtr&, const CNBIDataHandle&, bool success, int storageMode) override;

private:
    const std::shared_ptr<CPMSDLMFileCompressor> m_compressor;
    const std::shared_ptr<CPMSDLMDataFileDeleter> m_deleter; // null unless old archives are to be removed
};

void doneWithOldFolders(bool done); // false: what old staging folders hold is archived with the next file

} // namespace nbi_export
