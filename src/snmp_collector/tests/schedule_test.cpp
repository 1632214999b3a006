// When collections are due, and what changes do to collections that are scheduled.
#include "common/schedule.h"
#include "dbgate/testing/installation.h"
#include "device_info/polling/device_mgmt.h"
#include "pm_common/clock.h"
#include "pm_common/tests/server_zone.h"
#include "snmp/testing/agent.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/collect_resource.h"
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"
#include "snmp_collector/settings.h"
#include "tracelog/log_capture.h"
#include "zarvo_taskmgr/hand_over.h"

#include <barrier>
#include <gtest/gtest.h>

using enum EnCollectionType;
using enum EnCollectionStatus;

namespace {

// Reads a local time that is given to the minute. A text in another form fails the test, but the
// function still returns whatever fields were filled.
refl::CDateTime at(const char* text) { // "2026-06-01 10:07"
    std::tm fields{};
    EXPECT_TRUE(::strptime(text, "%Y-%m-%d %H:%M", &fields)) << text;
    // Minus one leaves open whether summer time applies, as a table entry can lie on either side
    // of a change. With the zero from the initialisation the time would be declared as winter
    // time, also in June.
    fields.tm_isdst = -1;
    return {fields, false};
}
// Seconds appear only if there are some. The tables are written to the minute, so a collect time
// that kept the five seconds of the test clock would show as "2026-06-01 10:15:05" and fail the
// comparison.
std::string text(refl::CDateTime time) {
    if (time == MAX_VARDBDATE) return "never";
    return time.AsString(time.As_tm().tm_sec == 0 ? "%Y-%m-%d %H:%M" : "%Y-%m-%d %H:%M:%S", false);
}

} // namespace

// Each case asks for the first time after now that the policy allows. The result is later than now
// even if now is itself such a time: from 2026-06-03 08:00 the weekly case goes to 2026-06-10
// 08:00.
TEST(NextCollectTime, FollowsThePolicy) {
    // The cases around 2026-03-29 and 2026-10-25 depend on this zone, because its clocks change on
    // those days.
    const ServerZone zone(kBerlin);
    const stSchedulePolicyInfo::Segment day{"08:00", "18:00"}, whole{"00:00", "23:59"};
    // Short periods follow the clock and not the beginning of a segment: with 15 minutes, a
    // segment from 14:10 first gives 14:15. An hour doesn't fit between 08:10 and 08:50, so the
    // answer is never. Four hours count from the hour that has begun, so 10:07 gives 14:00 and not
    // 12:00. A weekly period takes one of the listed days per week: after Wednesday 3 June comes
    // Wednesday 10 June, not Friday.
    const struct {
        int type; // 0 every day, 1 weekdays, 2 days of the month
        std::list<int> days;
        std::array<stSchedulePolicyInfo::Segment, 3> segments;
        u32 period;
        const char *now, *next;
    } cases[] = {
        {0, {}, {whole}, 15, "2026-06-01 10:07", "2026-06-01 10:15"},
        {0, {}, {whole}, 15, "2026-06-01 23:50", "2026-06-02 00:00"},
        {0, {}, {whole}, 1440, "2026-06-01 10:07", "2026-06-02 00:00"},
        {0, {}, {day}, 15, "2026-06-01 19:02", "2026-06-02 08:00"},
        {0, {}, {day}, 15, "2026-03-28 19:02", "2026-03-29 08:00"},                  // the night is an hour shorter
        {0, {}, {{{"02:30", "03:00"}}}, 15, "2026-03-28 19:02", "2026-03-30 02:30"}, // and doesn't have this time
        {0, {}, {{{"08:00", "10:00"}, {"14:10", "16:00"}}}, 15, "2026-06-01 11:00", "2026-06-01 14:15"},
        {0, {}, {{{"14:00", "16:00"}, {"8:00", "10:00"}}}, 15, "2026-06-01 08:30", "2026-06-01 08:45"},
        {0, {}, {{{"08:10", "08:50"}}}, 60, "2026-06-01 19:00", "never"},
        {0, {}, {whole}, 1440, "2026-10-25 00:00", "2026-10-26 00:00"}, // a day of 25 hours
        {0, {}, {whole}, 240, "2026-06-01 10:07", "2026-06-01 14:00"},
        {0, {}, {whole}, 10080, "2026-06-03 10:07", "2026-06-08 00:00"}, // weeks begin on Monday
        {1, {3, 5}, {day}, 10080, "2026-06-02 19:02", "2026-06-03 08:00"},
        {1, {3, 5}, {day}, 10080, "2026-06-03 08:00", "2026-06-10 08:00"},
        {1, {1, 3, 5}, {day}, 15, "2026-06-05 19:02", "2026-06-08 08:00"}, // from Friday to Monday
        {1, {1, 3, 5}, {day}, 15, "2026-06-01 19:02", "2026-06-03 08:00"},
        {1, {}, {day}, 15, "2026-06-01 09:00", "never"},
        {2, {10, 20}, {day}, 15, "2026-12-25 10:00", "2027-01-10 08:00"},
        {2, {31}, {day}, 15, "2026-05-31 19:00", "2026-07-31 08:00"}, // June has none
    };
    for (const auto& c : cases) {
        const stSchedulePolicyInfo policy{.nScheduleType = c.type, .lstDays = c.days, .arrTimeSegment = c.segments};
        std::list<std::string> texts;
        std::list<StartAndEndTime> segments;
        // The function takes the segments as times in addition to the policy, so they are
        // converted in two steps here. The cases therefore also cover the conversion, for example
        // "8:00" without a leading zero and segments that aren't in order.
        CPMSCommonFunctions::GetTimeSegmentList(texts, policy);
        CPMSCommonFunctions::GetVarTimeListFromStringList(texts, segments);
        EXPECT_EQ(text(getNextCollectTimeUseCycleType(policy, segments, c.period, true, at(c.now))), c.next) << c.now;
    }
}

