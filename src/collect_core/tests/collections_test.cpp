/*
 * Checks storing, loading, changing and deleting collections, with each test run on both
 * databases. The fixture creates an installation for each test, and its helpers store collections
 * and read single columns back with plain SQL, so that a wrong loader can't hide a wrong write.
 * Most tests start from the same default collection and change just the values they are about. The
 * last test makes statements fail and checks the codes and the list of failed collections.
 */
#include "collect_core/collections/loading.h"
#include "collect_core/collections/updates.h"
#include "dbgate/testing/installation.h"
#include "zarvo_taskmgr/task.h"
#include <gmock/gmock.h>

namespace {

using enum EnCollectionType;
using enum EnCollectionStatus;

// The resource and device ids go into both the key and the resource, so that the two agree. Type
// and status keep their defaults.
_stPMCollectionInfo collection(const std::string& resId, u32 neId = 12, u32 period = 15) {
    _stPMCollectionInfo one;
    one.varStartTime = refl::CDateTime(2026, 1, 31, 10, 15);
    one.varEndTime = refl::CDateTime(2030, 12, 1);
    one.uTmplID = 1;
    one.uScheduleID = 1;
    one.oCollectionIndex = {.strResID = resId, .ulGranularity = period, .ulIndiGroupID = 7, .uNeID = neId};
    one.oPMRes = {
        .strResID = resId, .strResName = "eth0", .strMibIndex = "4", .uNeID = neId, .nMainType = 6, .nSubType = 4};
    return one;
}
// Takes a copy, so a test can go on changing its record without affecting what was handed over
// before.
CollectionPtr kept(_stPMCollectionInfo one) { return std::make_shared<const _stPMCollectionInfo>(std::move(one)); }

class Collections : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    CollectionList failed;

    // A failed ASSERT leaves only this helper. The test itself goes on, but is reported as failed.
    void store(const CollectionList& collections, u32 procId = 3011, u32 procHandle = 15) {
        ASSERT_EQ(insertCollectionInfo(procId, procHandle, collections, failed), rc::Ok);
    }
    // The default condition matches one collection in most tests. Where several rows share the
    // resource, a COUNT is read instead.
    std::string stored(const std::string& column, const std::string& where = "RES_ID = 'NE=12,PORT=1'") {
        return installation.value("SELECT " + column + " FROM PMS_COLLECTION WHERE " + where);
    }
};
INSTANTIATE_TEST_SUITE_P(Databases, Collections, bothDatabases, databaseName);

} // namespace

TEST_P(Collections, AreReadAsTheyWereStored) {
    // The collections below have a period of 20, which the second custom period defines, so they
    // are expected to come back with granularity type 2. The monitor instance belongs to the same
    // resource and provides the id 77.
    installation.run("INSERT INTO PMS_CUSTOM_PERIOD VALUES (1, 3), (2, 20);"
                     "INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID) "
                     "VALUES (77, 1, 'NE=12,PORT=1', 100)");
    CollectionList all;
    // The three collections share resource, period and group and differ in type. All of them must
    // be kept, so the type has to be part of the key.
    for (const EnCollectionType type : {Data, Tca, DataAndTca}) {
        _stPMCollectionInfo one = collection("NE=12,PORT=1", 12, 20);
        one.oCollectionIndex.enColType = type;
        // Exactly one of the two template ids is set, so the comparison below notices if the
        // columns are swapped.
        one.uTmplID = type == Tca ? 0 : 1;
        one.uTCATmplID = type == Tca ? 1 : 0;
        one.uMonitorStatus = one.uTCAMonitorStatus = type == Tca ? Suspended : Monitoring;
        all.push_back(kept(one));
    }
    store(all);

    CollectionList loaded;
    ASSERT_EQ(getCollectionList(3011, 15, loaded), rc::Ok);
    // Must stop the test on a difference, because the loop below walks through both lists but
    // checks only the end of the first.
    ASSERT_EQ(loaded.size(), all.size());
    for (auto a = all.begin(), b = loaded.begin(); a != all.end(); ++a, ++b) {
        const _stPMCollectionInfo &before = **a, &after = **b;
        structCollectionIndex key = before.oCollectionIndex;
        // The stored collections had no monitor instance. It is added while loading, so the
        // expected key needs it too.
        key.uMonitorInstID = 77;
        EXPECT_EQ(after.oCollectionIndex, key);
        EXPECT_EQ(after.oCollectionIndex.nGranularityType, 2);
        EXPECT_EQ(std::tie(after.uTmplID, after.uTCATmplID, after.uMonitorStatus, after.uTCAMonitorStatus),
                  std::tie(before.uTmplID, before.uTCATmplID, before.uMonitorStatus, before.uTCAMonitorStatus));
        EXPECT_EQ(std::tie(after.varStartTime, after.varEndTime), std::tie(before.varStartTime, before.varEndTime));
        EXPECT_EQ(after.oPMRes.strResName, "eth0");
        EXPECT_EQ(after.oPMRes.nSubType, 4);
    }
    // Deletes one of the three. The other two have the same resource, so this also shows that
    // deletion looks at more than the resource.
    EXPECT_EQ(deleteCollectionInfo({loaded.front()}, failed), rc::Ok);
    EXPECT_EQ(stored("COUNT(*)"), "2");
}

