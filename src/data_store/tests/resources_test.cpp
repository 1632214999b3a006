/*
 * Checks how resources are found: logic ids by resource and type, and lookups by indicator,
 * device, template or data query. The fixture replaces the installed resources with five known
 * ones, so the expected ids are fixed. For the cached ids, the tests change the database behind
 * the cache and then look at which answers are still the old ones. The remaining lookups are
 * compared with the rows directly.
 */
#include "data_store/resources/logic_ids.h"
#include "data_store/resources/lookups.h"
#include "data_store/resources/query_resources.h"
#include "dbgate/testing/installation.h"
#include <gmock/gmock.h>

using testing::ElementsAre;
using testing::Pair;

namespace {

class Resources : public testing::TestWithParam<Database> {
protected:
    Resources() {
        // Ids 2 and 3 have the same RES_ID but different types, so a lookup without the type would
        // be ambiguous. The doubled quotes stand for single ones, to test names that need
        // escaping.
        installation.run(R"(DELETE FROM PMS_RESOURCE;
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (8, 200, 'Other');
            INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, NE_ID) VALUES
              (1, 'NE=1', 100, 1), (2, 'NE=1,PORT=1', 100, 1), (3, 'NE=1,PORT=1', 200, 1), (4, 'NE=12,P=''x''', 100, 12),
              (5, 'NE=1,IPFPM=5', 7200, 1))");
    }
    TestInstallation installation{GetParam()};
    // Members are destroyed in reverse order, so the session ends before the installation does.
    dao::CSqlSession session;
};
INSTANTIATE_TEST_SUITE_P(Databases, Resources, bothDatabases, databaseName);

qpfmpms::QAsnPMMonObjList objects(std::initializer_list<const char*> resIds) {
    qpfmpms::QAsnPMMonObjList list;
    for (const char* resId : resIds) {
        auto& object = list.emplace_back().monObj;
        object.strFDN = resId;
        object.strMOC = "Port";
    }
    return list;
}

} // namespace

TEST_P(Resources, HaveALogicIdForEachType) {
    CLogicIdInfo& ids = CLogicIdInfo::getInstance();
    long id = 0;
    // The indicator group determines the type: 7 leads to type 100 and id 2, 8 to type 200 and id
    // 3.
    EXPECT_EQ(ids.getLogicIdByResIDnIG("NE=1,PORT=1", 7, id), rc::Ok);
    EXPECT_EQ(id, 2);
    EXPECT_EQ(ids.getLogicIdByResIDnIG("NE=1,PORT=1", 8, id), rc::Ok);
    EXPECT_EQ(id, 3);
    EXPECT_EQ(ids.getLogicIdByResIDnIG("NE=1", 99, id), rc::Failed);
    EXPECT_EQ(ids.getLogicIdByResIDnIG("NE=2", 7, id), rc::Failed);
    // A failed lookup overwrites the earlier 3 with -1, so callers can't go on with an old id.
    EXPECT_EQ(id, -1);

    // NE=2 was looked up in vain just before. It has to be found now, so a failure must not be
    // remembered.
    installation.run("INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, NE_ID) VALUES (6, 'NE=2', 100, 2),"
                     " (8, 'Köln', 100, 2)");
    const std::string_view resIds[] = {"NE=2", "NE=3", "NE=12,P='x'", "NE=2", "K\xf6ln"}; // the last one in Latin-1
    std::vector<long> found;
    EXPECT_EQ(ids.getLogicIds(resIds, 100, found), rc::Ok);
    // Results match the request by position: the unknown NE=3 leaves -1 in its place, and NE=2 is
    // answered twice. The call is still Ok.
    EXPECT_THAT(found, ElementsAre(6, -1, 4, 6, 8));

    // Ids are cached until they are read again, or their collection ends.
    installation.run("UPDATE PMS_RESOURCE SET LOGIC_ID = LOGIC_ID + 1 WHERE LOGIC_ID IN (6, 8);"
                     "DELETE FROM PMS_RESOURCE WHERE NE_ID = 12");
    // The row already has 7; the 6 comes from the cache. Only updateLogicIdByResID reads it again.
    EXPECT_EQ(ids.getLogicIdByResID("NE=2", 100, id), rc::Ok);
    EXPECT_EQ(id, 6);
    EXPECT_EQ(ids.updateLogicIdByResID("NE=2", 100, id), rc::Ok);
    EXPECT_EQ(id, 7);
    EXPECT_EQ(ids.updateLogicIdByResID("K\xf6ln", 100, id), rc::Ok);
    EXPECT_EQ(id, 9);
    auto ended = std::make_shared<_stPMCollectionInfo>();
    ended->oPMRes.strResID = "NE=12,P='x'";
    ended->oCollectionIndex.ulIndiGroupID = 7;
    // The row was deleted above, but its id 4 was still cached. Once that is dropped, the lookup
    // reaches the database and fails.
    ids.deleteLogicIDByCollectioList({ended});
    EXPECT_EQ(ids.getLogicIdByResID("NE=12,P='x'", 100, id), rc::Failed);
}

