// The registry of collections: entries by key, and halves that are merged and split.
#include "common/constants.h"
#include "dbgate/testing/installation.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collection_tasks/request_records.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

using enum EnCollectionType;
using enum EnCollectionStatus;

namespace {

_stPMCollectionInfo collection(EnCollectionType type, const std::string& resId = "A") {
    _stPMCollectionInfo one{.varStartTime = MIN_VARDBDATE, .varEndTime = MAX_VARDBDATE};
    one.oCollectionIndex = {.strResID = resId, .ulGranularity = 15, .ulIndiGroupID = 7, .enColType = type};
    one.oPMRes = {.strResID = resId, .strMibIndex = type == Tca ? "old" : "5", .uNeID = 12};
    if (type != Tca) one.uTmplID = 1;
    if (type != Data) one.uTCATmplID = 2;
    if (type == Tca) one.uMonitorStatus = NotStarted, one.uTCAMonitorStatus = Suspended;
    return one;
}

class Registry : public testing::Test {
protected:
    u32 insert(const _stPMCollectionInfo& one) {
        std::list<CollectionRef> known;
        return registry.insertCollection({std::make_shared<CSharedRecord<_stPMCollectionInfo>>(one)}, known);
    }
    // "type data-template/threshold-template MIB-index" of each entry of the device.
    std::vector<std::string> entries() {
        std::vector<std::string> texts;
        for (const CollectionPtr& part : registry.getCollectionListForDev(12))
            texts.push_back(std::to_string(int(part->oCollectionIndex.enColType)) + ' ' +
                            std::to_string(part->uTmplID) + '/' + std::to_string(part->uTCATmplID) + ' ' +
                            part->oPMRes.strMibIndex);
        return texts;
    }
    CMonitoringCollTaskMgr registry;
};
using Entries = std::vector<std::string>;

} // namespace

TEST_F(Registry, HalvesWithTheSamePlanAreMerged) {
    for (const auto& [first, second] : {std::pair{Data, Tca}, std::pair{Tca, Data}}) {
        EXPECT_EQ(insert(collection(first)), rc::Ok);
        EXPECT_EQ(insert(collection(second)), rc::CollectionsMerged);
        EXPECT_EQ(entries(), (Entries{"0 1/2 5", "1 1/2 5"}));
        EXPECT_EQ(insert(collection(second)), rc::CollectionExists);

        _stPMCollectionInfo merged;
        EXPECT_EQ(registry.getCollectionInfo(collection(first), merged), rc::Ok);
        EXPECT_EQ(merged.uMonitorStatus, Monitoring);
        EXPECT_EQ(merged.uTCAMonitorStatus, Suspended) << "copied with its template";

        registry.deleteCollection(collection(Data).oCollectionIndex);
        EXPECT_EQ(entries(), (Entries{"1 0/2 5"}));
        registry.deleteCollection(collection(Data).oCollectionIndex);
        EXPECT_EQ(entries().size(), 1u) << "the request names the other half";
        registry.deleteCollection(collection(Tca).oCollectionIndex);
        EXPECT_EQ(entries(), Entries());
    }
}

TEST_F(Registry, ThresholdsAreAddedToACollectionForBoth) {
    _stPMCollectionInfo both = collection(DataAndTca);
    both.uTCATmplID = 0;
    EXPECT_EQ(insert(both), rc::Ok);
    EXPECT_FALSE(registry.isRegistered(both.oCollectionIndex, Tca));
    EXPECT_EQ(insert(collection(Tca)), rc::CollectionsMerged);
    EXPECT_EQ(entries(), (Entries{"0 1/2 5", "1 1/2 5"}));
    EXPECT_TRUE(registry.isRegistered(both.oCollectionIndex, Tca));
    EXPECT_EQ(insert(collection(Tca)), rc::CollectionExists);
}

TEST_F(Registry, HalvesAreSplitAndMergedAgain) {
    _stPMCollectionInfo other = collection(Tca);
    other.uScheduleID = 3;
    EXPECT_EQ(insert(collection(Data)), rc::Ok);
    EXPECT_EQ(insert(other), rc::Ok) << "as they were before a restart";
    EXPECT_FALSE(registry.mergeCollection(other.oCollectionIndex));
    EXPECT_EQ(entries(), (Entries{"0 1/0 5", "1 0/2 old"}));
    registry.deleteCollection(other.oCollectionIndex);

    EXPECT_EQ(insert(collection(Tca)), rc::CollectionsMerged);
    CollectionRef separated;
    ASSERT_TRUE(registry.splitCollection(other, separated));
    EXPECT_EQ(separated->get()->uScheduleID, 3u);
    EXPECT_EQ(entries(), (Entries{"0 1/0 5", "1 0/2 5"}));
    EXPECT_FALSE(registry.splitCollection(other, separated));
    separated->change([](auto& record) { record.uScheduleID = 0; });
    EXPECT_TRUE(registry.mergeCollection(collection(Data).oCollectionIndex));
    EXPECT_EQ(entries(), (Entries{"0 1/2 5", "1 1/2 5"}));
}

