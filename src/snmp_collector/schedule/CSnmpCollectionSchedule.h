#pragma once

#include "common/result_codes.h"
#include "common/schedule.h"
#include "pm_common/schedules.h"
#include "snmp_collector/collect_task.h"
#include "zarvo_taskmgr/task.h"

#include <cassert>
#include <map>
#include <memory>
#include <thread>
#include <vector>

class CSnmpProcessor;

// Static task 1. It contains all scheduled collections, sorted by their next time. It ticks every minute, makes a pass
// every 5 minutes, and handles the changes that commands send. Messages and ticks are handled one at a time, so it
// needs no lock. A change gives a task a new resource; a round in progress finishes with the old one.
class CSnmpCollectionSchedule : public ZarvoGnlTask {
public:
    CSnmpCollectionSchedule(ZarvoTaskMgr*, const char* name);
    ~CSnmpCollectionSchedule() override;

    bool init();                                         // starts the request workers
    static void sendInternalMsgToInitializeCollection(); // on start-up: loads the stored state
    CSnmpProcessor* processor() { return m_pSnmpProcessor.get(); }

    void ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG*) override;
    void ZarvoTaskTimeInterval(long timerId) override;

    std::size_t size() const { return m_mapTimeCollectTask.size(); }

protected:
    virtual void pushSnmpReq(RoundPtr);
    virtual void passBegins(); // the request scheduler logs the last pass

private:
    // Created at the beginning of each message and tick. While it exists, only its thread may change the tasks.
    class Turn {
    public:
        explicit Turn(CSnmpCollectionSchedule&);
        ~Turn();

    private:
        std::thread::id& m_thread;
    };
    void checkTurn() const { assert(m_turn == std::this_thread::get_id()); }

    using TimeMap = std::multimap<refl::CDateTime, ScheduledTask>;
    // Without the type, so both halves of a collection are adjacent.
    using Index = std::multimap<structCollectionIndex, TimeMap::iterator>;
    using TaskList = std::vector<ScheduledTask>;

    // tick.cpp
    void handleFirstTimer(long timerId);
    bool isPassDue(refl::CDateTime now);
    void countAnew();
    void pass(refl::CDateTime now);
    enum class Due { No, Collect, Ended };
    Due handleGetmonitorStatus(const StCollectTask&, bool hasEnded);

    // dispatch.cpp
    void handleDataCollection(const TaskList& due, refl::CDateTime passTime);
    void addSnmpReqToGetQueue(const TaskList&, refl::CDateTime passTime);
    void startTest(const ScheduledTask&); // polls it once, immediately

    // commands.cpp
    void createCollectTask(const StCollectTaskOper&);
    Result updateCollectingTask(const CollectTaskList&);
    void updateCollectionConf(EnCollectTaskOper, const StCollectTask& received, const ScheduledTask&);
    static DeviceRef deviceOf(const StCollectTask&); // null: unknown
    // Updates the indicators, and what they need on the device, to match the task's record.
    void handleUpdateCollectionTemplate(const ScheduledTask&);
    void configureDevices(); // at the end of each command
    void deleteCollection(const _stPMCollectionInfo& received, const ScheduledTask&);
    void updateCollectionStatus(EnCollectTaskOper, const _stPMCollectionInfo& received, const ScheduledTask&);

    // monitor_plans.cpp
    void handleMonitorPlan(const _stPMCollectionInfo& received, const ScheduledTask&);
    void handleDataOrTCAMonitorPlan(const _stPMCollectionInfo& received, const ScheduledTask&);
    void handleDataTCAMonitorPlan(const _stPMCollectionInfo& received, const ScheduledTask&);

    // next_time.cpp
    void caculateTimeAndUpdateTask(const ScheduledTask&); // according to its policy

    // the map and its index
    // Also adds new tasks; the device is polled before that time.
    void setNextTime(const ScheduledTask&, refl::CDateTime next);
    void erase(const ScheduledTask&);
    ScheduledTask find(const structCollectionIndex&) const; // a merged task is found with both types
    Index::iterator entryOf(const ScheduledTask&);

    std::thread::id m_turn; // not set: nothing is being handled
    std::unique_ptr<CSnmpProcessor> m_pSnmpProcessor;
    TimeMap m_mapTimeCollectTask;
    Index m_byCollection;
    std::map<u32, TaskList> m_toConfigure; // by device, so that a silent one is only polled once
    refl::CDateTime m_varNextTriggerTime;
    refl::CDateTime m_lastTick{0, 0}; // long ago
    bool m_bFirstTimer = true;
};

// ---- next_time.cpp

// Returns when a collection is due next. `periodTime`: the begin of the period that was just collected; MAX_VARDBDATE:
// now.
enum class NextTimeRule { PlainPeriod, Policy }; // without a policy only the period is used, unless Policy is requested
refl::CDateTime caculateNextCollectTime(const StCollectTask&, refl::CDateTime periodTime, bool isNext,
                                        NextTimeRule = NextTimeRule::PlainPeriod);
refl::CDateTime getNextCollectTimeUseCycleType(const stSchedulePolicyInfo&, const std::list<StartAndEndTime>& segments,
                                               u32 period, bool isNext, refl::CDateTime now);
refl::CDateTime withoutSeconds(refl::CDateTime);
// In minutes. Periods of up to an hour are counted from midnight, days begin at midnight and weeks on Monday. Other
// periods, such as 4 hours, can begin at any full hour.
refl::CDateTime beginOfPeriod(refl::CDateTime, u32 period);
