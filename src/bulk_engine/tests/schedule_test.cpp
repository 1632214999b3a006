// When collections are due, and what their adapters then receive.
#include "bulk_device.h"
#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "bulk_engine/scheduling/CBulkTimerHandler.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "bulk_engine/scheduling/next_period.h"
#include "dbgate/testing/postgresql_server.h"
#include "device_info/polling/device_mgmt.h"
#include "messages/commands.h"
#include "messages/qpmsreschange.h"
#include "pm_common/settings.h"
#include "pm_common/tests/server_zone.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

#include <condition_variable>
#include <fstream>
#include <future>
#include <numeric>

using refl::CDateTime;

namespace {

// The text must hold all five numbers in this order, because the result of sscanf isn't examined.
// The last argument of the constructor marks the time as UTC, as the tables below use it.
CDateTime at(const char* text) { // "2026-05-04 10:07"
    int year, month, day, hour, minute;
    std::sscanf(text, "%d-%d-%d %d:%d", &year, &month, &day, &hour, &minute);
    return {year, month, day, hour, minute, 0, 0, true};
}

// With the defaults a policy covers the whole day. In the cases below, type 0 has no list of days,
// type 1 lists days of the week (1 is Monday) and type 2 lists days of the month.
stSchedulePolicyInfo policy(int type, std::list<int> days, const char* begin = "00:00", const char* end = "23:59") {
    stSchedulePolicyInfo policy{.nScheduleType = type, .lstDays = std::move(days)};
    policy.arrTimeSegment[0] = {begin, end};
    return policy;
}

} // namespace

TEST(BulkTimer, BeginsAtAQuarterOfAnHourAndFiveMinutes) {
    // The ticks fall on minutes 5, 20, 35 and 50. At 10:06:00 the next one is 10:20:00, which is
    // 840 seconds away; at 10:05:00 the tick is due at once, so the wait is 0 and not 900.
    for (const auto& [minute, second, wait] :
         {std::tuple{0, 0, 300}, {4, 30, 30}, {5, 0, 0}, {6, 0, 840}, {7, 30, 750}, {19, 59, 1}})
        EXPECT_EQ(secondsToFirstTick(CDateTime(2026, 5, 4, 10, minute, second)), wait) << minute << ':' << second;
}

TEST(NextPeriod, FollowsThePolicy) {
    // Cases take turns in what limits the result: the period, the hours of the policy, its days,
    // or the start. A week is counted from the start: from Wednesday, 8 April, four weeks lead to
    // 6 May.
    const auto always = policy(0, {}), office = policy(0, {}, "08:00", "18:00");
    const struct {
        stSchedulePolicyInfo policy;
        u32 period;
        const char *start, *now, *next;
    } cases[] = {
        // 4 May 2026 is a Monday
        {always, 15, "2020-01-01 00:00", "2026-05-04 10:07", "2026-05-04 10:15"},
        {always, 15, "2020-01-01 00:00", "2026-05-04 10:15", "2026-05-04 10:30"},
        {always, 15, "2020-01-01 00:00", "2026-05-04 23:50", "2026-05-05 00:00"},
        {always, 1440, "2020-01-01 00:00", "2026-05-04 10:07", "2026-05-05 00:00"},
        {office, 60, "2020-01-01 00:00", "2026-05-04 07:10", "2026-05-04 08:00"},
        {office, 60, "2020-01-01 00:00", "2026-05-04 18:30", "2026-05-05 08:00"},
        {policy(0, {}, "08:10", "18:00"), 15, "2020-01-01 00:00", "2026-05-04 07:10", "2026-05-04 08:15"},
        {policy(0, {}, "08:10", "18:00"), 1440, "2020-01-01 00:00", "2026-05-04 07:10", "2026-05-05 08:10"},
        {always, 10080, "2026-04-06 00:00", "2026-05-04 10:07", "2026-05-11 00:00"},
        {always, 10080, "2026-04-08 00:00", "2026-05-04 10:07", "2026-05-06 00:00"},
        {policy(1, {1}, "08:00", "18:00"), 60, "2020-01-01 00:00", "2026-05-04 18:30", "2026-05-11 08:00"},
        {policy(1, {5, 3}), 60, "2020-01-01 00:00", "2026-05-04 18:30", "2026-05-06 00:00"},
        {policy(2, {31}), 60, "2020-01-01 00:00", "2026-04-04 18:30", "2026-05-01 00:00"},
        {policy(2, {15}), 60, "2020-01-01 00:00", "2026-12-20 18:30", "2027-01-01 00:00"},
        {policy(2, {15, 20}), 60, "2020-01-01 00:00", "2026-12-15 23:30", "2026-12-20 00:00"},
        // not started yet
        {office, 60, "2026-06-01 15:00", "2026-05-04 10:07", "2026-06-01 08:00"},
        {always, 60, "2026-05-04 15:00", "2026-05-04 10:07", "2026-05-04 15:00"},
    };
    // The result is later than now even if now is itself a boundary, so 10:15 gives 10:30. Hours
    // that begin between two boundaries are rounded up, from 08:10 to 08:15 for 15 minutes. If a
    // month has no listed day left, the first of the next month is expected, although that day
    // isn't in the list.
    for (const auto& [schedule, period, start, now, next] : cases)
        EXPECT_EQ(calculateNextPeriod(schedule, period, at(start), at(now)).AsString("%Y-%m-%d %H:%M", true), next)
            << period << " from " << now;
}