namespace {

// Stores the requests that would go to the request workers.
class Schedule : public CSnmpCollectionSchedule {
public:
    Schedule() : CSnmpCollectionSchedule(nullptr, "schedule") {}
    // Empties the store, so each call returns just the rounds since the call before it. The caller
    // then holds them, and a round counts as unfinished as long as somebody does: the next period
    // of its task isn't requested until it is released.
    std::vector<RoundPtr> take() { return std::exchange(m_rounds, {}); }

private:
    // Called by the schedule in place of handing the round to a worker. Nothing is sent to a
    // device, and a round stays open until the test drops it.
    void pushSnmpReq(RoundPtr round) override { m_rounds.push_back(std::move(round)); }
    void passBegins() override {}
    std::vector<RoundPtr> m_rounds;
};

// This device, group and templates are not used by other tests, because caches outlive the installation.
constexpr u32 kDevice = 41, kGroup = 41, kDataTemplate = 41, kTcaTemplate = 42;
// Template 41 reads indicator 4101. Template 42 names 4102 through its threshold alone, and
// template 43 has nothing to read. The number of indicators in a plan therefore tells which halves
// it serves: one for data or thresholds alone, two for both together.
const char* const kConfiguration = R"(
    INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES
        (41, 100, 1, 'NE-41', '127.0.0.1');
    INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION) VALUES (41, 1);
    INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (41, 100, 'Traffic');
    INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, FORMULA, VALUE_TYPE, COLUMN_NAME) VALUES
        (4101, 41, 'received', '1.3.6.1.2.1.2.2.1.10.<INDEX>@', 2, 'I4101'),
        (4102, 41, 'sent', '1.3.6.1.2.1.2.2.1.16.<INDEX>@', 2, 'I4102');
    INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
        SELECT 100, INDICATOR_ID, 1, 41, FORMULA FROM TDT_INDICATOR WHERE INDICATOR_GRP_ID = 41;
    INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
        (41, 100, 0, 'received'), (42, 100, 1, 'sent too much'), (43, 100, 0, 'without indicators');
    INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
        (41, 100, 41, 4101);
    INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE,
                                        TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES
        (42, 100, 41, 4102, 1, 1000, 900, 1);
)";

// Runs a schedule with a clock that stands still until a test moves it. A test creates
// collections, sends commands with tell() and lets time pass with tick(), which returns the
// requests that became due. The device cache and the processor threads are shared by the whole
// process, so whatever a test leaves there reaches the next one.
class ScheduleTest : public testing::Test {
protected:
    ScheduleTest() {
        installation.run(kConfiguration);
        CollectClock::replace(&clock);
        setTime("2026-06-01 10:07");
    }
    // Cleans up in an order that matters: the collections go first, then the processor threads
    // finish what they were given, and only then is the clock taken away, since it is a member
    // that is about to be destroyed.
    ~ScheduleTest() override {
        // Both halves are deleted for each task, because halves may have been joined or separated
        // since it was created. Some tests have deleted their collections already, so deleting one
        // that is gone must do no harm.
        for (const ScheduledTask& task : created)
            for (const EnCollectionType type : {Data, Tca})
                tell(EnCollectTaskOper::Delete, record(type, resourceOf(*task)));
        EXPECT_EQ(schedule.size(), 0u);
        waitForDevices();
        CollectClock::replace(nullptr);
    }

    // Gives each processor thread one message that blocks until all threads have one. A blocked
    // thread can't take a second message, so when the barrier opens, each of them has finished its
    // earlier work. With 4 threads the barrier waits for 5 arrivals, the fifth being the caller.
    // It would wait forever if fewer threads ran than the setting says.
    static void waitForDevices() { // until all of them have been configured
        const int threads = setting("SNMP_COLL_PROCESSOR_THREAD_COUNT");
        // Shared with the messages, because a thread may still be leaving the barrier when this
        // function has returned.
        const auto idle = std::make_shared<std::barrier<>>(threads + 1);
        for (int i = 0; i < threads; ++i)
            CSNMPCollectionProcessor::getInstance().addMsgToQueue([idle] { idle->arrive_and_wait(); });
        idle->arrive_and_wait();
    }
    static std::string resourceOf(const StCollectTask& task) {
        return task.pStPMCollection->get()->oCollectionIndex.strResID;
    }
    // A collection of 15 minutes that has been valid since January. The type selects the
    // templates: Data gets only the first, Tca only the second, and DataAndTca both. Tests change
    // single fields and send the result, so everything they leave alone has to be equal from call
    // to call.
    static _stPMCollectionInfo record(EnCollectionType type, const std::string& resId = "NE=41,PORT=1") {
        _stPMCollectionInfo one{.varStartTime = at("2026-01-01 00:00"), .varEndTime = at("2030-01-01 00:00")};
        one.oCollectionIndex = {
            .strResID = resId, .ulGranularity = 15, .ulIndiGroupID = kGroup, .uNeID = kDevice, .enColType = type};
        one.oPMRes = {.strResID = resId, .strMibIndex = "1", .uNeID = kDevice, .nMainType = 6, .nSubType = -1};
        if (type != Tca) one.uTmplID = kDataTemplate;
        if (type != Data) one.uTCATmplID = kTcaTemplate;
        return one;
    }

