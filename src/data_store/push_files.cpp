#include "data_store/push_files.h"
#include "data_store/store/data_folders.h"
#include "messages/commands.h"
#include "pm_common/files.h"
#include "pm_common/messages.h"
#include "pm_common/threads.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <cstdio>
#include <fstream>

namespace {

// Returns a line of the list: period, indicator group, path.
std::string lineOf(const StPushFiles& folder, const std::string& file) {
    return std::to_string(folder.varCollectTime.secs()) + " " + std::to_string(folder.ulIndiGroupID) + " " +
           folder.strFolder + "/" + file + "\n";
}

// Calls `use` for the files on the list that still exist. A push deletes its files, so the others have arrived.
template <class Use> void forEachWaiting(const std::string& listPath, const Use& use) {
    std::ifstream list(listPath);
    std::int64_t period = 0;
    StPushFiles folder;
    for (std::string path; std::getline(list >> period >> folder.ulIndiGroupID >> std::ws, path);) {
        const std::size_t slash = path.rfind('/');
        if (slash == std::string::npos || !CPMSCommonFunctions::isFileExists(path)) continue;
        folder.varCollectTime = refl::CDateTime(period, 0);
        folder.strFolder = path.substr(0, slash);
        use(folder, path.substr(slash + 1));
    }
}

} // namespace

PushFilesMap::PushFilesMap(const std::string& kind, std::chrono::milliseconds delay)
    : m_listPath(pmsFolder() + "waiting_files_" + std::to_string(ZarvoGetProcId()) + "_" +
                 std::to_string(ZarvoGetProcHandle()) + "_" + kind),
      m_delay(delay) {}

void PushFilesMap::want() {
    if (m_isWanted) return;
    std::lock_guard lock(m_lock);
    if (m_isWanted.exchange(true)) return;
    forEachWaiting(m_listPath, [this](const StPushFiles& folder, const std::string& file) { remember(folder, file); });
}

void PushFilesMap::addPushFile(const std::string& folder, u32 indiGroupId, const std::string& file,
                               const refl::CDateTime& period) {
    if (!m_isWanted) return;
    const StPushFiles place{folder, period, indiGroupId, {}};
    std::lock_guard lock(m_lock);
    if (remember(place, file)) std::ofstream(m_listPath, std::ios::app) << lineOf(place, file);
}

bool PushFilesMap::remember(const StPushFiles& folder, const std::string& file) {
    auto& folders = m_files[folder.varCollectTime];
    auto known = std::ranges::find(folders, folder.strFolder, &StPushFiles::strFolder);
    if (known == folders.end()) known = folders.insert(known, folder);
    return known->setFileName.insert(file).second;
}

void PushFilesMap::notifyDataCompletion(const refl::CDateTime& period) {
    want();
    sleepUnlessStopping(m_delay);
    std::lock_guard lock(m_lock);
    for (auto files = m_files.begin(); files != m_files.end() && files->first <= period;)
        // Files that can't be sent stay for the next call.
        files = SendMsgToRemoteCollLib(files->second) ? m_files.erase(files) : std::next(files);

    std::string waiting;
    forEachWaiting(m_listPath,
                   [&](const StPushFiles& folder, const std::string& file) { waiting += lineOf(folder, file); });
    const std::string fresh = m_listPath + ".new";
    if (std::ofstream(fresh) << waiting << std::flush) std::rename(fresh.c_str(), m_listPath.c_str());
}

bool PushFilesMap::SendMsgToRemoteCollLib(const std::list<StPushFiles>& files) {
    if (sendInternalObject(std::make_shared<std::list<StPushFiles>>(files), 0, cmd::SEND_PUSH_FILE_INFO)) return true;
    LogProcess::Error(0, "Send internal msg in SendMsgToRemoteCollLib()");
    return false;
}
