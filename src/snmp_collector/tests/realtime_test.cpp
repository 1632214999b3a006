#include "common/constants.h"
#include "messages/commands.h"
#include "snmp_collector/realtime/CIPCommonRTPResponseHandler.h"
#include "snmp_collector/realtime/CRTPDataCollectionHandler.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/realtime/CRTPSessionInfo.h"
#include "snmp_collector/realtime/CRealTimeMonitoringTask.h"

#include <gtest/gtest.h>

TEST(RealTimeValues, AreFormattedForClients) {
    using enum IndicatorResult::Kind;
    struct Case {
        int type, precision;
        const char* unit;
        IndicatorResult result;
        const char* text;
        bool isQLT5400 = false;
    } const cases[] = {
        {1, 2, "", {Number, 12.7L, {}}, "13"},
        {2, 3, "", {Number, 1.23456L, {}}, "1.235"},
        {2, 12, "", {Number, 1.23456L, {}}, "1.2E+00"},
        {2, 16, "", {Number, 1.23456L, {}}, "1"},
        {2, 2, "", {}, "-1879048191.00"},
        {4, 2, "", {Number, -3, {}}, "-3"},
        {12, 2, "", {Number, 1234567.8L, {}}, "1.23457e+06"},
        {2, 1, "%", {Number, 130, {}}, "100.0"},
        {2, 1, "%", {Number, 130, {}}, "130.0", true},
        {2, 1, "%", {Number, -5, {}}, "0.0"},
        {5, 1, "%", {Number, -5, {}}, "-5.0"},
        {6, 0, "", {Number, 0.5L, {}}, "0.500000"},
        {6, 0, "", {Number, 5.1L, "5.10"}, "5.10"}, // for instance a version
        {6, 0, "", {Text, FORMULA_INVALID_VALUE, "up"}, "up"},
    };
    for (const Case& c : cases) {
        StructIndicatorInfo indicator;
        indicator.nValueType = c.type;
        indicator.usPrecision = static_cast<u16>(c.precision);
        indicator.strUnit = c.unit;
        EXPECT_EQ(fillComputedIndiValueInAsn(c.result, indicator, c.isQLT5400), c.text) << "type " << c.type;
    }
}

// Two clients may use the same number.
TEST(RealTimeSessions, AnAnswerOnlyEndsItsOwnSession) {
    const auto record = [] {
        auto one = std::make_shared<StRTPReqInfo>();
        one->nRequestId = 5;
        CRTPSessionInfo::getInstance().insertRTPSessionInfo(one);
        return one;
    };
    const RTPRecord session = record(), answered = record();
    CIPCommonRTPResponseHandler::getInstance().insertReqObjIntoRespHandlerMap({answered});
    CIPCommonRTPResponseHandler::getInstance().deleteReqObjFromRespHandlerMap(clientOf(*answered));
    EXPECT_EQ(CRTPSessionInfo::getInstance().removeRTPSessionInfo(5), RTPRecordList{session});
}

TEST(RealTimeSessions, AClientThatStartsAgainReplacesItsOwn) {
    auto& sessions = CRTPSessionInfo::getInstance();
    const auto record = [](const char* resId, u16 client) {
        auto one = std::make_shared<StRTPReqInfo>();
        one->nRequestId = 6;
        one->strResID = resId;
        one->oClient.procId = client;
        return one;
    };
    const RTPRecordList open{record("a", 1), record("b", 1), record("a", 2)};
    for (const RTPRecord& one : open) sessions.insertRTPSessionInfo(one);
    const RTPRecord again = record("a", 1);
    EXPECT_EQ(sessions.takeReplaced(*again), RTPRecordList{open.front()});
    again->uClientKind = EnClientKind::IPCommon; // has one answer for all its resources
    EXPECT_EQ(sessions.takeReplaced(*again), RTPRecordList{*std::next(open.begin())});
    const RTPRecord third = record("a", 3);
    sessions.insertRTPSessionInfo(third);
    EXPECT_EQ(sessions.getRTPSessionInfoByResId("a"), (RTPRecordList{open.back(), third})) << "one for each session";
}

TEST(RealTimeSessions, ALongPeriodHasALateDeadline) {
    qPMSRTP::QAsnStartRTPReq request;
    request.period = 1u << 31;
    auto& watched = request.resIndiInfoLst.Append();
    watched.resourceInfo.resExtAttrList.getOrCreate().push_back({{}, "MIB_INDEX", "1"});
    watched.indiGroupList.Append();
    const RTPRecordList records = getRTPSessionInfoFromAsn(request, {cmd::StartIPCommon, {}, {}});
    ASSERT_EQ(records.size(), 1u);
    EXPECT_GT(records.front()->varReplyDeadline, std::chrono::steady_clock::now());
}

TEST(RealTimeSchedule, RoundsStartAtMultiplesOfThePeriod) {
    const auto at = [](int minute, int second) { return refl::CDateTime(2026, 1, 31, 12, minute, second, 0, true); };
    EXPECT_EQ(getNextRTPTime(at(34, 56), 10), at(35, 0));
    EXPECT_EQ(getNextRTPTime(at(35, 0), 10), at(35, 10));
    EXPECT_EQ(getNextRTPTime(at(35, 3), 0), at(35, 3));
}

class RealTimeQueue : public testing::Test {
protected:
    static RTPRoundPtr round(u32 devId, int packets) {
        StDeviceInfo device;
        device.ulDevId = devId;
        auto plan = std::make_shared<CollectPlan>();
        plan->templates.resize(packets * 64);
        auto task = std::make_shared<StRTPCollectTask>();
        task->pCollectRes = std::make_shared<StRTPCollectRes>();
        task->pCollectRes->pPlan = plan;
        task->pCollectRes->pDeviceInfo = std::make_shared<CSharedRecord<StDeviceInfo>>(std::move(device));
        return std::make_shared<StRTPCollectRound>(task);
    }
    CSnmpRTPMsgSchedule queue{10}; // packets of a device in flight
};

TEST_F(RealTimeQueue, DevicesTakeTurnsWithinTheirWindow) {
    for (int i = 0; i < 3; ++i) queue.pushSnmpReq(round(1, 4));
    queue.pushSnmpReq(round(2, 30)); // larger than the window, so it is sent alone
    auto first = queue.getReqFromQueue();
    EXPECT_EQ(first.size(), 2u);
    EXPECT_EQ(queue.getReqFromQueue().size(), 1u);
    first.front().places.packetIsBack();
    first.front().places.packetIsBack();
    EXPECT_EQ(queue.getReqFromQueue().size(), 1u);
    queue.stop();
    EXPECT_TRUE(queue.getReqFromQueue().empty());
}

TEST(RealTimeWorker, SilentDevicesDoNotBlockOthers) {
    StRTPSession session(2);
    const u32 window = session.packetSent();
    session.packetSent();
    session.waitForPlace(1); // although no packet has been answered
    session.packetSent();
    session.packetIsBack(window); // too late to count
    session.waitForPlace(1);
}
