#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"
#include "zarvo_taskmgr/task.h"

#include <map>
#include <memory>
#include <set>

class CSnmpRTPMsgSchedule;
class CSnmpRTPReqProcessor;

// Static task 4: the schedule of real-time monitoring. Every 5 seconds it polls resources that are due, and removes
// those that are no longer watched.
class CRTPScheduleTask : public ZarvoGnlTask {
public:
    CRTPScheduleTask(ZarvoTaskMgr*, const char* name);
    ~CRTPScheduleTask() override;

    bool init();                                                  // starts the request workers
    void ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG*) override; // new resources to poll
    void ZarvoTaskTimeInterval(long timerId) override;

    // Thread-safe. They take effect when a resource is next due.
    static void suspendRTPCollectInfo(const RTPRecordList&);
    static void resumeRTPCollectInfo(const RTPRecordList&);
    static void deleteRTPCollectInfo(const RTPRecordList&);
    static void updateResMibIndex(const std::list<StResMibIndex>&);

private:
    void insertRTPCollectInfo(const RTPTaskList&);
    void createRTPCollectTask(const RTPTask&, refl::CDateTime next);
    RTPTaskList takeDue(refl::CDateTime now);
    void pushToCollectionQueue(const RTPTask&, std::set<u32>& refreshedDevices);

    // Messages and ticks are handled one at a time.
    std::multimap<refl::CDateTime, RTPTask> m_mapRTPCollectTask;
    refl::CDateTime m_varTakenUntil = refl::CDateTime::Null(); // set by the last tick
    std::unique_ptr<CSnmpRTPMsgSchedule> m_pSnmpRTPMsgSchedule;
    std::unique_ptr<CSnmpRTPReqProcessor> m_pSnmpRTPReqProcessor; // uses the queue
    bool m_bFirstTick = true;
};

refl::CDateTime getNextRTPTime(refl::CDateTime now, u32 period); // in seconds; the grid begins at the full hour
