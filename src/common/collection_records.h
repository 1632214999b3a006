#pragma once

#include "common/resource_list.h"
#include "common/result_codes.h"
#include "common/shared_record.h"
#include "typereflect/DateTime.h"
#include <compare>
#include <list>
#include <string>
#include <tuple>

enum class EnCollectionType : int {
    Data = 0,
    Tca = 1,
    DataAndTca = 2,
    Trend = 3,
    TrendAndTca = 4, // in reports only
    None = 5         // no template
};

enum class EnCollectionStatus : u32 {
    NotStarted = 0,
    Monitoring = 1,
    Suspended = 2,
    Ended = 3,
    PartlyMonitoring = 4,
    NoTask = 5,
    Inactive = 10, // stored, but has no collect task
    QdvsMonitoring = 11,
    QdvsSuspended = 13,
    QdvsNotStarted = 15,
    QdvsEnded = 18,
    QdvsPartlyMonitoring = 20,
    ExportMonitoring = 22,
    ExportSuspended = 23,
    ExportNotStarted = 24 // collected both for QDVS and locally
};

// The form in which the status of a QDVS collection is stored. A status that already has this form doesn't change.
inline EnCollectionStatus qdvsStatus(EnCollectionStatus status) {
    using enum EnCollectionStatus;
    switch (u32(status)) {
    case 0:
    case 15:
    case 16: return QdvsNotStarted;
    case 2:
    case 13:
    case 14: return QdvsSuspended;
    case 3:
    case 18:
    case 19: return QdvsEnded;
    case 4:
    case 20:
    case 21: return QdvsPartlyMonitoring;
    default: return QdvsMonitoring;
    }
}

enum class EnPerfResStyle : int { Plain = 1 }; // 4 to 7: with member types

struct structCollectionIndex { // key of a collection
    std::string strResID;
    u32 ulGranularity = 0; // minutes
    u32 ulIndiGroupID = 0;
    u32 uNeID = 0;
    int nGranularityType = 0; // position in the list of custom periods, starting at 1; 0: none
    EnCollectionType enColType = EnCollectionType::Data;
    u32 uCollStatus = 0; // status from the row, for error entries
    std::string strMibIndex;
    u32 uMonitorInstID = 0; // monitoring instance; 0: none

    auto key() const { return std::tie(ulGranularity, ulIndiGroupID, strResID, enColType, uMonitorInstID); }
    friend bool operator==(const structCollectionIndex& a, const structCollectionIndex& b) {
        return a.key() == b.key();
    }
    friend auto operator<=>(const structCollectionIndex& a, const structCollectionIndex& b) {
        return a.key() <=> b.key();
    }
};

// For comparisons: not every request contains the instance, and a data collection and its thresholds have different
// ones.
inline structCollectionIndex withoutInstance(structCollectionIndex key) {
    key.uMonitorInstID = 0;
    return key;
}

// For searching only, not for sorting: the keys are equal, and the MIB indexes are equal or one of them is empty.
inline bool sameCollection(const structCollectionIndex& a, const structCollectionIndex& b) {
    return a == b && (a.strMibIndex == b.strMibIndex || a.strMibIndex.empty() || b.strMibIndex.empty());
}

struct _stPMCollectionResource {
    std::string strResID, strResName;
    std::string strMibIndex; // or "/<NAME>=value/…": values for OID placeholders
    u32 uNeID = 0;
    int nMainType = 0, nSubType = 0;
    EnPerfResStyle enPerfResStyle = EnPerfResStyle::Plain;
    std::string strEnableFormula;     // set by getResEnableInfo
    std::list<_stExtAttr> lstExtAttr; // LS/VS or SLA parameters
};

struct _stPMCollectionInfo {                                            // one collection
    refl::CDateTime varStartTime, varEndTime;                           // of the monitor plan; default: now
    u32 uTmplID = 0, uTCATmplID = 0;                                    // 0: the collection has no such part
    u32 uScheduleID = 0;                                                // 0: none, only the period counts
    EnCollectionStatus uMonitorStatus = EnCollectionStatus::Monitoring; // data part
    EnCollectionStatus uTCAMonitorStatus = EnCollectionStatus::Monitoring;
    _stPMCollectionResource oPMRes;
    structCollectionIndex oCollectionIndex;
    u16 usQDVSInstance = 0;           // 0: normal, 1: for QDVS only, 2: for QDVS and also collected here
    bool bAggregationPeriod = false;  // the device aggregates periods itself
    bool bSharedTest = false;         // its SLA test is shared with other collections
    std::list<_stExtAttr> lstExtAttr; // SLA test: attribute id, value

    u32 templateId() const { return uTmplID != 0 ? uTmplID : uTCATmplID; }
};
using CollectionPtr = std::shared_ptr<const _stPMCollectionInfo>;
using CollectionList = std::list<CollectionPtr>;
using CollectionRef = std::shared_ptr<CSharedRecord<_stPMCollectionInfo>>;
template <class Change> CollectionPtr changedCopy(const _stPMCollectionInfo& collection, const Change& change) {
    auto copy = std::make_shared<_stPMCollectionInfo>(collection);
    change(*copy);
    return copy;
}

struct StColOperEntry {
    structCollectionIndex oIndex;
    u32 ulCode = rc::Ok;
};
struct _StColOperResponse { // result of an operation on collections
    std::list<StColOperEntry> lstSucceeded, lstFailed;
    u32 ulResult = rc::Ok;
};

struct StResMibIndex {
    std::string strResID, strMibIndex;
    int nMainTypeID = 0, nSubTypeID = 0;
};
struct _StMoveNEInfo {
    u32 nUserId = 0, nNeId = 0;
    int nDstProcID = 0, nDstProcHandle = 0;
};

enum class _enCollectionModifyOpFlag : u32 { // values as in requests; any other value changes nothing
    Template = 1,
    PlanModified = 2,
    PlanDeleted = 3,
    PlanAdded = 4,
    Resource = 5,
    PlanChanged = 8
};
