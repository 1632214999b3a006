#pragma once

#include "snmp/session.h"
#include "zarvo_sdk/types.h"

class CPollPort { // a local port of the process's pool
public:
    explicit CPollPort(u16 port) : m_usLocalPort(port) {}
    ~CPollPort();
    CPollPort(const CPollPort&) = delete;

private:
    const u16 m_usLocalPort;
};

// The session of status polls. One thread uses it. The port is a base, since it is free only when the session is gone.
class CPollSnmp : private CPollPort, public Snmp {
public:
    static std::unique_ptr<CPollSnmp> open(); // null: no free port, or no socket
    CPollSnmp(int& status, u16 localPort) : CPollPort(localPort), Snmp(status, localPort) {}

    int m_nPendingReq = 0; // polls whose outcome is still to come
};
