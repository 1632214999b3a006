#pragma once

#include "zarvo_sdk/types.h"
#include <atomic>
#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <thread>
#include <utility>
#include <vector>

// Stores records until a writer takes them. They are grouped into reports, which are written together; Key(record)
// determines the report. A report can be written when it has its first record. It grows until then, and only one writer
// handles it at a time. If the queue is full, callers wait.
template <class Key, class Record> class ReportQueue {
public:
    struct StDataResult {
        Key key;
        std::vector<std::unique_ptr<Record>> records;
        // Number of the first record in the report, and of the first one that its writer has taken.
        std::uint64_t first = 0, firstTaken = 0;
    };
    struct Patience { // how long writers retry if the store is unavailable: without limit, until the queue is closed
        std::chrono::milliseconds retry{1000}, afterClose{30000};
    };

    explicit ReportQueue(std::size_t records, Patience patience = {}) : m_limit(records), m_patience(patience) {}

    // Waits until there is room. False: the queue is closed, and the caller keeps the record.
    bool addReportToQueue(std::unique_ptr<Record>& record) {
        const Key key(*record);
        std::unique_lock lock(m_lock);
        m_places.wait(lock, [this] { return m_closed || m_count < m_limit; });
        if (m_closed) return false;
        const auto [place, fresh] = m_reports.try_emplace(key);
        StDataResult& report = place->second;
        ++m_accepted;
        if (report.records.empty()) m_unfinished.insert(report.first = m_accepted);
        report.records.push_back(std::move(record));
        ++m_count;
        if (fresh) { // otherwise it is already ready, or has a writer
            report.key = key;
            makeReady(report);
        }
        return true;
    }

    // Waits for a report and takes its records. False: the queue is closed, and all records have been taken.
    bool getReqFromDataQueue(StDataResult& taken) {
        std::unique_lock lock(m_lock);
        m_work.wait(lock, [this] { return !m_ready.empty() || (m_closed && m_count == 0); });
        if (m_ready.empty()) return false;
        StDataResult& report = *m_ready.front();
        m_ready.pop_front();
        report.firstTaken = report.first;
        taken.key = report.key;
        taken.records.clear();
        taken.records.swap(report.records);
        m_count -= taken.records.size();
        m_places.notify_all();
        if (m_closed && m_count == 0) m_work.notify_all();
        return true;
    }

    // The report was written or discarded. New records for it can be written now.
    void releaseReport(const Key& key, bool isWritten = true) {
        std::lock_guard lock(m_lock);
        const auto place = m_reports.find(key);
        m_unfinished.erase(place->second.firstTaken);
        m_allWritten = m_allWritten && isWritten;
        m_finished.notify_all();
        if (place->second.records.empty())
            m_reports.erase(place);
        else
            makeReady(place->second);
    }

    // Returns when every record accepted earlier has been written. False: some were discarded.
    bool waitUntilWritten() {
        std::unique_lock lock(m_lock);
        m_finished.wait(lock,
                        [this, last = m_accepted] { return m_unfinished.empty() || *m_unfinished.begin() > last; });
        return m_allWritten;
    }

    // Called between two attempts to write a report. False: the queue was closed too long ago. Other reports are not
    // tried then, because each may take as long as the store's own time-out.
    bool waitToRetry() {
        std::this_thread::sleep_for(m_patience.retry);
        std::lock_guard lock(m_lock);
        m_givenUp = m_closed && std::chrono::steady_clock::now() >= m_closedAt + m_patience.afterClose;
        return !m_givenUp;
    }
    bool isGivenUp() const { return m_givenUp; }

    void close() {
        {
            std::lock_guard lock(m_lock);
            if (!std::exchange(m_closed, true)) m_closedAt = std::chrono::steady_clock::now();
        }
        m_places.notify_all();
        m_work.notify_all();
    }

private:
    void makeReady(StDataResult& report) {
        m_ready.push_back(&report);
        m_work.notify_one();
    }

    const std::size_t m_limit;
    const Patience m_patience;
    std::mutex m_lock;
    std::condition_variable m_places, m_work, m_finished;
    std::map<Key, StDataResult> m_reports;
    std::deque<StDataResult*> m_ready;
    std::size_t m_count = 0; // number of records that no writer has taken
    std::uint64_t m_accepted = 0;
    std::set<std::uint64_t> m_unfinished; // the numbers of the first records of all reports
    bool m_closed = false, m_allWritten = true;
    std::atomic<bool> m_givenUp = false;
    std::chrono::steady_clock::time_point m_closedAt;
};