// Hours follow the device's clock, which is half an hour ahead.
TEST_F(BulkDevice, IsDueByItsOwnClock) {
    installation.run("UPDATE INV_DEVICE SET TIME_ZONE = 'XXX-00:30' WHERE DEV_ID = 12");
    const CDateTime now(2026, 5, 4, 10, 7, 0, 0, true);
    // The zone was changed in the database just now, so it is read again before the periods are
    // calculated.
    NextPeriods::readZones({12});
    NextPeriods periods(now, {12});
    _stPMCollectionInfo record = *collection(1);
    record.oCollectionIndex.ulGranularity = 60;
    // 10:07 UTC is 10:37 for the device. Its next full hour is 11:00, which is 10:30 UTC.
    EXPECT_EQ(periods.getNextPeriod(StScheduleKey(record)).AsString("%H:%M", true), "10:30");
    record.oCollectionIndex.ulGranularity = 1440;
    // A daily period ends at midnight on the server's clock instead, hence the output in local
    // time. The device's own midnight would be 23:30 UTC on the 4th.
    EXPECT_EQ(periods.getNextPeriod(StScheduleKey(record)).AsString("%d %H:%M", false), "05 00:00");
}

// On the days when daylight saving begins and ends. All times are in UTC.
TEST_F(BulkDevice, IsDueWhenClocksAreChanged) {
    // In the second zone the clock jumps from 0:00 to 1:00 on the first Sunday in September, so
    // that midnight never appears on it. The period is then expected at the moment of the jump,
    // 04:00 UTC.
    constexpr const char *utc = "UTC0", *atMidnight = "AAA4BBB,M9.1.0/0,M4.1.0/0";
    const struct {
        const char *server, *device;
        u32 period;
        const char *now, *next;
    } cases[] = {
        {kBerlin, kBerlin, 60, "2026-03-29 00:30", "2026-03-29 01:00"}, // 2:00 and 3:00 are the same time
        {kBerlin, kBerlin, 15, "2026-10-25 00:45", "2026-10-25 01:00"}, // 2:00 for the second time
        {kBerlin, kBerlin, 60, "2026-10-25 01:10", "2026-10-25 02:00"},
        {kBerlin, utc, 15, "2026-03-29 01:45", "2026-03-29 02:00"}, // the server's clock skips it
        {kBerlin, utc, 15, "2026-10-25 02:50", "2026-10-25 03:00"},
        {utc, kBerlin, 10080, "2026-03-28 12:00", "2026-03-30 22:00"}, // from Monday to Tuesday in that zone
        {kBerlin, utc, 360, "2026-03-28 23:00", "2026-03-29 04:00"},   // at 6:00 on the server's clock
        {kBerlin, utc, 360, "2026-10-24 22:00", "2026-10-25 05:00"},
        {kBerlin, utc, 1440, "2026-03-29 08:00", "2026-03-29 22:00"},
        {kBerlin, utc, 1440, "2026-10-25 08:00", "2026-10-25 23:00"},
        {atMidnight, utc, 1440, "2026-09-05 16:00", "2026-09-06 04:00"}, // a day without 0:00
    };
    // Berlin is two hours ahead of UTC in summer and one in winter. Six hours on the server's
    // clock can therefore last five or seven: from 23:00 UTC on 28 March (0:00) to 04:00 (6:00),
    // and from 22:00 UTC on 24 October (0:00) to 05:00 (6:00). Periods of 360 and 1440 minutes
    // follow the server's zone here, while the weekly one follows the device's.
    for (const auto& [server, device, period, now, next] : cases) {
        // The zone applies to one case only, as the object ends with the iteration.
        const ServerZone zone(server);
        installation.run("UPDATE INV_DEVICE SET TIME_ZONE = '" + std::string(device) + "' WHERE DEV_ID = 12");
        _stPMCollectionInfo record = *collection(1);
        record.varStartTime = at("2020-01-06 23:00"); // a Monday; Tuesday in Berlin
        record.oCollectionIndex.ulGranularity = period;
        // This has to follow the UPDATE in each iteration, or the zone of the previous case could
        // be used.
        NextPeriods::readZones({12});
        EXPECT_EQ(NextPeriods(at(now), {12}).getNextPeriod(StScheduleKey(record)).AsString("%Y-%m-%d %H:%M", true),
                  next)
            << period << " from " << now << " on " << device;
    }
}

