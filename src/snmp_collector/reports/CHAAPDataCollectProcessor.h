#pragma once

#include "common/report_records.h"
#include "pm_common/threads.h"

#include <map>
#include <optional>
#include <utility>

class CDataCollectionQueue;

struct StHAAPResData { // a raw record, and its reporting period
    StructResourceData resData;
    u32 uTargetPeriod = 15;
};

// Traffic that is collected every 5 minutes and reported with longer periods. The raw records of a resource are
// combined into one record when the period ends. For values with the unit "number" the last one is used, all others are
// added up.
class CHAAPDataCollectProcessor : public RequestWorkers<StHAAPResData> {
public:
    explicit CHAAPDataCollectProcessor(CDataCollectionQueue& queue);
    ~CHAAPDataCollectProcessor() override { stop(); }

    void processHAAPResData(StHAAPResData); // runs on the thread; also called by tests

private:
    using StHAAPDataKey = std::pair<std::string, u32>; // resource, and the period that it is reported by
    struct StHAAPDataValue {                           // an open window
        StructResourceData resData;                    // its latest good record
        u32 uPeriod;
        std::vector<std::pair<u32, long double>> lstHaapIndiData; // by indicator
        refl::CDateTime varWindowTime, varWindowNETime;           // the end of the period
    };

    void processMsg(StHAAPResData&) override;
    void handleFirstRawDataReport(const StHAAPDataKey&, StHAAPResData);
    void accumulateHAAPDataValue(const StructResourceData&, StHAAPDataValue&);
    void sendHaapDataResultToReportHandler(StructResourceData, u32 period, const StHAAPDataValue*);

    CDataCollectionQueue& m_pDataQueue;
    std::map<StHAAPDataKey, StHAAPDataValue> m_mapHaapData;
};
