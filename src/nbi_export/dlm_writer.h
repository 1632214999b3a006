#pragma once

#include "common/nbi_writer.h"
#include "nbi_export/dlm_archives.h"

namespace nbi_export {

// DLM SYS files: one for each device and collection time. They are packed into archives. If the disk is full, the
// oldest archives are deleted.
class CPMSDLMFileWriter_R : public CNBIFileWriter {
public:
    explicit CPMSDLMFileWriter_R(std::shared_ptr<CPMSDLMFileCompressor> = CPMSDLMFileCompressor::getInstance());

    u32 getWriterType() const override { return 1; }
    NBIFilePtr createHandle(const CNBIConfigData&, const CNBIDataHandle&, int storageMode) override;
    u32 writeData(const NBIFilePtr&, const DLMSysRows&) override;
    u32 finishHandle(NBIFilePtr&, const CNBIDataHandle&, bool success, int storageMode) override;

private:
    const std::shared_ptr<CPMSDLMFileCompressor> m_compressor;
    const std::shared_ptr<CPMSDLMDataFileDeleter> m_deleter; // null unless old archives are to be deleted
};

void doneWithOldFolders(bool done); // false: files in old staging folders are archived with the next file

} // namespace nbi_export
