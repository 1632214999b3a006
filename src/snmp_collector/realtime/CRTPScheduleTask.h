#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"
#include "zarvo_taskmgr/task.h"

#include <map>
#include <memory>
#include <set>

class CSnmpRTPMsgSchedule;
class CSnmpRTPReqProcessor;

// Static task 4: the clock of real-time monitoring. Every 5 seconds it has due resources polled, and drops those that
// nobody watches any more.
class CRTPScheduleTask : public ZarvoGnlTask {
public:
    CRTPScheduleTask(ZarvoTaskMgr*, const char* name);
    ~CRTPScheduleTask() override;

    bool init();                                                  // request workers
    void ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG*) override; // resources to be polled from now on
    void ZarvoTaskTimeInterval(long timerId) override;

    // From any thread. The schedule heeds them when a resource is due next.
    static void suspendRTPCollectInfo(const RTPRecordList&);
    static void resumeRTPCollectInfo(const RTPRecordList&);
    static void deleteRTPCollectInfo(const RTPRecordList&);
    static void updateResMibIndex(const std::list<StResMibIndex>&);

private:
    void insertRTPCollectInfo(const RTPTaskList&);
    void createRTPCollectTask(const RTPTask&, refl::CDateTime next);
    RTPTaskList takeDue(refl::CDateTime now);
    void pushToCollectionQueue(const RTPTask&, std::set<u32>& refreshedDevices);

    // Messages and ticks come one at a time.
    std::multimap<refl::CDateTime, RTPTask> m_mapRTPCollectTask;
    refl::CDateTime m_varTakenUntil = refl::CDateTime::Null(); // by the last tick
    std::unique_ptr<CSnmpRTPMsgSchedule> m_pSnmpRTPMsgSchedule;
    std::unique_ptr<CSnmpRTPReqProcessor> m_pSnmpRTPReqProcessor; // uses the queue
    bool m_bFirstTick = true;
};

refl::CDateTime getNextRTPTime(refl::CDateTime now, u32 period); // seconds; the grid begins with the hour
