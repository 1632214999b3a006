#pragma once

#include "common/report_records.h"
#include "pm_common/threads.h"

#include <map>
#include <optional>
#include <thread>
#include <tuple>

class CDataCollectionQueue;

struct StHAAPResData { // a raw record and the period that its values are reported by
    StructResourceData resData;
    u32 uTargetPeriod = 15;
};

// Traffic that is collected every 5 minutes and reported for longer periods: the raw records of a resource become one
// record when their period ends. Values with the unit "number" count as they stood last, all others are added up.
class CHAAPDataCollectProcessor {
public:
    explicit CHAAPDataCollectProcessor(CDataCollectionQueue& queue);
    ~CHAAPDataCollectProcessor() { finish(); }
    void finish();

    void addHAAPResDataToQueue(StHAAPResData item) { m_items.push(std::move(item)); }
    void processHAAPResData(StHAAPResData); // on the thread; tests call it themselves

private:
    using StHAAPDataKey = std::tuple<u32, std::string, u32>; // group, resource, collection period
    struct StHAAPDataValue {                                 // an open window
        StructResourceData resData;                          // its latest good record
        u32 uPeriod;
        std::vector<std::pair<u32, long double>> lstHaapIndiData; // by indicator
        refl::CDateTime varWindowTime, varWindowNETime;           // its end
    };

    void svc();
    void handleFirstRawDataReport(const StHAAPDataKey&, StHAAPResData);
    void accumulateHAAPDataValue(const StructResourceData&, StHAAPDataValue&);
    void sendHaapDataResultToReportHandler(StructResourceData, u32 period, const StHAAPDataValue*);

    CDataCollectionQueue& m_pDataQueue;
    WorkQueue<StHAAPResData> m_items;
    std::map<StHAAPDataKey, StHAAPDataValue> m_mapHaapData;
    std::thread m_thread;
};