TEST_F(Registry, ChangesApplyToEveryEntryOfAResource) {
    _stPMCollectionInfo fixed = collection(Data, "B");
    fixed.oPMRes.nSubType = 2;
    _stPMCollectionInfo traffic = collection(Data, "0");
    traffic.oCollectionIndex.ulIndiGroupID = 7301;
    traffic.uTmplID = 8;
    for (const auto& one : {collection(DataAndTca), fixed, traffic}) EXPECT_EQ(insert(one), rc::Ok);
    EXPECT_EQ(registry.updateResMibIndex({{"A", "9"}, {"B", "9"}, {"C", "9"}, {"0", "9"}}), rc::NotRegistered);
    EXPECT_EQ(entries(), (Entries{"0 1/2 9", "1 1/2 9", "0 1/0 5", "0 8/0 5"}));
    std::string resId;
    EXPECT_EQ(registry.getResourceID("5", resId), rc::Ok);
    EXPECT_EQ(resId, "B") << "its key comes first, because of the indicator group";

    const auto listOf = [](const _stPMCollectionInfo& one) {
        return CollectionList{std::make_shared<_stPMCollectionInfo>(one)};
    };
    const TestInstallation installation;
    CollectionList notFound;
    EXPECT_EQ(registry.updateCollTmplId(listOf(collection(Data)), notFound, 2, 8), rc::Ok);
    EXPECT_EQ(entries().front(), "0 8/8 9");
    EXPECT_EQ(registry.updateCollTmplId(listOf(collection(Tca)), notFound, 8, 2), rc::Ok);
    EXPECT_EQ(entries().front(), "0 8/2 9") << "the data collection keeps its template";
    EXPECT_EQ(registry.updateCollTmplId(listOf(collection(Data, "C")), notFound, 2, 8), rc::NotRegistered);
    EXPECT_EQ(registry.updateCollResourceInfo(listOf(collection(Data, "C")), notFound), rc::NotRegistered);
    EXPECT_EQ(notFound.size(), 2u);

    registry.updateCollectionHaapTrafficLimit(8, 1e30L);
    EXPECT_EQ(entries(),
              (Entries{"0 8/2 9", "1 8/2 9", "0 1/0 5", "0 8/0 /<TRAFFIC_LIMIT>=4294967295/<GRANULARITY>=5"}))
        << "the template's other collections keep their MIB index";
    EXPECT_EQ(haapPlaceholderValues(std::numeric_limits<long double>::quiet_NaN()),
              "/<TRAFFIC_LIMIT>=0/<GRANULARITY>=5");
}

// Collections of the remote system are only in the database.
TEST_F(Registry, FindsExportedCollectionsInTheDatabase) {
    const TestInstallation installation;
    g_nSnmpColProcHandle = 15;
    _stPMCollectionInfo exported = collection(Data), found;
    exported.usQDVSInstance = 1;
    std::string mibIndex;
    EXPECT_EQ(registry.getCollectionInfo(exported, found), rc::QueryFailed);
    EXPECT_EQ(registry.getMibIndex(exported, mibIndex), rc::QueryFailed);
    installation.run(
        "INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MIB_INDEX, "
        "MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE) VALUES "
        "('A', 7, 15, 0, 12, '77', 4, 0, 11, '2026-01-01 00:00:00', '2036-01-01 00:00:00', 3011, 15)");
    EXPECT_EQ(registry.getCollectionInfo(exported, found), rc::Ok);
    EXPECT_EQ(found.uTmplID, 4u);
    EXPECT_EQ(registry.getMibIndex(exported, mibIndex), rc::Ok);
    EXPECT_EQ(mibIndex, "77");
}

TEST(CollectorQueries, UseTheBestMatchingRow) {
    const TestInstallation installation;
    installation.run("INSERT INTO TDT_NE_MGR_INDI_GROUP (INDICATOR_GRP_ID, DEV_TYPE_ID, VERSION_IDS, OS_VERSION, "
                     "PRIORITY, UFIRSTVALUE, USECONDVALUE, NE_INDICATOR_GRP_ID, PERIOD_LIST, EXTRA_TEXT) VALUES "
                     "(7, 100, '', '', 5, 1, 1, 71, '15,30', 'x'), (7, 100, '', 'V1', 9, 1, 1, 72, '', ''), "
                     "(7, 100, '', 'V9', 20, 1, 1, 73, '5', '')");
    std::shared_ptr<const StNeMgrInfo> info;
    auto& queries = CSnmpCollDBEngine::getInstance();
    const _stDevVersion device{.usDevTypeID = 100, .nDevVersionID = 1, .strDevDetailVersion = "V1"};
    EXPECT_EQ(queries.getINeMgrInfoByIndiGrpID(7, device, info), rc::Ok);
    EXPECT_EQ(info->uNeIndiGroupID, 72u);
    EXPECT_EQ(info->strPeriodList, "15,30");
    EXPECT_EQ(queries.getINeMgrInfoByIndiGrpID(8, device, info), rc::NoRows);
}

TEST(Requests, ClocksAreMeasuredEvery15Minutes) {
    const TestInstallation installation;
    installation.run("INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, BITS_TYPE)"
                     " VALUES (912, 100, 'Clock', 1)");
    qPMSServerCollector::QAsnCreateCollectionReq request;
    for (const int period : {15, 30}) {
        auto& config = request.collectionList.Append();
        config.collectionIndex.indiGrpID = 912;
        config.collectionIndex.period = period;
        config.dataTemplateInfo.getOrCreate().templateID = 1;
        config.perfResourceInfo.resExtAttrList.getOrCreate().push_back({{}, "MIB_INDEX", "1"});
    }
    const RequestRecords records = getCollectionListFromReqObj(request, {});
    ASSERT_EQ(records.collections.size(), 1u);
    EXPECT_EQ(records.collections.front()->oCollectionIndex.ulGranularity, 15u);
    EXPECT_EQ(records.code, rc::PeriodNotSet);
}