    // Five seconds past the minute, because a timer fires a little late. A time that is due at
    // 10:15 has passed when the clock is set to 10:15.
    void setTime(const char* text) { clock.time = at(text) + std::chrono::seconds(5); }
    // Moves the clock, runs one pass of the schedule and returns what it requested. If the caller
    // ignores the result, the rounds end at once and don't block the next period.
    std::vector<RoundPtr> tick(const char* text) {
        setTime(text);
        schedule.ZarvoTaskTimeInterval(1);
        return schedule.take();
    }
    void tell(EnCollectTaskOper operation, const ScheduledTask& task) {
        tell(std::make_shared<CollectTaskList>(CollectTaskList{{operation, task}}));
    }
    // All the other overloads end here. The message doesn't contain the list but the text under
    // which the hand-over table keeps it, together with its type, so that the receiver can check
    // what it takes out. Deletions have a message number of their own.
    void tell(CollectTaskListPtr list) {
        // Read before the list is moved away below. The order in which arguments are evaluated
        // isn't fixed, so reading it within the call could reach an empty pointer.
        const EnCollectTaskOper operation = list->front().enOperateType;
        ZarvoCmdMSG message(operation == EnCollectTaskOper::Delete ? 35331 : 35330, {},
                            HandOverTable::put(std::move(list), typeid(CollectTaskList)));
        schedule.ZarvoTaskCmdResp(0, &message);
    }
    // Sends a task made from the record and not the one that is scheduled, as other parts of the
    // program would. The schedule has to find its own task by the index of the collection.
    void tell(EnCollectTaskOper operation, const _stPMCollectionInfo& changed) {
        tell(operation,
             makeCollectTaskList({std::make_shared<_stPMCollectionInfo>(changed)}, operation)->front().pCollectTask);
    }
    // Builds a complete task and hands it over. The steps depend on each other: the plan is made
    // for the type of the device, so the device is loaded first, and the resource object is made
    // for a task that has its plan.
    ScheduledTask create(const _stPMCollectionInfo& collection, EnCollectTaskOper operation = EnCollectTaskOper::Create,
                         bool isStored = false) {
        auto task = std::make_shared<StCollectTask>();
        task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(collection);
        task->uCollectPeriod = collection.oCollectionIndex.ulGranularity;
        // Decides about the first period: a stored collection continues with the next one, a new
        // one waits for a complete period.
        task->isStored = isStored;
        task->pCollectRes = std::make_shared<StCollectRes>();
        task->pCollectRes->pCollectTask = task;
        DevicePtr device;
        bool partial = false;
        EXPECT_EQ(CSnmpDeviceInfo::getInstance().getDevInfoByDevID(kDevice, task->pCollectRes->pDeviceInfo), rc::Ok);
        EXPECT_EQ(
            planOfCollection(collection, *task->pCollectRes->pDeviceInfo->get(), task->pCollectRes->pPlan, partial),
            rc::Ok);
        EXPECT_EQ(makeCollectResourceObject(*task, false), rc::Ok);
        tell(operation, task);
        // A task for a test request doesn't stay in the schedule and needs no cleaning up. Tests
        // that schedule such a task later must add it to the list themselves.
        if (operation == EnCollectTaskOper::Create) created.push_back(task);
        return task;
    }
    // Needs a task that has a plan. Where a plan may be missing, tests look at the pointer
    // instead.
    static std::size_t indicators(const StCollectTask& task) { return task.pCollectRes->pPlan->lstSnmpIndiConf.size(); }

    // Declared before the other members, and therefore destroyed after them.
    struct Clock : CollectClock {
        refl::CDateTime now() const override { return time; }
        refl::CDateTime time;
    } clock;
    TestInstallation installation;
    Schedule schedule;
    std::list<ScheduledTask> created;
};

} // namespace

