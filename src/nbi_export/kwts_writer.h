#pragma once

#include "nbi_export/push_task.h"
#include "nbi_export/text_writer.h"

namespace nbi_export {

// A file for each data set in <shared directory>/nbiinterface/<YYYYMMDD>, which is sent to another system at once. Its
// files are always local, whatever the storage mode.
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