// One collection is followed through a day of ticks. The steps build on each other: each call of
// callsAt moves the clock and leaves the schedule in the state from which the next one starts, so
// they can't be reordered.
TEST_F(BulkDevice, IsAskedForItsDataWhenTheyAreDue) {
    FixedClock clock(CDateTime(2026, 5, 4, 10, 7));
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    // The lambda refers to this variable, so assigning to it later changes the directory that is
    // expected from then on.
    std::string uploads = "/upload/pm/";
    // Returns what the adapter was asked at that time, as operation and ports, for example
    // "getPerfData 1 2 3" if one task holds three collections. Tasks with different ports would
    // give separate entries, joined without a separator.
    const auto callsAt = [&](int hour, int minute) {
        clock.time = CDateTime(2026, 5, 4, hour, minute);
        schedule.processCurrentTimer(clock.time);
        // The calls are made by workers, so they must be finished before the adapter's record is
        // taken.
        schedule.finishCalls();
        std::set<std::string> calls; // from several workers
        for (const auto& [operation, tasks] : adapter().takeCalls())
            for (const CollectTaskPtr& task : tasks) {
                // Sorted, so that the text doesn't depend on the order of the collections in a
                // task.
                std::set<std::string> ports;
                for (const CollectionPtr& each : task->lstCollection) ports.insert(' ' + each->oPMRes.strMibIndex);
                calls.insert(operation + std::accumulate(ports.begin(), ports.end(), std::string()));
                EXPECT_EQ(task->oXFtpConfig.strBaseDir, uploads);
            }
        return std::accumulate(calls.begin(), calls.end(), std::string());
    };
    // A copy, so that the end is set for this collection alone and not for the object the fixture
    // returned.
    auto ending = std::make_shared<_stPMCollectionInfo>(*collection(3));
    ending->varEndTime = CDateTime(2026, 5, 4, 12, 20);
    const CollectionPtr first = collection(1), second = collection(2);
    enter({first, second, ending});
    EXPECT_EQ(callsAt(10, 14), "");
    EXPECT_EQ(callsAt(10, 15), "getPerfData 1 2 3");
    EXPECT_EQ(callsAt(10, 16), "");
    CCollectTaskInfo::getInstance()->removeCollections({second});
    // The periods from 10:30 to 12:00 have passed since the last tick. Port 2 is no longer asked
    // for, since it has been removed.
    EXPECT_EQ(callsAt(12, 10), "getPerfData 1 3") << "once for all that were missed";
    // Only suspending fails, with an error for the collection concerned; requests for data still
    // succeed.
    adapter().answer = [](const std::string& operation, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
        if (operation != "suspend") return u32{rc::Ok};
        errors.insert({(*tasks.begin())->lstCollection.front()->oCollectionIndex, rc::DeviceOffline});
        return u32{rc::DeviceOffline};
    };
    // The period of 12:15 and the end at 12:20 both lie before this tick, so the last data are
    // requested as well as the suspension.
    EXPECT_EQ(callsAt(12, 21), "getPerfData 1 3suspend 3") << "its end comes with this tick";
    adapter().answer = nullptr;
    EXPECT_EQ(callsAt(12, 22), "");
    // The failed suspension isn't repeated a minute later but with the next period, 12:30. Until
    // it succeeds, port 3 is still asked for its data; at 12:45 only port 1 is left.
    EXPECT_EQ(callsAt(12, 36), "getPerfData 1 3suspend 3") << "the device was silent";
    std::list<FTPAccountInfo> accounts; // changes take effect in the next period
    ASSERT_EQ(FTPAccountIF::GetFTPAccountInfoByAppName("PM", accounts), 0);
    accounts.front().subDirectory = "new";
    ASSERT_EQ(FTPAccountIF::SetFTPAccountInfo("PM", accounts.front()), 0);
    uploads = "/upload/new/";
    EXPECT_EQ(callsAt(12, 45), "getPerfData 1");
    EXPECT_EQ(callsAt(12, 51), "");
    CPMSnmpDeviceMgmt& polls = *CPMSnmpDeviceMgmt::getInstance();
    polls.addDevPollingStatus(12, DEV_POLL_STATUS_OFFLINE);
    // The period of 13:00 is dropped while the device is offline. At 13:15 there is a single
    // request again.
    EXPECT_EQ(callsAt(13, 0), "") << "it would be waited for in vain";
    polls.addDevPollingStatus(12, DEV_POLL_STATUS_ONLINE);
    EXPECT_EQ(callsAt(13, 15), "getPerfData 1");

    // Calculated afresh from 13:30, the next period would be 13:45 and that of 13:30 would be
    // lost. The change must keep a period that is already due.
    clock.time = CDateTime(2026, 5, 4, 13, 30); // due, but changed before this was noticed
    CCollectTaskInfo::getInstance()->changeCollections(
        {first}, [](_stPMCollectionInfo& record) { record.varEndTime = CDateTime(2036, 1, 1); });
    EXPECT_EQ(callsAt(13, 31), "getPerfData 1");
    // The next period was 13:45 before the clock went back. It has to be calculated again from the
    // earlier time, or the device wouldn't be asked for more than two hours.
    EXPECT_EQ(callsAt(11, 2), "") << "the clock is put right";
    EXPECT_EQ(callsAt(11, 15), "getPerfData 1");
}