// The steps build on each other. Created at 10:07, the collection skips 10:15, because its first
// complete period runs from 10:15 to 10:30. A late tick still reports the time that was due, so
// 10:46 gives 10:45. After a long gap the latest time is requested, and after the clock was set
// back the collection must not wait until the old time comes round again.
TEST_F(ScheduleTest, EachPeriodIsCollectedOnce) {
    create(record(Data));
    const struct {
        const char *tick, *collects;
    } steps[] = {
        {"2026-06-01 10:10", ""},
        {"2026-06-01 10:15", ""}, // a whole period after its creation
        {"2026-06-01 10:30", "2026-06-01 10:30"},
        {"2026-06-01 10:30", ""},
        {"2026-06-01 10:31", ""},
        {"2026-06-01 10:46", "2026-06-01 10:45"}, // the tick before it was missed
        {"2026-06-01 10:50", ""},
        {"2026-06-01 11:45", "2026-06-01 11:45"}, // the process was suspended
        {"2026-06-01 12:00", "2026-06-01 12:00"},
        {"2026-05-31 09:02", ""}, // the clock was set back
        {"2026-05-31 09:05", ""},
        {"2026-05-31 09:30", "2026-05-31 09:30"},
        {"2026-05-31 08:31", ""}, // by less than an hour
        {"2026-05-31 08:45", "2026-05-31 08:45"},
    };
    for (const auto& step : steps) {
        const auto rounds = tick(step.tick);
        EXPECT_EQ(rounds.empty() ? "" : text(rounds.front()->varCollectTime), step.collects) << step.tick;
    }

    // With a segment from 08:00, a daily period is due at 08:00 and not at midnight.
    installation.run("INSERT INTO PMS_SCHEDULE (SCHEDULE_ID, SCHEDULE_TYPE, PERIOD_TIME_BEGIN_1, PERIOD_TIME_END_1)"
                     " VALUES (41, 0, '08:00', '18:00')");
    _stPMCollectionInfo daily = record(Data, "NE=41,PORT=2");
    daily.uScheduleID = 41;
    daily.oCollectionIndex.ulGranularity = 1440;
    const ScheduledTask task = create(daily);
    // Two ticks before the due time, the second ten minutes earlier than the first. Calculating
    // the time anew must not move it to the next day.
    for (const char* time : {"2026-06-01 07:30", "2026-06-01 07:20"}) tick(time);
    EXPECT_EQ(text(task->varNextCollectTime), "2026-06-01 08:00") << "the clock was set back before it was due";
    tell(EnCollectTaskOper::PlanChanged, daily);
    EXPECT_EQ(text(task->varNextCollectTime), "2026-06-01 08:00") << "its plan changed before it was due";
    tell(EnCollectTaskOper::Delete, daily);
}

// Collections that were stored before a start continue their period. New ones start with a complete period.
TEST_F(ScheduleTest, ARestartLosesNoPeriod) {
    // The period from 10:15 to 10:30 has begun. The stored collection was there for all of it and
    // is due at 10:30. The new one has its first complete period from 10:30 and is due at 10:45,
    // when both are requested.
    setTime("2026-06-01 10:16");
    create(record(Data, "NE=41,PORT=1"), EnCollectTaskOper::Create, true);
    create(record(Data, "NE=41,PORT=2"));
    EXPECT_EQ(tick("2026-06-01 10:30").size(), 1u);
    EXPECT_EQ(tick("2026-06-01 10:45").size(), 2u);
}

// With a start in the future the first time is the first full period at or after it: 12:00 stays
// 12:00, and 12:05 becomes 12:15. No further period is skipped, as all of the first one lies after
// the creation.
TEST_F(ScheduleTest, CollectionsWaitForTheirStartTime) {
    const struct {
        u32 period;
        const char *begin, *first;
    } cases[] = {
        {15, "2026-06-01 12:00", "2026-06-01 12:00"},   {15, "2026-06-01 12:05", "2026-06-01 12:15"},
        {60, "2026-06-02 12:05", "2026-06-02 13:00"},   {1440, "2026-06-02 00:00", "2026-06-02 00:00"},
        {1440, "2026-06-02 10:00", "2026-06-03 00:00"},
    };
    // Schedules 0 and 1 must give the same times. The loop variable hides the member of the same
    // name, but the commands still reach the member through create() and tell().
    for (const u32 schedule : {0, 1})
        for (const auto& c : cases) {
            _stPMCollectionInfo collection = record(Data);
            collection.uScheduleID = schedule;
            collection.oCollectionIndex.ulGranularity = c.period;
            collection.varStartTime = at(c.begin);
            EXPECT_EQ(text(create(collection)->varNextCollectTime), c.first) << schedule << ' ' << c.period;
            // All cases use the same resource, so each must be gone before the next one is
            // created.
            tell(EnCollectTaskOper::Delete, collection);
        }
}

// A new hourly collection doesn't skip its first period as one of 15 minutes does: created at
// 10:07 it is due at 11:00 and not at 12:00. Otherwise a daily one could stay without values for
// almost two days.
TEST_F(ScheduleTest, LongPeriodsStartOnTheHour) {
    const struct {
        u32 period;
        const char *before, *first;
    } cases[] = {{60, "2026-06-01 10:55", "2026-06-01 11:00"}, {1440, "2026-06-01 23:55", "2026-06-02 00:00"}};
    for (const auto& c : cases) {
        _stPMCollectionInfo collection = record(Data);
        collection.oCollectionIndex.ulGranularity = c.period;
        create(collection);
        EXPECT_TRUE(tick(c.before).empty()) << c.period;
        const auto rounds = tick(c.first);
        EXPECT_EQ(rounds.empty() ? "" : text(rounds.front()->varCollectTime), c.first) << c.period;
        tell(EnCollectTaskOper::Delete, collection);
    }
}

