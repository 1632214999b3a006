/*
 * Tests how SnmpMessage reads raw messages, which come from the real snmptrap program or from
 * snmp::encode. load() takes the octets, and then unload() reads versions 1 and 2c, or unloadv3()
 * reads version 3 with the keys of a registered user. Registered users outlive a test: the first
 * test expects that the user is still unknown, so it must run before the last one, which registers
 * the same user.
 */
#include "snmp/codec.h"
#include "snmp/message.h"
#include "snmp/testing/snmptrap.h"
#include "snmp/v3.h"
#include <gtest/gtest.h>
#include <random>

namespace {

// The same octets as in the -e argument of v3. None may be zero, since the string is built from a
// C string.
const std::string engineId = "\x80\x01\x02\x03\x04", user = "op";

// Two bindings, an integer and a string, which valuesOf() turns into "5;text;".
const std::string bindings = " 1.3.6.1.4.1.32473.2.1 i 5 1.3.6.1.4.1.32473.2.2 s text";
// Enterprise-specific trap (6) number 17. The later versions name the same trap by a single OID:
// the enterprise, then 0, then 17.
const std::string v1 = "-v1 -c public HOST 1.3.6.1.4.1.32473 10.0.0.1 6 17 100" + bindings;
const std::string v2 = "-v2c -c public HOST 100 1.3.6.1.4.1.32473.0.17" + bindings;
const std::string v3 = "-v3 -e 0x8001020304 -u op -l authPriv -a SHA-256 -A authpass1 -x AES -X privpass1 HOST 100 "
                       "1.3.6.1.4.1.32473.0.17" +
                       bindings;

std::string valuesOf(const Pdu& pdu) {
    std::string values;
    for (const Vb& vb : pdu) values += vb.get_printable_value() + ";";
    return values;
}

TEST(SnmpMessage, ReadsTrapsOfAllVersions) {
    for (const auto& [arguments, expected] : {std::pair(v1, version1), std::pair(v2, version2c)}) {
        SnmpMessage message;
        Pdu pdu;
        OctetStr community, engine;
        snmp_version version;
        ASSERT_EQ(message.load(snmptrap(arguments)), 0);
        EXPECT_FALSE(message.is_v3_msg());
        EXPECT_EQ(message.unload(pdu, community, version), 0);
        EXPECT_EQ(valuesOf(pdu), "5;text;");
        EXPECT_EQ(community, "public");
        EXPECT_EQ(version, expected);
        // Each function refuses messages of the other kind.
        EXPECT_EQ(message.unloadv3(pdu, engine, community), -1);
    }

    SnmpMessage message;
    Pdu pdu;
    OctetStr engine, name;
    snmp_version version;
    ASSERT_EQ(message.load(snmptrap(v3)), 0);
    EXPECT_TRUE(message.is_v3_msg());
    EXPECT_EQ(message.unload(pdu, name, version), -1);
    EXPECT_EQ(message.unloadv3(pdu, engine, name), -1); // the user isn't registered yet
    // Engine and user are filled in although reading failed, so a caller can tell which user is
    // missing.
    EXPECT_EQ(engine, engineId);
    EXPECT_EQ(name, user);
    // A wrong authentication password must give an error and no PDU.
    ZARVOSnmpv3AddUser(engineId, user, 5, "wrongpass", 4, "privpass1");
    EXPECT_EQ(message.unloadv3(pdu, engine, name), -1);
    EXPECT_FALSE(pdu.valid());
    // Adding the user again replaces its keys, and the message can be read without loading it
    // again.
    ZARVOSnmpv3AddUser(engineId, user, 5, "authpass1", 4, "privpass1");
    EXPECT_EQ(message.unloadv3(pdu, engine, name), 0);
    EXPECT_EQ(valuesOf(pdu), "5;text;");
}

TEST(SnmpMessage, RejectsOtherData) {
    // Makes a message of exactly the given size. The first encoding shows the overhead: if it were
    // 40 octets, size 12288 would need 12000 + 12288 - 12040 = 12248 octets of text.
    const auto ofSize = [](std::size_t size) {
        const auto holding = [](std::size_t octets) {
            Pdu pdu;
            pdu += Vb(Oid("1.3.6"), OctetStr(octets, 'x'));
            return snmp::encode({.community = "public"}, Pdu::Trap, pdu);
        };
        return holding(12000 + size - holding(12000).size());
    };
    SnmpMessage message;
    // Checks the helper first; 12288 octets is then the largest size that load() accepts.
    EXPECT_EQ(ofSize(12288).size(), 12288u);
    EXPECT_EQ(message.load(ofSize(12288)), 0);
    EXPECT_EQ(message.load(ofSize(12289)), -1);
    EXPECT_EQ(message.load(""), -1);
    EXPECT_EQ(message.load("no message"), -1);
    EXPECT_FALSE(message.is_v3_msg());
}

// Damaged messages are read completely or rejected. Run this with sanitizers.
TEST(SnmpMessage, DamagedMessagesAreHarmless) {
    ZARVOSnmpv3AddUser(engineId, user, 5, "authpass1", 4, "privpass1");
    // Without authentication, a damaged message isn't rejected by its digest, so the damage can
    // reach the decoding of the PDU.
    const std::string openV3 = "-v3 -e 0x8001020304 -u op -l noAuthNoPriv HOST 100 1.3.6.1.4.1.32473.0.17" + bindings;
    // The fixed seed gives the same random numbers in each run.
    std::mt19937 random(1);
    int read = 0;
    for (const std::string& original : {snmptrap(v1), snmptrap(v2), snmptrap(v3), snmptrap(openV3)}) {
        ASSERT_FALSE(original.empty());
        for (int i = 0; i < 10000; ++i) {
            std::string bytes = original;
            // One to four changes, since the loop also runs for 0.
            for (int changes = random() % 4; changes >= 0; --changes) {
                const std::size_t at = random() % bytes.size();
                // Truncation keeps at least one octet, so the size is never 0 in the modulo above.
                // Otherwise an octet is inserted, replaced or increased by one, which turns a
                // length into one that is just wrong.
                if (random() % 8 == 0)
                    bytes.resize(at + 1);
                else if (random() % 8 == 0)
                    bytes.insert(at, 1, static_cast<char>(random()));
                else
                    bytes[at] = static_cast<char>(random() % 2 ? random() : bytes[at] + 1);
            }
            SnmpMessage message;
            if (message.load(bytes) != 0) continue;
            Pdu pdu;
            OctetStr community, engine, name;
            snmp_version version;
            const int result =
                message.is_v3_msg() ? message.unloadv3(pdu, engine, name) : message.unload(pdu, community, version);
            // After a failure, the PDU must not contain bindings that were read before the damaged
            // place.
            EXPECT_TRUE(result == 0 || pdu.get_vb_count() == 0);
            read += result == 0;
        }
    }
    // The loop would also pass if each message were rejected.
    EXPECT_GT(read, 0);
}

} // namespace