TEST_F(BulkDevice, IsAskedForThePeriodThatEndedDuringARestart) {
    const FixedClock clock(CDateTime(2026, 5, 4, 10, 15, 3));
    // Must be set before the collection is entered, because its first period is determined then.
    // Counted from 10:15:03 that would normally be 10:30, and the tick at 10:16:03 would find
    // nothing due.
    COperationHandlerTask::setInitStatus(false);
    enter({collection(1)});
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    schedule.processCurrentTimer(clock.now() + std::chrono::minutes(1));
    schedule.finishCalls();
    EXPECT_EQ(adapter().takeCalls().size(), 1u);
}

TEST_F(BulkDevice, DoesNotDelayTheScheduleDuringACommand) {
    FixedClock clock(CDateTime(2026, 5, 4, 10, 7));
    const auto endOf = [](int port) {
        auto ending = std::make_shared<_stPMCollectionInfo>(*collection(port));
        ending->varEndTime = CDateTime(2026, 5, 4, 10, 10);
        return ending;
    };
    // Kept in a variable because the command refers to this same collection later.
    const CollectionPtr prolonged = endOf(2);
    enter({endOf(1), prolonged});
    // These fix the order: the command takes its turn, the tick is processed, and only then does
    // the command change the collection.
    std::promise<void> begun, ticked;
    // Declared after the promises, so that the thread is joined before they are destroyed.
    std::jthread command([&] {
        const DeviceTurn turn(12);
        begun.set_value();
        // If the tick waited for the device's turn, this signal couldn't come and the wait would
        // fail after 20 seconds.
        EXPECT_EQ(ticked.get_future().wait_for(std::chrono::seconds(20)), std::future_status::ready);
        CCollectTaskInfo::getInstance()->changeCollections(
            {prolonged}, [](_stPMCollectionInfo& record) { record.varEndTime = CDateTime(2036, 1, 1); });
    });
    begun.get_future().wait();
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    clock.time = CDateTime(2026, 5, 4, 10, 11);
    schedule.processCurrentTimer(clock.time);
    ticked.set_value();
    // The suspension can only be completed once the command has given up its turn, so this must
    // come after the signal. What has ended is then judged by the state the command left: port 1
    // ended at 10:10, port 2 no longer does.
    schedule.finishCalls();
    const auto call = adapter().takeCalls().back();
    EXPECT_EQ(call.operation, "suspend");
    EXPECT_EQ((*call.tasks.begin())->lstCollection.size(), 1u) << "the command has prolonged the other one";
}