// A task is collected if at least one of its halves is active. Halves that had not started become
// Monitoring with the first request, while suspended ones stay as they are. If one half has ended
// and the other is suspended, nothing is left to wait for and both become Ended.
TEST_F(ScheduleTest, TheStatusOfBothHalvesDecides) {
    const struct {
        EnCollectionType type;
        EnCollectionStatus data, tca;
        bool isCollected;
        EnCollectionStatus dataAfter, tcaAfter;
    } cases[] = {
        {Data, NotStarted, Ended, true, Monitoring, Ended},
        {Data, Suspended, Monitoring, false, Suspended, Monitoring},
        {Data, Ended, Monitoring, false, Ended, Monitoring},
        {Data, ExportNotStarted, Ended, true, Monitoring, Ended},
        {Data, ExportSuspended, Ended, false, ExportSuspended, Ended},
        {Tca, Ended, NotStarted, true, Ended, Monitoring},
        {DataAndTca, NotStarted, NotStarted, true, Monitoring, Monitoring},
        {DataAndTca, Suspended, Monitoring, true, Suspended, Monitoring},
        {DataAndTca, Suspended, Suspended, false, Suspended, Suspended},
        {DataAndTca, Suspended, Ended, false, Ended, Ended},
    };
    int number = 0;
    // Points into the table of cases, whose element type has no name and can only be written with
    // decltype.
    std::map<std::string, decltype(&*cases)> byResource;
    for (const auto& c : cases) {
        const ScheduledTask task = create(record(c.type, "NE=41,PORT=" + std::to_string(++number)));
        byResource[resourceOf(*task)] = &c;
        // Changes the record that the schedule shares, without a command, so that the next tick
        // alone has to notice the status.
        task->pStPMCollection->change([&](auto& r) { r.uMonitorStatus = c.data, r.uTCAMonitorStatus = c.tca; });
    }
    std::set<std::string> collected;
    // The rounds are released after this loop. If they were kept, the tick at 10:45 would request
    // nothing for another reason than the end of the collections.
    for (const RoundPtr& round : tick("2026-06-01 10:30")) collected.insert(resourceOf(*round->pCollectTask));
    for (const ScheduledTask& task : created) {
        const auto& c = *byResource[resourceOf(*task)];
        const CollectionPtr after = task->pStPMCollection->get();
        EXPECT_EQ(collected.contains(resourceOf(*task)), c.isCollected) << resourceOf(*task);
        EXPECT_EQ(after->uMonitorStatus, c.dataAfter) << resourceOf(*task);
        EXPECT_EQ(after->uTCAMonitorStatus, c.tcaAfter) << resourceOf(*task);
    }

    // The end time itself no longer belongs to the collection, so with an end at 10:45 nothing is
    // due at 10:45.
    for (const ScheduledTask& task : created)
        task->pStPMCollection->change([&](auto& r) { r.varEndTime = at("2026-06-01 10:45"); });
    EXPECT_TRUE(tick("2026-06-01 10:45").empty()) << "they have ended";
    for (const ScheduledTask& task : created) {
        const auto& c = *byResource[resourceOf(*task)];
        // Collections that were running are now Ended, including the suspended data half of a task
        // that ran for its thresholds. Those that weren't collected keep their status.
        EXPECT_EQ(task->pStPMCollection->get()->uMonitorStatus, c.isCollected ? Ended : c.dataAfter);
    }
}

TEST_F(ScheduleTest, PeriodsWithoutARequestAreReportedMissing) {
    const ScheduledTask task = create(record(Data));
    // Kept in a variable on purpose, since an unfinished round makes the schedule leave out 10:45.
    // After clear() the task is requested again at 11:00.
    auto running = tick("2026-06-01 10:30");
    ASSERT_EQ(running.size(), 1u);
    const LogCapture log(4);
    EXPECT_TRUE(tick("2026-06-01 10:45").empty());
    EXPECT_TRUE(log.has("PREVIOUS COLLECTION NOT FINISHED, Failed in Sending Request Count = 1,Device Id = 41"));
    running.clear();
    EXPECT_EQ(tick("2026-06-01 11:00").size(), 1u);

    auto& states = *CPMSnmpDeviceMgmt::getInstance();
    states.addDevPollingStatus(kDevice, DEV_POLL_STATUS_OFFLINE);
    EXPECT_TRUE(tick("2026-06-01 11:15").empty());
    EXPECT_TRUE(log.has("Device Offline .. Not sending collection Request ,Device Id = 41"));
    EXPECT_TRUE(task->pCollectRes->bFirstCollection);
    // The polling status is kept by a singleton, so an offline device would stay offline for later
    // tests as well.
    states.addDevPollingStatus(kDevice, DEV_POLL_STATUS_ONLINE);
    EXPECT_EQ(tick("2026-06-01 11:30").size(), 1u);

    // Without a plan there is nothing to ask the device for. The period is reported in the log and
    // no empty request is sent.
    task->pCollectRes->pPlan.reset();
    EXPECT_TRUE(tick("2026-06-01 11:45").empty());
    EXPECT_TRUE(log.has("1 collections read nothing"));
}

