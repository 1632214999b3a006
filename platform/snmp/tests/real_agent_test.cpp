/*
 * Sets a value, reads another and steps to the next one on a real agent, through a version 1
 * target, a target left at its default version and two version 3 users. Both users must be
 * registered under the engine id fetched from the agent before the loop uses their targets.
 */
#include "snmp/testing/snmpd.h"
#include "snmp/v3.h"
#include <gtest/gtest.h>

namespace {

TEST(RealAgent, AnswersAllRequestsInAllVersions) {
    const Snmpd agent("rwcommunity public\nsysName device1\n"
                      "createUser op SHA-256 authpass1 AES privpass1\nrwuser op priv\n"
                      "createUser old SHA authpass1 DES privpass1\nrwuser old priv\n");
    const UdpAddress address("127.0.0.1", agent.port());
    int status = -1;
    Snmp session(status);
    OctetStr engineId;
    ASSERT_EQ(ZARVOGetEngineID(address, engineId, session), snmp::Ok);
    ZARVOSnmpv3AddUser(engineId, "op", 5, "authpass1", 4, "privpass1");
    ZARVOSnmpv3AddUser(engineId, "old", 3, "authpass1", 2, "privpass1");

    std::vector<SnmpTarget> targets{CTarget(address), CTarget(address), UTarget(address), UTarget(address)};
    for (SnmpTarget* target : {&targets[0], &targets[1]}) {
        target->set_readcommunity("public");
        target->set_writecommunity("public");
    }
    targets[0].set_version(version1);
    targets[2].set_security_name("op");
    targets[3].set_security_name("old");
    for (const SnmpTarget& target : targets) {
        // The loop binds to the vector's own elements, so the pointer difference is the index,
        // "rack 0" to "rack 3". A new text each round shows that this round's set took effect.
        const std::string place = "rack " + std::to_string(&target - targets.data());
        SCOPED_TRACE(place);
        Pdu location, name, next;
        location += Vb(Oid("1.3.6.1.2.1.1.6.0"), place);
        EXPECT_EQ(session.set(location, target), snmp::Ok);
        EXPECT_EQ(location.get_error_status(), 0);
        name += Vb(Oid("1.3.6.1.2.1.1.5.0"));
        // Copied before get() puts the answer into `name`. The object after 1.3.6.1.2.1.1.5.0 is
        // 1.3.6.1.2.1.1.6.0, which was just set.
        next = name;
        EXPECT_EQ(session.get(name, target), snmp::Ok);
        EXPECT_EQ(name.get_vb(0).get_printable_value(), "device1");
        EXPECT_EQ(session.get_next(next, target), snmp::Ok);
        EXPECT_EQ(next.get_vb(0).get_printable_value(), place);
    }
}

} // namespace
