/*
 * Tests SnmpOverQx against a simulated agent, with a message bus in the same process playing the
 * manager. A request goes from the bus to serve, which decodes it, asks the agent in a session of
 * its own and sends the answer back. The flags busy and unreadable make that manager swallow
 * requests or send garbage. Starting, stopping and answering share one mutex, since requests are
 * served while a test replaces the bus.
 */
#include "snmp_qx_transport/snmp_over_qx.h"

#include "dbgate/testing/installation.h"
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp/testing/agent.h"
#include "snmp_qx_transport/qsnmpoverqx.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

#include <future>
#include <semaphore>

namespace {

constexpr u16 manager = 130;
// The largest u32, which would be -1 as a signed number; serve reads it back with asUnsigned.
constexpr u32 deviceId = 4294967295;
const std::string object = "1.3.6.1.4.1.32473.1.1";

class SnmpOverQxTest : public testing::Test {
protected:
    SnmpOverQxTest() {
        // The device and process numbers must agree with the two constants above, so that the
        // requests find the bus started here.
        installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR, NE_MGR_PROC) "
                         "VALUES (4294967295, 100, '', '', 130)");
        startManager();
        // One second, the shortest wait possible, because waits are rounded up to whole seconds.
        target.set_timeout(100);
        agent.put({Oid(object), 17});
    }
    ~SnmpOverQxTest() override {
        // The bus must end first: serve uses busy and forgotten, which are declared after it and
        // would otherwise be destroyed before it.
        stopManager();
        ZarvoAppMgr::Destroy();
    }

    void startManager() {
        // Held until the new bus is stored, so that a request served at once doesn't find the
        // pointer still null.
        const std::lock_guard lock(starting);
        bus = std::make_unique<MessageBus>(CProcID{manager, 0}, [this](const ZarvoCmdMSG& request) { serve(request); });
    }
    void stopManager() {
        std::unique_lock lock(starting);
        // Leaves the member null, so that serve drops late answers; the old bus is destroyed on
        // return, after the unlock.
        const auto ending = std::move(bus);
        lock.unlock(); // its thread may be answering
    }
    // The NE manager, which knows the device's address.
    void serve(const ZarvoCmdMSG& command) {
        // Swallows the request without a reply; the semaphore tells the test that it has arrived.
        if (busy) return forgotten.release();
        const std::lock_guard lock(starting);
        qsnmpoverqx::QAsnSnmpReq request;
        ASSERT_TRUE(AsnDecode(request, command.body));
        EXPECT_EQ(request.neID.asUnsigned(), deviceId);
        Pdu pdu;
        ASSERT_TRUE(snmp::decode(request.message, pdu));
        CTarget device(UdpAddress("127.0.0.1", agent.port()));
        // Far below the requester's 100, so that the manager can report a silent device before the
        // requester gives up.
        device.set_timeout(5);
        int status = 0;
        Snmp session(status);
        qsnmpoverqx::QAsnSnmpRsp response;
        response.result = pdu.get_type() == Pdu::Set ? session.set(pdu, device) : session.get(pdu, device);
        // With any other result there is no message, and the requester's PDU keeps the request.
        if (response.result == 0) response.message.assign(snmp::encode({}, Pdu::Response, pdu));
        std::string body;
        AsnEncode(response, body);
        if (bus) bus->send(command.answer(unreadable ? "?" : body, 1));
    }

    static Pdu asking() {
        Pdu pdu;
        pdu += Vb(Oid(object));
        return pdu;
    }
    // Returns the reason, error status and value that the callback gets.
    std::tuple<int, int, std::string> answerOf() {
        std::promise<std::tuple<int, int, std::string>> answer;
        const Pdu pdu = asking();
        EXPECT_EQ(
            SnmpOverQx(deviceId).get(
                pdu, target,
                [&](int reason, const Pdu& received) {
                    EXPECT_EQ(received.get_vb(0).get_printable_oid(), object);
                    answer.set_value({reason, received.get_error_status(), received.get_vb(0).get_printable_value()});
                }),
            0);
        // The callback refers to the local promise, so this must wait for it. If the request were
        // refused, no callback would come and the wait wouldn't end.
        return answer.get_future().get();
    }

    TestInstallation installation;
    SnmpAgent agent;
    CTarget target{UdpAddress("127.0.0.1")};
    std::mutex starting;
    std::unique_ptr<MessageBus> bus;
    std::atomic<bool> unreadable = false, busy = false;
    std::counting_semaphore<> forgotten{0}; // the requests that were ignored while busy
};