TEST_P(Collections, AreOnlyReplacedIfTheRemoteSystemRunsThem) {
    _stPMCollectionInfo one = collection("NE=12,PORT=1");
    store({kept(one)});
    one.uScheduleID = 2;
    store({kept(one)});
    // The second store reports success but changes nothing: the schedule is still 1 and not 2.
    EXPECT_EQ(stored("SCHEDULE_ID || ' ' || MONITOR_STATUS"), "1 1");
    EXPECT_EQ(setQDVSCollection({kept(collection("NE=12,PORT=1"))}), rc::Ok);
    store({kept(one)});
    // After setQDVSCollection, storing the same collection does replace it, and its status is 1
    // again.
    EXPECT_EQ(stored("SCHEDULE_ID || ' ' || MONITOR_STATUS"), "2 1");
}

TEST_P(Collections, AreLoadedInRanges) {
    CollectionList all;
    // The 20001 collections are spread over devices 0 to 200, with 100 for each device but the
    // last, which has one.
    for (int i = 0; i < 20001; ++i) all.push_back(kept(collection("PORT=" + std::to_string(i), u32(i / 100))));
    store(all);
    CollectionList loaded;
    // They were stored with handle 15. The 0 here finds them all, so it stands for any handle.
    ASSERT_EQ(getCollectionList(3011, 0, loaded), rc::Ok);
    // The count alone would not notice one collection loaded twice and another one skipped. The
    // set of different resources does.
    std::set<std::string> resources;
    for (const CollectionPtr& one : loaded) resources.insert(one->oPMRes.strResID);
    EXPECT_EQ(loaded.size(), all.size());
    EXPECT_EQ(resources.size(), all.size());

    // Loading must give up with its own code when the process is about to end, instead of
    // returning a partial list as a success.
    ZarvoSetExitFlag();
    EXPECT_EQ(getCollectionList(3011, 0, loaded), rc::ProcessStopping);
    ZarvoAppMgr::Destroy();
}

