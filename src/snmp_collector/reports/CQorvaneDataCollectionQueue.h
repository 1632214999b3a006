#pragma once

#include "common/report_records.h"
#include "pm_common/threads.h"
#include "rest_client/records.h"

#include <mutex>
#include <span>
#include <thread>

// Sends values of collections that the remote network PM system has requested, in requests of 1000 records. Records
// that could not be sent are sent with the next batch, in smaller requests that a slow system can handle in time.
class CQorvaneDataCollectionQueue {
public:
    static CQorvaneDataCollectionQueue& getInstance(); // sends every 5 seconds
    CQorvaneDataCollectionQueue();
    ~CQorvaneDataCollectionQueue();

    void addToQueue(ReportPtr);
    void processQueue(); // sends once

private:
    static constexpr std::size_t kLargestRequest = 1000; // in records

    void svc();
    bool send(std::span<const ReportPtr>) const;

    const std::string strEmsVersion;
    const std::size_t m_maxRecords;
    std::mutex m_lock;
    ReportList m_records;
    std::size_t m_requestSize = kLargestRequest;
    CReqSemaphore m_stop;
    std::atomic<bool> m_bRunning = true;
    std::thread m_thread;
};