// Data and thresholds of a resource are joined in one task as long as their plans agree, and
// separated when they differ. The test goes through both directions: schedules 1 and 0 give two
// tasks, equal schedules one, and a different end time two again.
TEST_F(ScheduleTest, HalvesWithTheSamePlanShareATask) {
    const ScheduledTask data = create(record(Data));
    _stPMCollectionInfo thresholds = record(Tca);
    thresholds.uScheduleID = 1;
    create(thresholds);
    EXPECT_EQ(schedule.size(), 2u);

    thresholds.uScheduleID = 0;
    tell(EnCollectTaskOper::PlanChanged, thresholds);
    EXPECT_EQ(schedule.size(), 1u);
    auto rounds = tick("2026-06-01 10:30");
    ASSERT_EQ(rounds.size(), 1u);
    // One request reads both 4101 for the data and 4102 for the threshold.
    EXPECT_EQ(indicators(*rounds.front()->pCollectTask), 2u);

    _stPMCollectionInfo suspended = record(Data);
    suspended.uMonitorStatus = Suspended;
    tell(EnCollectTaskOper::PlanModified, suspended);
    EXPECT_EQ(schedule.size(), 1u);
    // The round of 10:30 must end first, or 10:45 would be left out as unfinished.
    rounds.clear();
    EXPECT_EQ(tick("2026-06-01 10:45").size(), 1u) << "for the thresholds";
    tell(EnCollectTaskOper::PlanModified, record(Data));

    // From here on the halves differ in their end. At 11:00 only the data is left, and its request
    // must not read the indicator of the threshold any more.
    thresholds.varEndTime = at("2026-06-01 11:00");
    tell(EnCollectTaskOper::PlanChanged, thresholds);
    EXPECT_EQ(schedule.size(), 2u);
    rounds = tick("2026-06-01 11:00");
    ASSERT_EQ(rounds.size(), 1u) << "the thresholds have ended";
    EXPECT_EQ(rounds.front()->pCollectTask->pStPMCollection->get()->oCollectionIndex.enColType, Data);
    EXPECT_EQ(indicators(*rounds.front()->pCollectTask), 1u);

    CollectionList halves;
    for (const EnCollectionType type : {Data, Tca}) {
        halves.push_back(std::make_shared<_stPMCollectionInfo>(record(type, "NE=41,PORT=2")));
        create(*halves.back());
    }
    // Two separate halves of port 1 and one joint task for port 2.
    EXPECT_EQ(schedule.size(), 3u);
    // Work that is still queued could load the device again after its deletion and spoil the check
    // below.
    waitForDevices();
    auto& devices = CSnmpDeviceInfo::getInstance();
    EXPECT_EQ(devices.deleteDeviceInfo(kDevice), rc::Ok);
    // Both halves are deleted by one message. Taking the first out of the joint task leaves the
    // second for a moment, and planning that one again would need the device. That it is still
    // unknown afterwards shows that nothing asked for it.
    tell(makeCollectTaskList(halves, EnCollectTaskOper::Delete));
    waitForDevices();
    EXPECT_EQ(devices.deleteDeviceInfo(kDevice), rc::InvalidDeviceId) << "a deleted device was loaded again";
}

// Requested as one collection for both, it has one plan and one status.
TEST_F(ScheduleTest, ACollectionForBothFollowsItsPlan) {
    _stPMCollectionInfo both = record(DataAndTca);
    // Without a threshold template the first template serves both halves.
    both.uTCATmplID = 0;
    const ScheduledTask task = create(both);
    tell(EnCollectTaskOper::Suspend, both);
    both.uMonitorStatus = Suspended;
    both.varEndTime = at("2026-06-01 11:00");
    // A new end time separates joined halves, but this collection was requested as one. It must
    // remain a single task, and the same task object must get the new end.
    tell(EnCollectTaskOper::PlanChanged, both);
    EXPECT_EQ(schedule.size(), 1u);
    EXPECT_EQ(task->pStPMCollection->get()->varEndTime, at("2026-06-01 11:00"));
    EXPECT_TRUE(tick("2026-06-01 10:30").empty()) << "still suspended";
    both.uMonitorStatus = Monitoring;
    tell(EnCollectTaskOper::PlanChanged, both);
    EXPECT_EQ(tick("2026-06-01 10:45").size(), 1u);

    EXPECT_TRUE(tick("2026-06-01 11:00").empty());
    both.varEndTime = at("2030-01-01 00:00");
    // Each change starts a collection that has ended or gets a new start time. A pause means that
    // at least one period was left out: after 15:15 the next request is at 15:30, so there is
    // none, but with a start at 16:30 the periods from 15:45 to 16:15 are missing.
    const struct {
        const char *changed, *begin, *collects;
        bool hasPaused;
    } changes[] = {
        {"2026-06-01 15:02", "2026-01-01 00:00", "2026-06-01 15:15", true},
        {"2026-06-01 15:20", "2026-01-01 00:00", "2026-06-01 15:30", false},
        {"2026-06-01 15:32", "2026-06-01 16:30", "2026-06-01 16:30", true},
        {"2026-06-01 16:32", "2026-06-01 17:00", "2026-06-01 17:00", true},
    };
    for (const auto& c : changes) {
        // Cleared by hand, since no worker runs here that would do it. If it is set afterwards,
        // the change did it.
        task->pCollectRes->bFirstCollection = false;
        setTime(c.changed);
        tell(EnCollectTaskOper::Start, both); // may be sent before the new plan
        both.varStartTime = at(c.begin);
        tell(EnCollectTaskOper::PlanChanged, both);
        EXPECT_EQ(tick(c.collects).size(), 1u);
        EXPECT_EQ(task->pCollectRes->bFirstCollection, c.hasPaused) << c.changed;
    }

    task->pCollectRes->bFirstCollection = false;
    // The first round lets the collection end at 17:05, the second extends it before 17:15 is due.
    // The requests of 17:00 and 17:15 follow each other without a gap, so the samples can still be
    // used.
    for (const char* end : {"2026-06-01 17:05", "2030-01-01 00:00"}) {
        both.varEndTime = at(end);
        tell(EnCollectTaskOper::PlanChanged, both);
        EXPECT_TRUE(tick("2026-06-01 17:05").empty());
    }
    EXPECT_EQ(tick("2026-06-01 17:15").size(), 1u);
    EXPECT_FALSE(task->pCollectRes->bFirstCollection) << "it had ended, but no period was skipped";
}

