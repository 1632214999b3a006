#pragma once

#include "pm_common/threads.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"

namespace nbi_export {

// DLM files are staged in <northbound>/PMS_TEMP/<group>_SYS/<time>, and archived into <northbound>/<group>.
inline constexpr const char* kModelGroups[] = {"IL2S", "DSLAM"};
const char* modelGroup(const std::string& deviceType);

// Both serve all DLM writers of the process, and end with the last of them.

// Gathers finished DLM files in one archive for each hour and model group.
class CPMSDLMFileCompressor {
public:
    static std::shared_ptr<CPMSDLMFileCompressor> getInstance();
    CPMSDLMFileCompressor();
    // All files in `directory` that are called *.csv belong into an archive in `archives`.
    void addDirectoryToCompress(const std::string& directory, const std::string& archives);
    u32 handle_timeout(const refl::CDateTime& now);

    struct StTimer {
        long firstSeconds, intervalSeconds;
    };
    static StTimer timer(const refl::CDateTime& now);

private:
    const std::string m_archivePrefix;
    std::mutex m_lock;
    std::map<std::string, std::string> m_directories; // and where their archives lie
    CTimerHandlerTask::Registration m_timer;          // the last member: it calls what uses the others
};

// Removes old archives once a day.
class CPMSDLMDataFileDeleter {
public:
    static std::shared_ptr<CPMSDLMDataFileDeleter> getInstance();
    CPMSDLMDataFileDeleter();
    static void handle_timeout(const refl::CDateTime& now);

private:
    const CTimerHandlerTask::Registration m_timer;
};

} // namespace nbi_export
