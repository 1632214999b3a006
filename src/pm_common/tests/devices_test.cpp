/*
 * Checks the lookups of devices, user rights, time zones and collection capabilities against the
 * rows of a test database. Every test begins by creating its own PmInstallation, and the functions
 * under test are static or reached through singletons, so the installation has to stay alive while
 * they are called. Expected values come from the inserted rows, from this file's own `run`
 * statements and from the rules of the time zones. Some statements change data halfway through a
 * test, so the checks after them depend on their position.
 */
#include "pm_common/devices.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "installation.h"
#include "pm_common/capabilities.h"
#include "pm_common/database.h"
#include "pm_common/schedules.h"
#include "pm_common/settings.h"
#include "pm_common/times.h"
#include "pm_common/zone_info.h"
#include "server_zone.h"

#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;
using Adapter = CDeviceAdapterInterfaces;

namespace {
// Equals 2^32 - 1, so an ID that passes through a signed 32-bit integer on its way would no longer
// match.
constexpr uint32_t kLargest = 4294967295u; // NE-max of the installation
}

TEST(Devices, Lookups) {
    const PmInstallation installation;
    std::string text = "before";
    EXPECT_EQ(Adapter::GetDevNameByDevID(kLargest, text), 0);
    EXPECT_EQ(text, "NE-max");
    EXPECT_EQ(Adapter::GetDevMacByDevID(kLargest, text), int(rc::NoRows)); // known, but it has none
    // Device 99 doesn't exist. This call and the one for the MAC both fail, and the text still
    // holds the name from the first call, so a failed lookup leaves its output untouched.
    EXPECT_EQ(Adapter::GetDevNameByDevID(99, text), int(rc::NoRows));
    EXPECT_EQ(text, "NE-max");
    EXPECT_EQ(Adapter::GetDevVersionNameByDevID(kLargest, text), 0);
    EXPECT_EQ(text, "V8");
    EXPECT_EQ(Adapter::GetDevVersionByDevID(kLargest, text), 0);
    EXPECT_EQ(text, "V8.2.1");
    // Starts at 9 so that the expected 0 must have been written by the call.
    uint16_t protocol = 9;
    EXPECT_EQ(Adapter::GetDevProtocolByDevID(12, protocol), 0);
    EXPECT_EQ(protocol, 0);
    DevTypeInfo info;
    EXPECT_EQ(Adapter::GetDevTypeInfoByDevID(kLargest, info), 0);
    EXPECT_EQ(info.iDevTypeID, 200);
    EXPECT_EQ(info.strDevSysOID, "1.3.6.1.4.1.1");

    std::map<uint32_t, std::string> names;
    // The two map lookups differ for unknown devices: the one for addresses succeeds without a
    // match, the one for names reports NoRows.
    EXPECT_EQ(Adapter::GetDevIPByDevID({99}, names), 0);
    EXPECT_EQ(Adapter::GetDevNameMapByDevID({99}, names), int(rc::NoRows));
    // One known device is enough for success, and 99 is left out. The map is ordered by ID, so 12
    // comes first.
    EXPECT_EQ(Adapter::GetDevNameMapByDevID({99, 12, kLargest}, names), 0);
    EXPECT_THAT(names, ElementsAre(Pair(12, "NE-12"), Pair(kLargest, "NE-max")));
    std::list<stDevProperty> properties;
    EXPECT_EQ(Adapter::GetDevProperty({kLargest, 99}, properties), 0);
    ASSERT_EQ(properties.size(), 1u);
    EXPECT_EQ(properties.front().iDevID, kLargest);
    EXPECT_EQ(properties.front().strDevDetailVersion, "V8.2.1");

    std::list<uint32_t> devIds;
    EXPECT_EQ(Adapter::GetDevIDByDevTypeID({100, 200}, devIds), 0);
    EXPECT_THAT(devIds, ElementsAre(12, kLargest));
    std::list<DevTypeInfo> infos;
    // Type 200 has version 3 but no version 4. That counts as success with an empty list.
    EXPECT_EQ(Adapter::GetDevTypeInfoByDevTypeIDAndDevVersionID(200, 4, infos), 0);
    EXPECT_TRUE(infos.empty());

    uint32_t devId = 0;
    EXPECT_EQ(Adapter::AdpFDN2DevID("NE=4294967295,PORT=3", devId), 0);
    EXPECT_EQ(devId, kLargest);
    // In turn: no text, no number, no NE part, one more than a uint32_t can hold, and a number
    // without its key.
    for (const char* bad : {"", "NE=", "PORT=3", "NE=4294967296", "12"})
        EXPECT_NE(Adapter::AdpFDN2DevID(bad, devId), 0) << bad;

    // Has to come last, since lookups in this table fail from here on. A failed statement is
    // reported differently from a missing row.
    installation.run("ALTER TABLE INV_DEVICE RENAME TO INV_DEVICE_GONE");
    EXPECT_EQ(Adapter::GetDevNameByDevID(12, text), int(rc::StatementFailed));
    EXPECT_EQ(Adapter::GetDevIPByDevID({12}, names), int(rc::StatementFailed));
}

