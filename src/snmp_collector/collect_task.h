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
#include <memory>
#include <optional>
#include <set>
#include <vector>

// A collection as the scheduler keeps it, its resource, and its rounds.

class Counted { // one unit of a count, given back when this goes
public:
    explicit Counted(std::atomic<u32>& count) : m_count(&count) { ++count; }
    Counted(Counted&& other) noexcept : m_count(std::exchange(other.m_count, nullptr)) {}
    ~Counted() {
        if (m_count) --*m_count;
    }

private:
    std::atomic<u32>* m_count;
};

struct StBaseRes { // a resource as its rounds see it; a change of what it reads makes a new one
    virtual ~StBaseRes() = default;
    PlanPtr pPlan; // its indicators, shared; null: kept, but it cannot be polled
    std::shared_ptr<const StIndicatorGroupInfo> pIndiGroupInfo;
    DeviceRef pDeviceInfo;
    std::unique_ptr<CSnmpMibObjList> pMibObjList;
    std::atomic<bool> bFirstCollection = true; // no earlier sample to subtract
};

// Of one half of a collection: data, or thresholds.
inline constexpr u32 kHaapGroup = 7301; // 5-minute traffic, reported in the period that was asked for

inline EnCollectionStatus statusOf(const _stPMCollectionInfo& record, EnCollectionType half) {
    return half == EnCollectionType::Tca ? record.uTCAMonitorStatus : record.uMonitorStatus;
}
inline void setStatus(_stPMCollectionInfo& record, EnCollectionType type, EnCollectionStatus status) { // 2: of both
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
    bool bTrend = false;                          // its data template is one for trends
    std::optional<StReceiverIdentity> oTestReply; // a test: replyAddress of its request
    std::set<std::string> formerIndexes;          // where the device may still have its thresholds
    std::atomic<bool> bSkipCollect = false;       // a round that still waits is dropped when its turn comes
};

// What belongs to the schedule, once it has the task: no other thread may look at it.
struct StSchedulePart {
    std::shared_ptr<StCollectRes> pCollectRes; // null only in lists that name a collection
    refl::CDateTime varNextCollectTime = MAX_VARDBDATE;
    bool bCollectable = true; // false: kept, but it cannot be polled
    bool isStored = false;    // loaded, not new: its period goes on
    bool isPausing = false;   // its schedule leaves periods out before the next round
    bool beginsAnew = false;  // so that one has nothing to subtract, unless each stands alone
    CollectionPtr beforeEnd;  // as it was when its time was over: the clock may be put right
};

// What belongs to the round that is out, and so to the thread that ends it: there is one at a time.
struct StAnswerPart {
    template <class Unit> void answered(std::chrono::milliseconds period) { // a round is complete
        const auto now = CollectClock::instance().steady();
        ulRespInterval = std::chrono::round<Unit>(now - lastResponse);
        if (ulRespInterval.count() <= 0) ulRespInterval = period;
        lastResponse = now;
    }
    std::chrono::steady_clock::time_point lastResponse = CollectClock::instance().steady();
    std::chrono::milliseconds ulRespInterval{0}; // between the last two complete rounds; rates are by it
};

struct StCollectTask : StSchedulePart, StAnswerPart { // the scheduler's entry for one collection
    CollectionRef pStPMCollection;                    // shared with the registry
    u32 uCollectPeriod = 5;                           // polling, minutes
    u32 uHaapPeriod = 5;                              // what a traffic group reports by
    std::atomic<u32> uiResInProcess = 0;              // rounds that have not ended: the task is busy
    std::atomic<bool> bActive = true;                 // false: thresholds live on the device, nothing is polled
};
using ScheduledTask = std::shared_ptr<StCollectTask>;

struct StOidValue {
    std::string strOid, strName;
    StSnmpValue stValue;
};

struct StBaseRound { // one collection of one resource: begins when it is pushed, ends once
    refl::CDateTime varCollectTime;
    u32 uiPacketsCount = 0; // set by the PDU builder, who knows how many it made
    std::atomic<u32> uiMatchedPdu = 0, uiResult = rc::Ok;
    std::vector<std::vector<StOidValue>> lstBitsValues; // one list per answer: clock groups
};

enum class EnReqType : u32 { Ordinary = 0, Test = 1, Mending = 3, RealTime = 5 };

struct StCollectRound : StBaseRound { // held by the device's queue, then by its packets
    StCollectRound(ScheduledTask task, EnReqType type) : StCollectRound(task, task->pCollectRes, type) {}
    // For other threads than the schedule's, which alone may look at the task's resource.
    StCollectRound(ScheduledTask task, std::shared_ptr<StCollectRes> resource, EnReqType type)
        : pCollectTask(std::move(task)),
          pCollectRes(std::move(resource)),
          uiReqType(type),
          inProcess(pCollectTask->uiResInProcess) {}
    // One more for the same period and resource, whatever the task has now.
    StCollectRound(const StCollectRound& earlier, EnReqType type)
        : pCollectTask(earlier.pCollectTask),
          pCollectRes(earlier.pCollectRes),
          uiReqType(type),
          inProcess(pCollectTask->uiResInProcess) {
        varCollectTime = earlier.varCollectTime;
    }
    const ScheduledTask pCollectTask; // a test has no other owner
    const std::shared_ptr<StCollectRes> pCollectRes;
    const EnReqType uiReqType;
    bool bTimeoutRetried = false; // this one is the repetition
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
