#pragma once

#include "pm_common/threads.h"
#include "snmp_collector/collect_task.h"
#include "snmp_collector/polling/CPPSnmp.h"

#include <deque>
#include <list>
#include <map>

class CSnmpMsgSchedule;
struct StSession;

struct StPollingSettings {
    u32 sessions = 8;               // SNMP_MAX_CALLBACK_PROCESS_COUNT
    u32 devicesPerSession = 5;      // that it serves at a time: SNMP_MAX_PROCESS_COUNT / DEV_MAX_PROCESS_COUNT
    u32 requestsPerDevice = 10;     // that are in flight: DEV_MAX_PROCESS_COUNT
    int timeout = 300;              // for each try of a packet, hundredths of a second: SNMP_TIMEOUT_VALUE
    int retries = 2;                // SNMP_RETRIES_COUNT
    bool repeatAfterTimeout = true; // ENABLE_SNMP_TIME_OUT_RETRY

    static StPollingSettings configured();
};

// A device and what it is to be asked. All but the atomics belong to the request scheduler's lock.
struct StDeviceReqHolder {
    explicit StDeviceReqHolder(u32 devId) : uiDevId(devId) {}

    const u32 uiDevId;
    std::deque<RoundPtr> dqPriorityReq, dqNormalReq, dqRetryReq;
    std::list<StDeviceReqHolder*>::iterator ready; // its place while bQueued
    bool bQueued = false;                          // waits for a session
    StSession* pSession = nullptr;                 // serves it now
    u32 iCountSent = 0, iCountRecv = 0;            // requests; the difference is in flight

    std::atomic<u32> uiTimeouts = 0; // requests without an answer since the last pass
    enum EnContact { Unknown, Answers, Silent };
    std::atomic<EnContact> enContact = Unknown; // what became of the last packet
    std::atomic<std::chrono::steady_clock::time_point> lastHeard{};
};

// A round that has left its queue, and its place among those that its device has in flight. The place is given back
// when this goes.
struct StReqToSend {
    struct GiveBack {
        CSnmpMsgSchedule* pMsgSchedule;
        void operator()(StDeviceReqHolder*) const;
    };
    std::unique_ptr<StDeviceReqHolder, GiveBack> pHolder;
    RoundPtr pRound;
};

// The request scheduler: queues the rounds of each device and hands whole devices to sessions. A session serves few
// devices at a time, and a device has few requests in flight: so answers never come faster than they are read.
class CSnmpMsgSchedule {
public:
    // Without settings: the configured ones, whose time-outs are read again with each pass.
    explicit CSnmpMsgSchedule(const std::optional<StPollingSettings>& = {});
    ~CSnmpMsgSchedule(); // what is still out ends without a report

    void pushSnmpReq(RoundPtr); // from any thread; never waits

    // Waits for a session that has something to send and takes that out of the queues. Null: stopped. For one thread at
    // a time.
    CPPSnmp* GetAvailableSnmpToSendRequest(std::vector<StReqToSend>&);

    void stop();
    bool isStopped() const { return m_bStopped || ZarvoIsExit(); }

    void checkAndResetDeviceSendReceiveCount(); // when a pass begins: logs what the last one did, device by device
    StPollingSettings settings() const;

private:
    using Clock = std::chrono::steady_clock;
    friend StReqToSend::GiveBack;

    void requestEnded(StDeviceReqHolder&);
    CPPSnmp* takeRequests(std::vector<StReqToSend>&);

    // Under the lock:
    void queue(StDeviceReqHolder&, bool first);
    StSession* pickAvailableSnmp();
    void handleGranularityQueueCollection(StDeviceReqHolder&, std::deque<RoundPtr>&, std::vector<StReqToSend>&);
    u32 freePlaces(const StDeviceReqHolder&) const;
    bool canSend(const StDeviceReqHolder&) const;

    const bool m_bConfigured;
    mutable std::mutex m_holderLock;
    StPollingSettings m_settings;
    std::map<u32, StDeviceReqHolder> m_mapDevHolder;
    std::list<StDeviceReqHolder*> m_dqReadyHolder;
    std::deque<StSession> m_dqSession;
    CReqSemaphore m_reqSemaphore; // signalled by pushes and ended requests
    std::atomic<bool> m_bStopped = false;
};