TEST(Devices, UserRights) {
    const PmInstallation installation;
    // User 5 is given device 12. The 0 in the row of user 6 stands for every device, so this user
    // gets all that were asked for. User 7 has no row and gets none.
    installation.run("INSERT INTO PLT_USER_DEVICE VALUES (5, 12), (6, 0)");
    const std::set<uint32_t> asked{12, 13};
    const struct {
        int user;
        std::list<uint32_t> allowed;
    } cases[] = {{1, {12, 13}}, {5, {12}}, {6, {12, 13}}, {7, {}}};
    for (const auto& c : cases) {
        // Filled beforehand, so the test notices if the function appends to the list instead of
        // replacing its content. For user 7 the 99 has to disappear.
        std::list<uint32_t> allowed{99};
        // The result is 1 even if no device is allowed, so callers must look at the list.
        EXPECT_EQ(ZarvoCommonDBUtility::ZarvoGetMngDevice(c.user, asked, allowed), 1);
        EXPECT_EQ(allowed, c.allowed) << c.user;
    }
}

// NE-max is in Japan, nine hours ahead of UTC.
TEST(Devices, TimesOfAnotherZone) {
    const PmInstallation installation;
    using namespace CPMSCommonFunctions;
    // The conversion must depend on the zone of the NE and not on that of the server, so it is
    // repeated with two server zones.
    for (const char* rule : {kIndia, kBerlin}) {
        const ServerZone zone(rule);
        // 22:30:15 UTC plus nine hours is 07:30:15 on the next day, so the date changes as well.
        const refl::CDateTime instant(2026, 6, 15, 22, 30, 15, 250, true);
        refl::CDateTime time = instant;
        EXPECT_TRUE(convUTCTimetoNETime(time, kLargest));
        EXPECT_EQ(time.AsString("%d %H:%M:%S"), "16 07:30:15");
        // The 16th is a Tuesday, while it is still Monday in UTC.
        EXPECT_EQ(GetWeekDay(time), 2);

        // The segment begins when it is 08:00 at the NE.
        bool spanDay = true;
        const refl::CDateTime begin(2026, 6, 16, 8), end(2026, 6, 16, 18);
        // 07:30:15 lies before the segment, so the next time is its beginning and not the next
        // quarter of an hour. Converted back, 08:00 in Japan is 23:00 UTC on the 15th.
        refl::CDateTime next = getNextCollectTime(time, refl::CDateTime(2000, 1, 1), 15, {begin}, {end}, spanDay);
        EXPECT_TRUE(convNETimetoUTCTime(next, kLargest));
        EXPECT_EQ(next, refl::CDateTime(2026, 6, 15, 23, 0, 0, 0, true));
        EXPECT_FALSE(spanDay);
        EXPECT_TRUE(convNETimetoUTCTime(time, kLargest));
        EXPECT_EQ(time, instant);

        EXPECT_FALSE(convUTCTimetoNETime(time, 99));
        EXPECT_TRUE(convUTCTimetoNETime(time, 12)); // in the server's zone
        EXPECT_EQ(time, instant);
    }

    // When the clock is set back, an hour occurs twice. Neither of them is converted into the other.
    const ServerZone zone(kBerlin);
    // The rule changes the clock on the last Sundays of March and October. In October that is the
    // 25th in 2026.
    installation.run("UPDATE INV_DEVICE SET TIME_ZONE = 'CET-1CEST,M3.5.0,M10.5.0/3' WHERE DEV_ID = 12");
    // 00:30 UTC is 02:30 in summer time and 01:30 UTC is 02:30 in standard time. The local clock
    // shows the same for both, so the way back works only if the converted time also keeps which
    // of them it was.
    for (int hour : {0, 1}) {
        const refl::CDateTime repeated(2026, 10, 25, hour, 30, 0, 0, true);
        refl::CDateTime time = repeated;
        EXPECT_TRUE(convUTCTimetoNETime(time, 12) && convNETimetoUTCTime(time, 12));
        EXPECT_EQ(time, repeated);
    }
}

