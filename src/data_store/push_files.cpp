#include "data_store/push_files.h"
#include "pm_common/messages.h"
#include "pm_common/threads.h"
#include "tracelog/tracelog.h"
#include <algorithm>

void PushFilesMap::addPushFile(const std::string& folder, u32 indiGroupId, const std::string& file,
                               const refl::CDateTime& period) {
    if (!m_isWanted) return;
    std::lock_guard lock(m_lock);
    auto& folders = m_files[period];
    auto known = std::ranges::find(folders, folder, &StPushFiles::strFolder);
    if (known == folders.end()) known = folders.insert(known, {folder, period, indiGroupId, {}});
    known->setFileName.insert(file);
}

void PushFilesMap::notifyDataCompletion(const refl::CDateTime& period) {
    want();
    CReqSemaphore().waitFor(m_delay, [] { return false; });
    std::lock_guard lock(m_lock);
    for (auto files = m_files.begin(); files != m_files.end() && files->first <= period;)
        files = SendMsgToRemoteCollLib(files->second) ? m_files.erase(files) : std::next(files); // or the next time
}

bool PushFilesMap::SendMsgToRemoteCollLib(const std::list<StPushFiles>& files) {
    if (sendInternalObject(std::make_shared<std::list<StPushFiles>>(files), 0, SEND_PUSH_FILE_INFO, 250)) return true;
    LogProcess::Error(0, "Send internal msg in SendMsgToRemoteCollLib()");
    return false;
}