TEST_P(Collections, AreFoundByCollectorDeviceAndKey) {
    // Has the same resource as another collection below. The period and the instance tell them
    // apart.
    _stPMCollectionInfo remote = collection("NE=13,PORT=1", 13, 60);
    remote.usQDVSInstance = 1;
    store({kept(collection("NE=12,PORT=1")), kept(collection("NE=13,PORT=1", 13)), kept(remote)});
    store({kept(collection("NE=14,PORT=1", 14))}, 3012, 3);

    // The three getters have the same signature, so one helper can call them all. Their last
    // parameter differs in meaning: a device for the first two, a period for the custom one.
    const auto found = [](u32 (*get)(u32, u32, CollectionList&, u32), u32 procId, u32 procHandle, u32 last) {
        CollectionList list;
        const u32 code = get(procId, procHandle, list, last);
        // An empty list goes with NoRows, except for the custom getter, which returns Ok for it.
        EXPECT_EQ(code, list.empty() && get != getCustomCollectionList ? u32(rc::NoRows) : u32(rc::Ok));
        return list.size();
    };
    // Three collections are stored for this collector, but the one of the remote system is left
    // out. With device 13 just one remains for the same reason.
    EXPECT_EQ(found(getCollectionList, 3011, 15, 0), 2u);
    EXPECT_EQ(found(getCollectionList, 3011, 15, 13), 1u);
    EXPECT_EQ(found(getCollectionList, 3011, 16, 0), 0u);
    EXPECT_EQ(found(getCollectionList, 3012, 0, 14), 1u);
    EXPECT_EQ(found(getQDVSCollectionList, 3011, 15, 0), 1u);
    EXPECT_EQ(found(getQDVSCollectionList, 3011, 15, 12), 0u);
    // Here the remote collection does count: period 15 matches two, 0 matches all three, and 5
    // matches none.
    EXPECT_EQ(found(getCustomCollectionList, 3011, 15, 15), 2u);
    EXPECT_EQ(found(getCustomCollectionList, 3011, 15, 0), 3u);
    EXPECT_EQ(found(getCustomCollectionList, 3011, 15, 5), 0u);

    // Starts with an unrelated entry. A size of 3 afterwards shows that it was dropped, that the
    // unknown device 99 does no harm, and that the remote collection is included.
    CollectionList list{kept({})};
    EXPECT_EQ(getCollectionbyNElst(3011, {13, 99, 12}, list), rc::Ok);
    EXPECT_EQ(list.size(), 3u);

    CollectionPtr one;
    // This key has the default device 12, while the collection was stored with 14. It is found all
    // the same, so the lookup must not depend on the device in the key.
    EXPECT_EQ(getCollectionForBulkTaskByCollIndex(3012, 3, collection("NE=14,PORT=1").oCollectionIndex, one), rc::Ok);
    ASSERT_TRUE(one);
    EXPECT_EQ(one->oPMRes.uNeID, 14u);

    list.clear();
    EXPECT_EQ(getQDVSCollByCollectionIndex(3011, 15, remote.oCollectionIndex, list), rc::Ok);
    // The collection with period 15 is not run remotely. The lookup finds nothing and leaves the
    // earlier result in the list, as the size shows.
    EXPECT_EQ(getQDVSCollByCollectionIndex(3011, 15, collection("NE=13,PORT=1").oCollectionIndex, list), rc::NoRows);
    ASSERT_EQ(list.size(), 1u);
    EXPECT_EQ(list.front()->usQDVSInstance, 1);
    // No custom period is defined in this test, so the granularity type is the period itself.
    EXPECT_EQ(list.front()->oCollectionIndex.nGranularityType, 60);

    std::list<structCollectionIndex> keys;
    EXPECT_EQ(getCollectionDetailsByResID("NE=13,PORT=1", keys), rc::Ok);
    ASSERT_EQ(keys.size(), 2u);
    EXPECT_EQ(keys.back().uCollStatus, u32(QdvsMonitoring));
    // An unknown resource must also empty the list, which still holds the two keys from above.
    EXPECT_EQ(getCollectionDetailsByResID("NE=15", keys), rc::NoRows);
    EXPECT_TRUE(keys.empty());

    std::list<u32> devices;
    // Device 13 has two collections but is listed once. The second collector has its collection
    // under handle 3, not 15, so device 14 is missing.
    EXPECT_EQ(getDevIdListByProcessId({{3011, 15}, {3012, 15}}, devices), rc::Ok);
    EXPECT_EQ(devices, (std::list<u32>{12, 13}));
    EXPECT_EQ(getDevIdListByProcessId({}, devices), rc::NoRows);
}