// Thresholds that are suspended, or only exist on the device, must not prevent the data from being collected.
TEST_F(ScheduleTest, DataIsCollectedWhileThresholdsAreInactive) {
    _stPMCollectionInfo resting = record(Tca);
    resting.uTCAMonitorStatus = Suspended;
    const ScheduledTask suspended = create(resting);
    const ScheduledTask onDevice = create(record(Tca, "NE=41,PORT=2"));
    // Stands for thresholds that exist on the device only.
    onDevice->bActive = false;
    EXPECT_TRUE(tick("2026-06-01 10:30").empty());
    create(record(Data));
    create(record(Data, "NE=41,PORT=2"));
    // The data joins the inactive tasks, so there are two tasks and not four. The data is new at
    // 10:30, which makes 11:00 its first complete period, and the time of the resting thresholds
    // must not delay it.
    EXPECT_EQ(schedule.size(), 2u);
    const auto rounds = tick("2026-06-01 11:00");
    EXPECT_EQ(rounds.size(), 2u);
    for (const RoundPtr& round : rounds) EXPECT_EQ(text(round->varCollectTime), "2026-06-01 11:00");
}

// The commands follow each other on one task. A start is due one period after the command, so
// 10:07 gives 10:22 and not the next quarter of an hour. The task has no next time only while both
// halves are inactive.
TEST_F(ScheduleTest, CommandsTakeEffectImmediately) {
    const ScheduledTask task = create(record(DataAndTca));
    const struct {
        EnCollectTaskOper operation;
        EnCollectionType type;
        const char* next;
    } steps[] = {
        {EnCollectTaskOper::Suspend, DataAndTca, "never"},
        {EnCollectTaskOper::Start, DataAndTca, "2026-06-01 10:22"},
        {EnCollectTaskOper::Suspend, Data, "2026-06-01 10:22"}, // the thresholds continue
        {EnCollectTaskOper::Stop, Tca, "never"},
        {EnCollectTaskOper::Start, Tca, "2026-06-01 10:22"},
        {EnCollectTaskOper::NotStarted, Data, "2026-06-01 10:22"},
    };
    for (const auto& step : steps) {
        // Holding the old resource also keeps its address in use, so a new one can't be mistaken
        // for it.
        const auto before = task->pCollectRes;
        tell(step.operation, record(step.type));
        EXPECT_EQ(text(task->varNextCollectTime), step.next);
        EXPECT_EQ(task->pCollectRes == before, step.operation == EnCollectTaskOper::Start) << "starts without samples";
    }
    // Starting the thresholds now would be due at 10:35. The data is due earlier, and the joint
    // task has to keep the earlier time, or the tick at 10:30 would request nothing.
    setTime("2026-06-01 10:20");
    tell(EnCollectTaskOper::Start, record(Tca));
    const auto running = tick("2026-06-01 10:30");
    ASSERT_EQ(running.size(), 1u) << "the period of the data must not be skipped";
    // The task gets a new resource while a request is under way. The round goes on with the one it
    // started with, so its answers aren't mixed with the new index.
    tell(EnCollectTaskOper::MibIndex, record(Data));
    EXPECT_NE(task->pCollectRes, running.front()->pCollectRes) << "the round keeps its resource";

    tell(EnCollectTaskOper::Delete, record(Tca));
    EXPECT_EQ(schedule.size(), 1u);
    EXPECT_EQ(indicators(*task), 1u);
    tell(EnCollectTaskOper::Delete, record(Data));
    EXPECT_EQ(schedule.size(), 0u);
    // The round holds the task beyond its deletion, and the task still counts the request that is
    // in process.
    EXPECT_TRUE(running.front()->pCollectTask->uiResInProcess > 0);

    // A test request goes out with the command itself, without a tick, and leaves nothing in the
    // schedule.
    create(record(Data), EnCollectTaskOper::Test);
    const auto rounds = schedule.take();
    ASSERT_EQ(rounds.size(), 1u);
    EXPECT_EQ(rounds.front()->uiReqType, EnReqType::Test);
    EXPECT_EQ(schedule.size(), 0u);
}

