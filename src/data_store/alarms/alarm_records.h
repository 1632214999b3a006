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

struct StructTCAAlarmInfo { // a threshold that was crossed, or no longer is
    struct Key {
        std::string strResID;
        int nGranularity = 0; // minutes
        u32 ulIndiGroupID = 0, ulIndicatorID = 0;
        bool bIsHighTrigger = false, bIsTrendAlarm = false;
    };
    refl::CDateTime alarmTime; // when the alarm was raised; in files also when it was cleared
    std::string strIndicatorValue;
    u32 nRaiseOrClear = 0; // in files only
    int alarmLevel = 0;    // the lower, the worse
    Key stAlarmKey;
    u32 ulQorvaneAlarmId = 0;
};

// Closes alarms in the table in use, and raises them. Each alarm is found by its key, its level and when it was raised.
namespace CDBTCATableInterface {

Result updateTCADataToDB(const std::list<StructTCAAlarmInfo>&, const std::string& activeTable); // by logic id
Result updateTCADataToDBBulk(const std::list<StructTCAAlarmInfo>&,
                             const std::string& activeTable); // through a work table

// For outside callers: each alarm with its logic id and resource type; those with logic id 0 are left out.
ZARVO_API Result singleInsertTCAInfo(const std::list<StructTCAAlarmInfo>&, const std::vector<long>& logicIds,
                                     const std::vector<long>& resTypeIds, const std::string& activeTable,
                                     dao::CSqlSession&);

} // namespace CDBTCATableInterface
