#pragma once

#include "zarvo_sdk/types.h"
#include <memory>
#include <string>
#include <vector>

struct structTCAThresholdInfo {
    int iSequenceID = 0;
    int iCrossValue = 0;                       // number of crossings before the alarm is raised
    bool bIsHighOrLow = true;                  // true: upper threshold
    double dTriggerValue = 0, dClearValue = 0; // for a trend they are equal
    int iAlarmLevel = 4;
};
struct structTCATmplIndiInfo {
    u32 ulIndicatorID = 0;
    std::vector<structTCAThresholdInfo> lstThreshold;
};
struct structTCATmplIndiGrpInfo {
    u32 ulIndiGroupID = 0;
    std::vector<structTCATmplIndiInfo> lstIndi;
};
struct structDataTmplIndiGrpInfo {
    u32 ulIndiGroupID = 0;
    std::vector<u32> lstIndicatorID;
};

struct _stTemplateInfo { // what a collection measures; groups and indicators are sorted by id
    u32 ulTmplID = 0, ulPmsResTypeID = 0;
    int nTmplType = 2; // 0 data, 1 thresholds, 2 trend; 3 and above: no groups
    std::vector<structDataTmplIndiGrpInfo> lstDataIndiGrp;
    std::vector<structTCATmplIndiGrpInfo> lstTCAIndiGrp;
};
using TemplatePtr = std::shared_ptr<const _stTemplateInfo>;

enum class EnCheckType { Template = 0, SchedulePolicy = 1 };
