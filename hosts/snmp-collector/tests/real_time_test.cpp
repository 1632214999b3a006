#include "common/result_codes.h"
#include "messages/qpmsrtp.h"
#include "running_collector.h"
#include "snmp/values.h"

#include <gtest/gtest.h>

using namespace qPMSRTP;
using namespace std::chrono_literals;

namespace {

constexpr u32 kStart = 0xB00617, kStartIPCommon = 0x88E7, kUpdate = 0xB00618, kHandshake = 0xB00619, kStop = 0x1003E,
              kSuspend = 0x1003F, kResume = 0x10040, kResourceGone = 32346;

QAsnCollectionResIndiInfo interface(int number, std::initializer_list<int> indicators = {1001}) {
    QAsnCollectionResIndiInfo info;
    info.resourceInfo.neID = AsnTinyInt(12);
    info.resourceInfo.resID.strFDN = "NE=12,PORT=" + std::to_string(number);
    info.resourceInfo.resType = qinvPMSBase::QAsnResType{{}, 6, -1};
    info.resourceInfo.resExtAttrList.getOrCreate().push_back({{}, "MIB_INDEX", std::to_string(number)});
    auto& group = info.indiGroupList.Append();
    group.indiGroupID = 7;
    for (const int id : indicators) group.indiConfList.Append().indicatorId = id;
    return info;
}

QAsnStartRTPReq session(int id, std::initializer_list<QAsnCollectionResIndiInfo> resources) {
    QAsnStartRTPReq request;
    request.sessionID = id;
    request.period = 10;
    request.resIndiInfoLst.assign(resources);
    return request;
}

class RealTime : public testing::Test {
protected:
    RunningCollector& collector = RunningCollector::instance();

    void setCounters(std::uint32_t value) {
        for (const char* object : {"10.1", "10.2", "10.3", "16.1"})
            collector.agent.put(Vb(Oid(std::string("1.3.6.1.2.1.2.2.1.") + object), Counter32(value)));
    }
    std::size_t asked() { return collector.agent.requests().size(); }

    // One period later all have been asked once more.
    void nextRound(std::size_t resources = 1) {
        const std::size_t before = asked();
        collector.clock.move(10s);
        EXPECT_TRUE(eventually([&] { return asked() >= before + resources; }));
    }
    QAsnRTPDataRpt report(u32 code = 0x1003D) {
        const ZarvoCmdMSG message = collector.server.nextRequest();
        EXPECT_EQ(message.header.cmdCode, code);
        QAsnRTPDataRpt data;
        EXPECT_TRUE(AsnDecode(data, message.body));
        return data;
    }
    static double value(const QAsnRTPDataRpt& data) {
        return data.resDataList.empty() || data.resDataList.front().indiValueList.empty()
                   ? -1
                   : std::strtod(data.resDataList.front().indiValueList.front().indiValue.c_str(), nullptr);
    }
};

} // namespace

TEST_F(RealTime, AClientSeesRatesUntilItStops) {
    setCounters(1000);
    EXPECT_EQ(collector.server.ask<QAsnStartRTPRsp>(kStart, session(7, {interface(1)})).response.result, 0);
    nextRound(); // nothing to subtract yet
    setCounters(3000);
    nextRound();
    QAsnRTPDataRpt data = report();
    EXPECT_EQ(data.sessionID, 7);
    ASSERT_EQ(data.resDataList.size(), 1u);
    EXPECT_EQ(data.resDataList.front().errorResponse.errorCode, 0);
    EXPECT_NEAR(value(data), 200, 30);

    // A silent device is told, and its first round afterwards is none.
    collector.agent.beSilent(true);
    nextRound();
    data = report();
    EXPECT_NE(data.resDataList.front().errorResponse.errorCode, 0);
    EXPECT_TRUE(data.resDataList.front().indiValueList.empty());
    collector.agent.beSilent(false);
    nextRound();
    nextRound();
    EXPECT_EQ(value(report()), 0);

    QAsnHandShakeReq handshake;
    for (const int id : {7, 8}) handshake.sessionList.Append().sessionID = id;
    const auto unknown = collector.server.ask<QAsnHandShakeRsp>(kHandshake, handshake).failedSessionList;
    ASSERT_EQ(unknown.size(), 1u);
    EXPECT_EQ(unknown.front().sessionID, 8);

    QAsnUpdateRTPStatusReq status;
    status.sessionID = 7;
    EXPECT_EQ(collector.server.ask<QAsnUpdateRTPStatusRsp>(kSuspend, status).response.result, 0);
    status.oOperationStatus = 1;
    EXPECT_EQ(collector.server.ask<QAsnUpdateRTPStatusRsp>(kResume, status).response.result, 0);

    QAsnStopRTPRpt stop;
    stop.sessionID = 7;
    collector.server.tell(kStop, stop);
    EXPECT_TRUE(eventually([&] {
        return collector.server.ask<QAsnUpdateRTPStatusRsp>(kResume, status).response.result.asUnsigned() ==
               rc::EmptyInput;
    }));
}

TEST_F(RealTime, AnUpdateKeepsWhatDoesNotChange) {
    setCounters(1000);
    collector.server.ask<QAsnStartRTPRsp>(kStart, session(9, {interface(1), interface(2)}));
    nextRound(2);
    QAsnUpdateRTPReq update;
    update.sessionID = 9;
    update.oAsnResIndiInfo.assign({interface(1), interface(3)});
    EXPECT_EQ(collector.server.ask<QAsnUpdateRTPRsp>(kUpdate, update).errorResponse.errorCode, 0);
    setCounters(2000);
    nextRound(2);
    EXPECT_EQ(report().resDataList.front().resourceID.strFDN.text(), "NE=12,PORT=1"); // the other one is new

    // Silent clients are gone after ten minutes.
    collector.clock.move(11min);
    QAsnUpdateRTPStatusReq status;
    status.sessionID = 9;
    EXPECT_TRUE(eventually([&] {
        return collector.server.ask<QAsnUpdateRTPStatusRsp>(kSuspend, status).response.result.asUnsigned() ==
               rc::EmptyInput;
    }));
}

TEST_F(RealTime, OneAnswerForAllResources) {
    setCounters(1000);
    QAsnStartRTPReq request = session(11, {interface(1), interface(2), interface(3)});
    request.period = 3; // each waits for the others
    EXPECT_EQ(collector.server.ask<QAsnStartRTPRsp>(kStartIPCommon, request).response.result, 0);
    nextRound(3);
    nextRound(3);
    EXPECT_EQ(report(0xD33E).resDataList.size(), 3u);
}
