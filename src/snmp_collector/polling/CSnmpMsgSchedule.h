#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/collect_task.h"
#include "snmp_collector/polling/CPPSnmp.h"

#include <deque>
#include <map>

struct StDeviceReqHolder {                // a device and what it is to be asked
    u32 uiDevId = 0, uiMaxInProcess = 10; // DEV_MAX_PROCESS_COUNT
    std::mutex m_reqLock;                 // the deques and the three flags
    std::deque<RoundPtr> dqPriorityReq, dqNormalReq, dqRetryReq;
    bool bQueued = false, bAttached = false, bPriority = false;
    std::atomic<u32> uiWaiting = 0;                  // rounds in the deques
    std::atomic<u32> iCountSent = 0, iCountRecv = 0; // the difference is out: uiMaxInProcess at most
    std::atomic<bool> bSilent = false;               // a time-out came after the last answer
    std::atomic<std::chrono::steady_clock::time_point> lastHeard{};
};

// The request scheduler: hands whole devices to sessions.
class CSnmpMsgSchedule {
public:
    CSnmpMsgSchedule();
    ~CSnmpMsgSchedule();

    void pushSnmpReq(RoundPtr);               // any thread, never waits
    CPPSnmp* GetAvailableSnmpToSendRequest(); // for the leader; null: the process stops

private:
    std::mutex m_holderLock; // the map and the ready queue
    std::map<u32, std::unique_ptr<StDeviceReqHolder>> m_mapDevHolder;
    std::deque<StDeviceReqHolder*> m_dqReadyHolder;
    std::atomic<u32> m_uiReadyCount = 0; // its length, for whoever chooses a session
    CReqSemaphore m_reqSemaphore;        // woken by pushes, answers and the transfer thread
    std::deque<std::unique_ptr<CPPSnmp>> m_dqSession;
    u32 m_devMaxProcessNum = 10, m_devCountPerSnmp = 5;
};
