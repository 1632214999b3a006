/*
 * Checks how indicators and their groups are found by ID, group, role, device type and device
 * version. The fixture extends the seed to two groups, and each test adds the rows that its rules
 * need, often with a tempting wrong match such as a higher priority for another version. Many
 * checks reuse an output variable after a failed lookup to show that it keeps its content.
 */
#include "common/result_codes.h"
#include "data_store/config/device_support.h"
#include "data_store/config/indicator_groups.h"
#include "data_store/config/indicators.h"
#include "dbgate/testing/installation.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

// Group 7 has the indicators 1001 and 1002 of the seed, and 1003, which is only for thresholds. Group 8 has 1101. Role
// 4 includes 1002 and 1101.
class Indicators : public testing::TestWithParam<Database> {
protected:
    // Indicator 1003 has -3 decimals to test the lower limit of the precision. The roles are
    // chosen so that role 4 spans both groups and role 5 only group 7.
    Indicators() {
        installation.run(R"(
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, GRP_TYPE, PERIOD_INDEXED)
              VALUES (8, 100, 'Errors', 2, 1);
            INSERT INTO TDT_INDICATOR
              (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, UNIT, DECIMALS, SUPPORT_TYPE, COLUMN_NAME) VALUES
              (1003, 7, 'Load', '%', -3, 2, 'I1003'), (1101, 8, 'Errors', '', 0, 3, 'I1101');
            INSERT INTO TDT_INDICATOR_ROLE VALUES (100, 4, 1101), (100, 4, 1002), (100, 5, 1001))");
    }
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;
    // The version tests compare patterns with "V8R10" and lists of IDs with version 1.
    const structDeviceInfo device{
        .ulDevId = 12, .usDevTypeID = 100, .nDevVersionID = 1, .strDevDetailVersion = "V8R10"};
};
INSTANTIATE_TEST_SUITE_P(Databases, Indicators, bothDatabases, databaseName);

template <class List> std::vector<u32> ids(const List& list) {
    std::vector<u32> all;
    for (const StructIndicatorInfo& info : list) all.push_back(info.ulIndicatorID);
    return all;
}

} // namespace

TEST_P(Indicators, AreFoundByIdGroupTypeAndRole) {
    StructIndicatorInfo load;
    EXPECT_EQ(getIndiInfoByIndiID(1003, load), rc::Ok);
    // The -3 decimals are raised to a precision of 0.
    EXPECT_EQ(std::tie(load.strIndiName, load.strUnit, load.usPrecision), std::make_tuple("Load", "%", 0));
    // A failed lookup leaves the earlier result in place, so callers must check the code and not
    // the content.
    EXPECT_EQ(getIndiInfoByIndiID(9, load), rc::NoRows);
    EXPECT_EQ(load.ulIndicatorID, 1003u);

    // Repeated IDs give one entry and unknown ones none. 4294967295 is the largest u32 and
    // wouldn't fit a signed 32-bit parameter.
    std::list<u32> wanted{1101, 1101, 1001, 4294967295, 1101};
    std::map<u32, StructIndicatorInfo> byId;
    EXPECT_EQ(getIndiInfoByIndiIDList(wanted, byId), rc::Ok);
    EXPECT_THAT(byId, ElementsAre(Pair(1001, testing::_), Pair(1101, testing::_)));

    const auto ofGroup = [](int supportType) {
        std::list<StructIndicatorInfo> found;
        getIndiListByIndiGroupID(7, found, supportType);
        return ids(found);
    };
    // Support type 0 means no restriction. Type 1 drops 1003, whose SUPPORT_TYPE is 2, and type 4
    // matches nothing in the group.
    EXPECT_THAT(ofGroup(0), ElementsAre(1001, 1002, 1003));
    EXPECT_THAT(ofGroup(1), ElementsAre(1001, 1002));
    EXPECT_THAT(ofGroup(4), ElementsAre());

    // The group's resource type has main type 6 and any sub type.
    const auto delivered = [](int mainType, u16 devType, EnCollectorType protocol) {
        std::list<StructIndicatorInfo> found;
        const u32 code = getIndiListByIndiGroupIDs(7, found, mainType, 3, devType, protocol);
        return std::pair(code, ids(found));
    };
    // The first call succeeds; each one after it changes a single argument, the main type, the
    // device type or the protocol, and finds nothing.
    EXPECT_THAT(delivered(6, 100, EnCollectorType::Snmp), Pair(rc::Ok, ElementsAre(1001, 1002)));
    EXPECT_EQ(delivered(7, 100, EnCollectorType::Snmp).first, rc::NoRows);
    EXPECT_EQ(delivered(6, 101, EnCollectorType::Snmp).first, rc::NoRows);
    EXPECT_EQ(delivered(6, 100, EnCollectorType::Bulk).first, rc::NoRows);

    std::map<u32, std::list<StructIndicatorInfo>> ofRole;
    // The result is keyed by group, so the two indicators of role 4 end up under 7 and 8.
    EXPECT_EQ(fillIndiInfo(100, 4, ofRole), rc::Ok);
    EXPECT_THAT(ids(ofRole.at(7)), ElementsAre(1002));
    EXPECT_THAT(ids(ofRole.at(8)), ElementsAre(1101));
}