TEST_F(SnmpOverQxTest, ReachesTheDeviceThroughItsManager) {
    Pdu pdu = asking(), none;
    EXPECT_EQ(SnmpOverQx(deviceId).get(pdu, target), 0);
    EXPECT_EQ(pdu.get_vb(0).get_printable_value(), "17");
    EXPECT_EQ(answerOf(), std::tuple(snmp::Answered, 0, "17"));
    // A PDU without bindings succeeds without being sent.
    EXPECT_EQ(SnmpOverQx(deviceId).get(none, target), 0);

    Pdu change;
    change += Vb(Oid(object), 18);
    EXPECT_EQ(SnmpOverQx(deviceId).set(change, target), 0);
    EXPECT_EQ(agent.at(Oid(object)).get_printable_value(), "18");
    agent.onSet = [](const Pdu&) { return 12; };
    // The device's error status comes back inside the answer, so it is both the return value and
    // in the PDU.
    EXPECT_EQ(SnmpOverQx(deviceId).set(change, target), 12);
    EXPECT_EQ(change.get_error_status(), 12);
}

TEST_F(SnmpOverQxTest, ReportsSilentDevicesAndManagers) {
    Pdu pdu = asking(), wrong;
    // This text makes the OID invalid, so there is nothing to encode: both forms fail at once, and
    // the callback must not run.
    wrong += Vb(Oid("1.3.x"));
    EXPECT_EQ(SnmpOverQx(deviceId).get(wrong, target), snmp::Failed);
    EXPECT_EQ(SnmpOverQx(deviceId).get(wrong, target, [](int, const Pdu&) { FAIL(); }), snmp::Failed);

    agent.beSilent(true); // the device
    // Here the manager does reply, and the time-out is its result.
    EXPECT_EQ(SnmpOverQx(deviceId).get(pdu, target), snmp::Timeout);
    unreadable = true;
    EXPECT_EQ(SnmpOverQx(deviceId).get(pdu, target), snmp::Failed);
    // The callback has no result parameter, so the failure appears as the error status of the
    // request, which has no value.
    EXPECT_EQ(answerOf(), std::tuple(snmp::Answered, snmp::Failed, ""));
    stopManager(); // the manager
    EXPECT_EQ(SnmpOverQx(deviceId).get(pdu, target), snmp::Timeout);
    EXPECT_EQ(answerOf(), std::tuple(SnmpOverQx::TimeoutReason, 0, ""));
    EXPECT_EQ(pdu.get_vb(0).get_printable_oid(), object);
}

TEST_F(SnmpOverQxTest, SendsRequestsAgainAfterTheManagerRestarts) {
    // 60 seconds, enough for the manager to come back while the request is pending.
    target.set_timeout(6000);
    // First the manager takes the request and ends without answering; then there is no manager
    // when the request is sent.
    for (const bool isThere : {true, false}) {
        busy = isThere;
        if (!isThere) stopManager();
        std::promise<std::string> answer;
        EXPECT_EQ(SnmpOverQx(deviceId).get(
                      asking(), target,
                      [&](int, const Pdu& received) { answer.set_value(received.get_vb(0).get_printable_value()); }),
                  0);
        // Makes sure that the first manager has really received the request before it is stopped.
        if (isThere) forgotten.acquire();
        stopManager();
        busy = false;
        startManager();
        EXPECT_EQ(answer.get_future().get(), "17");
    }
}

TEST_F(SnmpOverQxTest, AnswersDoNotWaitForOtherRequests) {
    constexpr int asked = 50;
    std::atomic<int> unanswered = 0;
    busy = true;
    target.set_timeout(6000);
    for (int i = 0; i < asked; ++i)
        EXPECT_EQ(
            SnmpOverQx(deviceId).get(
                asking(), target, [&](int reason, const Pdu&) { unanswered += reason == SnmpOverQx::TimeoutReason; }),
            0);
    // All 50 must have been swallowed before busy is reset, or a late one would be answered and
    // the last count would fall short.
    for (int i = 0; i < asked; ++i) forgotten.acquire();
    busy = false;
    EXPECT_EQ(answerOf(), std::tuple(snmp::Answered, 0, "17"));
    EXPECT_EQ(unanswered, 0);
    // Ends the pending requests with the time-out reason. Their callbacks refer to the local
    // counter, so they must run before the test returns.
    ZarvoAppMgr::Destroy();
    EXPECT_EQ(unanswered, asked) << "each callback runs, even when the process ends";
}

} // namespace