TEST(Capabilities, UseTheMostSpecificRow) {
    const PmInstallation installation;
    const auto* snmp = CSnmpTypeMap::getInstance();
    // With the type alone, the result is 2 from the row of group 7, not 1 from the row of group 0.
    EXPECT_EQ(snmp->getCollectionMethod(200), 2);
    EXPECT_EQ(snmp->getCollectionMethod(201), 2) << "treated as 200";
    EXPECT_EQ(snmp->getCollectionMethod(100), 1);
    EXPECT_EQ(snmp->getCollectionMethod(200, "V8.2.1", 7), 2);
    // Group 8 has no row of its own, so the row of group 0 applies. V9 matches no pattern of this
    // type, and the result is 1 as well.
    EXPECT_EQ(snmp->getCollectionMethod(200, "V8.2.1", 8), 1);
    EXPECT_EQ(snmp->getCollectionMethod(200, "V9", 7), 1);
    EXPECT_EQ(CBitsConfigInterface::getInstance()->getBITSType(83), 3);
    EXPECT_FALSE(CBitsConfigInterface::getInstance()->isCreateBITSTable(81));

    const auto* bulk = CBulkDevAttributeMap::getInstance();
    // Group 7 has no row, so the one of group 0 applies. Group 81 has no row for 5 minutes and
    // falls back to its period 0. For 15 minutes there are two candidates, and the one with the
    // version section wins for V8.2.1 but doesn't match V8.1.
    const struct {
        uint32_t group, period;
        const char* version;
        int collectorType; // identifies the row
    } cases[] = {{7, 15, "V8.1", 1}, {81, 5, "V8.1", 2}, {81, 15, "V8.1", 3}, {81, 15, "V8.2.1", 4},
                 {0, 0, "V8.1", 1},  {81, 15, ".*", 3},  {81, 0, "V8.1", 2}};
    for (const auto& c : cases) {
        const auto* row = bulk->getBulkDevTypeAttribute(
            {.devTypeId = 200, .indiGroupId = c.group, .granularity = c.period}, c.version);
        ASSERT_TRUE(row);
        EXPECT_EQ(row->collectorType, c.collectorType) << c.group << " " << c.period << " " << c.version;
    }
    EXPECT_FALSE(bulk->getBulkDevTypeAttribute({.devTypeId = 100}, "V1"));
    EXPECT_EQ(bulk->getProtocolTypeByDeviceTypeId(200, "V8"), 3);

    // Contains only groups that are collected in bulk. All patterns are regular expressions.
    const auto& versions = CBulkStaticInfoMgr::getInstance()->types().at("200");
    // An empty version in the database becomes the pattern ".*". Its groups contain 82 but neither
    // 81, whose protocol is 1, nor 83, whose formula is 'no_support'.
    ASSERT_EQ(versions.size(), 2u);
    EXPECT_EQ(versions[0].pattern, ".*");
    EXPECT_THAT(versions[0].groupMethods, ElementsAre(Pair(82, 7)));
    EXPECT_EQ(versions[1].priority, "2");
    std::list<std::string> columns;
    CUpgradeImpactedConf::getInstance()->getImpactedColumnLst(82, columns);
    EXPECT_THAT(columns, ElementsAre("I8201"));

    EXPECT_TRUE(CCommonDBInterface::isQLT5400DevType(200));
    EXPECT_FALSE(CCommonDBInterface::isQLT5400DevType(100));
    EXPECT_TRUE(CCommonDBInterface::isRouterRMONSDHFeature(82));
    EXPECT_FALSE(CCommonDBInterface::isRouterRMONSDHFeature(7));
}
