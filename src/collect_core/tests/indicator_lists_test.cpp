#include "collect_core/indicators/device_indicators.h"
#include "collect_core/interface_manager.h"
#include "collect_core/library.h"
#include "common/result_codes.h"
#include "data_store/config/device_support.h"
#include "dbgate/testing/installation.h"
#include <gtest/gtest.h>

namespace {

class IndicatorLists : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    _stDevVersion device{.usDevTypeID = 100, .nDevVersionID = 1, .strDevDetailVersion = "V8R10"};

    void SetUp() override { CCollectorLibInterfaceMgr::getInstance().release(); }
    void TearDown() override { CCollectorLibInterfaceMgr::getInstance().release(); }

    std::vector<u32> idsOf(u32 tmplId, u32 secondTmplId, u32 expected, const std::string& mibIndex = "1") {
        IndicatorList list;
        partial = false;
        byTemplate.clear();
        EXPECT_EQ(getIndiInfoLst(device, tmplId, 7, list, partial, mibIndex, 6, -1, secondTmplId, &byTemplate),
                  expected);
        std::vector<u32> ids;
        for (const IndicatorPtr& info : list) ids.push_back(info->ulIndicatorID);
        return ids;
    }
    bool partial = false;
    std::vector<StructResIndicatorInfo> byTemplate;
};
INSTANTIATE_TEST_SUITE_P(Databases, IndicatorLists, bothDatabases, databaseName);

} // namespace

TEST_P(IndicatorLists, ContainWhatTemplatesRequestAndTheDeviceDelivers) {
    installation.run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES "
                     "(1003, 7, 'Discards', 'I1003'), (1004, 7, 'Not here', 'I1004')");
    // The best row that matches the version is used; rows for other versions are ignored.
    installation.run(
        "INSERT INTO TDT_DEVICE_TYPE_INDICATOR "
        "(DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA, PRIORITY, OS_VERSION) VALUES "
        "(100, 1003, 1, 7, '1.3.6.1.2.1.2.2.1.13.<INDEX>@', 1, ''), (100, 1003, 1, 7, 'no_support', 9, 'V9.*'), "
        "(100, 1004, 1, 7, '1.3.6.1.2.1.2.2.1.14.<INDEX>@', 1, ''), (100, 1004, 1, 7, 'no_support', 2, 'V8.*')");
    installation.run("INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) "
                     "VALUES (2, 100, 1, 'Limits')");
    installation.run(
        "INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) "
        "VALUES (1, 100, 7, 1004)");
    // Threshold templates have rows in both tables.
    installation.run(
        "INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) "
        "VALUES (2, 100, 7, 1002), (2, 100, 7, 1003)");
    installation.run("INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
                     "INDICATOR_ID, SEQUENCE, TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES "
                     "(2, 100, 7, 1002, 1, 10, 5, 2), (2, 100, 7, 1003, 1, 10, 5, 2)");

    EXPECT_EQ(idsOf(1, 0, rc::Ok), (std::vector<u32>{1001, 1002}));
    EXPECT_TRUE(partial); // 1004 is not available in this version
    EXPECT_EQ(idsOf(1, 2, rc::Ok), (std::vector<u32>{1001, 1002, 1003}));
    ASSERT_EQ(byTemplate.size(), 3u);
    EXPECT_EQ(byTemplate[0].nTmplFlag, StructResIndicatorInfo::InData);
    EXPECT_EQ(byTemplate[1].nTmplFlag, StructResIndicatorInfo::InBoth);
    EXPECT_EQ(byTemplate[2].nTmplFlag, StructResIndicatorInfo::InTca);
    EXPECT_EQ(idsOf(99, 0, rc::UnknownTemplate), std::vector<u32>());
    EXPECT_EQ(idsOf(1, 99, rc::Ok), (std::vector<u32>{1001, 1002})); // data is still collected
    EXPECT_TRUE(partial);
}

