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

// The session for status polls, used by one thread. The port is a base class, because it must be released after the
// session.
class CPollSnmp : private CPollPort, public Snmp {
public:
    static std::unique_ptr<CPollSnmp> open(); // null: there is no free port or no socket
    CPollSnmp(int& status, u16 localPort) : CPollPort(localPort), Snmp(status, localPort) {}

    int m_nPendingReq = 0; // number of polls in progress
    // SNMPv3 devices that become silent are registered again and polled once more. Otherwise this is done later.
    bool m_registersSilent = false;
};
