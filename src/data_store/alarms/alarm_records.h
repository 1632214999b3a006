#pragma once

#include "common/result_codes.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <string>
#include <vector>

namespace dao {
class CSqlSession;
}

struct StructTCAAlarmInfo { // raised or cleared because a value has crossed a threshold
    struct Key {
        std::string strResID;
        int nGranularity = 0; // minutes
        u32 ulIndiGroupID = 0, ulIndicatorID = 0;
        bool bIsHighTrigger = false, bIsTrendAlarm = false;
    };
    refl::CDateTime alarmTime; // when the alarm was raised; in files also when it was cleared
    std::string strIndicatorValue;
    u32 nRaiseOrClear = 0; // in files only
    int alarmLevel = 0;    // lower numbers are more severe
    Key stAlarmKey;
    u32 ulQorvaneAlarmId = 0;
};

// Closes and raises alarms in the table in use. An alarm is identified by its key, its level and the time when it was
// raised.
namespace CDBTCATableInterface {

Result updateTCADataToDB(const std::list<StructTCAAlarmInfo>&, const std::string& activeTable); // by logic id
Result updateTCADataToDBBulk(const std::list<StructTCAAlarmInfo>&,
                             const std::string& activeTable); // through a work table

// For outside callers: inserts each alarm with its logic id and resource type. Alarms with logic id 0 are skipped.
ZARVO_API Result singleInsertTCAInfo(const std::list<StructTCAAlarmInfo>&, const std::vector<long>& logicIds,
                                     const std::vector<long>& resTypeIds, const std::string& activeTable,
                                     dao::CSqlSession&);

} // namespace CDBTCATableInterface
