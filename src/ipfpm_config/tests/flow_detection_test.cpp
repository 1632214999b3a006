/*
 * Runs flow detection against a simulated SNMP agent and checks both the response and the sets
 * that the agent recorded. One request names inner addresses and interfaces. It leads to a start
 * set for the forward direction, polling for a result and an end set, and then the same for the
 * backward direction with the outer addresses just found. IdentifyingDevice fills the result rows
 * in the background. Without it no result appears, which is how the timeout cases are made. The
 * last test checks that each start is followed by an end when the device refuses, when it answers
 * late and when the process stops.
 */
#include "common/result_codes.h"
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"

#include <gmock/gmock.h>

#include <future>

using namespace qPMSOAM;
using testing::ElementsAre;
using testing::HasSubstr;

namespace {

// Simulates how the device in the shipped tables identifies a flow: one second after the request.
class IdentifyingDevice {
public:
    // The row is what follows column 4 in the first OID of a set, such as 1.1.1. Each set resets
    // the result state of that row to 0. A set with several varbinds is a start and gets a thread
    // that fills the row later. An end has one varbind and gets none.
    explicit IdentifyingDevice(SnmpAgent& agent) : m_agent(agent) {
        agent.onSet = [this](const Pdu& pdu) {
            const std::string row = pdu.get_vb(0).get_printable_oid().substr((kMib + "316.2.1.30.1.4.").size());
            m_agent.put(Vb(Oid(kResults + "4." + row), 0));
            if (pdu.get_vb_count() > 1) m_begun.emplace_back([this, row] { identify(row); });
            return 0;
        };
    }
    // The callback is removed before the joins because it captures this and adds to the vector
    // that is being walked. The joins keep the members alive until the sleeping threads have
    // written their rows.
    ~IdentifyingDevice() {
        m_agent.onSet = nullptr;
        for (std::thread& thread : m_begun) thread.join();
    }

private:
    // A row ending in .1 is the forward direction, one ending in .2 the backward one. Column 4 is
    // written last, so whoever reads 1 there finds the other columns filled.
    void identify(const std::string& row) {
        std::this_thread::sleep_for(1s);
        const bool isForward = row.ends_with(".1");
        // The value is generic because its type, address or integer, decides the type of the
        // varbind.
        const auto has = [&](int column, auto value) {
            m_agent.put(Vb(Oid(kResults + std::to_string(column) + "." + row), value));
        };
        has(5, IpAddress(isForward ? "10.0.0.2" : "10.0.0.1"));
        has(6, IpAddress(isForward ? "10.0.0.1" : "10.0.0.2"));
        has(7, 2152);
        has(8, 2153);
        has(9, 17);
        has(10, 46);
        has(11, isForward ? 7001 : 7002);
        has(4, 1);
    }

    const std::string kResults = kMib + "316.2.1.31.1.";
    SnmpAgent& m_agent;
    std::vector<std::thread> m_begun;
};

// The values come back in the expected sets: 60 in column 5 and the inner addresses in columns 6
// and 7, exchanged for the backward direction.
QAsnDetectFlowInfobyIFReq request(std::initializer_list<std::pair<int, const char*>> interfaces,
                                  bool onProbes = false) {
    QAsnDetectFlowInfobyIFReq request{.innerSrcAddr = "192.0.2.1", .innerDstAddr = "192.0.2.2", .timeRange = 60};
    for (const auto& [neId, fdn] : interfaces) {
        auto& interface = request.lstIFAttrInfo.Append();
        interface.neID = neId;
        interface.ifName = "eth0";
        interface.ifFDN = fdn;
        if (onProbes) interface.poExAttrList.getOrCreate().push_back({{}, "IS_QUIB_METER", "1"});
    }
    return request;
}

// The same tests run for each way of reaching a device. NE managers need a change of the
// configurator, while probes are chosen by an attribute of each interface in the request.
class FlowDetection : public testing::TestWithParam<std::string> {
protected:
    FlowDetection() {
        if (GetParam() == "ThroughNeManagers") configurator.reachThroughNeManagers();
    }
    const bool onProbes = GetParam() == "OnProbes";
    RunningConfigurator configurator;
};
// The parameter becomes part of the test name, so it has to be unique and made of letters, digits
// or underscores.
INSTANTIATE_TEST_SUITE_P(Devices, FlowDetection, testing::Values("Directly", "ThroughNeManagers", "OnProbes"),
                         [](const auto& test) { return test.param; });

} // namespace

