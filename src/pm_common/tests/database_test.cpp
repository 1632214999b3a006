#include "pm_common/database.h"

#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "installation.h"
#include "pm_common/lsvs.h"

#include <gmock/gmock.h>

#include <set>
#include <thread>

using testing::ElementsAre;

namespace {

class DatabaseHelpers : public testing::TestWithParam<Database> {
protected:
    const PmInstallation installation{GetParam()};
    dao::CSqlSession session;

    static CollectionPtr collection(const std::string& resId, uint32_t period, std::list<_stExtAttr> attributes = {}) {
        auto one = std::make_shared<_stPMCollectionInfo>();
        one->oCollectionIndex = {.strResID = resId, .ulGranularity = period, .ulIndiGroupID = 7, .uNeID = 12};
        one->oPMRes.lstExtAttr = std::move(attributes);
        return one;
    }
    void store(const std::string& resId, int period) const {
        installation.run(
            "INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, "
            "MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE) VALUES ('" +
            resId + "', 7, " + std::to_string(period) +
            ", 0, 12, 1, 1, 1, '2026-01-01 00:00:00', '2037-12-30 00:00:00', 3011, 15)");
    }
    std::string count(const std::string& table) const { return installation.value("SELECT COUNT(*) FROM " + table); }
};
INSTANTIATE_TEST_SUITE_P(Databases, DatabaseHelpers, bothDatabases, databaseName);

} // namespace

TEST_P(DatabaseHelpers, IdsAreUnique) {
    std::set<uint32_t> ids;
    std::mutex lock;
    std::vector<std::thread> commands;
    for (int i = 0; i < 4; ++i)
        commands.emplace_back([&] {
            dao::CSqlSession own;
            for (int j = 0; j < 25; ++j) {
                uint32_t id = 0;
                EXPECT_EQ(CCommonDBInterface::getMaxId("FlowID", id, 1, own), 0u);
                std::lock_guard guard(lock);
                ids.insert(id);
            }
        });
    for (std::thread& command : commands) command.join();
    EXPECT_EQ(ids.size(), 100u);
    EXPECT_EQ(*ids.begin(), 1u);
    if (GetParam() == Database::Sqlite) {
        const FullDisk full;
        uint32_t id = 0;
        EXPECT_EQ(CCommonDBInterface::getMaxId("FlowID", id, 1, session), rc::NoConnection);
    }

    installation.run("UPDATE PMS_ID_VALUE SET ID_VALUE = 2147483646 WHERE ID_NAME = 'FlowID'");
    uint32_t id = 0;
    EXPECT_EQ(CCommonDBInterface::getMaxId("FlowID", id, 1, session), 0u);
    EXPECT_EQ(id, 2147483647u);
    EXPECT_NE(CCommonDBInterface::getMaxId("FlowID", id, 1, session), 0u);
}

TEST_P(DatabaseHelpers, TemporaryTables) {
    std::string name, other;
    CPMSCommonFunctions::generateTmpTableName(name, "PMS_K8_RES_INFO_TEMP_");
    CPMSCommonFunctions::generateTmpTableName(other, "PMS_K8_RES_INFO_TEMP_");
    EXPECT_NE(name, other);
    EXPECT_LE(name.size(), 63u); // PostgreSQL truncates longer names
    installation.run("CREATE TABLE " + name + " (B INTEGER, A BIGINT)");
    bool exists = false;
    EXPECT_EQ(CPMSCommonDBUtility::checkTableExist(name, "PMSDB", session, exists), 0);
    EXPECT_TRUE(exists);
    std::list<std::string> columns;
    EXPECT_EQ(CPMSCommonFunctions::getSchemaInfo("PMSDB." + name, columns), 0);
    EXPECT_THAT(columns, ElementsAre("B", "A"));
    // Also succeeds if the table doesn't exist.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(CPMSCommonFunctions::dropTable(name, session), 0);
    CPMSCommonDBUtility::checkTableExist(name, "PMSDB", session, exists);
    EXPECT_FALSE(exists);
    EXPECT_NE(CPMSCommonFunctions::getSchemaInfo(name, columns), 0);
    EXPECT_NE(CPMSCommonFunctions::dropTable("X; DROP TABLE PMS_CONFIG", session), 0);
    EXPECT_EQ(CPMSCommonFunctions::getNumberOfBulkInserter(2001), 3);
    EXPECT_EQ(CPMSCommonFunctions::getLastBulkInserterSize(2000), 0);
}

