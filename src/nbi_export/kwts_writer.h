#pragma once

#include "nbi_export/push_task.h"
#include "nbi_export/text_writer.h"

namespace nbi_export {

// Writes a file for each data set to <shared directory>/nbiinterface/<YYYYMMDD>, and immediately sends it to another
// system. The files are always local, regardless of the storage mode.
class KWTSCommonFileWriter_R : public TextFileWriter {
public:
    u32 createFolderHandle(const CNBIConfigData&, CNBIDataHandle&, int storageMode) override;
    NBIFilePtr createHandle(const CNBIConfigData&, const CNBIDataHandle&, int storageMode) override;
    void PrepareForPushOrPull(NBIFilePtr&, const CNBIConfigData&, int storageMode) override;
    u32 clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData&) override;

private:
    CPushFilesTask m_pushTask;
};

} // namespace nbi_export
