#pragma once

#include "common/report_records.h"
#include "common/result_codes.h"
#include "data_store/alarms/alarm_records.h"
#include <memory>

// Hands records on to the database or to files. Which of the two is decided when it is made, and never changed.
class CDataProcessorInterface {
public:
    enum Mode : int { Database = 1, Files = 2 };

    // Made by its first caller: into files when that one has a store type, or when DATA_SAVE_STYLE says so.
    static CDataProcessorInterface& getInstance(int storeType = 0);
    static Mode mode(); // before it is made, what DATA_SAVE_STYLE says

    explicit CDataProcessorInterface(Mode);
    ~CDataProcessorInterface();

    Result insertPMSAggData(ReportPtr&, int storeType = 0); // 1: its file is to be pushed
    Result updateTCAToDataAccessLib(const std::list<StructTCAAlarmInfo>&);
    Result updateInstAlarmStatus(const std::list<StructTCAAlarmInfo>&); // this and the next two: in the database only
    Result clearInstAlarmStatus(const std::list<StructTCAAlarmInfo>&);
    Result ClearTCAAlarmByInstIDLst(const std::list<u32>& instanceIds);
    void notifyDataCompletion(const refl::CDateTime& period);
    bool waitUntilStored();
    void finish(); // takes nothing more, and returns when everything is written

private:
    bool isDatabaseMode() const;

    struct Stores; // the queues and pools of the mode
    const Mode m_mode;
    std::unique_ptr<Stores> m_stores;
};
