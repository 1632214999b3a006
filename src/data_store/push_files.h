#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <atomic>
#include <chrono>
#include <list>
#include <map>
#include <mutex>
#include <set>
#include <string>

// The files of a group and period that have not been announced yet.
struct StPushFiles {
    std::string strFolder;
    refl::CDateTime varCollectTime;
    u32 ulIndiGroupID = 0;
    std::set<std::string> setFileName;
};

// Files that have been written but not pushed yet, by period. They are also listed on disk, for the next process.
class PushFilesMap {
public:
    explicit PushFilesMap(const std::string& kind, std::chrono::milliseconds delay = std::chrono::seconds(15));

    void want(); // before this call nothing is pushed or stored
    void addPushFile(const std::string& folder, u32 indiGroupId, const std::string& file,
                     const refl::CDateTime& period);
    // Passes on the files of this period and earlier ones, after a delay in which the last files are written.
    void notifyDataCompletion(const refl::CDateTime& period);

private:
    static bool SendMsgToRemoteCollLib(const std::list<StPushFiles>&);
    bool remember(const StPushFiles& folder, const std::string& file); // false: it is already in the list

    const std::string m_listPath;
    const std::chrono::milliseconds m_delay;
    std::atomic<bool> m_isWanted = false;
    std::mutex m_lock;
    std::map<refl::CDateTime, std::list<StPushFiles>> m_files;
};
