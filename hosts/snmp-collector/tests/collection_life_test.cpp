/*
 * Follows collections in a running collector from the command that creates them to their stored
 * values and their deletion. A test sets the device's counters, moves the clock to a poll time and
 * waits for the request before it changes the counters again. The collector, its clock and the
 * recorded requests are shared by the tests, so each one leaves the collection table empty.
 */
#include "collection_requests.h"
#include "common/result_codes.h"
#include "messages/pms_server_collector.h"
#include "running_collector.h"
#include "seed_device.h"
#include "snmp/values.h"
#include "tracelog/log_capture.h"

#include <gtest/gtest.h>

using namespace requests;

namespace {

// The MIB index is appended to these, so kOctets + "3" is the counter of received octets of port
// 3.
const std::string kOctets = "1.3.6.1.2.1.2.2.1.10.", kSent = "1.3.6.1.2.1.2.2.1.16.";

class CollectionLife : public testing::Test {
protected:
    RunningCollector& collector = RunningCollector::instance();

    void setCounters(std::uint32_t value) {
        for (const int number : {1, 2, 3})
            for (const std::string& column : {kOctets, kSent})
                collector.agent.put(Vb(Oid(column + std::to_string(number)), Counter32(value)));
    }
    std::string rows(const std::string& condition) {
        return collector.installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE " + condition);
    }
    // Goes through all requests recorded so far, including those of earlier tests. To see a new
    // poll, take the number before moving the clock and compare.
    std::size_t asked(const std::string& oid) {
        std::size_t count = 0;
        for (const Pdu& request : collector.agent.requests())
            for (const Vb& binding : request) count += binding.get_printable_oid() == oid;
        return count;
    }
};

} // namespace

TEST_F(CollectionLife, FromTheCommandToTheStoredValueAndItsEnd) {
    collector.installation.run(
        "INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, "
        "TDT_NAME, MIB_INDEX) VALUES (3, 'NE=12,PORT=3', 100, 'eth2', 12, 6, 'Router', '3')");
    setCounters(1000);
    const LogCapture log;
    // Collection 2 is sent without a MIB index, so it is refused on its own while the other two
    // are created.
    const auto created = collector.server.ask<QAsnCreateCollectionExRsp>(
        kCreate, creation({collection(1), collection(2, false), collection(3)}));
    EXPECT_EQ(created.response.result, 2); // some
    EXPECT_EQ(created.precessState.collectionCount, 3);
    EXPECT_EQ(created.precessState.finishedCount, 2);
    ASSERT_EQ(created.response.errList->size(), 1u);
    EXPECT_EQ(created.response.errList->front().errCode.asUnsigned(), rc::NoMibIndex);
    EXPECT_EQ(created.response.errList->front().objName->text(), port(2));
    EXPECT_EQ(rows("MONITOR_STATUS = 1"), "2");

    // The answer alone doesn't show that the collections are scheduled. If the clock moved before
    // that, the first period could pass without a poll.
    ASSERT_TRUE(eventually([&] { return log.has("insertCollection success, collection size:2"); }));

    // Two periods: the first has nothing to subtract.
    collector.clock.moveTo(15, 1);
    // Both ports must have been read at 1000 before the counters change. Otherwise the first
    // reading could already be 901000 and the difference 0.
    EXPECT_TRUE(eventually([&] { return asked(kOctets + "1") >= 1 && asked(kOctets + "3") >= 1; }));
    // 900000 octets more in a period of 900 seconds make a rate of 1000.
    setCounters(901'000);
    collector.clock.moveTo(30, 1);
    EXPECT_TRUE(eventually([&] { return asked(kOctets + "3") >= 2; }));
    // 1000, or less on a busy machine, where the device is polled a little later
    EXPECT_TRUE(eventually([] { return storedValues("I1001 BETWEEN 900 AND 1010") == 2; }));

    EXPECT_EQ(
        collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(1)})).response.result, 0);
    EXPECT_EQ(rows("MONITOR_STATUS = 2"), "1");
    const std::size_t before = asked(kOctets + "1");
    collector.clock.moveTo(45, 1);
    // Port 3 shows that the period was really polled, so the unchanged number for port 1 means
    // that it was left out.
    EXPECT_TRUE(eventually([&] { return asked(kOctets + "3") >= 3; }));
    EXPECT_EQ(asked(kOctets + "1"), before);

    const auto deleted =
        collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1), collection(3)}));
    EXPECT_EQ(deleted.response.result, 0);
    EXPECT_EQ(rows("1 = 1"), "0");
}