TEST_F(BulkDevice, GetsLostTasksAndNewNamesWhenDue) {
    FixedClock clock(CDateTime(2026, 5, 4, 10, 7));
    enter({collection(1), collection(2)});
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    // Gives the names in the configurations sent at this tick, each followed by a semicolon, so
    // that a resource without a name still counts: ";;" stands for two. Calls made before the tick
    // are discarded first.
    const auto toldAt = [&](int hour, int minute) { // the resources
        adapter().takeCalls();
        clock.time = CDateTime(2026, 5, 4, hour, minute);
        schedule.processCurrentTimer(clock.time);
        schedule.finishCalls();
        std::string names;
        for (const auto& call : adapter().takeCalls())
            for (const CollectTaskPtr& task : call.tasks)
                for (const CollectionPtr& one : task->lstCollection)
                    if (call.operation == "ApplyConfigOnDevice") names += one->oPMRes.strResName + ';';
        return names;
    };
    EXPECT_EQ(toldAt(10, 15), "");
    adapter().hasLostTasks = true;
    // Both collections are configured again, along with the regular period.
    EXPECT_EQ(toldAt(10, 30), ";;");

    qPMSResChange::QAsnResAttrChangeRpt report;
    auto& renamed = report.changedResAttrList.Append();
    renamed.resID.strFDN = "NE=12,PORT=2";
    renamed.resName = "uplink";
    // The new name is expected at the device with the next period, 10:45.
    CModifyBulkTaskStrategy().modifyResource({cmd::ResourceAttributesChanged, {}, AsnType(report).encoded()});
    // Whatever the operation, the device times out. The name therefore remains to be sent and is
    // repeated at 11:00; after that success, 11:15 has nothing left to send.
    adapter().answer = [](const std::string&, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
        errors.insert({(*tasks.begin())->lstCollection.front()->oCollectionIndex, rc::DeviceTimeout});
        return u32{rc::DeviceTimeout};
    };
    EXPECT_EQ(toldAt(10, 45), "uplink;") << "silent";
    adapter().answer = nullptr;
    EXPECT_EQ(toldAt(11, 0), "uplink;");
    EXPECT_EQ(toldAt(11, 15), "");
}

