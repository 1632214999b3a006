/*
 * Tests the waiting requests of PPSnmp against the simulated agent and a real one. The fixture
 * gives each test its own session, and targets whose communities are encrypted as in device
 * records. The tests fix which failures appear in the return value, which in the PDU's error
 * status, and which only in a binding.
 */
#include "snmp/pp_snmp.h"
#include "snmp/testing/agent.h"
#include "snmp/testing/snmpd.h"
#include "snmp/v3.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/test_root.h"
#include <gtest/gtest.h>

namespace {

const std::string column = "1.3.6.1.4.1.32473.1.";

// Constructed before main(), and so before a test encrypts a community.
const TestRoot root; // the keys of stored communities are read once in a process

struct PPSnmpTest : testing::Test {
    static CTarget targetOf(std::uint16_t port, snmp_version version = version2c) {
        CTarget target(UdpAddress("127.0.0.1", port));
        std::string stored;
        ZARVOAESCipher::encryptEx("public", stored);
        target.set_readcommunity(stored);
        target.set_writecommunity(stored);
        target.set_version(version);
        // 5 seconds for each attempt; with the default of one retry, a silent agent costs 10
        // seconds.
        target.set_timeout(500);
        return target;
    }
    static Pdu asking(const std::string& oid) {
        Pdu pdu;
        pdu += Vb(Oid(oid));
        return pdu;
    }

    // Must be declared before the session, whose constructor receives it by reference; in the
    // other order, -1 would overwrite what the session stored.
    int status = -1;
    PPSnmp session{status};
};

TEST_F(PPSnmpTest, ReturnsTheAgentsErrorStatus) {
    SnmpAgent agent;
    for (const auto version : {version1, version2c})
        for (const int refusal : {0, 2, 12, 6678, 0x41FB0007}) {
            agent.onSet = [refusal](const Pdu&) { return refusal; };
            Pdu pdu;
            pdu += Vb(Oid(column + "1"), 4);
            EXPECT_EQ(session.set(pdu, targetOf(agent.port(), version)), refusal);
            EXPECT_EQ(pdu.get_error_status(), refusal);
            // The simulated agent sets the index to 1 for each refusal.
            EXPECT_EQ(pdu.get_error_index(), refusal ? 1 : 0);
        }
}

TEST_F(PPSnmpTest, MissingObjectsAndTheEndOfTheMib) {
    const Snmpd agent("rocommunity public\nsysName device1\nview all included .1\n");
    for (const auto version : {version1, version2c}) {
        const auto target = targetOf(agent.port(), version);
        // The last OID lies behind all objects of the agent. get_next returns 2 for it in both
        // versions, although SNMPv2c has no error status for this case.
        Pdu name = asking("1.3.6.1.2.1.1.5.0"), absent = asking(column + "1"), last = asking("2.100.1");
        EXPECT_EQ(session.get_checked(name, target), 0);
        EXPECT_EQ(name.get_vb(0).get_printable_value(), "device1");
        EXPECT_EQ(session.get_next(last, target), 2);
        const int noSuchName = version == version1 ? 2 : 0; // later versions report it in the binding
        // get() returns 0 as soon as there is an answer and leaves its error status in the PDU;
        // get_checked() returns that status.
        EXPECT_EQ(session.get(absent, target), 0);
        EXPECT_EQ(absent.get_error_status(), noSuchName);
        EXPECT_FALSE(absent.get_vb(0).has_value());
        EXPECT_EQ(session.get_checked(absent, target), noSuchName);
    }
}

TEST_F(PPSnmpTest, SendsNothingWithoutACommunityOrBindings) {
    SnmpAgent agent;
    auto target = targetOf(agent.port());
    Pdu none, pdu = asking(column + "1");
    // Without bindings there is nothing to ask, which counts as success.
    EXPECT_EQ(session.get(none, target), 0);
    EXPECT_EQ(session.set(none, target), 0);
    // A community that can't be decrypted fails before sending, as the agent's empty list of
    // requests shows.
    target.set_readcommunity("public"); // not encrypted
    EXPECT_EQ(session.get(pdu, target), snmp::Failed);
    EXPECT_TRUE(agent.requests().empty());
}

TEST_F(PPSnmpTest, ReportsAreNotReturnedAsAnswers) {
    const Snmpd agent("createUser op SHA authpass1\nrwuser op auth\n");
    const UdpAddress address("127.0.0.1", agent.port());
    OctetStr engineId;
    // Users are registered for an engine, so its id must be known first.
    ASSERT_EQ(ZARVOGetEngineID(address, engineId, session.getSnmpObj()), 0);
    // The agent knows "op" with another password and doesn't know "nobody" at all, so it answers
    // both with a report.
    ZARVOSnmpv3AddUser(engineId, "op", 3, "wrongpass", 1, "");
    ZARVOSnmpv3AddUser(engineId, "nobody", 3, "authpass1", 1, "");
    UTarget target(address);
    for (const auto& [user, result] : {std::pair("op", 0x39000A07), std::pair("nobody", 0x39000A05)}) {
        target.set_security_name(user);
        Pdu pdu = asking("1.3.6.1.2.1.1.5.0");
        EXPECT_EQ(session.get(pdu, target), result);
        // A new PDU, since the first call may have replaced the contents of the other one.
        Pdu again = asking("1.3.6.1.2.1.1.5.0");
        EXPECT_EQ(session.get_next(again, target), result);
    }
}

} // namespace