TEST_P(Indicators, HaveGroups) {
    installation.run("INSERT INTO TDT_NE_MGR_INDI_GROUP (DEV_TYPE_ID, INDICATOR_GRP_ID, NE_INDICATOR_GRP_ID) "
                     "VALUES (100, 7, 70), (101, 7, 71), (100, 9, 90)");
    std::list<u32> wanted{9, 8, 7, 8};
    std::map<u32, StIndicatorGroupInfo> groups;
    EXPECT_EQ(getIndiGroupInfoByIndiGroupIDList(wanted, groups), rc::Ok);
    // The function sorts the caller's list and removes duplicates: 9, 8, 7, 8 becomes 7, 8, 9.
    // Group 9 has no row in TDT_INDICATOR_GROUP and so is missing from the result.
    EXPECT_THAT(wanted, ElementsAre(7, 8, 9));
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_TRUE(groups[7].bSetPeriod && !groups[7].bHistoryBase);
    EXPECT_TRUE(!groups[8].bSetPeriod && groups[8].bHistoryBase && groups[8].nIndiGroupType == 2);

    // Both flags are set beforehand and must survive, although the list lookup above gives no
    // bSetPeriod for group 8. The single lookup sets flags but doesn't clear them, so a reused
    // struct keeps old ones.
    StIndicatorGroupInfo group{.bSetPeriod = true, .bMended = true};
    EXPECT_EQ(getIndiGroupInfoByIndiGroupID(8, group), rc::Ok);
    EXPECT_TRUE(group.bSetPeriod && group.bMended && group.bHistoryBase);

    std::list<StIndicatorGroupInfo> ofRole;
    // Role 5 has only indicator 1001, hence only its group 7.
    EXPECT_EQ(getIndiGroupInfoListByResTypeID_RoleID(100, 5, ofRole), rc::Ok);
    ASSERT_EQ(ofRole.size(), 1u);
    EXPECT_EQ(ofRole.front().strGroupText1, "Interface traffic");
    EXPECT_EQ(getIndiGroupInfoListByResTypeID_RoleID(100, 6, ofRole), rc::NoRows);
    EXPECT_TRUE(isIndiRoleSupportedByResTypeID(100));
    EXPECT_FALSE(isIndiRoleSupportedByResTypeID(101));

    // These rows add protocol 2 to both groups. Group 7 already has protocol 1 from the seed, so
    // it must list 1 and 2, while group 9 has no rows and gets no entry.
    installation.run("INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, "
                     "FORMULA) VALUES (101, 1001, 2, 7, 'A'), (101, 1101, 2, 8, 'A')");
    std::map<int, std::list<int>> protocols;
    EXPECT_EQ(getProtocolList4IndicatorGroup({7, 8, 9}, protocols), rc::Ok);
    EXPECT_THAT(protocols, ElementsAre(Pair(7, ElementsAre(1, 2)), Pair(8, ElementsAre(2))));
    EXPECT_EQ(getProtocolList4IndicatorGroup({}, protocols), rc::EmptyInput);
}