TEST_P(FlowDetection, FindsTheFlowInBothDirections) {
    // The device is local and the agent belongs to the fixture, so the threads are joined while
    // the agent still exists.
    const IdentifyingDevice device(configurator.agent);
    const auto flow = configurator.ask<QAsnDetectFlowInfobyIFRsp>(
        cmd::DetectFlows,
        request({{12, "NE=12,PORT=1"}, {12, "NE=12,PORT=1"}, {12, "NE=12,PORT=9"}, {99, "NE=99,PORT=1"}}, onProbes));
    EXPECT_EQ(flow.errMsg.errorCode, 0);
    EXPECT_EQ(flow.outerSrcAddr, "10.0.0.1");
    EXPECT_EQ(flow.outerDstAddr, "10.0.0.2");
    EXPECT_EQ(flow.outerSrcPort, 2152);
    EXPECT_EQ(flow.outerDstPort, 2153);
    EXPECT_EQ(flow.protocol, 17);
    EXPECT_EQ(flow.dscp, 46);
    EXPECT_EQ(flow.forwardGtpID, "7001");
    EXPECT_EQ(flow.backwardGtpID, "7002");
    // Four interfaces were requested, but a repeated one counts once, and the one without an index
    // and the one on an unknown device are dropped. One is left in each direction.
    for (const auto* const found : {&flow.forwardIFList, &flow.backwardIFList}) {
        ASSERT_EQ(found->size(), 1u);
        EXPECT_EQ(found->front().ifFDN, "NE=12,PORT=1");
    }
    // Instance 1 on interface 1 is started and ended in each direction. Interfaces without an index get no request.
    EXPECT_THAT(
        setsOf(configurator.agent),
        ElementsAre("316.2.1.30.1.4.1.1.1=4 316.2.1.30.1.5.1.1.1=60 316.2.1.30.1.6.1.1.1=192.0.2.1 "
                    "316.2.1.30.1.7.1.1.1=192.0.2.2",
                    "316.2.1.30.1.4.1.1.1=6",
                    "316.2.1.30.1.4.1.1.2=4 316.2.1.30.1.5.1.1.2=60 316.2.1.30.1.6.1.1.2=192.0.2.2 "
                    "316.2.1.30.1.7.1.1.2=192.0.2.1 316.2.1.30.1.8.1.1.2=10.0.0.2 316.2.1.30.1.9.1.1.2=10.0.0.1",
                    "316.2.1.30.1.4.1.1.2=6"));
}

TEST(FlowDetectionResponse, HasTheFailedDirection) {
    RunningConfigurator configurator;
    struct Case {
        const char* what;
        QAsnDetectFlowInfobyIFReq request;
        u32 code;
        const char* where;
    };
    // An empty position means that the request failed before a direction was begun. In the last
    // case the start is accepted, but no result row ever appears.
    const Case cases[] = {
        {"no interface", request({}), rc::InvalidDeviceId, ""},
        {"unknown device", request({{99, "NE=99,PORT=1"}}), rc::NoInterfaceType, ""},
        {"interface without an index", request({{12, "NE=12,PORT=9"}}), rc::NoInterfaceLeft, "FORWARD_DETECT"},
        {"no result", request({{12, "NE=12,PORT=1"}}), rc::FlowTimeout, "FORWARD_DETECT"},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        const auto response = configurator.ask<QAsnDetectFlowInfobyIFRsp>(cmd::DetectFlows, test.request);
        EXPECT_EQ(response.errMsg.errorCode.asUnsigned(), test.code);
        EXPECT_EQ(response.errMsg.errMsg.valueOrDefault(), test.where);
    }
    // Four requests leave one start and one end: the first three cases fail before anything is
    // written, and a failed forward direction is not followed by a backward one.
    EXPECT_THAT(setsOf(configurator.agent), ElementsAre(HasSubstr("=4 "), HasSubstr("=6")))
        << "also ended after a failure";
}

TEST_P(FlowDetection, LeavesNothingOnDevices) {
    const auto detect = [&] {
        const auto response =
            configurator.ask<QAsnDetectFlowInfobyIFRsp>(cmd::DetectFlows, request({{12, "NE=12,PORT=1"}}, onProbes));
        return response.errMsg.errorCode.asUnsigned();
    };
    // Waits until at least count sets have arrived. If they don't, the matcher at the caller shows
    // what is there. The count is cumulative, as the agent keeps the sets of earlier steps.
    const auto sets = [&](std::size_t count) { // the last one may not have arrived yet
        eventually([&] { return setsOf(configurator.agent).size() >= count; });
        return setsOf(configurator.agent);
    };
    // The space after 4 requires another varbind to follow, which is so in a start but not in an
    // end.
    const auto begins = HasSubstr("=4 "), ends = HasSubstr("=6");

    // Refuses sets with several varbinds, which are the starts, and accepts the end that follows.
    configurator.agent.onSet = [](const Pdu& pdu) { return pdu.get_vb_count() > 1 ? 12 : 0; };
    EXPECT_EQ(detect(), rc::NoInterfaceLeft);
    EXPECT_THAT(sets(2), ElementsAre(begins, ends)) << "even if the device rejects the request";

    // Now the start is accepted, but the answer comes after 1.5 seconds. The device may have begun
    // by then, so an end has to follow here too.
    configurator.agent.onSet = nullptr;
    configurator.agent.answerAfter(1500ms);
    EXPECT_EQ(detect(), rc::NoInterfaceLeft);
    EXPECT_THAT(sets(4), ElementsAre(begins, ends, begins, ends)) << "answers too late";

    configurator.agent.answerAfter(0ms);
    // Detection runs in another thread so that this one can stop the process meanwhile. A Get as
    // the latest request shows that the start is done and polling has begun, so the stop falls
    // into a running detection.
    auto result = std::async(std::launch::async, detect);
    ASSERT_TRUE(eventually([&] { return configurator.agent.requests().back().get_type() == Pdu::Get; })) << "started";
    EXPECT_EQ(configurator.stop(), 0);
    EXPECT_EQ(result.get(), rc::FlowTimeout);
    EXPECT_THAT(sets(6), ElementsAre(begins, ends, begins, ends, begins, ends)) << "process stopped";
}
