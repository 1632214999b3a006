#pragma once

#include "dbgate/testing/installation.h"
#include "moved_clock.h"
#include "other_host.h"
#include "pm_server.h"
#include "snmp/testing/agent.h"
#include "snmp_collector/SnmpCollAppMgr.h"

#include <thread>

// The whole collector in the test program, with a device, a database and a PM server that sends it commands. One for
// the program.
class RunningCollector {
public:
    static RunningCollector& instance();
    RunningCollector();
    ~RunningCollector();

    TestInstallation installation;
    OtherHost otherHost{installation.root, {kSnmpCollectorProcess, 0}, R"(["0xB00B6E"])"}; // may change their status
    SnmpAgent agent;
    MovedClock clock{installation.root / "clock"};
    PmServer server{{kSnmpCollectorProcess, 0}};

private:
    std::thread m_eventLoop;
};
