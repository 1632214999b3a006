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
    u32 devicesPerSession = 5;      // served at the same time: SNMP_MAX_PROCESS_COUNT / DEV_MAX_PROCESS_COUNT
    u32 requestsPerDevice = 10;     // in flight: DEV_MAX_PROCESS_COUNT
    int timeout = 300;              // for each attempt, in hundredths of a second: SNMP_TIMEOUT_VALUE
    int retries = 2;                // SNMP_RETRIES_COUNT
    bool repeatAfterTimeout = true; // ENABLE_SNMP_TIME_OUT_RETRY

    static StPollingSettings configured();
};

// A device and its requests. Except for the atomics, the request scheduler's lock protects everything.
struct StDeviceReqHolder {
    explicit StDeviceReqHolder(u32 devId) : uiDevId(devId) {}

    const u32 uiDevId;
    std::deque<RoundPtr> dqPriorityReq, dqNormalReq, dqRetryReq;
    std::list<StDeviceReqHolder*>::iterator ready; // its position while bQueued
    bool bQueued = false;                          // waiting for a session
    StSession* pSession = nullptr;                 // the session that is serving it
    u32 iCountSent = 0, iCountRecv = 0;            // number of requests; the difference is in flight

    std::atomic<u32> uiTimeouts = 0; // unanswered requests since the last pass
    enum EnContact { Unknown, Answers, Silent };
    std::atomic<EnContact> enContact = Unknown; // the result of the last packet
    std::atomic<std::chrono::steady_clock::time_point> lastHeard{};
};

// A round that has been taken from its queue. It occupies one of the device's places for requests in flight, until this
// is destroyed.
struct StReqToSend {
    struct GiveBack {
        CSnmpMsgSchedule* pMsgSchedule;
        void operator()(StDeviceReqHolder*) const;
    };
    std::unique_ptr<StDeviceReqHolder, GiveBack> pHolder;
    RoundPtr pRound;
    StPollingSettings settings;
};

// The request scheduler. It queues the rounds of each device, and assigns whole devices to sessions. A session serves
// only a few devices at a time, with a few requests in flight for each, so that answers never arrive faster than they
// are read.
class CSnmpMsgSchedule {
public:
    // Without `settings`, the configured ones are used, and the time-outs are read again in each pass.
    explicit CSnmpMsgSchedule(const std::optional<StPollingSettings>& = {});
    ~CSnmpMsgSchedule(); // rounds in progress end without a report

    void pushSnmpReq(RoundPtr); // thread-safe; never waits

    // Waits for a session that has something to send, and takes it from the queues. Null: stopped. Only one thread may
    // call it at a time.
    CPPSnmp* GetAvailableSnmpToSendRequest(std::vector<StReqToSend>&);

    void stop();
    bool isStopped() const { return m_bStopped || ZarvoIsExit(); }

    void checkAndResetDeviceSendReceiveCount(); // called at the beginning of a pass: logs the last one for each device

private:
    using Clock = std::chrono::steady_clock;
    friend StReqToSend::GiveBack;

    void requestEnded(StDeviceReqHolder&);
    CPPSnmp* takeRequests(std::vector<StReqToSend>&);

    // The caller must hold the lock:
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
    CReqSemaphore m_reqSemaphore; // signalled by new requests and by those that end
    std::atomic<bool> m_bStopped = false;
};
