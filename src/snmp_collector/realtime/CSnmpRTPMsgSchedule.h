#pragma once

#include "snmp_collector/realtime/CRTPCommonFunctions.h"

#include <condition_variable>
#include <deque>
#include <map>
#include <mutex>

struct StDevReqHolder { // a device and its real-time requests; protected by the queue's lock
    std::deque<RTPRoundPtr> dqRTPReq;
    u32 ulInProcessCount = 0; // packets in flight
    bool bInReadyQueue = false;
};

// The real-time request queue. Rounds are queued by device, and a device has at most DEV_MAX_PROCESS_COUNT packets in
// flight.
class CSnmpRTPMsgSchedule {
public:
    CSnmpRTPMsgSchedule();
    explicit CSnmpRTPMsgSchedule(u32 packetsPerDevice) : m_ulDevMaxProcessCount(packetsPerDevice) {}

    void pushSnmpReq(RTPRoundPtr); // thread-safe; never waits

    // The places that a round's packets occupy among those in flight for its device.
    class Places {
    public:
        Places(CSnmpRTPMsgSchedule& queue, StDevReqHolder& holder, u32 count)
            : m_queue(&queue),
              m_holder(&holder),
              m_left(count) {}
        Places(Places&& other) noexcept
            : m_queue(other.m_queue),
              m_holder(other.m_holder),
              m_left(other.m_left.exchange(0)) {}
        ~Places() { give(m_left); }
        CSnmpRTPMsgSchedule& queue() const { return *m_queue; }
        void packetIsBack() {
            u32 left = m_left;
            while (left > 0 && !m_left.compare_exchange_weak(left, left - 1)) {
            }
            give(left > 0);
        }

    private:
        void give(u32 places) { // the queue may be destroyed before the last answers over the NE channel arrive
            if (places > 0 && !ZarvoIsExit()) m_queue->give(*m_holder, places);
        }

        CSnmpRTPMsgSchedule* m_queue;
        StDevReqHolder* m_holder;
        std::atomic<u32> m_left;
    };
    struct Request {
        RTPRoundPtr pRound;
        Places places;
    };

    // Waits for the next device, and returns what can be sent to it; empty: the queue was stopped.
    std::vector<Request> getReqFromQueue();
    void stop();

private:
    friend Places;
    bool fits(const StDevReqHolder&) const;
    void makeReady(StDevReqHolder&);
    void give(StDevReqHolder&, u32 places);

    const u32 m_ulDevMaxProcessCount;
    std::mutex m_lock;
    std::condition_variable_any m_ready;
    std::map<u32, StDevReqHolder> m_mapDevReqHolder;
    std::deque<StDevReqHolder*> m_dqReadyHolder; // devices with a round that can be sent; they take turns
    bool m_stopped = false;
};

u32 packetsOf(const StRTPCollectRound&); // an estimate, because the packets don't exist yet
