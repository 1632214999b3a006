#pragma once

#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"
#include "pm_common/clock.h"
#include "snmp/testing/agent.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

// Encrypted by a separate process, because this one keeps using the keys of its first installation.
inline std::string storedSecret(const std::string& text) {
    char line[256] = "";
    FILE* const secret = ::popen(("echo '" + text + "' | " PM_BINARY_DIR "/bin/secret").c_str(), "r");
    EXPECT_TRUE(std::fgets(line, sizeof line, secret));
    ::pclose(secret);
    return std::string(line, std::strcspn(line, "\n"));
}

inline std::string storedCommunity() { return storedSecret("public"); }

// The tests of the SNMP collector run a second time with a remote collector, which gets its devices from the PM server.
inline bool isRemoteCollector() { return std::getenv("PM_TEST_REMOTE_COLLECTOR") != nullptr; }
inline void selectCollector(const TestInstallation& installation) {
    if (isRemoteCollector())
        installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'IS_REMOTE_COLLECTOR', '1')");
}

// Makes this agent the device of the seed data, with a time-out of two seconds. `community` is the stored form of
// "public".
inline void pollAgent(const TestInstallation& installation, const SnmpAgent& agent, const std::string& community) {
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()) + ", GET_COMMUNITY = '" +
                     community + "'");
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'SNMP_TIMEOUT_VALUE', '1'), "
                     "('PM_COLLECT_CORE', 'SNMP_RETRIES_COUNT', '1')");
}

// Each port counts one octet per millisecond.
inline void countOctets(SnmpAgent& agent, const CollectClock& clock, int ports) {
    const auto octets = std::chrono::duration_cast<std::chrono::milliseconds>(clock.steady().time_since_epoch());
    for (int port = 1; port <= ports; ++port)
        for (const char* column : {"10.", "16."})
            agent.put(Vb(Oid("1.3.6.1.2.1.2.2.1." + (column + std::to_string(port))),
                         Counter32(static_cast<std::uint32_t>(octets.count()))));
}

// The number of 15-minute values that are stored. Their table is created with the first one.
inline int storedValues(const std::string& condition) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    session.ExecSql_OnlyForFrame("test", dao::SQL_SELECT,
                                 "SELECT COUNT(*) FROM PMDataDB.PMS_7_15_R_20000 WHERE " + condition, {}, &rows);
    return rows.FetchNextRow() ? std::stoi(rows[0].AsString()) : 0;
}
