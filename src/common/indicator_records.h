#pragma once

#include "zarvo_sdk/types.h"
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// How an indicator is collected, and which adapter family serves it. Both use the same numbers.
enum class EnCollectorType : int {
    None = 0,
    Snmp = 1, // for adapters, 1 is treated as 2
    Bulk = 2, // DLM, KZ, QV; K8 devices that are reached directly
    Qx = 3,   // libraries of plain functions; formulas are not evaluated
    Y1731 = 6,
    NeChannel = 7,
    NeChannelQLT5400 = 8 // 7: also K8 devices with collection method 2
};

struct CItem {        // one step of a prepared formula
    char type = 0;    // 'C' constant, 'I' variable, an operator, '?', ':'
    u32 variable = 0; // numbered from 1
    long double value = 0;
};

struct StructIndicatorInfo {
    u32 ulIndicatorID = 0, ulIndicatorGroupID = 0;
    std::string strIndiName, strUnit; // unit "%": a percentage
    int nValueType = 2;     // 1 integer, 2 and 3 decimal, 4 and 5 may be negative, 6 date-time, 7, 11, 13 hex text
    u16 usPrecision = 0;    // number of decimals
    int nAttr = 0;          // copied to each value
    std::string strFormula; // as stored, normalised later; see isDelivered
    std::optional<std::vector<std::string>> perfVarList; // operands; not set before the formula has been prepared
    std::vector<std::string> postfixTokens;
    std::vector<CItem> formulaItems;
    bool isConditionFormula = false; // allows negative operands
    bool bMaxMinSupport = false;
    // from the definition row that matches the device
    EnCollectorType collectProtocol = EnCollectorType::Snmp;
    int nDevIndiPriority = -1; // lower than a stored priority of 0
    std::string strDevVersionPattern;
    std::string strTcaValueOid1, strTcaValueOid2, strTcaRowOid1, strTcaRowOid2; // threshold objects on the device
};
inline bool isDelivered(std::string_view formula) { return !formula.empty() && formula != "no_support"; }
using IndicatorPtr = std::shared_ptr<const StructIndicatorInfo>;
using IndicatorList = std::vector<IndicatorPtr>;

struct StructResIndicatorInfo {
    enum Template : u32 { InData = 0, InTca = 1, InBoth = 2 } nTmplFlag = InData;
    IndicatorPtr pIndicator;
};

struct StIndicatorGroupInfo {
    u32 ulGroupID = 0;
    int nIndiGroupType = 0;                   // see IsSLAIndicatorGroup
    std::string strGroupText1, strGroupText3; // for the header of data files
    bool bSetPeriod = false;                  // the period is also set on the device
    bool bMended = false;                     // missed periods are collected later; no data sets this yet
    bool bHistoryBase = false;                // the history index starts at 1
};

struct _stDevVersion { // key of the indicator and enable-formula queries
    u16 usDevTypeID = 0;
    int nDevVersionID = 0;
    std::string strDevVersionName;   // of the type's version
    std::string strDevDetailVersion; // version patterns are compared with it
    EnCollectorType enCollectProtocol = EnCollectorType::Snmp;
    u32 ulNeID = 0;
};