TEST_F(BulkDevice, GetsItsTemplatesAgainAfterBeingSilentSinceTheStart) {
    FixedClock clock(CDateTime(2026, 5, 4, 10, 7));
    entered = {collection(1)};
    CollectionErrorSet errors;
    EXPECT_EQ(COperationHandlerTask::createCollection(entered, errors, true), rc::Ok);
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    // Each step of 15 minutes passes exactly one period: 10:07 becomes 10:22, then 10:37, 10:52
    // and 11:07. So a result of 0 doesn't mean that nothing was due.
    const auto changesAfter = [&](EnDevPollStatus status) {
        CPMSnmpDeviceMgmt::getInstance()->addDevPollingStatus(12, status);
        adapter().takeCalls();
        clock.time = clock.now() + std::chrono::minutes(15);
        schedule.processCurrentTimer(clock.time);
        schedule.finishCalls();
        return std::ranges::count(adapter().takeCalls(), "ModifyConfigOnDevice 5", &RecordingAdapter::Call::operation);
    };
    EXPECT_EQ(changesAfter(DEV_POLL_STATUS_OFFLINE), 0);
    // The templates missed while the device was offline are sent with the first period in which it
    // is online. A later silence doesn't cause this again.
    EXPECT_EQ(changesAfter(DEV_POLL_STATUS_ONLINE), 1);
    EXPECT_EQ(changesAfter(DEV_POLL_STATUS_OFFLINE), 0);
    EXPECT_EQ(changesAfter(DEV_POLL_STATUS_ONLINE), 0) << "it already has them";
}

// Runs the same fixture on a PostgreSQL server, which a test can freeze. The adapter is looked up
// once during construction, so its calls can be read later without another lookup while the
// database doesn't respond.
class BulkDevicesOnPostgresql : public BulkDevice {
protected:
    BulkDevicesOnPostgresql() : BulkDevice(Database::Postgresql) {}
    RecordingAdapter* const recorder = &adapter();
};