TEST_P(IndicatorLists, DevicesWithoutADetailedVersionAreToldApart) {
    installation.run(
        "UPDATE TDT_DEVICE_TYPE_INDICATOR SET VERSION_IDS = '2' WHERE INDICATOR_ID = 1001;"
        "INSERT INTO TDT_RES_ENABLE_FORMULA (MAIN_TYPE_ID, SUB_TYPE_ID, DEV_TYPE_ID, VERSION_IDS, PRIORITY, "
        "FORMULA) VALUES (6, -1, 100, '1', 1, 'Formula 1'), (6, -1, 100, '2', 1, 'Formula 2')");
    device.strDevDetailVersion.clear();
    for (const int version : {1, 2}) {
        device.nDevVersionID = version;
        EXPECT_EQ(idsOf(1, 0, rc::Ok).size(), version);
        _stPMCollectionResource resource;
        resource.nMainType = 6;
        EXPECT_EQ(getResEnableInfo(device, resource), rc::Ok);
        EXPECT_EQ(resource.strEnableFormula, "Formula " + std::to_string(version));
    }
}

TEST_P(IndicatorLists, FailedStatementsAreRepeated) {
    installation.run("ALTER TABLE TDT_DEVICE_TYPE_INDICATOR RENAME TO AWAY");
    EXPECT_EQ(idsOf(1, 0, rc::IndicatorListFailed), std::vector<u32>());
    installation.run("ALTER TABLE AWAY RENAME TO TDT_DEVICE_TYPE_INDICATOR");
    EXPECT_EQ(idsOf(1, 0, rc::Ok).size(), 2u);
}

TEST_P(IndicatorLists, AWrongResourceTypeDoesNotAffectOthers) {
    IndicatorList list;
    EXPECT_EQ(getIndiInfoLstByIndiGrpID(7, device, list, "1", 99, -1), rc::IndicatorListFailed);
    EXPECT_EQ(getIndiInfoLstByIndiGrpID(7, device, list, "1", 6, -1), rc::Ok);
    EXPECT_EQ(list.size(), 2u);
}

TEST_P(IndicatorLists, ADeviceInsideTheNeMeasuresItsOwnResources) {
    // Resource type 100 has main type 6 and any sub type. It is measured inside the NE, and NE 12 contains a device of
    // type 200.
    installation.run("INSERT INTO TDT_RES_TYPE_MAP VALUES (100, 'RouterQLT4400', 6, -1)");
    installation.run("UPDATE TDT_RESOURCE_TYPE SET CAST_RES_TYPE_ID = 100");
    installation.run("UPDATE INV_DEVICE SET INTERNAL_TYPE_ID = 200, INTERNAL_VERSION = 'V2' WHERE DEV_ID = 12");
    installation.run("INSERT INTO TDT_DEVICE_TYPE_INDICATOR "
                     "(DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA, OS_VERSION, VERSION_IDS) VALUES "
                     "(200, 1002, 1, 7, '1.3.6.1.4.1.9.2.<INDEX>@', 'V2', '5')");
    const auto delivered = [&](u32 neId) {
        IndicatorList list;
        _stDevVersion ne = device;
        ne.ulNeID = neId;
        EXPECT_EQ(getIndiInfoLstByIndiGrpID(7, ne, list, "1", 6, 3), rc::Ok);
        return list.size();
    };
    installation.run("ALTER TABLE TDT_RESOURCE_TYPE RENAME TO AWAY");
    IndicatorList list;
    EXPECT_EQ(getIndiInfoLstByIndiGrpID(7, device, list, "1", 6, 3), rc::IndicatorListFailed);
    installation.run("ALTER TABLE AWAY RENAME TO TDT_RESOURCE_TYPE");
    std::map<StTDTResType, u32> resTypeIds;
    const StTDTResType type{6, 3, "RouterQLT4400"};
    EXPECT_EQ(collectorLib().resolveTDTResTypeList({{7, 3, "RouterQLT4400"}, type}, resTypeIds), rc::Ok);
    EXPECT_EQ(resTypeIds, (std::map<StTDTResType, u32>{{type, 100}}));
    EXPECT_EQ(collectorLib().resolveTDTResTypeList({type}, resTypeIds), rc::Failed);
    EXPECT_EQ(delivered(13), 2u); // there is no device inside it
    EXPECT_EQ(delivered(12), 1u);

    installation.run("INSERT INTO TDT_DEVICE_TYPE_INDICATOR "
                     "(DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA, OS_VERSION, VERSION_IDS) VALUES "
                     "(200, 1001, 1, 7, '1.3.6.1.4.1.9.3.<INDEX>@', 'V3', '6'),"
                     "(200, 1002, 1, 7, '1.3.6.1.4.1.9.4.<INDEX>@', 'V3', '6');"
                     "UPDATE INV_DEVICE SET INTERNAL_VERSION = 'V3' WHERE DEV_ID = 12");
    collectorLib().forgetInternalDevice(12);
    EXPECT_EQ(delivered(12), 2u) << "the NE was upgraded";

    installation.run("INSERT INTO TDT_RES_TYPE_MAP VALUES (50, 'Router', 6, 3)");
    int resType = 0;
    EXPECT_EQ(getPMsResTypebyMainTypeSubType(resType, 6, 3), rc::Ok);
    EXPECT_EQ(resType, 50); // the type for exactly this sub type
}

