#pragma once

#include "nbi_export/text_writer.h"
#include "pm_common/locked_file.h"

#include <chrono>
#include <map>
#include <mutex>
#include <thread>

namespace nbi_export {

// Writes a file for each indicator group, device and period, in a folder for each group and time:
// <root>/<group>/<minutes>/<YYYYMMDD>/<HHMM>. While files are being written, the folder is called "<HHMM>tmp". When the
// last one is finished, the folder gets its final name and is reported to the TL1 agent. With writer type 3, all data
// sets are written to one configured file.
class CPMSCommonFileWriter_R : public TextFileWriter {
public:
    explicit CPMSCommonFileWriter_R(std::chrono::milliseconds pause = std::chrono::seconds(1)) : m_pause(pause) {}

    u32 createFolderHandle(const CNBIConfigData&, CNBIDataHandle&, int storageMode) override;
    NBIFilePtr createHandle(const CNBIConfigData&, const CNBIDataHandle&, int storageMode) override;
    u32 finishHandle(NBIFilePtr&, const CNBIDataHandle&, bool success, int storageMode) override;
    void PrepareForPushOrPull(NBIFilePtr&, const CNBIConfigData&, int storageMode) override;
    u32 clearOverdueFile(const refl::CDateTime& now, const CNBIConfigData&) override;

private:
    struct StFolder {
        int openFiles = 0, storageMode = 1;
        bool isReady = false; // at least one data set is finished
        LockedFile lock;      // held while files are open, because other collectors write to the same folders
    };

    std::shared_ptr<void> enter(const std::string& folder, int storageMode);
    void leave(const std::string& folder);
    void handOn(const std::string& folder);
    void handOnLeftovers(const std::stop_token&, const std::string& data, int storageMode);
    void removeEmptyFolders(const std::string& parent);

    const std::chrono::milliseconds m_pause; // before trying again, and before deleting empty folders
    std::mutex m_lock;
    std::map<std::string, StFolder> m_folders; // those with open files, by their final names
    std::once_flag m_hasStarted;
    std::jthread m_leftovers; // must be stopped first
};

// Reports the finished files in a folder to the TL1 agent.
void sendReptTrfStatNotification(const std::string& folder);

} // namespace nbi_export
