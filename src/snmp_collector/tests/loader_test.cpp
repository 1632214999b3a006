// Loading the stored collections, and the missed periods that a device has stored.
#include "dbgate/testing/installation.h"
#include "pm_common/clock.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"
#include "snmp_collector/schedule/CSnmpMendInfoPara.h"
#include "snmp_collector/schedule/CSnmpStaticMendTask.h"
#include "zarvo_taskmgr/hand_over.h"

#include <gtest/gtest.h>
#include <thread>

using namespace std::chrono_literals;

TEST(Loader, CreatesGroupsAndEndsExpiredCollections) {
    const auto running = std::make_shared<_stPMCollectionInfo>(_stPMCollectionInfo{.varEndTime = MAX_VARDBDATE});
    const auto over = std::make_shared<_stPMCollectionInfo>(_stPMCollectionInfo{.varEndTime = MIN_VARDBDATE});
    CollectionList collections(CSnmpCollectionLoader::kGroup, running);
    EXPECT_EQ(CSnmpCollectionLoader::makeGroupOfCollList(collections).size(), 1u);
    collections.push_back(over);
    const auto groups = CSnmpCollectionLoader::makeGroupOfCollList(collections);
    ASSERT_EQ(groups.size(), 2u);
    EXPECT_EQ(groups.front().front()->uMonitorStatus, EnCollectionStatus::Monitoring);
    EXPECT_EQ(groups.back().front()->uMonitorStatus, EnCollectionStatus::Ended);
}

// Commands are refused until the stored collections could be read.
TEST(Loader, AFailedQueryIsNotAnEmptyResult) {
    const TestInstallation installation;
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    registry.setInitialized(false);
    g_nSnmpColProcHandle = 15;
    installation.run("ALTER TABLE PMS_COLLECTION RENAME TO AWAY");
    EXPECT_EQ(CSnmpCollectionLoader::createAllCollectionInfo(), rc::QueryFailed);
    EXPECT_FALSE(registry.isInitialized());
    installation.run("ALTER TABLE AWAY RENAME TO PMS_COLLECTION");
    EXPECT_EQ(CSnmpCollectionLoader::createAllCollectionInfo(), rc::Ok);
    EXPECT_TRUE(registry.isInitialized());
}

namespace {

refl::CDateTime on(int day, int hour, int minute) { return {2026, 6, day, hour, minute}; } // 1: a Monday

} // namespace

TEST(Mending, CountsThePeriodsInTheSchedule) {
    const struct {
        int type;
        const char* days;
        std::list<std::string> segments;
        refl::CDateTime time;
        bool isInside;
    } cases[] = {
        {0, "", {"08:00,10:00", "22:00,06:00"}, on(1, 23, 30), true},
        {0, "", {"08:00,10:00", "22:00,06:00"}, on(1, 5, 59), true},
        {0, "", {"08:00,10:00", "22:00,06:00"}, on(1, 12, 0), false},
        {0, "", {"08:00,08:00"}, on(1, 12, 0), true},
        {0, "", {}, on(1, 12, 0), false},
        {1, "1,7", {"00:00,23:59"}, on(7, 12, 0), true},
        {1, "1,7", {"00:00,23:59"}, on(2, 12, 0), false},
        {1, "", {"00:00,23:59"}, on(1, 12, 0), false},
        {2, "7", {"00:00,23:59"}, on(7, 12, 0), true},
        {2, "7", {"00:00,23:59"}, on(17, 12, 0), false},
    };
    for (const auto& c : cases) {
        CSnmpMendInfoPara mend;
        mend.nScheduleType = c.type;
        mend.strDayString = c.days;
        mend.lstTimeSegment = c.segments;
        EXPECT_EQ(mend.InTimeSegment(c.time), c.isInside) << &c - cases;
        mend.varTaskStartTime = c.time + 1min;
        EXPECT_FALSE(mend.InTimeSegment(c.time)) << "before its begin";
    }

    CSnmpMendInfoPara mend;
    mend.lstTimeSegment = {"00:00,23:59"};
    mend.varLastRecordTime = on(1, 10, 0);
    for (const auto& [time, missed] :
         {std::pair{on(1, 10, 29), 0}, std::pair{on(1, 11, 29), 3}, std::pair{on(1, 11, 29), 0}}) {
        mend.varLatestRecordTime = time;
        mend.computeMendCount();
        int index = 0;
        while (mend.hasMoreToMend()) EXPECT_EQ(mend.nextMendIndex(), ++index);
        EXPECT_EQ(index, missed);
    }
}

TEST(Mending, DeletesAPeriodOnCommand) {
    const TestInstallation installation;
    installation.run("INSERT INTO PMS_MISSING_DATA VALUES (12, 'A', '2026-06-01 10:00:00'), "
                     "(12, 'A', '2026-06-01 10:15:00')");
    const auto record = std::make_shared<StMendRecord>(12, "A", refl::CDateTime(2026, 6, 1, 10, 0, 0, 0, true));
    ZarvoCmdMSG message(31543, {}, HandOverTable::put(record, typeid(StMendRecord)));
    CSnmpStaticMendTask(nullptr, "mend").ZarvoTaskCmdResp(0, &message);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_MISSING_DATA"), "1");
}
