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

// Files of one group and period that wait for their announcement.
struct StPushFiles {
    std::string strFolder;
    refl::CDateTime varCollectTime;
    u32 ulIndiGroupID = 0;
    std::set<std::string> setFileName;
};

// What has been written and is not pushed yet, by period. A list on disk keeps it for the next process.
class PushFilesMap {
public:
    explicit PushFilesMap(const std::string& kind, std::chrono::milliseconds delay = std::chrono::seconds(15));

    void want(); // until then nobody pushes, and nothing is remembered
    void addPushFile(const std::string& folder, u32 indiGroupId, const std::string& file,
                     const refl::CDateTime& period);
    // Hands on what belongs to the period or an earlier one, after a while in which the last files are written.
    void notifyDataCompletion(const refl::CDateTime& period);

private:
    static bool SendMsgToRemoteCollLib(const std::list<StPushFiles>&);
    bool remember(const StPushFiles& folder, const std::string& file); // false: it is known

    const std::string m_listPath;
    const std::chrono::milliseconds m_delay;
    std::atomic<bool> m_isWanted = false;
    std::mutex m_lock;
    std::map<refl::CDateTime, std::list<StPushFiles>> m_files;
};
