#pragma once

#include "common/collection_records.h"
#include "common/constants.h"
#include <memory>
#include <optional>
#include <string>
#include <vector>

struct StIndicatorValue {
    u32 uIndiID = 0;
    u32 uValueType = 9;
    u16 usPrecision = 2;
    u32 uAttr = 0;
    std::optional<std::string> strValue;     // not set: "null" in files
    refl::CDateTime varTime = MIN_VARDBDATE; // when a maximum or minimum occurred
    std::string strIndiName;                 // at most 19 characters
    std::string strUnit = "number";          // the same
};

struct StructResourceData { // one resource, one period
    u32 uDevID = 0;
    std::string strResID, strResName;
    refl::CDateTime varMonitorTime = MAX_VARDBDATE; // the period
    refl::CDateTime varNEMonitorTime = MAX_VARDBDATE;
    u32 uIndiGroupID = 0, uGranularity = 0;
    u32 uReportKind = 0; // 0 normal, 1 not started, 2 collected later; 3 average, 4 maximum, 5 minimum
    EnCollectionType uCollType = EnCollectionType::Data;
    bool bReportFlag = true;
    u32 uErrCode = rc::Ok;
    bool bFinalValue = true;                    // false: must not be stored
    std::vector<StIndicatorValue> lstIndiValue; // usually in the group's order
};
using ReportPtr = std::unique_ptr<StructResourceData>;
using ReportList = std::vector<ReportPtr>;

// A report by an adapter, which northbound writers write to files: many resources of one group and period.
struct StReportIndicator {
    u32 ulIndicatorID = 0, uValueType = 9;
    u16 usPrecision = 2;
    std::string strIndiName;
};
struct StReportResource {
    std::string strResID, strResName;
    std::vector<std::optional<std::string>> lstValue; // one per indicator
};
struct StCollectionReport {
    std::vector<StReportIndicator> lstIndicator;
    std::vector<StReportResource> lstResource;
    u32 uDevID = 0, uIndiGroupID = 0, uGranularity = 0;
    u32 uReportKind = 0, uErrCode = rc::Ok;
    EnCollectionType uCollType = EnCollectionType::Data;
    bool bReportFlag = true;
    refl::CDateTime varMonitorTime, varNEMonitorTime;
};
