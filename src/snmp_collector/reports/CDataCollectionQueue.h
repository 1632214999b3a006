#pragma once

#include "common/report_records.h"
#include "pm_common/threads.h"

#include <mutex>

// The queue of finished records for the data store. Its size is limited: the request workers check isCrowded() and
// wait, so rounds are delayed, but not lost.
class CDataCollectionQueue {
public:
    CDataCollectionQueue();

    void addToQueue(ReportPtr); // discards a record if the queue is full; for good records this is logged
    void takeAll(ReportList&);  // appends them in order
    void waitForRecords(std::chrono::milliseconds, const std::atomic<bool>& running); // or until it is one fifth full
    void wake();
    bool isCrowded() const; // at least half full

private:
    const std::size_t m_maxRecords, m_maxFailed = 10000; // for good records; for those of failed collections
    std::mutex m_lock;
    ReportList m_records;
    std::atomic<std::size_t> m_good = 0, m_failed = 0;
    CReqSemaphore m_filled;
};
