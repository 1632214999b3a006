/*
 * Talks to real daemons as SNMPv3 users and checks which keys, clocks and engine ids are kept for
 * them. The usual path is engineOf() to fetch the engine id, ZARVOSnmpv3AddUser() to register keys
 * under it, then nameOf() to ask for the device's name. The text from nameOf() covers success,
 * failure and reports, so one comparison checks the whole outcome. Restarts, shared engine ids and
 * silent devices are variations of this path.
 */
#include "snmp/engines.h"
#include "snmp/message.h"
#include "snmp/testing/snmpd.h"
#include "snmp/testing/snmptrap.h"
#include "snmp/v3.h"
#include <gtest/gtest.h>

namespace {

const std::string sysName = "1.3.6.1.2.1.1.5.0", fixedEngine = "exactEngineID 0x80001f8804aabbcc";

struct V3 : testing::Test {
    int status = -1;
    Snmp session{status};

    static UTarget targetOf(const Snmpd& agent, const std::string& user) {
        UTarget target(UdpAddress("127.0.0.1", agent.port()));
        target.set_security_name(user);
        target.set_timeout(50);
        target.set_retry(1);
        return target;
    }
    // Comes before the user is added, since the keys are registered under the id that it returns.
    OctetStr engineOf(const Snmpd& agent) {
        OctetStr engineId;
        EXPECT_EQ(ZARVOGetEngineID(UdpAddress("127.0.0.1", agent.port()), engineId, session), snmp::Ok);
        EXPECT_FALSE(engineId.empty());
        return engineId;
    }
    // Returns the device's name, or what was received instead.
    std::string nameOf(const SnmpTarget& target, int level = 0) {
        Pdu pdu;
        pdu += Vb(Oid(sysName));
        // Level 0 leaves the choice to the user's keys: users whom the agents accept only with
        // privacy are asked with 0 and still get their answer.
        pdu.set_security_level(level);
        const int result = session.get(pdu, target);
        if (result != snmp::Ok) return "result " + std::to_string(result);
        // A report counts as an answer, so get() gives Ok for it. Without this check, the value in
        // the report would be returned as if it were the name.
        if (pdu.get_type() == Pdu::Report) return "report " + pdu.get_vb(0).get_printable_oid();
        return pdu.get_vb(0).get_printable_value();
    }
};

// Gives the same text as nameOf() does for a report, such as "report 1.3.6.1.6.3.15.1.1.5.0" for
// 5.
std::string report(int number) { return "report 1.3.6.1.6.3.15.1.1." + std::to_string(number) + ".0"; }

TEST_F(V3, SupportsAllProtocols) {
    // The number goes to ZARVOSnmpv3AddUser() and the name into the daemon's configuration, so
    // both must mean the same protocol. With the five privacies below, one of which is none, this
    // makes 30 users, such as "u5-4" for SHA-256 with AES.
    const std::pair<int, std::string> authentications[] = {{2, "MD5"},     {3, "SHA"},     {4, "SHA-224"},
                                                           {5, "SHA-256"}, {6, "SHA-384"}, {7, "SHA-512"}};
    const std::pair<int, std::string> privacies[] = {{1, ""}, {2, "DES"}, {4, "AES"}, {20, "AES-192"}, {21, "AES-256"}};
    const auto userOf = [](int auth, int priv) { return "u" + std::to_string(auth) + "-" + std::to_string(priv); };
    std::string configuration = "sysName device1\ncreateUser open\nrwuser open noauth\n";
    for (const auto& [auth, authName] : authentications)
        for (const auto& [priv, privName] : privacies) {
            configuration += "createUser " + userOf(auth, priv) + " " + authName + " authpass1 ";
            if (priv != 1) configuration += privName + " privpass1";
            // The daemon refuses messages below this level, so an answer shows that the protocols
            // were really used.
            configuration += "\nrwuser " + userOf(auth, priv) + (priv != 1 ? " priv\n" : " auth\n");
        }
    const Snmpd agent(configuration);
    const OctetStr engineId = engineOf(agent);
    for (const auto& [auth, authName] : authentications)
        for (const auto& [priv, privName] : privacies) {
            const std::string user = userOf(auth, priv);
            ASSERT_EQ(ZARVOSnmpv3AddUser(engineId, user, auth, "authpass1", priv, "privpass1"), SNMPv3_USM_OK) << user;
            EXPECT_EQ(nameOf(targetOf(agent, user)), "device1") << authName << " " << privName;
        }
    ASSERT_EQ(ZARVOSnmpv3AddUser(engineId, "open", 1, "", 1, ""), SNMPv3_USM_OK);
    EXPECT_EQ(nameOf(targetOf(agent, "open")), "device1");
}

TEST_F(V3, RejectsWeakOrUnknownKeys) {
    const auto add = [](int auth, const char* authPassword, int priv, const char* privPassword) {
        return ZARVOSnmpv3AddUser("engine", "user", auth, authPassword, priv, privPassword);
    };
    // 8 isn't among the authentication numbers above, nor are 3 and 9 among those for privacy.
    // Privacy also needs authentication, and a password of seven characters is too short for
    // either.
    EXPECT_EQ(add(8, "authpass1", 1, ""), SNMPv3_USM_ERROR);
    EXPECT_EQ(add(5, "authpass1", 3, "privpass1"), SNMPv3_USM_ERROR);
    EXPECT_EQ(add(5, "authpass1", 9, "privpass1"), SNMPv3_USM_ERROR);
    EXPECT_EQ(add(1, "", 4, "privpass1"), SNMPv3_USM_ERROR);
    EXPECT_EQ(add(5, "seven77", 1, ""), SNMPv3_USM_ERROR);
    EXPECT_EQ(add(5, "authpass1", 4, "seven77"), SNMPv3_USM_ERROR);
    // Even a user without keys needs an engine id.
    EXPECT_EQ(ZARVOSnmpv3AddUser("", "user", 1, "", 1, ""), SNMPv3_USM_ERROR);

    // Nothing is sent if the keys don't allow the requested security level.
    ASSERT_EQ(add(5, "authpass1", 1, ""), SNMPv3_USM_OK);
    UTarget target(UdpAddress("127.0.0.1", 9));
    target.set_security_name("user");
    target.set_engine_id("engine");
    // Level 3 needs a privacy key, which this user lacks. A request that was sent but stayed
    // unanswered would give -5, as in SilentDevicesHaveNoEngine.
    EXPECT_EQ(nameOf(target, 3), "result -1");
    target.set_security_name("nobody");
    EXPECT_EQ(nameOf(target), "result -1");
}

std::string configuration(const std::string& passPhrase) {
    // The device's name is its pass phrase, so an answer also tells which device sent it.
    return "sysName " + passPhrase + "\ncreateUser op SHA-256 " + passPhrase + " AES " + passPhrase +
           "\nrwuser op priv\n";
}

// Two devices have the same user with different pass phrases. At first, the second one is registered with the wrong
// one.
TEST_F(V3, KeysBelongToOneEngine) {
    const Snmpd first(configuration("password1")), second(configuration("password2"));
    ZARVOSnmpv3AddUser(engineOf(first), "op", 5, "password1", 4, "password1");
    ZARVOSnmpv3AddUser(engineOf(second), "op", 5, "password1", 4, "password1");
    EXPECT_EQ(nameOf(targetOf(first, "op")), "password1");
    EXPECT_EQ(nameOf(targetOf(second, "op")), report(5)); // wrong digest
    // Adding the user again replaces its keys for this engine. The last check shows that those for
    // the first engine stay as they were.
    ZARVOSnmpv3AddUser(engineOf(second), "op", 5, "password2", 4, "password2");
    EXPECT_EQ(nameOf(targetOf(second, "op")), "password2");
    EXPECT_EQ(nameOf(targetOf(first, "op")), "password1");
}

// Cloned machines have the same engine id, and a hostile device may use that of another one.
TEST_F(V3, DevicesWithTheSameEngineIdHaveTheirOwnKeysAndClocks) {
    const std::string engine = fixedEngine + '\n';
    Snmpd first(engine + configuration("password1")), second(engine + configuration("password2")),
        copy(engine + configuration("password1"));
    for (int i = 0; i < 3; ++i) copy.restart(); // its boot counter is higher
    const std::pair<const Snmpd&, const char*> devices[] = {
        {first, "password1"}, {second, "password2"}, {copy, "password1"}};
    // Engine id and user are the same for all three, so only the address given last keeps their
    // keys apart.
    for (const auto& [agent, passPhrase] : devices)
        ZARVOSnmpv3AddUser(engineOf(agent), "op", 5, passPhrase, 4, passPhrase, targetOf(agent, "op").get_address());
    // The second round shows that talking to the other devices hasn't replaced the keys or the
    // clock of one.
    for (int i = 0; i < 2; ++i) {
        for (const auto& [agent, passPhrase] : devices) EXPECT_EQ(nameOf(targetOf(agent, "op")), passPhrase);
        // Keys from password1 fit `first` and `copy` but not `second`, which is registered with
        // the same engine id and user. The trap also brings its own boot counter and time, set
        // with -Z.
        SnmpMessage trap; // both devices' keys match it
        Pdu pdu;
        OctetStr engineId, user;
        ASSERT_EQ(
            trap.load(snmptrap("-v3 -Z 9,5 -e 0x80001f8804aabbcc -u op -l authPriv -a SHA-256 -A password1 -x AES "
                               "-X password1 HOST 100 1.3.6.1.4.1.32473.0.17")),
            0);
        EXPECT_EQ(trap.unloadv3(pdu, engineId, user), 0);
    }
}

TEST_F(V3, WorksAfterDevicesRestart) {
    const std::string user = "\nsysName device1\ncreateUser op SHA authpass1 DES privpass1\nrwuser op priv\n";
    Snmpd agent(fixedEngine + user);
    const auto target = targetOf(agent, "op");
    const OctetStr engineId = engineOf(agent);
    ZARVOSnmpv3AddUser(engineId, "op", 3, "authpass1", 2, "privpass1");
    // The stored clock is out of date after each restart, and nameOf() must get over that within
    // one call, without the user being added again.
    for (int i = 0; i < 3; ++i) { // a higher boot counter each time
        EXPECT_EQ(nameOf(target), "device1");
        agent.restart();
    }
    EXPECT_EQ(nameOf(target), "device1");

    agent.restartAsNew(fixedEngine + user); // with a lower boot counter, it ignores us until the old one is removed
    EXPECT_EQ(nameOf(target), "result -5");
    EXPECT_EQ(v3MP::instance()->remove_engine_id(engineId), SNMPv3_MP_OK);
    EXPECT_EQ(nameOf(target), "device1"); // the engine is discovered again, and its users still exist

    agent.restartAsNew("exactEngineID 0x80001f8804ddeeff" + user);
    // The old engine id is still in use for this address, and the device no longer answers to it.
    EXPECT_EQ(nameOf(target), report(4)); // unknown engine
    // Fetching the new id and adding the user under it is enough. `target` can stay as it is,
    // because it names no engine itself.
    ZARVOSnmpv3AddUser(engineOf(agent), "op", 3, "authpass1", 2, "privpass1");
    EXPECT_EQ(nameOf(target), "device1");
}

TEST_F(V3, SilentDevicesHaveNoEngine) {
    // Not empty, so the check below shows that a failed call clears it.
    OctetStr engineId = "old";
    UTarget target(UdpAddress("127.0.0.1", 9));
    target.set_security_name("op");
    target.set_timeout(2);
    EXPECT_EQ(nameOf(target), "result -5");
    EXPECT_EQ(ZARVOGetEngineID(UdpAddress(), engineId, session), snmp::NoTarget);
    EXPECT_EQ(engineId, "");
    EXPECT_EQ(v3MP::instance()->remove_engine_id("never heard of"), SNMPv3_MP_OK);
}

// A device may send any number of engine ids in answer to one request.
TEST_F(V3, EnginesInReportsAreNotStored) {
    auto& engines = snmp::Engines::instance();
    const Snmpd agent(fixedEngine);
    const OctetStr found = engineOf(agent);
    const auto clockOf = [&](std::string_view engineId) {
        return snmp::clockOf(*engines.keylessUser(engineId, "", targetOf(agent, "").get_address()));
    };
    // Two lookups of an id that wasn't discovered give different clocks, so the first one left
    // nothing behind. The engine that engineOf() found keeps its clock.
    EXPECT_NE(clockOf("made up"), clockOf("made up"));
    EXPECT_EQ(clockOf(found), clockOf(found));
}

TEST_F(V3, EachEngineHasItsBootCounter) {
    const std::string file = testing::TempDir() + "boots-" + std::to_string(getpid());
    unsigned boots = 0;
    // -2 means that there is no file yet, and -1 further down that the file has no entry for this
    // engine. "a" is the start and "b" the end of "ab", so the results 5, 7 and -1 need a
    // comparison of the whole id.
    EXPECT_EQ(getBootCounter(file, "a", boots), -2);
    EXPECT_EQ(saveBootCounter(file, "a", 4), 0);
    EXPECT_EQ(saveBootCounter(file, "ab", 7), 0);
    EXPECT_EQ(saveBootCounter(file, "a", 5), 0);
    EXPECT_EQ(getBootCounter(file, "a", boots), 0);
    EXPECT_EQ(boots, 5u);
    EXPECT_EQ(getBootCounter(file, "ab", boots), 0);
    EXPECT_EQ(boots, 7u);
    EXPECT_EQ(getBootCounter(file, "b", boots), -1);
    std::filesystem::remove(file);
    // The file has just been removed, so this path lies in a directory that doesn't exist.
    EXPECT_EQ(saveBootCounter(file + "/none", "a", 1), -1);
}

} // namespace
