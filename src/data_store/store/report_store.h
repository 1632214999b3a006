#pragma once

#include "common/report_records.h"
#include "data_store/store/report_queue.h"
#include "data_store/store/writer_pool.h"
#include <atomic>
#include <compare>

struct DataReportKey { // identifies records that are in the same data table
    u32 ulIndiGroupID = 0, ulGranularity = 0;

    DataReportKey() = default;
    explicit DataReportKey(const StructResourceData& record)
        : ulIndiGroupID(record.uIndiGroupID),
          ulGranularity(record.uGranularity) {}
    friend auto operator<=>(const DataReportKey&, const DataReportKey&) = default;
};

class CDataReportQueue : public ReportQueue<DataReportKey, StructResourceData> {
public:
    static CDataReportQueue& getInstance(); // the normal queue. The data processor uses its own queue for all records
    explicit CDataReportQueue(bool aggregated);
};

// Writes collected data to its tables.
class CDataReportPool : public WriterPool<CDataReportQueue> {
public:
    CDataReportPool(CDataReportQueue& queue, int threads) : WriterPool(queue) { activate(threads); }
    ~CDataReportPool() override { finish(); }

protected:
    bool taskResultProcess(StDataResult&) override;

private:
    std::atomic<bool> m_isAway = false; // whether the database is unavailable
};