TEST_F(CollectionLife, ATestIsPolledImmediately) {
    setCounters(5000);
    collector.server.tell(kTest, creation({collection(1)}));
    Pms_Server_Collector::AsnTestMonitorCollectionRsp result;
    // The result arrives as a request from the collector to the server, not as an answer to the
    // command. The clock was not moved for it.
    ASSERT_TRUE(AsnDecode(result, collector.server.nextRequest().body));
    EXPECT_EQ(result.nResult, 1);
    EXPECT_EQ(result.pmTestData.testResult.errorCode, 0);
    ASSERT_EQ(result.pmTestData.pmValueList.size(), 2u);
    // One reading has nothing to subtract, so a test returns the counter itself and not a rate.
    EXPECT_EQ(result.pmTestData.pmValueList.front().inidValue.text(), "5000.000000");
    EXPECT_EQ(rows("1 = 1"), "0");
}

TEST_F(CollectionLife, TrafficDuringAPauseBelongsToNoPeriod) {
    collector.installation.run("INSERT INTO PMS_SCHEDULE (SCHEDULE_ID, SCHEDULE_TYPE, PERIOD_TIME_BEGIN_1, "
                               "PERIOD_TIME_END_1, PERIOD_TIME_BEGIN_2, PERIOD_TIME_END_2) "
                               "VALUES (60, 0, '08:00', '08:30', '10:00', '11:00')");
    const std::tm now = collector.clock.now().As_tm();
    // Moves to the next 07:50, written as 31:50 so that the difference can't be negative. At 14:20
    // it is 1910 - 860 = 1050 minutes, and at 06:00 it is 1550, which the remainder shortens to
    // 110. The remainder is taken in minutes, before the conversion to seconds.
    collector.clock.move(std::chrono::seconds((31 * 60 + 50 - now.tm_hour * 60 - now.tm_min) % (24 * 60) * 60));
    QAsnCreateCollectionReq request = creation({collection(1)});
    request.monitorPlan->schedulePolicyID = AsnTinyInt(60);
    ASSERT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, request).response.result, 0);

    const int before = storedValues("LOGIC_ID = 1");
    std::uint32_t octets = 0;
    for (const int minute : {0, 15, 0, 0, 15}) { // 08:00, 08:15, 09:00, 10:00, 10:15
        const std::size_t earlier = asked(kOctets + "1");
        // The counter also rises at 09:00, so a reading at 10:00 that was compared with 08:15
        // would contain traffic of the pause.
        setCounters(octets += 90'000);
        collector.clock.moveTo(minute, 1);
        // At 09:00 no request may come, so this waits the full five seconds there.
        EXPECT_EQ(eventually([&] { return asked(kOctets + "1") > earlier; }, std::chrono::seconds(5)),
                  collector.clock.now().As_tm().tm_hour != 9);
    }
    // The readings at 08:00 and 10:00 each begin a window and give no value. After these two
    // records the test waits on, so that an unwanted third one would be seen.
    EXPECT_TRUE(eventually([&] { return storedValues("LOGIC_ID = 1") >= before + 2; }));
    std::this_thread::sleep_for(std::chrono::seconds(3)); // records are written every two seconds
    EXPECT_EQ(storedValues("LOGIC_ID = 1"), before + 2);  // 08:15 and 10:15
    EXPECT_EQ(collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(1)})).response.result, 0);
}