TEST_P(DatabaseHelpers, TypesAndTemplates) {
    uint32_t resType = 0;
    installation.run("INSERT INTO TDT_RES_TYPE_MAP VALUES (101, 'Router', 6, 204)");
    const auto typeOf = [&](int subType) {
        EXPECT_EQ(CPMSCommonDBUtility::getResTypeIdByTDTNameAndMainTypeSubType("Router", 6, subType, resType), 0);
        return resType;
    };
    EXPECT_EQ(typeOf(-1), 100u);
    EXPECT_EQ(typeOf(204), 101u);
    EXPECT_EQ(typeOf(5), 100u);
    EXPECT_EQ(CPMSCommonDBUtility::getResTypeIdByTDTNameAndMainTypeSubType("ACCESS", 5, -1, resType), int(rc::NoRows));

    installation.run("INSERT INTO PMS_TEMPLATE_INDICATOR VALUES (9, 100, 82, 8201, 0)");
    auto type = QLT5400_TASK_SDH;
    EXPECT_EQ(CCommonDBInterface::getTaskType(1, session, type), 0u); // an ordinary template doesn't change it
    EXPECT_EQ(type, QLT5400_TASK_SDH);
    bool isRmon = false;
    EXPECT_EQ(CCommonDBInterface::isRMONTemplate(9, session, isRmon), 0u);
    EXPECT_TRUE(isRmon);
    EXPECT_EQ(CCommonDBInterface::getTaskType(99, session, type), uint32_t(rc::NoRows));

    installation.run("INSERT INTO PMS_CUSTOM_PERIOD VALUES (2, 3), (1, 20)");
    std::list<int> minutes;
    EXPECT_EQ(CCommonDBInterface::getCustomGran(minutes), 0u);
    EXPECT_THAT(minutes, ElementsAre(20, 3));
}

TEST_P(DatabaseHelpers, CollectionsOfADeviceUpgrade) {
    store("NE=12,PORT=1", 15);
    store("NE=12,PORT=2", 15);
    const CollectionList both{collection("NE=12,PORT=1", 15), collection("NE=12,PORT=2", 15)};
    for (int i = 0; i < 2; ++i)
        EXPECT_EQ(CCommonDBInterface::backupCollectionInfo(both), 0u); // the second copy replaces the first
    EXPECT_EQ(count("PMS_COLLECTION_UPGRADE"), "2");
    installation.run("DELETE FROM PMS_COLLECTION WHERE RES_ID = 'NE=12,PORT=1'");
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 2");
    EXPECT_EQ(CCommonDBInterface::restoreCollectionInfo(both), 0u);
    EXPECT_EQ(count("PMS_COLLECTION"), "2");
    // Existing rows are not changed.
    EXPECT_EQ(installation.value("SELECT SUM(MONITOR_STATUS) FROM PMS_COLLECTION"), "3");

    CollectionList failed;
    EXPECT_EQ(CCommonDBInterface::deleteCollectionInfo({both.front()}, failed), 0u);
    EXPECT_TRUE(failed.empty());
    EXPECT_EQ(count("PMS_COLLECTION") + count("PMS_COLLECTION_UPGRADE"), "11");

    for (uint32_t code : {uint32_t(rc::NoMibIndex), uint32_t(rc::DeviceTimeout)})
        EXPECT_EQ(CPMSCommonFunctions::InsertAbnomalInstStatusTbl(*both.front(), 16, code), 0u);
    EXPECT_EQ(installation.value("SELECT ERROR_CODE FROM PMS_ABNORMAL_INST_STATUS"), std::to_string(rc::DeviceTimeout));
}

TEST_P(DatabaseHelpers, VirtualRouters) {
    CHandleLSVSFeature feature;
    const std::list<_stExtAttr> attributes{{"LS_ID", "0"}, {"VS_ID", "5"}};
    const CollectionList both{collection("NE=12,PORT=1", 5, attributes), collection("NE=12,PORT=1", 15, attributes)};
    CollectionList failed, with = both;
    with.push_back(collection("NE=12,PORT=2", 15));
    with.push_back(collection("NE=12,PORT=3", 15, {{"VS_ID", "6"}, {"LS_ID", "2"}}));
    EXPECT_EQ(feature.addLSVSParamsInDB(with, failed), 0u);
    EXPECT_EQ(count("PMS_LSVS_PARAM"), "2");

    const auto contextOf = [](const CHandleLSVSFeature& from, const char* resId) {
        std::string context = "none";
        from.isResHaveLSVSFeatureInMem({.indiGroupId = 7, .devId = 12, .resId = resId}, context);
        return context;
    };
    CHandleLSVSFeature restarted;
    EXPECT_EQ(restarted.loadLSVSParamsFromDB(), 0u);
    for (const auto* one : {&feature, &restarted}) {
        EXPECT_EQ(contextOf(*one, "NE=12,PORT=1"), "5");
        EXPECT_EQ(contextOf(*one, "NE=12,PORT=2"), "none");
        EXPECT_EQ(contextOf(*one, "NE=12,PORT=3"), "2.6");
    }

    // Another period of the resource is still collected and needs it.
    store("NE=12,PORT=1", 15);
    EXPECT_EQ(feature.removeLSVSParamsFromDB({both.front()}, failed), 0u);
    EXPECT_EQ(contextOf(feature, "NE=12,PORT=1"), "5");
    installation.run("DELETE FROM PMS_COLLECTION");
    EXPECT_EQ(feature.removeLSVSParamsFromDB({both.back()}, failed), 0u);
    EXPECT_EQ(contextOf(feature, "NE=12,PORT=1"), "none");
    EXPECT_EQ(feature.removeLSVSParamsForDelDev(12), 0u);
    EXPECT_EQ(contextOf(feature, "NE=12,PORT=3"), "none");
    EXPECT_EQ(count("PMS_LSVS_PARAM"), "0");
    EXPECT_TRUE(failed.empty());
}
