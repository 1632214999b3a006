#pragma once

#include "pm_common/clock.h"
#include "pm_common/threads.h"

namespace bulk_file {

// How many uploads to our server may be under way at once, of all devices. One that nobody reports as ended gives its
// session back after a minute. Idle: devices upload when they like, so nobody takes a session.
class CBulkFileReqCount {
public:
    explicit CBulkFileReqCount(int sessions) : m_sessions(static_cast<std::size_t>(sessions)) {}

    void addFileReq(const std::string& file) { // waits for a session; the minute of a file that has one begins anew
        std::unique_lock lock(m_lock);
        const auto isFree = [&] {
            removeExpired(CollectClock::instance().now());
            return m_uploads.size() < m_sessions || m_uploads.contains(file);
        };
        while (!m_freed.wait_for(lock, ZarvoExitToken(), std::chrono::seconds(1), isFree) && !ZarvoIsExit()) {
        }
        m_uploads[file] = CollectClock::instance().now() + std::chrono::minutes(1);
    }
    void removeFileReq(const std::string& file) { // it has arrived
        change([&] { m_uploads.erase(file); });
    }
    void removeExpiredFileReq(refl::CDateTime now) {
        change([&] { removeExpired(now); });
    }
    void resetReqCount() { // all sessions are free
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
