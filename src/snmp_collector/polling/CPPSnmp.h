#pragma once

#include "snmp/session.h"
#include "snmp/v3.h"

#include <atomic>
#include <cstdint>
#include <memory>
#include <thread>

class CSnmp;

// The event thread of a session, which runs the callbacks of its asynchronous requests.
class CSnmpCallbackProcessor {
public:
    explicit CSnmpCallbackProcessor(CSnmp& session) : m_session(session), m_thread([this] { svc(); }) {}
    ~CSnmpCallbackProcessor();

private:
    void svc();

    CSnmp& m_session;
    std::atomic<bool> m_bRunning = true;
    std::thread m_thread;
};

class CSnmp : public Snmp { // one UDP port
public:
    CSnmp(int& status, std::uint16_t port) : Snmp(status, port) {}

private:
    CSnmpCallbackProcessor m_callbackProcessor{*this};
};

// A session for collecting, with a port from the process's pool. Targets contain encrypted communities, which are only
// decrypted for sending.
class CPPSnmp {
public:
    explicit CPPSnmp(int& status); // -1: there is no free port
    CPPSnmp(const CPPSnmp&) = delete;
    CPPSnmp& operator=(const CPPSnmp&) = delete;

    // `context`: the virtual system of a resource, which is sent as "community@context".
    int get(Pdu&, const SnmpTarget&, const std::string& context = {});
    int get(const Pdu&, const SnmpTarget&, Snmp::Callback, const std::string& context = {});

    CSnmp* getSnmp() const { return m_pSnmp.get(); } // null if there is no port
    EventListHolder* get_eventListHolder() const;    // not used

private:
    struct LocalPort {
        ~LocalPort();
        std::uint16_t number = 0;
    } m_usPort;
    std::unique_ptr<CSnmp> m_pSnmp; // kept until its last callback has ended, because callbacks may send on it
};

// The process's SNMPv3 engine and users.
class CV3MP {
public:
    static CV3MP& getInstance();
    v3MP* getV3MP() { return &m_v3MP; }
    USM* getUSM() { return m_pUsm; } // null if the engine could not be started

private:
    CV3MP();
    int m_status = 0;
    v3MP m_v3MP;
    USM* m_pUsm = nullptr;
};
