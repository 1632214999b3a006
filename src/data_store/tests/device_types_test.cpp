/*
 * Checks the device type queries against four types: type 100 of the seed and three that the
 * fixture adds. The tests cover mapping one type to another, looking up types by TDT name, and
 * counting collections. Several checks pass in containers or variables that already hold
 * something, because the functions differ in whether they keep, extend or replace it.
 */
#include "common/result_codes.h"
#include "data_store/config/device_types.h"
#include "dbgate/testing/installation.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

class DeviceTypes : public testing::TestWithParam<Database> {
protected:
    // Runs after the installation member is built, so the database is ready. Only type 102 has an
    // MXU_DEV_TYPE_ID, and 103 has an empty DEV_TYPE_NAME but a TDT_NAME.
    DeviceTypes() {
        installation.run("DELETE FROM TDT_DEVICE_TYPE WHERE DEV_TYPE_ID <> 100;"
                         "INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME, MXU_DEV_TYPE_ID) VALUES "
                         "(101, 'Switch', 'IP-PTN', NULL), (102, 'Access', 'ACCESS', 101), (103, '', 'Router', NULL)");
    }
    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, DeviceTypes, bothDatabases, databaseName);

TEST_P(DeviceTypes, CanBeTreatedAsAnotherType) {
    // A value the lookup can't return by accident: after NoRows it must still be 7.
    u32 mapped = 7;
    EXPECT_EQ(getDeviceMappingInfo(101, mapped), rc::NoRows);
    EXPECT_EQ(mapped, 7u);
    StructDevTypeInfo type;
    type.ulDeviceTypeID = 100;
    type.strDeviceTypeVersion = "V1";
    EXPECT_EQ(keepDeviceMappingInfo({{101, type}, {102, type}}), rc::Ok);
    type.ulDeviceTypeID = 102;
    type.strDeviceTypeVersion = "V2";
    // Mapping 101 a second time changes the target from 100 to 102 but leaves the stored
    // DEV_VERSION at V1, not V2.
    EXPECT_EQ(keepDeviceMappingInfo({{101, type}}), rc::Ok);
    EXPECT_EQ(getDeviceMappingInfo(101, mapped), rc::Ok);
    EXPECT_EQ(mapped, 102u);
    EXPECT_EQ(installation.value("SELECT DEV_VERSION FROM TDT_DEVICE_TYPE_MAPPING WHERE DEV_TYPE_ID = 101"), "V1");

    type.strDevDetailVer = "V1R1";
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::keepNeAdaptMappingInfo({{101, type}}), rc::Ok);
    // Here the later call does win: V1R2 replaces V1R1 for the same device type.
    type.strDevDetailVer = "V1R2";
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::keepNeAdaptMappingInfo({{101, type}}), rc::Ok);
    EXPECT_EQ(installation.value("SELECT DEV_DETAIL_VER FROM TDT_NE_ADAPT_MAPPING"), "V1R2");
}

TEST_P(DeviceTypes, AreGroupedByTdtName) {
    std::map<u32, oStDevTDTInfo> byType;
    EXPECT_EQ(getTDTNameList(byType), rc::Ok);
    // The three inserted rows all have a TDT_NAME, so the type left out is 100.
    EXPECT_EQ(byType.size(), 3u); // one has no name
    EXPECT_EQ(byType[102].strTDTName, "ACCESS");
    std::map<u32, std::list<std::string>> names;
    EXPECT_EQ(getTDTNameList(names), rc::Ok);
    EXPECT_THAT(names[103], ElementsAre("Router"));
    // The first call below appends and keeps this entry, whereas getTechDevTeamNameByResType
    // replaces the whole content.
    std::list<std::string> ofType{"kept"}, mxu;
    EXPECT_EQ(getTDTNameListByResTypeID(100, ofType), rc::Ok);
    EXPECT_THAT(ofType, ElementsAre("kept", "Router"));
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getTechDevTeamNameByResType(100, ofType), rc::Ok);
    EXPECT_THAT(ofType, ElementsAre("Router"));
    EXPECT_EQ(getMxuSupportedTDTList(mxu), rc::Ok);
    EXPECT_THAT(mxu, ElementsAre("ACCESS"));

    std::map<u32, std::string> devTypes;
    // The quotes must be compared as part of a name. Were they read as SQL, the condition would
    // hold for every type and the result wouldn't be NoRows.
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getSupportedDevTypesByTDTList({"x') OR ('1'='1"}, devTypes), rc::NoRows);
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getSupportedDevTypesByTDTList({"ACCESS", "IP-PTN"}, devTypes), rc::Ok);
    EXPECT_THAT(devTypes, ElementsAre(Pair(101, "Switch"), Pair(102, "Access")));
}

TEST_P(DeviceTypes, CollectionsAreCountedByGroupAndPeriod) {
    std::map<std::pair<u32, int>, int> counts;
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getInstanceMap(counts, 0), rc::NoRows);
    // Adds one collection per device type, all for group 7 and 15 minutes. The four types
    // therefore give a single key, (7, 15), with the count 4.
    installation.run("INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, "
                     "MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE) "
                     "SELECT 'NE=' || DEV_TYPE_ID, 7, 15, 0, 12, 1, 1, 1, '2024-01-01', '2037-01-01', 3011, 0 "
                     "FROM TDT_DEVICE_TYPE");
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getInstanceMap(counts, 0), rc::Ok);
    EXPECT_THAT(counts, ElementsAre(Pair(std::pair(7, 15), 4)));
}
