#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <string>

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

// Closes alarms in the table in use.
namespace CDBTCATableInterface {

u32 updateTCADataToDB(const std::list<StructTCAAlarmInfo>&, const std::string& activeTable);     // one by one
u32 updateTCADataToDBBulk(const std::list<StructTCAAlarmInfo>&, const std::string& activeTable); // through a work table

} // namespace CDBTCATableInterface
