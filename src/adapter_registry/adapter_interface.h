#pragma once

#include "common/collection_records.h"
#include "common/device_records.h"
#include "common/indicator_records.h"
#include "common/report_records.h"
#include "common/result_codes.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <map>
#include <memory>
#include <mutex>
#include <set>
#include <string>
#include <tuple>
#include <variant>
#include <vector>

// The interface between the engine and the device adapters. Adapters are only called through CAdapterFactory. To keep a
// task after a call, an adapter copies the pointer; to change it, it creates its own copy.

enum class ADAPTER_INTER_FACE_TYPE : int { Config = 1, Data = 2, Reserved = 3, Utility = 4 };

struct StAdapterIdentifier {
    u32 DevTypeId = 0;
    ADAPTER_INTER_FACE_TYPE enAdapterType = ADAPTER_INTER_FACE_TYPE::Config;
    EnCollectorType enCollectionType = EnCollectorType::Bulk;
    auto operator<=>(const StAdapterIdentifier&) const = default;
};
struct StAdapaterInfo {
    u32 DevTypeID = 0;
    std::string strDllName;
};

struct StTaskThreshold {
    u32 ulIndicatorID = 0;
    bool bIsHighOrLow = true;
    double dFirstValue = 0, dSecondValue = 0;
    bool operator==(const StTaskThreshold&) const = default;
};

struct stCollectionTask { // what a device collects together
    u32 ulDevID = 0;
    // For a stored task of type 2, this is 0 and the key contains 2.
    EnCollectionType enCollType = EnCollectionType::Data;
    enum Kind : u32 { Stored = 0, RealTime = 3 } nOperType = Stored;
    int nGranularityType = 0;
    u32 ulGranularity = 0;    // the period of the collections; 0 for the tasks of the bulk timer
    u32 ulDevGranularity = 0; // the period on the device
    u32 ulIndiGroupID = 0;
    EnCollectorType enCollectorType = EnCollectorType::None; // the type for which its indicators were selected
    CollectionList lstCollection;
    _StxFtpConfigInfo oXFtpConfig; // not set if the server address is empty
    std::vector<StTaskThreshold> lstThreshold;
    IndicatorList vecIndicator;
    std::list<_stExtAttr> lstRoleAttr;
    std::list<std::string> lstExtInfo;
};
using CollectTaskPtr = std::shared_ptr<const stCollectionTask>;
using CollectTaskSet = std::set<CollectTaskPtr>;

struct _StCollectionError { // a failed collection, with a copy of its index
    structCollectionIndex oCollectionIndex;
    u32 ulErrCode = rc::Failed;
    auto key() const {
        const auto& i = oCollectionIndex;
        return std::tie(i.strResID, i.enColType, i.ulGranularity, i.ulIndiGroupID, i.uMonitorInstID, i.uNeID,
                        ulErrCode);
    }
    friend bool operator<(const _StCollectionError& a, const _StCollectionError& b) { return a.key() < b.key(); }
};
using CollectionErrorSet = std::set<_StCollectionError>;

struct taskInfo { // a task on the device
    std::string strTaskName;
    std::string strCurDir; // index of the current directory
    std::set<u32> groups;  // indicator groups that use it, if the adapter knows them
};
struct _StCollectTaskDetails {
    u32 ulNeID = 0, ulIndiGrpID = 0;
    int nColGranularity = 0;
    EnCollectionType enColType = EnCollectionType::Data;
    auto operator<=>(const _StCollectTaskDetails&) const = default;
};
struct StIndicatorChange {
    IndicatorList vecAddedIndicator, vecRemovedIndicator;
    std::vector<StTaskThreshold> lstAddedThreshold, lstRemovedThreshold, lstChangedThreshold;
};

enum class EnTaskChange : u32 {
    Ftp = 0,
    Plan = 2,
    AddIndicators = 5,
    RemoveIndicators = 6,
    Thresholds = 8,
    CustomPeriod = 10
};
using TaskChangeArgument = std::variant<std::monostate,                      // Plan
                                        const _StxFtpConfigInfo*,            // Ftp
                                        const StIndicatorChange*,            // AddIndicators, RemoveIndicators
                                        const std::vector<StTaskThreshold>*, // Thresholds: the list before the change
                                        u32>;                                // CustomPeriod: its id

// Lets only one thread at a time change what a device measures. The thread keeps the turn from the change of the store
// to the change of the table, so that others never see half of it. If a thread already has a turn, further ones do
// nothing: it never waits for a second device. Commands have the turn when they call adapters. Adapters take it
// themselves for the work that they start.
class ZARVO_API DeviceTurn {
public:
    explicit DeviceTurn(u32 devId);
    ~DeviceTurn();
    DeviceTurn(const DeviceTurn&) = delete;
    static bool isTaken(); // whether this thread has a turn

private:
    std::unique_lock<std::mutex> m_lock;
};

class CDataReportListener {
public:
    virtual ~CDataReportListener() = default;
    virtual int processPMData(const std::vector<std::shared_ptr<const StCollectionReport>>& reports, bool bFinal) = 0;
};

class CDeviceAdaptorInterface { // may be called from several threads at once; functions return 0 on success
public:
    virtual ~CDeviceAdaptorInterface() = default;
    virtual u32 getPerfData(const CollectTaskSet&, CDataReportListener&) { return rc::Ok; }
    virtual u32 parseBulkFile(const CollectTaskSet&, CDataReportListener&, const std::string& /*trapInfo*/) {
        return rc::Ok;
    }
    virtual u32 getTsakIndexMap(u32 /*devId*/, std::map<int, taskInfo>&) { return rc::Ok; }
    virtual u32 ApplyConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) { return rc::Ok; }
    virtual u32 DeleteConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) { return rc::Ok; }
    virtual u32 ModifyConfigOnDevice(const CollectTaskPtr&, EnTaskChange, const TaskChangeArgument&) { return rc::Ok; }
    virtual u32 updateCollectionStatus(bool /*active*/, const CollectTaskSet&, CollectionErrorSet&) { return rc::Ok; }
    virtual u32 DeleteForExport(const CollectTaskSet&, CollectionErrorSet&) { return rc::Ok; }
    virtual u32 getDevTaskVersion(const CollectTaskSet&, std::map<_StCollectTaskDetails, std::string>&) {
        return rc::Failed;
    }
    // Returns the tasks of a device that it has lost in a reset or never received.
    virtual CollectTaskSet findLostTasks(const CollectTaskSet&) { return {}; }
};

class CDeviceModifyTaskAdapter { // for the tasks of an adapter
public:
    virtual ~CDeviceModifyTaskAdapter() = default;
    virtual u32 handleDelMOsRequestForExport(const CollectTaskSet&, CollectionErrorSet&) { return rc::Ok; }
};

class CDeviceUtilAdapter { // for adapters that write northbound files
public:
    virtual ~CDeviceUtilAdapter() = default;
    virtual bool isNBFileMode() { return false; }
    virtual void writeNBFile(const StructResourceData&) {}
};