// The NE manager may know a better address for a device. It only answers this after the data of the
// other devices were requested.
TEST_F(BulkDevice, DoesNotDelayOthersWhileItsManagerIsSilent) {
    // Device 14 has a type of its own, with the indicators of type 100 copied so that the same
    // kind of collection can be entered for it.
    installation.run(R"(
        INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'Managed', 'Router');
        INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 1, 'V1');
        INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES
            (14, 101, 1, 'NE-14', '127.0.0.1');
        INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES) VALUES (14, 1, 1161, 8, 5);
        INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
            SELECT 101, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA FROM TDT_DEVICE_TYPE_INDICATOR
             WHERE DEV_TYPE_ID = 100;
        INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, PROTOCOL_TYPE) VALUES (101, 3);
        INSERT INTO PMS_ADAPTER VALUES (101, 2, 'pm_recording_adapter');
        INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (101, 2))");
    ZarvoAppMgr::Destroy(); // its bus belongs to an earlier installation
    std::mutex lock;
    std::condition_variable changed;
    bool isDue = false, areOthersAsked = false;
    std::atomic<int> questions = 0;
    // The handler needs the bus it belongs to, which doesn't exist until the constructor returns.
    // The lock is held until this pointer is set, and the handler takes the lock first.
    MessageBus* toOthers = nullptr;
    std::unique_lock starting(lock); // requests may arrive immediately
    // Before the tick, questions are refused at once, so entering the collections isn't held up.
    // After it, the answer is held back until device 12 has been asked. Waiting releases the lock,
    // which the adapter's answer needs to report this.
    MessageBus manager({126, 0}, [&](const ZarvoCmdMSG& question) {
        std::unique_lock guard(lock);
        ++questions;
        EXPECT_TRUE(changed.wait_for(guard, std::chrono::seconds(20), [&] { return !isDue || areOthersAsked; }));
        toOthers->refuse(question);
    });
    toOthers = &manager;
    starting.unlock();

    FixedClock clock(CDateTime(2026, 5, 4, 10, 7));
    auto managed = std::make_shared<_stPMCollectionInfo>(*collection(2));
    // Both numbers have to name the same device, as the resource and the index each carry one.
    managed->oPMRes.uNeID = managed->oCollectionIndex.uNeID = 14;
    enter({collection(1), managed});
    std::set<u32> asked;
    adapter().answer = [&](const std::string&, const CollectTaskSet& tasks, CollectionErrorSet&) {
        const std::lock_guard guard(lock);
        for (const CollectTaskPtr& task : tasks) asked.insert(task->ulDevID);
        // Stays set once device 12 was asked, whichever device the following calls are for.
        areOthersAsked = areOthersAsked || asked.contains(12);
        changed.notify_all();
        return u32{rc::Ok};
    };
    // Entering the collections may already have caused questions. Only those after this point show
    // that the tick asked the manager.
    const int before = questions;
    // Changed under the lock, since the handler evaluates it there.
    starting.lock();
    isDue = true;
    starting.unlock();
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    clock.time = CDateTime(2026, 5, 4, 10, 15);
    schedule.processCurrentTimer(clock.time);
    schedule.finishCalls();
    // The answer refers to local variables, so it is removed before they go out of scope.
    adapter().answer = nullptr;
    EXPECT_EQ(asked, (std::set<u32>{12, 14}));
    EXPECT_GT(questions, before);

    // If all devices use the same address, no more queries are needed.
    const auto supportManyAddresses = [&](const char* value) {
        const std::filesystem::path file = installation.root / value;
        std::ofstream(file) << "SUPPORT_MULTI_NIC = " << value << '\n';
        EXPECT_TRUE(CResourceFileManager::getInstance()->addResourceFile(file));
    };
    supportManyAddresses("0");
    _StxFtpConfigInfo upload;
    EXPECT_EQ(CxFTPConfigInfo::getXFTPConfg(upload, 12), rc::Ok);
    // Counted after the query for device 12, which may still ask the manager. The address found
    // then has to serve device 14 too.
    const int known = questions;
    EXPECT_EQ(CxFTPConfigInfo::getXFTPConfg(upload, 14), rc::Ok);
    EXPECT_EQ(upload.strServerIP, "127.0.0.1");
    EXPECT_EQ(questions, known);
    // The setting is kept in a singleton that outlives this test, so it isn't left at 0.
    supportManyAddresses("1");
}

TEST_F(BulkDevicesOnPostgresql, AreAskedForTheirDataWhileTheDatabaseHangs) {
    installation.run("UPDATE INV_DEVICE SET TIME_ZONE = 'XXX-00:30' WHERE DEV_ID = 12");
    FixedClock clock(CDateTime(2026, 5, 4, 10, 7));
    auto hourly = std::make_shared<_stPMCollectionInfo>(*collection(1));
    hourly->oCollectionIndex.ulGranularity = 60;
    entered = {hourly};
    CollectionErrorSet errors;
    EXPECT_EQ(COperationHandlerTask::createCollection(entered, errors, true), rc::Ok);
    CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
    // Only now, because the collection and the device's zone must have been read before.
    PostgresqlServer::instance().freeze();
    // The device's full hours are at half past in UTC. The second round shows that the following
    // period, too, is determined without the database.
    for (const auto& [hour, minute] : {std::pair{10, 30}, {11, 30}}) {
        clock.time = CDateTime(2026, 5, 4, hour, minute);
        schedule.processCurrentTimer(clock.time);
        std::vector<RecordingAdapter::Call> calls;
        // Polls for the call instead of using finishCalls, which could wait for work that needs
        // the database. Taking the calls empties the record, so the result that ends the wait is
        // kept.
        eventually([&] { return !(calls = recorder->takeCalls()).empty(); });
        EXPECT_EQ(calls.size(), 1u) << hour;
    }
    // Thawed before finishCalls, so that work still waiting for the database can end.
    PostgresqlServer::instance().thaw();
    schedule.finishCalls();
}
