#pragma once

#include "common/result_codes.h"
#include "pm_common/threads.h"
#include "tracelog/tracelog.h"
#include <exception>
#include <string>

// Threads that write what a report queue holds. They end with their queue, not when the process is told to stop: what
// the queue has taken is stored.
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
                LogProcess::Error(rc::RowsNotStored, "Records lost, their store did not come back: " +
                                                         std::to_string(report.records.size()));
            m_queue.releaseReport(report.key, report.records.empty());
        }
    }

    // Takes nothing more and returns when everything is written. Derived classes call it in their destructor.
    void finish() {
        m_queue.close();
        wait();
    }

protected:
    // Takes out of the report what it has written or given up. False: not now, try again.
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
