/*
 * Groups collected records by the file they belong to, and writes them with a pool of threads.
 * DataFileKey decides which records share a file, the queue collects them under that key, and the
 * pool takes them from there.
 */
#pragma once

#include "common/cache.h"
#include "common/report_records.h"
#include "common/result_codes.h"
#include "data_store/push_files.h"
#include "data_store/store/data_files.h"
#include "data_store/store/report_queue.h"
#include "data_store/store/writer_pool.h"

struct DataFileKey { // identifies a file
    u32 ulDevID = 0, ulIndiGroupID = 0, ulGranularity = 0, uReportKind = 0;
    refl::CDateTime varMonitorTime; // without seconds

    DataFileKey() = default;
    explicit DataFileKey(const StructResourceData&);
    // Compares the fields in the order of their declaration. A new field automatically separates
    // batches, but they still end up in the same file unless getFileName() uses it too.
    friend auto operator<=>(const DataFileKey&, const DataFileKey&) = default;
};

class CDataFileStoreQueue : public ReportQueue<DataFileKey, StructResourceData> {
public:
    CDataFileStoreQueue();
};

// Writes collected data to files, and announces them for pushing.
class CDataCollectionPool : public WriterPool<CDataFileStoreQueue> {
public:
    explicit CDataCollectionPool(CDataFileStoreQueue&);
    ~CDataCollectionPool() override;
    void notifyDataCompletion(const refl::CDateTime& period) { pushFiles.notifyDataCompletion(period); }

    // Public because CDataProcessorInterface calls want() on it when a record's file is to be
    // pushed.
    PushFilesMap pushFiles{"PM"};

protected:
    bool taskResultProcess(StDataResult&) override;

private:
    u32 getGroup(u32 indiGroupId, std::shared_ptr<const StIndiGroupFileInfo>&);
    std::string getDeviceName(u32 devId);
    Result saveDataToFile(const StDataResult&, const std::string& path);

    // Used by the writer threads of this pool, so they have to exist until finish() has returned.
    Cache<u32, StIndiGroupFileInfo> m_groups;
    Cache<u32, std::string> m_deviceNames;
};
