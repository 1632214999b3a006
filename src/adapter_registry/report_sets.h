#pragma once

#include "common/report_records.h"
#include "pm_common/threads.h"

#include <tuple>

// Groups single records into reports for a device, indicator group, period and time. A report is written shortly after
// its first record. If more records arrive later, it is written again with all of them.
struct StReportSet;
class ZARVO_API ReportSets : private RequestWorkers<std::shared_ptr<StReportSet>> {
public:
    void add(const StructResourceData&);
    using LF_ThreadPool::activate;

protected:
    using RequestWorkers::stop; // must be called first in the destructor of every derived class
    virtual void write(const StCollectionReport&) = 0;

private:
    void processMsg(std::shared_ptr<StReportSet>&) override;

    using Key = std::tuple<refl::CDateTime, u32, u32, u32>; // and device, group, period
    std::mutex m_lock;
    std::map<Key, std::shared_ptr<StReportSet>> m_sets; // kept for an hour after their last record
};
