/*
 * Groups threshold alarm records by the file they belong to and has a pool of threads write them.
 * Producers fill the queue, and the pool takes whole reports from it. The pool keeps a reference
 * to the queue, which must therefore outlive it.
 */
#pragma once

#include "data_store/alarms/alarm_records.h"
#include "data_store/push_files.h"
#include "data_store/store/report_queue.h"
#include "data_store/store/writer_pool.h"

struct TCAFileKey { // identifies a file
    u32 ulIndiGroupID = 0;
    int nGranularity = 0;
    refl::CDateTime minute;

    // The queue creates an empty report before it sets the key, which takes a default constructor.
    TCAFileKey() = default;
    explicit TCAFileKey(const StructTCAAlarmInfo&);
    // The queue keeps its reports in a std::map, which needs this order.
    friend auto operator<=>(const TCAFileKey&, const TCAFileKey&) = default;
};

class CTCAFileStoreQueue : public ReportQueue<TCAFileKey, StructTCAAlarmInfo> {
public:
    CTCAFileStoreQueue();
    bool addTCAToQueue(std::unique_ptr<StructTCAAlarmInfo>& record) { return addReportToQueue(record); }
    bool getReqFromTCAQueue(StDataResult& taken) { return getReqFromDataQueue(taken); }
};

// Writes threshold records to files, reports each file to the northbound service, and announces them for pushing.
class CTCACollectionPool : public WriterPool<CTCAFileStoreQueue> {
public:
    explicit CTCACollectionPool(CTCAFileStoreQueue&);
    ~CTCACollectionPool() override;
    void notifyDataCompletion(const refl::CDateTime& period) { pushFiles.notifyDataCompletion(period); }

    // Writer threads add files here while other threads may call notifyDataCompletion().
    PushFilesMap pushFiles{"TCA"};

protected:
    bool taskResultProcess(StDataResult&) override;
};