TEST_P(Collections, CanBeChanged) {
    using enum _enCollectionModifyOpFlag;
    const std::string resId = "NE=12,PORT=1";
    _stPMCollectionInfo one = collection(resId);
    store({kept(one), kept(collection("other"))});

    // Everything is changed at once, so that each update below shows which columns its flag writes
    // and which it leaves alone.
    one.uTmplID = 5;
    one.uScheduleID = 6;
    one.uMonitorStatus = Ended;
    one.oPMRes.strResName = "it's new";
    EXPECT_EQ(updateCollectionInfo({kept(one)}, failed, Template), rc::Ok);
    EXPECT_EQ(stored("MONITOR_TMPL_ID"), "5");
    // The template flag must not store the new schedule, although the record contains it.
    EXPECT_EQ(stored("SCHEDULE_ID"), "1");
    EXPECT_EQ(updateCollectionInfo({kept(one)}, failed, PlanChanged), rc::Ok);
    EXPECT_EQ(stored("SCHEDULE_ID"), "6");
    // Changing the plan also writes the status, here 3 for Ended.
    EXPECT_EQ(stored("MONITOR_STATUS"), "3");
    EXPECT_EQ(updateCollectionInfo({kept(one)}, failed, Resource), rc::Ok);
    // The apostrophe checks that a name with a quote gets through the statement unchanged.
    EXPECT_EQ(stored("RES_NAME"), "it's new");
    EXPECT_EQ(updateCollectionInfo({kept(one)}, failed, _enCollectionModifyOpFlag(6)), rc::Ok);

    // The stored number depends on the instance as well as the status. Suspended is 2 for instance
    // 0 but 23 for instance 2, where Ended gives 23 too.
    struct {
        u16 qdvsInstance;
        EnCollectionStatus status;
        std::string stored;
    } const cases[] = {{0, Suspended, "2"}, {1, PartlyMonitoring, "20"}, {2, Suspended, "23"},
                       {2, Ended, "23"},    {2, Monitoring, "22"},       {2, NotStarted, "24"}};
    for (const auto& [qdvsInstance, status, expected] : cases) {
        one.usQDVSInstance = qdvsInstance;
        EXPECT_EQ(updateCollectionStatus({kept(one)}, failed, status), rc::Ok);
        EXPECT_EQ(stored("MONITOR_STATUS"), expected);
    }
    one.usQDVSInstance = 0;
    one.uMonitorStatus = Suspended;
    EXPECT_EQ(setQDVSCollection({kept(one)}), rc::Ok);
    // A collection that was suspended here gets 13, and the other collection must keep its status.
    EXPECT_EQ(stored("MONITOR_STATUS"), "13");
    EXPECT_EQ(stored("MONITOR_STATUS", "RES_ID = 'other'"), "1");

    one.usQDVSInstance = 2; // was also collected here, but isn't now
    EXPECT_EQ(setQDVSCollection({kept(one)}), rc::Ok);
    EXPECT_EQ(stored("MONITOR_STATUS"), "23");
    one.uMonitorStatus = Ended;
    EXPECT_EQ(setQDVSCollection({kept(one)}), rc::Ok);
    // An ended collection falls back to the plain status 3, whereas updateCollectionStatus stores
    // 23 for the same instance and status.
    EXPECT_EQ(stored("MONITOR_STATUS"), "3");
}

TEST_P(Collections, ChangeWithTheirResourcesAndDevices) {
    // The collections belong to the test's own process id, since the update of the MIB indexes is
    // called without a collector.
    const u16 self = ZarvoGetProcId();
    _stPMCollectionInfo fixed = collection("d", 13), traffic = collection("e", 13);
    // These two differ from "c" in one value each, the sub type or the indicator group. They must
    // be updated all the same, because this process is not the SNMP collector.
    fixed.oPMRes.nSubType = 2;
    traffic.oCollectionIndex.ulIndiGroupID = 7301;
    store({kept(collection("a")), kept(collection("b")), kept(collection("c", 13)), kept(fixed), kept(traffic)}, self,
          1);
    // A second table with the index of "b". The same call has to change it from 4 to 6.
    installation.run("INSERT INTO PMS_KSL8_RES_INFO VALUES (12, 'task', '4', 0, 0, 'b')");
    // The last two numbers select the type and sub type. "a" is stored with sub type 4, so 3
    // doesn't match it; 0 accepts any sub type, and -1 accepts any type.
    EXPECT_EQ(updateResMibIndex(
                  {{"a", "5", 6, 3}, {"b", "6", 6, 0}, {"c", "7", -1, -1}, {"d", "8", -1, -1}, {"e", "9", -1, -1}}),
              rc::Ok);
    EXPECT_EQ(stored("MIB_INDEX", "RES_ID = 'a'"), "4"); // a different sub type
    EXPECT_EQ(stored("MIB_INDEX", "RES_ID = 'b'"), "6");
    EXPECT_EQ(stored("MIB_INDEX", "RES_ID = 'c'"), "7"); // of any type
    EXPECT_EQ(stored("COUNT(*)", "RES_ID IN ('d', 'e') AND MIB_INDEX IN ('8', '9')"), "2")
        << "only those of the SNMP collector keep theirs";
    EXPECT_EQ(installation.value("SELECT MIB_INDEX FROM PMS_KSL8_RES_INFO"), "6");

    if (GetParam() == Database::Sqlite) { // a large collector has no time to read all its collections for each resource
        dao::CSqlSession session;
        std::string update;
        // Gets the text of the statement with its parameters filled in, so that SQLite can be
        // asked how it would run it.
        session.JoinAnySql_Impl("CDBConfigReaderInterfaceDAO::updateResMibIndex__WrapSql_1",
                                {{"resources", StResMibIndex{"a", "5", 6, 3}}, {"procId", 3011}}, update);
        dao::CCursorTable plan;
        session.ExecSql_OnlyForFrame("plan", dao::SQL_SELECT, "EXPLAIN QUERY PLAN " + update, dao::no_param, &plan);
        ASSERT_TRUE(plan.FetchNextRow());
        // SQLite shows the columns it searches an index by in parentheses. RES_ID in first place
        // means that it goes straight to the resource instead of reading all rows of the
        // collector.
        EXPECT_THAT(plan["detail"].as<std::string>(), testing::HasSubstr("(RES_ID=?"));
    }

    // Moves the collections of device 12, which are "a" and "b", to another collector. Those of
    // device 13 stay, hence the count of 2.
    EXPECT_EQ(updateCollectionResIdForNEId({0, 12, 3012, 9}, 1), rc::Ok);
    EXPECT_EQ(stored("COUNT(*)", "PROC_ID = 3012 AND PROC_HANDLE = 9"), "2");

    const refl::CDateTime time(2026, 1, 31, 10, 15, 0, 0, true);
    // Both records belong to the same resource and device, so only the time can decide which of
    // them is deleted.
    installation.run(
        "INSERT INTO PMS_MISSING_DATA VALUES (12, 'a', '2026-01-31 10:15:00'), (12, 'a', '2026-01-31 10:30:00')");
    EXPECT_EQ(deleteMissingRecords("a", 12, time), rc::Ok);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_MISSING_DATA"), "1");
}

