#pragma once

#include "common/report_records.h"
#include "data_store/store/report_queue.h"
#include "data_store/store/writer_pool.h"

struct DataFileKey { // what goes into one file
    u32 ulDevID = 0, ulIndiGroupID = 0, ulGranularity = 0, uReportKind = 0;
    refl::CDateTime varMonitorTime;

    DataFileKey() = default;
    explicit DataFileKey(const StructResourceData&);
    friend auto operator<=>(const DataFileKey&, const DataFileKey&) = default;
};

class CDataFileStoreQueue : public ReportQueue<DataFileKey, StructResourceData> {
public:
    CDataFileStoreQueue();
};

// Writes collected data into files and announces them for pushing.
class CDataCollectionPool : public WriterPool<CDataFileStoreQueue> {
public:
    explicit CDataCollectionPool(CDataFileStoreQueue&);
    ~CDataCollectionPool() override;
    void notifyDataCompletion(const refl::CDateTime& period);

protected:
    bool taskResultProcess(StDataResult&) override;
};
