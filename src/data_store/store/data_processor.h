#pragma once

#include "common/report_records.h"
#include "common/result_codes.h"
#include "data_store/alarms/alarm_records.h"
#include <memory>

// Passes records to the database or to files. This is determined when it is created, and never changes.
class CDataProcessorInterface {
public:
    enum Mode : int { Database = 1, Files = 2 };

    // The first call creates it: for files if that call has a store type, or if DATA_SAVE_STYLE says so.
    static CDataProcessorInterface& getInstance(int storeType = 0);
    static Mode mode(); // before it is created, the mode from DATA_SAVE_STYLE

    explicit CDataProcessorInterface(Mode);
    ~CDataProcessorInterface();

    Result insertPMSAggData(ReportPtr&, int storeType = 0); // 1: its file will be pushed
    Result updateTCAToDataAccessLib(const std::list<StructTCAAlarmInfo>&);
    // This and the next two only work with the database.
    Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>&);
    Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>&);
    Result ClearTCAAlarmByInstIDLst(const std::list<u32>& instanceIds);
    void notifyDataCompletion(const refl::CDateTime& period);
    bool waitUntilStored();
    void finish(); // rejects new data, and returns when everything is written

private:
    bool isDatabaseMode() const;

    struct Stores; // the queues and pools for the mode
    const Mode m_mode;
    std::unique_ptr<Stores> m_stores;
};