TEST_P(Resources, AreLoadedByProcess) {
    installation.run(R"(INSERT INTO PMS_COLLECTION
        (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS,
         START_TIME, END_TIME, PROC_ID, PROC_HANDLE)
        VALUES ('NE=1', 7, 15, 0, 1, 1, 1, 1, '2026-01-01 00:00:00', '2037-01-01 00:00:00', 3011, 15))");
    // Separate objects instead of the shared instance, so that neither sees what the other has
    // loaded.
    CLogicIdInfo ofProcess, ofAll;
    EXPECT_EQ(ofProcess.initResIDToLogicMap(3011, 15), rc::Ok);
    EXPECT_EQ(ofAll.initResIDToLogicMap(0, 0), rc::Ok);
    // With the rows gone, an id can come only from what was loaded before.
    installation.run("DELETE FROM PMS_RESOURCE");
    const std::string_view resIds[] = {"NE=1", "NE=1,PORT=1"};
    std::vector<long> found;
    ofProcess.getLogicIds(resIds, 100, found);
    // Just NE=1 has a collection of process 3011 with handle 15; the arguments 0 and 0 load all
    // resources.
    EXPECT_THAT(found, ElementsAre(1, -1));
    ofAll.getLogicIds(resIds, 100, found);
    EXPECT_THAT(found, ElementsAre(1, 2));
}

