#pragma once

#include "pm_common/clock.h"
#include "pm_common/threads.h"

namespace bulk_file {

// Limits how many uploads to this server may be in progress, for all devices. If the end of an upload isn't reported,
// its session is released after a minute. Not used yet: devices upload on their own, so nothing reserves a session.
class CBulkFileReqCount {
public:
    explicit CBulkFileReqCount(int sessions) : m_sessions(static_cast<std::size_t>(sessions)) {}

    // Waits for a session; if the file already has one, its minute starts again.
    void addFileReq(const std::string& file) {
        std::unique_lock lock(m_lock);
        const auto isFree = [&] {
            removeExpired(CollectClock::instance().now());
            return m_uploads.size() < m_sessions || m_uploads.contains(file);
        };
        while (!m_freed.wait_for(lock, ZarvoExitToken(), std::chrono::seconds(1), isFree) && !ZarvoIsExit()) {
        }
        m_uploads[file] = CollectClock::instance().now() + std::chrono::minutes(1);
    }
    void removeFileReq(const std::string& file) { // the file has arrived
        change([&] { m_uploads.erase(file); });
    }
    void removeExpiredFileReq(refl::CDateTime now) {
        change([&] { removeExpired(now); });
    }
    void resetReqCount() { // releases all sessions
        change([&] { m_uploads.clear(); });
    }

private:
    void removeExpired(refl::CDateTime now) {
        std::erase_if(m_uploads, [&](const auto& upload) { return upload.second <= now; });
    }
    void change(const auto& work) {
        {
            const std::lock_guard lock(m_lock);
            work();
        }
        m_freed.notify_all();
    }

    const std::size_t m_sessions;
    std::mutex m_lock;
    std::condition_variable_any m_freed;
    std::map<std::string, refl::CDateTime> m_uploads; // by file, with the end of its minute
};

} // namespace bulk_file