TEST_F(ScheduleTest, NothingIsRequestedThatANewTemplateOrDeviceTypeLacks) {
    const ScheduledTask task = create(record(Data));
    // Planned now for the old device type, but handed to the schedule only after the type has
    // changed. This imitates a creation that is overtaken by a change of its device.
    const ScheduledTask late = create(record(Data, "NE=41,PORT=2"), EnCollectTaskOper::Test); // not scheduled yet
    const ScheduledTask unplanned = create(record(Data, "NE=41,PORT=3"), EnCollectTaskOper::Test);
    const ScheduledTask tooLate = create(record(Data, "NE=41,PORT=4"), EnCollectTaskOper::Test);
    const ScheduledTask other = create(record(Data, "NE=41,PORT=5"));
    other->pStPMCollection->change([](_stPMCollectionInfo& r) { r.uTmplID = 43; });
    tell(EnCollectTaskOper::Template, record(Data, "NE=41,PORT=5"));
    EXPECT_FALSE(other->pCollectRes->pPlan);
    // The new type has no indicators assigned, so no plan can be made for any template.
    installation.run(
        "INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'Hub', 'Router');"
        "INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 1, 'V1')");
    CSnmpDeviceInfo& devices = CSnmpDeviceInfo::getInstance();
    std::list<u32> changed;
    EXPECT_EQ(devices.modifyDeviceInfoByDevIdAndDevTypeId(kDevice, 101, "V1", changed), rc::Ok);
    tell(EnCollectTaskOper::Template, record(Data));
    EXPECT_FALSE(task->pCollectRes->pPlan);
    CMonitoringCollTaskMgr::getInstance().setInitialized(true);
    late->isStored = true; // of an NE that moves to this collector
    tell(EnCollectTaskOper::Create, late);
    created.push_back(late);
    EXPECT_FALSE(late->pCollectRes->pPlan) << "it was being created when the device changed";
    // Without a plan from the start, the task is scheduled as it is. The log is captured from here
    // to show that scheduling doesn't go to the database for it.
    unplanned->pCollectRes->pPlan.reset();
    const LogCapture log;
    tell(EnCollectTaskOper::Create, unplanned);
    created.push_back(unplanned);
    EXPECT_FALSE(log.has("Get Indi list from DB failed")) << "all other devices would wait for the database";
    devices.deleteDeviceInfo(kDevice); // the next test loads it again
    // Not added to the list of created tasks, because the schedule must refuse it. The four tasks
    // in the list are all that may be scheduled.
    tell(EnCollectTaskOper::Create, tooLate);
    EXPECT_EQ(schedule.size(), created.size()) << "its device was deleted while it was being created";
}

// For instance after an upgrade: the collections are planned again while the device reports its new indexes.
TEST_F(ScheduleTest, ChangesReachCollectionsWhoseMibIndexChanges) {
    _stPMCollectionInfo collection = record(Data);
    // Here the MIB index is part of the index by which the schedule finds a collection. The stored
    // record changes to "2", while the commands still carry "1" and must reach the same task, down
    // to the deletion.
    collection.oCollectionIndex.strMibIndex = "1";
    const ScheduledTask task = create(collection);
    task->pStPMCollection->change(
        [](_stPMCollectionInfo& r) { r.oPMRes.strMibIndex = r.oCollectionIndex.strMibIndex = "2"; });
    tell(EnCollectTaskOper::MibIndex, collection);
    const auto before = task->pCollectRes;
    tell(EnCollectTaskOper::Template, collection);
    EXPECT_NE(task->pCollectRes, before);
    // The template change makes another resource, which has to take over the former index from the
    // one before it.
    EXPECT_EQ(task->pCollectRes->formerIndexes, std::set<std::string>{"1"}) << "a silent device still has thresholds";
    tell(EnCollectTaskOper::Delete, collection);
    EXPECT_EQ(schedule.size(), 0u);
}

// Each poll takes seconds, and the threads also load the collections of other devices.
TEST_F(ScheduleTest, ASilentDeviceIsPolledOnceForAllOfItsThresholds) {
    SnmpAgent agent;
    agent.beSilent(true);
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()));
    auto& devices = CSnmpDeviceInfo::getInstance();
    // The device may be cached with its old port. Deleting it makes the first create() load it
    // with the port of the agent.
    devices.deleteDeviceInfo(kDevice);
    CollectionList collections;
    for (const char* const resId : {"NE=41,PORT=1", "NE=41,PORT=2", "NE=41,PORT=3"}) {
        collections.push_back(std::make_shared<_stPMCollectionInfo>(record(Tca, resId)));
        create(*collections.back());
    }
    devices.setDevStatus(kDevice, false);
    // One message for three collections. A poll for each of them would make six requests, which
    // the limit of four below excludes.
    tell(makeCollectTaskList(collections, EnCollectTaskOper::Template));
    waitForDevices();
    EXPECT_LE(agent.requests().size(), 4u) << "two requests, and two more if a regular poll is due";
    // The port of this agent must not remain in the cache, as the agent ends with this test.
    devices.deleteDeviceInfo(kDevice);
}

// The first two bodies didn't come from the hand-over table and must be refused without being used
// as an address. The third is a proper list whose operation is unknown, so it passes that check
// and is refused by the next one.
TEST_F(ScheduleTest, OnlyAcceptsObjectsOfThisProcess) {
    const auto list =
        makeCollectTaskList({std::make_shared<_stPMCollectionInfo>(record(Data))}, static_cast<EnCollectTaskOper>(7));
    const LogCapture log(4);
    for (const std::string& body :
         {std::string("0x7fffdeadbeef"), std::string(), HandOverTable::put(list, typeid(CollectTaskList))}) {
        ZarvoCmdMSG message(35330, {}, body);
        schedule.ZarvoTaskCmdResp(0, &message);
    }
    EXPECT_TRUE(log.has("invalid modify task list found"));
    EXPECT_TRUE(log.has("Unkown Task Type"));
}
