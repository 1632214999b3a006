#pragma once

#include "common/result_codes.h"
#include "pm_common/threads.h"
#include "tracelog/tracelog.h"
#include <exception>
#include <string>

// Threads that write the records in a report queue. They end when their queue is closed, not when the process is
// stopped, because everything in the queue must be stored.
template <class Queue> class WriterPool : public LF_ThreadPool {
public:
    using StDataResult = typename Queue::StDataResult;
    explicit WriterPool(Queue& queue) : m_queue(queue) {}

    int svc() override {
        for (StDataResult report;;) {
            become_leader();
            const bool more = m_queue.getReqFromDataQueue(report);
            elect_new_leader();
            if (!more) return 0;
            while (!m_queue.isGivenUp() && !written(report) && m_queue.waitToRetry()) {
            }
            if (!report.records.empty())
                LogProcess::Error(rc::RowsNotStored,
                                  "Records lost, because their store did not become available again: " +
                                      std::to_string(report.records.size()));
            m_queue.releaseReport(report.key, report.records.empty());
        }
    }

    // Rejects new data, and returns when everything is written. Derived classes must call it in their destructor.
    void finish() {
        m_queue.close();
        wait();
    }

protected:
    // Removes records from the report that were written or discarded. False: try again later.
    virtual bool taskResultProcess(StDataResult& report) = 0;

private:
    bool written(StDataResult& report) {
        try {
            return taskResultProcess(report);
        } catch (const std::exception& error) {
            LogProcess::Warn(std::string("Catch One exception in perf data processor: ") + error.what());
            return false;
        }
    }

    Queue& m_queue;
};