TEST_P(Indicators, DependOnTheDeviceVersion) {
    // 1001: rows for other versions are ignored, whatever their priority. 1002 and 1101: not in this version.
    installation.run(R"(
        INSERT INTO TDT_DEVICE_TYPE_INDICATOR
          (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA, PRIORITY, OS_VERSION, VERSION_IDS) VALUES
          (100, 1001, 1, 7, 'best', 7, 'V8.*', ''), (100, 1001, 1, 7, 'good', 3, 'V8.*', '1'),
          (100, 1001, 1, 7, 'other version', 9, 'V9.*', ''), (100, 1001, 1, 7, 'other id', 9, 'V8.*', '2,3'),
          (100, 1002, 1, 7, 'no_support', 2, 'V8.*', ''), (100, 1101, 1, 8, '', 1, '', ''))");
    // Pattern V8.* matches V8R10, and an empty ID list fits any version, so 'best' with priority 7
    // beats 'good' with 3. The formula 'no_support' removes 1002, and an empty formula removes
    // 1101 and with it group 8.
    std::list<_StRTPIndiGrpInfo> groups;
    EXPECT_EQ(PMSGetIndiInfoForResource(100, device, groups, 1), rc::Ok);
    ASSERT_EQ(groups.size(), 1u); // nothing is left of group 8
    ASSERT_EQ(groups.front().lstRtpIndicators.size(), 1u);
    EXPECT_EQ(groups.front().lstRtpIndicators.front().strFormula, "best");

    // Duplicates are kept here, unlike in the lookups by ID: both entries for 1001 stay and get
    // the formula, and only 1002 is removed.
    std::list<_StRTPIndiInfo> wanted{{.ulRtpIndiID = 1001}, {.ulRtpIndiID = 1002}, {.ulRtpIndiID = 1001}};
    EXPECT_EQ(PMSgetDeviceSupportedIndicator(wanted, device), rc::Ok);
    ASSERT_EQ(wanted.size(), 2u);
    EXPECT_EQ(wanted.back().strFormula, "best");
    wanted = {{.ulRtpIndiID = 5}};
    EXPECT_EQ(PMSgetDeviceSupportedIndicator(wanted, device), rc::NoRows);

    // Without a device the version rules don't apply, so 1002 and 1101 are back: two indicators in
    // group 7 and one in group 8.
    std::list<u32> withoutDevice{1101, 1001, 1002};
    groups.clear();
    EXPECT_EQ(PMSGetPtnIndiInfoListByIndiIdList(withoutDevice, groups, 1), rc::Ok);
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups.front().lstRtpIndicators.size(), 2u);
    EXPECT_EQ(groups.back().ulGrpValue, 2u);

    // Sub type -1 stands for any sub type. For V8R10 the first three rows match and 'V8' wins with
    // priority 2; the V9 row has priority 3 but the wrong version.
    installation.run("INSERT INTO TDT_RES_ENABLE_FORMULA VALUES (6, -1, 100, '', '', 1, 'any'), "
                     "(6, 1, 100, '', '', 1, 'sub type 1'), (6, -1, 100, '', 'V8.*', 2, 'V8'), "
                     "(6, 1, 100, '', 'V9.*', 3, 'V9')");
    _stPMCollectionResource port;
    port.nMainType = 6;
    port.nSubType = 1;
    EXPECT_EQ(getResouceEnableFormula({.usDevTypeID = 100, .strDevDetailVersion = "V8R10"}, port), rc::Ok);
    EXPECT_EQ(port.strEnableFormula, "V8");
    // Device type 101 has no rows, and the port keeps the formula it had.
    EXPECT_EQ(getResouceEnableFormula({.usDevTypeID = 101, .strDevDetailVersion = "V8R10"}, port), rc::NoRows);
    EXPECT_EQ(port.strEnableFormula, "V8");
    // V7 fits neither pattern. The two remaining rows share priority 1, and the one with the exact
    // sub type is preferred to -1.
    EXPECT_EQ(getResouceEnableFormula({.usDevTypeID = 100, .strDevDetailVersion = "V7"}, port), rc::Ok);
    EXPECT_EQ(port.strEnableFormula, "sub type 1");
}

TEST_P(Indicators, CanBeEnabledByGroupAndDeviceVersion) {
    // Version '-1' applies to every version of the device type, which is why group 5 counts for
    // V8R10.
    installation.run("INSERT INTO TDT_DEVICE_ENABLE_GROUP VALUES (100, 'V8R10', 7, 1), (100, '-1', 5, 1), "
                     "(100, '-1', 9, 2), (100, 'V9', 8, 1)");
    const _stDevVersion version{.usDevTypeID = 100, .strDevDetailVersion = "V8R10"};
    // One matching group is enough: 8 is enabled only for V9, but 7 fits.
    EXPECT_TRUE(isDevEnableSupportForIndiGrp(version, {8, 7}, 1)); // in any order
    EXPECT_TRUE(isDevEnableSupportForIndiGrp(version, {5}, 1));
    // Each group fails for its own reason: 3 has no row, 8 needs V9, and 9 has 2 instead of 1 in
    // the last column.
    EXPECT_FALSE(isDevEnableSupportForIndiGrp(version, {3, 8, 9}, 1));
    EXPECT_FALSE(isDevEnableSupportForIndiGrp(version, {7}, 3));
    EXPECT_FALSE(isDevEnableSupportForIndiGrp({.usDevTypeID = 101}, {7}, 1));

    installation.run("INSERT INTO TDT_DEVICE_TYPE_PROTOCOL VALUES (100, 'V8.*', 7, 1), (100, 'V9.*', 3, 1), "
                     "(100, 'V8.*', 8, 0)");
    bool current = false;
    // An unsupported query is still a successful check: the code is Ok and the answer is in the
    // flag.
    EXPECT_EQ(isSupportCurrentDataQuery(12, {7, 3}, current, session), rc::Ok);
    EXPECT_FALSE(current); // the seed's device has no version
    std::list<u32> groups;
    EXPECT_EQ(getIndiGroupListByDevTypeAndDevDetailVersion(100, "V8R10", groups, session), rc::Ok);
    // Group 8 is listed although its last column is 0, and group 3 is left out because its pattern
    // is V9.
    EXPECT_THAT(groups, ElementsAre(7, 8));
}