TEST_P(Collections, AFailureIsReportedAndDoesNotAffectOthers) {
    const CollectionList all{kept(collection("a")), kept(collection("b")), kept(collection("c"))};
    store(all);
    CollectionList changed;
    for (const CollectionPtr& one : all) {
        _stPMCollectionInfo copy = *one;
        copy.uScheduleID = 6;
        // The rejected collection is the middle one, so that "c" shows whether the update goes on
        // after a failure.
        if (copy.oPMRes.strResID == "b") copy.varEndTime = refl::CDateTime::Null(); // rejected
        changed.push_back(kept(copy));
    }
    EXPECT_EQ(updateCollectionInfo(changed, failed, _enCollectionModifyOpFlag::PlanChanged), rc::QueryFailed);
    // The pointers are compared, not the contents, so the list must contain the very object that
    // was passed in.
    EXPECT_EQ(failed, CollectionList{*std::next(changed.begin())});
    // "a" and "c" are stored although the call as a whole reports a failure.
    EXPECT_EQ(stored("COUNT(*)", "SCHEDULE_ID = 6"), "2");

    // Without the table each statement on it fails. The functions must report this as QueryFailed
    // and not as an empty result.
    installation.run("DROP TABLE PMS_COLLECTION");
    CollectionList list;
    CollectionPtr one;
    const structCollectionIndex& key = all.front()->oCollectionIndex;
    EXPECT_EQ(getCollectionList(3011, 15, list), rc::QueryFailed);
    EXPECT_EQ(getCustomCollectionList(3011, 15, list, 15), rc::QueryFailed);
    EXPECT_EQ(getCollectionbyNElst(3011, {12, 13}, list), rc::QueryFailed);
    EXPECT_EQ(getCollectionForBulkTaskByCollIndex(3011, 15, key, one), rc::QueryFailed);
    EXPECT_EQ(getQDVSCollByCollectionIndex(3011, 15, key, list), rc::QueryFailed);
    EXPECT_EQ(setQDVSCollection(all), rc::QueryFailed);
    EXPECT_EQ(updateResMibIndex({{"a", "5", 6, 3}}), rc::QueryFailed);
    // Still contains "b" from the update above, while the comparison below expects just the
    // collections of this deletion.
    failed.clear();
    EXPECT_EQ(deleteCollectionInfo(all, failed), rc::QueryFailed);
    // One failure doesn't end the deletion early: each collection is tried and reported, in the
    // order given.
    EXPECT_EQ(failed, all);
}
