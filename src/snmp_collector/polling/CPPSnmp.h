#pragma once

#include "snmp/session.h"
#include "snmp/v3.h"

#include <atomic>
#include <cstdint>
#include <list>
#include <memory>
#include <thread>

class CReqSemaphore;
class CSnmp;
struct StDeviceReqHolder;

// The event thread of a session: runs the callbacks of its asynchronous requests.
class CSnmpCallbackProcessor {
public:
    explicit CSnmpCallbackProcessor(CSnmp& session);
    ~CSnmpCallbackProcessor(); // ends and joins the thread

private:
    void svc();

    CSnmp& m_session;
    std::atomic<bool> m_bRunning = true;
    std::thread m_thread;
};

class CSnmp : public Snmp { // one UDP port
public:
    CSnmp(int& status, std::uint16_t port, CReqSemaphore* reqSemaphore);
    ~CSnmp() override;

    std::atomic<std::uint32_t> m_uiPendingReq = 0; // packets in flight
    std::atomic<std::uint32_t> m_uiSentPdu = 0, m_uiRecvPdu = 0, m_uiSeenPdu = 0;
    std::atomic<bool> m_bSelected = false; // a worker serves it, and alone touches the list
    std::list<StDeviceReqHolder*> m_lstDevHolder;
    CReqSemaphore* const m_pReqSemaphore; // of the request scheduler; null for real-time sessions

private:
    std::unique_ptr<CSnmpCallbackProcessor> m_callbackProcessor;
};

// A collection session: a port of the process's pool and the session on it. Targets carry encrypted communities; the
// plain ones exist for one send.
class CPPSnmp {
public:
    explicit CPPSnmp(int& status, CReqSemaphore* reqSemaphore = nullptr); // status -1: no port
    ~CPPSnmp();
    CPPSnmp(const CPPSnmp&) = delete;
    CPPSnmp& operator=(const CPPSnmp&) = delete;

    // `context`: the virtual system of a resource, sent as "community@context".
    int get(Pdu&, const SnmpTarget&, const std::string& context);
    int get(const Pdu&, const SnmpTarget&, Snmp::Callback, const std::string& context);

    CSnmp* getSnmp() const { return m_pSnmp.get(); } // null without a port
    EventListHolder* get_eventListHolder() const;

private:
    std::unique_ptr<CSnmp> m_pSnmp;
    std::uint16_t m_usPort = 0;
};

// The process's SNMPv3 engine and users.
class CV3MP {
public:
    static CV3MP& getInstance();
    v3MP* getV3MP() { return &m_v3MP; }
    USM* getUSM() { return m_pUsm; } // null when the engine did not start

private:
    CV3MP();
    int m_status = 0;
    v3MP m_v3MP;
    USM* m_pUsm = nullptr;
};
