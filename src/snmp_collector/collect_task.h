#pragma once

#include "common/collection_records.h"
#include "common/device_records.h"
#include "common/indicator_records.h"
#include "pm_common/clock.h"
#include "pm_common/messages.h"
#include "snmp_collector/indicators/CSnmpMibObj.h"
#include "snmp_collector/indicators/collect_plan.h"
#include "snmp_collector/schedule/CSnmpMendInfoPara.h"

#include <atomic>
#include <chrono>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <set>
#include <vector>

// A collection in the form that the scheduler uses, its resource, and its rounds.

class Counted { // increases a counter, and decreases it on destruction
public:
    explicit Counted(std::atomic<u32>& count) : m_count(&count) { ++count; }
    Counted(Counted&& other) noexcept : m_count(std::exchange(other.m_count, nullptr)) {}
    ~Counted() {
        if (m_count) --*m_count;
    }

private:
    std::atomic<u32>* m_count;
};

struct StBaseRes { // a resource in the form that its rounds use; if the objects to read change, a new one is created
    virtual ~StBaseRes() = default;
    PlanPtr pPlan; // its indicators, shared; null: it can't be polled
    std::shared_ptr<const StIndicatorGroupInfo> pIndiGroupInfo;
    DeviceRef pDeviceInfo;
    std::unique_ptr<CSnmpMibObjList> pMibObjList;
    std::atomic<bool> bFirstCollection = true; // there is no earlier sample to subtract
};

inline constexpr u32 kHaapGroup = 7301; // 5-minute traffic, which is reported with the requested period

// These refer to one half of a collection: data or thresholds.
auto& templateOf(auto& record, EnCollectionType half) {
    return half == EnCollectionType::Tca ? record.uTCATmplID : record.uTmplID;
}
auto& statusOf(auto& record, EnCollectionType half) {
    return half == EnCollectionType::Tca ? record.uTCAMonitorStatus : record.uMonitorStatus;
}
// Type 2: sets both.
inline void setStatus(_stPMCollectionInfo& record, EnCollectionType type, EnCollectionStatus status) {
    if (type != EnCollectionType::Tca) record.uMonitorStatus = status;
    if (type == EnCollectionType::Tca || type == EnCollectionType::DataAndTca) record.uTCAMonitorStatus = status;
}
inline bool isPolled(EnCollectionStatus half) {
    return half != EnCollectionStatus::Suspended && half != EnCollectionStatus::ExportSuspended &&
           half != EnCollectionStatus::Ended;
}

struct StCollectTask;
struct StCollectRes : StBaseRes {
    std::weak_ptr<StCollectTask> pCollectTask; // its owner
    std::unique_ptr<CSnmpMendInfoPara> pMendPara;
    bool bTrend = false;                          // its data template is for trends
    std::optional<StReceiverIdentity> oTestReply; // for tests: the replyAddress of the request
    std::set<std::string> formerIndexes;          // where the device may still have its thresholds
    std::atomic<bool> bSkipCollect = false;       // waiting rounds are discarded when their turn comes
};

// After the schedule has got the task, these members belong to it: no other thread may access them.
struct StSchedulePart {
    std::shared_ptr<StCollectRes> pCollectRes; // only null in lists that identify collections
    refl::CDateTime varNextCollectTime = MAX_VARDBDATE;
    bool bCollectable = true; // false: it can't be polled, but is kept
    bool isStored = false;    // loaded, not new: its current period continues
    bool isPausing = false;   // the schedule skips periods before the next round
    // Only a round that is due at this time can subtract the last samples. Before any other one, the counters also grew
    // while nothing was collected. Not set if the schedule pauses, unless every round is followed by a pause.
    refl::CDateTime samplesFor = MAX_VARDBDATE;
};

// These members belong to the current round, and therefore to the thread that ends it. There is only one at a time.
struct StAnswerPart {
    template <class Unit> void answered(std::chrono::milliseconds period) { // called when a round is complete
        const auto now = CollectClock::instance().steady();
        ulRespInterval = std::chrono::round<Unit>(now - lastResponse);
        if (ulRespInterval.count() <= 0) ulRespInterval = period;
        lastResponse = now;
    }
    std::chrono::steady_clock::time_point lastResponse = CollectClock::instance().steady();
    std::chrono::milliseconds ulRespInterval{0}; // time between the last two complete rounds, for calculating rates
};

struct StCollectTask : StSchedulePart, StAnswerPart { // the scheduler's entry for one collection
    CollectionRef pStPMCollection;                    // shared with the registry
    u32 uCollectPeriod = 5;                           // polling period in minutes
    u32 uHaapPeriod = 5;                              // reporting period of a traffic group
    std::atomic<u32> uiResInProcess = 0;              // number of rounds in progress
    std::atomic<bool> bActive = true;                 // false: the thresholds are on the device, and nothing is polled
};
using ScheduledTask = std::shared_ptr<StCollectTask>;

struct StOidValue {
    std::string strOid, strName;
    StSnmpValue stValue;
};

struct StBaseRound { // one collection of one resource; begins when it is queued, and ends exactly once
    refl::CDateTime varCollectTime;
    u32 uiPacketsCount = 0; // set by the PDU builder
    std::atomic<u32> uiMatchedPdu = 0, uiResult = rc::Ok;
    std::map<std::size_t, std::vector<StOidValue>> lstBitsValues; // clock groups: each answer, by its first object
};

enum class EnReqType : u32 { Ordinary = 0, Test = 1, Mending = 3, RealTime = 5 };

struct StCollectRound : StBaseRound { // owned by the device's queue, then by its packets
    StCollectRound(ScheduledTask task, EnReqType type) : StCollectRound(task, task->pCollectRes, type) {}
    // For other threads than the schedule's, because only that one may access the task's resource.
    StCollectRound(ScheduledTask task, std::shared_ptr<StCollectRes> resource, EnReqType type)
        : pCollectTask(std::move(task)),
          pCollectRes(std::move(resource)),
          uiReqType(type),
          inProcess(pCollectTask->uiResInProcess) {}
    // Creates another round for the same period and resource, even if the task has changed.
    StCollectRound(const StCollectRound& earlier, EnReqType type)
        : pCollectTask(earlier.pCollectTask),
          pCollectRes(earlier.pCollectRes),
          uiReqType(type),
          inProcess(pCollectTask->uiResInProcess) {
        varCollectTime = earlier.varCollectTime;
    }
    const ScheduledTask pCollectTask; // for tests, this is the only owner
    const std::shared_ptr<StCollectRes> pCollectRes;
    const EnReqType uiReqType;
    bool bTimeoutRetried = false; // this round is already a repetition
    const Counted inProcess;
};
using RoundPtr = std::shared_ptr<StCollectRound>;

enum class EnCollectTaskOper : u32 {
    Create = 0,
    Delete = 1,
    Test = 2,
    NotStarted = 3,
    Suspend = 4,
    Start = 5,
    Stop = 6,
    Template = 8,
    MibIndex = 9,
    PlanModified = 10,
    PlanDeleted = 11,
    PlanChanged = 12
};
struct StCollectTaskOper {
    EnCollectTaskOper enOperateType = EnCollectTaskOper::Create;
    ScheduledTask pCollectTask;
};
using CollectTaskList = std::list<StCollectTaskOper>;
