#pragma once

#include "common/report_records.h"
#include "pm_common/threads.h"

#include <mutex>

// Finished records on their way to the data store. Takes as many as it may hold: the request workers look at
// isCrowded() and wait, so rounds are late, not lost.
class CDataCollectionQueue {
public:
    CDataCollectionQueue();

    void addToQueue(ReportPtr); // one that does not fit is dropped; a good one with a log line
    void takeAll(ReportList&);  // adds them in their order
    void waitForRecords(std::chrono::milliseconds, const std::atomic<bool>& running); // or until a fifth is full
    void wake();
    bool isCrowded() const; // half full

private:
    const std::size_t m_maxRecords, m_maxFailed = 10000; // good ones; those of failed collections
    std::mutex m_lock;
    ReportList m_records;
    std::atomic<std::size_t> m_good = 0, m_failed = 0;
    CReqSemaphore m_filled;
};