TEST_P(Resources, AreFoundByIndicatorDeviceAndTemplate) {
    using namespace CDBCollectionTableInterface;
    installation.run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME, FB_TYPE)"
                     " VALUES (999, 8, 'x', 'I999', 'abc12')");
    std::map<u32, std::list<u32>> byGroup;
    std::list<u32> groups;
    EXPECT_EQ(getIndiGroupAndIndiMap({999, 5, 1002, 1001}, byGroup, session, groups), rc::Ok);
    // Groups come in the order in which the indicators first need them: 999 is in 8, 1002 in 7.
    // The unknown 5 is dropped.
    EXPECT_THAT(groups, ElementsAre(8, 7));
    EXPECT_THAT(byGroup, ElementsAre(Pair(7, ElementsAre(1002, 1001)), Pair(8, ElementsAre(999))));
    EXPECT_EQ(getIndiGroupAndIndiMap({}, byGroup, session, groups), rc::NoRows);

    std::list<qpfmpms::QAsnPMStaticData> indicators;
    EXPECT_EQ(GetPMStaticData(indicators), rc::Ok);
    // Stops if the sizes differ, since front() and back() need a list that isn't empty.
    ASSERT_EQ(std::to_string(indicators.size()), installation.value("SELECT COUNT(*) FROM TDT_INDICATOR"));
    // The letters of 'abc12' are skipped and 12 remains.
    EXPECT_EQ(int(*indicators.front().fbType), 12);
    EXPECT_EQ(int(*indicators.back().fbType), 0);

    std::string name;
    std::map<u16, std::string> names;
    EXPECT_EQ(getTDTNameByDeviceTypeID(100, name, session), rc::Ok);
    EXPECT_EQ(name, "Router");
    EXPECT_EQ(getTDTNameByDeviceTypeID(101, name, session), rc::NoRows);
    EXPECT_EQ(getTDTNameByDeviceTypeIDList({100, 101}, session, names), rc::Ok);
    EXPECT_THAT(names, ElementsAre(Pair(100, "Router")));

    std::list<std::string> resIds;
    EXPECT_EQ(CDBUtility::getResIdListByLogicIds({4, 99, 2}, resIds), rc::Ok);
    // Neither the order of the request nor the unknown 99 shows up in the result.
    EXPECT_THAT(resIds, ElementsAre("NE=1,PORT=1", "NE=12,P='x'"));
    std::map<u32, std::list<std::string>> byDevice;
    EXPECT_EQ(CDBUtility::getDeviceIdsandResourceIdMap(resIds, byDevice), rc::Ok);
    // NE=1,PORT=1 exists with two types but is listed once for its device.
    EXPECT_THAT(byDevice, ElementsAre(Pair(1, ElementsAre("NE=1,PORT=1")), Pair(12, ElementsAre("NE=12,P='x'"))));
    EXPECT_EQ(CDBUtility::getDeviceIdsandResourceIdMap({"NE=9"}, byDevice), rc::NoRows);

    installation.run(R"(INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID)
        VALUES (1, 33, 'NE=1', 100);
        INSERT INTO PMS_INSTANCE_COLLECTION VALUES (1, 'NE=1', 1, 7, 0, 15))");
    long templateId = 0;
    std::map<StInstResIDInfo, long> templateIds;
    EXPECT_EQ(getTemplateIdBasedOnResID({"NE=1", 100, 15, 7}, templateId), rc::Ok);
    EXPECT_EQ(templateId, 33);
    // The period is part of the key: the collection has 15 minutes, so nothing fits 60.
    EXPECT_EQ(getTemplateIdBasedOnResID({"NE=1", 100, 60, 7}, templateId), rc::Failed);
    loadResIdToTemplateIdMapFromDB(templateIds);
    EXPECT_THAT(templateIds, ElementsAre(Pair(StInstResIDInfo{"NE=1", 100, 15, 7}, 33)));
}

TEST_P(Resources, AreFoundForDataQueries) {
    std::map<std::string, StDQResourceInfo> found;
    const auto keys = [&] {
        std::string all;
        for (const auto& [resId, resource] : found) all += resId + " ";
        // Empties the map while returning its keys, so that the next query starts without old
        // results.
        return std::exchange(found, {}), all;
    };
    auto few = objects({"NE=1", "NE=12,P='x'", "NE=9"});
    EXPECT_EQ(CQorvaneDQHandler::updateQDVSDQResources({{100}, StDQData::ByResource}, few, found), rc::Ok);
    EXPECT_EQ(keys(), "NE=1 NE=12,P='x' ");
    auto many = objects({"NE=1", "NE=1,PORT=1", "a", "b", "c", "d"});
    EXPECT_EQ(CQorvaneDQHandler::updateQDVSDQResources({{200, 7200}, StDQData::ByResource}, many, found), rc::Ok);
    // NE=1 exists too, but with type 100, which wasn't asked for; the others don't exist.
    EXPECT_EQ(keys(), "NE=1,PORT=1 ");

    // The element is taken from the name: NE=1 has a resource of type 7200, PORT=1 names no
    // element, and NE=12 has none of that type.
    auto elements = objects({"NE=1", "PORT=1", "NE=12,X=1"});
    EXPECT_EQ(CQorvaneDQHandler::updateQDVSDQResources({{7200}, StDQData::ByNetworkElement}, elements, found), rc::Ok);
    EXPECT_EQ(keys(), "NE=1,IPFPM=5 ");
    ASSERT_EQ(elements.size(), 6u); // three more of NE=1; NE=12 itself was not requested
    // Added objects take over the class of the requested ones.
    EXPECT_EQ(elements.back().monObj.strMOC, "Port");
    // 5 is neither of the two modes used above and is rejected.
    EXPECT_EQ(CQorvaneDQHandler::updateQDVSDQResources({{100}, 5}, elements), rc::Failed);
}
