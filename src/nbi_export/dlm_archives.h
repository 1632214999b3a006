#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"

namespace nbi_export {

// DLM files are first written to <northbound>/PMS_TEMP/<group>_SYS/<time>, and then archived in <northbound>/<group>.
inline constexpr const char* kModelGroups[] = {"IL2S", "DSLAM"};
const char* modelGroup(const std::string& deviceType);

// All DLM writers of the process share both objects, which end with the last writer.

// Packs finished DLM files into an archive for each hour and model group.
class CPMSDLMFileCompressor {
public:
    static std::shared_ptr<CPMSDLMFileCompressor> getInstance();
    CPMSDLMFileCompressor();
    // All files *.csv in `directory` are packed into an archive in `archives`.
    void addDirectoryToCompress(const std::string& directory, const std::string& archives);
    u32 handle_timeout(const refl::CDateTime& now);

    struct StTimer {
        long firstSeconds, intervalSeconds;
    };
    static StTimer timer(const refl::CDateTime& now);

private:
    const std::string m_archivePrefix;
    std::mutex m_lock;
    std::map<std::string, std::string> m_directories; // and the folders for their archives
    CTimerHandlerTask::Registration m_timer;          // must be the last member, because it uses the others
};

// Deletes old archives once a day.
class CPMSDLMDataFileDeleter {
public:
    static std::shared_ptr<CPMSDLMDataFileDeleter> getInstance();
    CPMSDLMDataFileDeleter();
    static void handle_timeout(const refl::CDateTime& now);

private:
    const CTimerHandlerTask::Registration m_timer;
};

} // namespace nbi_export