TEST_P(IndicatorLists, FormulasCanDependOnTheMode) {
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET FORMULA = "
                     "'(2==<MODE>)?1.3.6.1.4.1.9.2.<INDEX>@:1.3.6.1.4.1.9.1.<INDEX>@' WHERE INDICATOR_ID = 1001");
    const auto operand = [&](const std::string& mibIndex) {
        idsOf(1, 0, rc::Ok, mibIndex);
        return byTemplate.empty() ? std::string() : byTemplate[0].pIndicator->perfVarList->front();
    };
    EXPECT_EQ(operand("4.1"), "1.3.6.1.4.1.9.1.<INDEX>@");
    EXPECT_EQ(operand("MODE=2/4.1"), "1.3.6.1.4.1.9.2.<INDEX>@");
    EXPECT_EQ(operand("4.1"), "1.3.6.1.4.1.9.1.<INDEX>@");
}

TEST_P(IndicatorLists, RealTimeClientsGetWhatADeviceSupports) {
    const structDeviceInfo summary{.ulDevId = 12, .usDevTypeID = 100, .nDevVersionID = 1, .strDevDetailVersion = "V8"};
    installation.run("UPDATE TDT_DEVICE_TYPE_INDICATOR SET FORMULA = 'no_support' WHERE INDICATOR_ID = 1001");
    std::list<_StRTPIndiGrpInfo> groups;
    EXPECT_EQ(PMSGetIndiInfoForResource(100, summary, groups, 1), rc::Ok);
    ASSERT_EQ(groups.size(), 1u);
    ASSERT_EQ(groups.front().lstRtpIndicators.size(), 1u);
    EXPECT_EQ(groups.front().lstRtpIndicators.front().ulRtpIndiID, 1002u);

    std::list<_StRTPIndiInfo> wanted(3);
    u32 id = 1001;
    for (_StRTPIndiInfo& indicator : wanted) indicator.ulRtpIndiID = id++;
    EXPECT_EQ(PMSgetDeviceSupportedIndicator(wanted, summary), rc::Ok);
    ASSERT_EQ(wanted.size(), 1u);
    EXPECT_EQ(wanted.front().ulRtpIndiID, 1002u);

    bool supported = false;
    dao::CSqlSession session;
    installation.run("INSERT INTO TDT_DEVICE_TYPE_PROTOCOL VALUES (100, '', 7, 1)");
    EXPECT_EQ(isSupportCurrentDataQuery(12, {7, 3, 7}, supported, session), rc::Ok);
    EXPECT_TRUE(supported);
}
