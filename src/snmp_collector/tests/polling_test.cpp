#include "dbgate/testing/installation.h"
#include "pm_common/settings.h"
#include "recording_handler.h"
#include "snmp/testing/agent.h"
#include "snmp_collector/polling/CSnmpProcessor.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/eventually.h"

#include <deque>

using namespace std::chrono_literals;

namespace {

// Its devices are not in the cache, so they stay online after a time-out.
class PollingHandler : public RecordingHandler {
    using RecordingHandler::RecordingHandler;
    void reportFailure(StCollectRound& round, u32 code) override {
        if (code == rc::DeviceTimeout) {
            auto& device = const_cast<CSharedRecord<StDeviceInfo>&>(*round.pCollectRes->pDeviceInfo);
            device.change([](StDeviceInfo& info) { info.ucDevStatus = 0; });
        }
        RecordingHandler::reportFailure(round, code);
    }
};

class PollingTest : public testing::Test {
protected:
    PollingTest() {
        EXPECT_EQ(CPMSCommonFunctions::encryptPassword("public", m_community), 0);
        start({.sessions = 2, .devicesPerSession = 2, .requestsPerDevice = 3, .timeout = 20, .retries = 0});
    }

    void start(const StPollingSettings& settings) {
        m_processor.reset();
        auto schedule = std::make_unique<CSnmpMsgSchedule>(settings);
        auto handler = std::make_unique<PollingHandler>(*schedule);
        m_handler = handler.get();
        m_processor = std::make_unique<CSnmpProcessor>(std::move(schedule), std::move(handler));
    }

    using Device = std::shared_ptr<CSharedRecord<StDeviceInfo>>;
    Device device(u32 devId, std::uint16_t port) {
        CTarget target(UdpAddress("127.0.0.1", port));
        target.set_readcommunity(m_community);
        StDeviceInfo info;
        info.ulDevId = devId;
        info.ucDevStatus = 1;
        info.pTarget = std::make_shared<const SnmpTarget>(target);
        return std::make_shared<CSharedRecord<StDeviceInfo>>(std::move(info));
    }

    static ScheduledTask task(const DeviceRef& device, int objects) {
        auto plan = std::make_shared<CollectPlan>();
        for (int i = 1; i <= objects; ++i) plan->templates.push_back(object(i));
        auto resource = std::make_shared<StCollectRes>();
        resource->pPlan = plan;
        resource->pDeviceInfo = device;
        resource->pMibObjList = std::make_unique<CSnmpMibObjList>();
        resource->pMibObjList->objects.resize(objects);
        auto task = std::make_shared<StCollectTask>();
        task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(_stPMCollectionInfo());
        task->pCollectRes = resource;
        resource->pCollectTask = task;
        return task;
    }
    static std::string object(int i) { return "1.3.6.1.2.1.2.2.1.10." + std::to_string(i); }
    static void count(SnmpAgent& agent, int objects, std::uint32_t value) {
        for (int i = 1; i <= objects; ++i) agent.put(Vb(Oid(object(i)), Counter32(value)));
    }

    void push(const ScheduledTask& task, EnReqType type = EnReqType::Ordinary) {
        m_processor->schedule().pushSnmpReq(std::make_shared<StCollectRound>(task, type));
    }
    // All places in a device's window are free again soon after the report.
    bool nothingIsOut() {
        return eventually([this] {
            const LogCapture log(3);
            m_processor->schedule().checkAndResetDeviceSendReceiveCount();
            return log.has("Scheduled DEVICE ID") && !log.has("Collection in progress");
        });
    }

    TestInstallation m_installation;
    std::string m_community;
    PollingHandler* m_handler = nullptr;
    std::unique_ptr<CSnmpProcessor> m_processor;
};

// Without the installed configuration, a session would only serve one device.
TEST_F(PollingTest, InstalledSettingsLetASessionServeSeveralDevices) {
    ASSERT_TRUE(CResourceFileManager::getInstance()->addResourceFile(
        m_installation.root / "etc/oss_cfg/pms/common/vivarevevadu/conf/pm_collect_core.cfg"));
    const StPollingSettings shipped = StPollingSettings::configured();
    EXPECT_EQ(shipped.requestsPerDevice, 10u);
    EXPECT_EQ(shipped.devicesPerSession, 5u);
}

using Outcomes = std::vector<u32>;

// The result of a round for different reactions of the device. The next round always succeeds.
TEST_F(PollingTest, EveryRoundEndsOnce) {
    constexpr u32 noSuchName = 2, refused = u32(snmp::Failed);
    SnmpAgent agent;
    count(agent, 130, 1);
    const Device reached = device(12, agent.port());
    const auto change = [&](auto edit) {
        return [&, edit] {
            reached->change([&](StDeviceInfo& info) {
                SnmpTarget target = *info.pTarget;
                edit(info, target);
                if (info.pTarget) info.pTarget = std::make_shared<const SnmpTarget>(target);
            });
        };
    };
    const struct {
        const char* what;
        std::function<void()> before;
        int objects;
        Outcomes outcomes;
    } cases[] = {
        {"answers", [] {}, 130, {rc::Ok}},
        {"refuses", change([](auto&, SnmpTarget& target) { target.set_version(version1); }), 131, {noSuchName}},
        {"is silent", [&] { agent.beSilent(true); }, 130, {rc::DeviceTimeout}},
        {"repeats its answers", [&] { agent.repeat(1000); }, 130, {rc::Ok}},
        {"is offline", change([](StDeviceInfo& info, auto&) { info.ucDevStatus = 0; }), 1, {rc::DeviceOffline}},
        {"has no address", change([](StDeviceInfo& info, auto&) { info.pTarget = nullptr; }), 1, {rc::NoSnmpTarget}},
        {"has an unreadable community", change([](auto&, SnmpTarget& t) { t.set_readcommunity("x"); }), 1, {refused}},
        {"has nothing to tell", [] {}, 0, {rc::NoPdu}},
    };
    const StDeviceInfo usual = *reached->get();
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        c.before();
        const ScheduledTask polled = task(reached, c.objects);
        push(polled);
        EXPECT_EQ(m_handler->outcomes(1), c.outcomes);
        agent.beSilent(false);
        agent.repeat(0);
        reached->change([&](StDeviceInfo& info) { info = usual; });

        const ScheduledTask next = task(reached, 130);
        push(next);
        EXPECT_EQ(m_handler->outcomes(1), Outcomes{rc::Ok});
        EXPECT_EQ(next->pCollectRes->pMibObjList->objects[129].stCurValue, StSnmpValue(Unsigned(1)));
        EXPECT_TRUE(nothingIsOut());
        EXPECT_EQ(polled->uiResInProcess + next->uiResInProcess, 0u);
    }
}

// If a packet is lost, the whole round is repeated, but counters are still compared with the last period.
TEST_F(PollingTest, ARepeatedRoundKeepsThePeriod) {
    SnmpAgent agent;
    const ScheduledTask polled = task(device(12, agent.port()), 130);
    count(agent, 130, 1000);
    push(polled);
    EXPECT_EQ(m_handler->outcomes(1), Outcomes{rc::Ok});
    agent.lose(200); // each round has 3 packets, and this is the fifth one
    count(agent, 130, 4000);
    push(polled);
    EXPECT_EQ(m_handler->outcomes(1), Outcomes{rc::Ok});
    std::vector<int> sizes;
    for (const Pdu& packet : agent.requests()) sizes.push_back(packet.get_vb_count());
    EXPECT_EQ(sizes, (std::vector<int>{64, 64, 2, 64, 64, 2, 64, 64, 2}));
    for (const CSnmpMibObj& object : polled->pCollectRes->pMibObjList->objects) {
        EXPECT_EQ(object.stPrevValue, StSnmpValue(Unsigned(1000)));
        EXPECT_EQ(object.stCurValue, StSnmpValue(Unsigned(4000)));
    }
}

// Three requests are in flight when it stops responding. Only one of them is repeated.
TEST_F(PollingTest, ASilentDeviceGetsOneRequestAtATime) {
    SnmpAgent agent;
    agent.beSilent(true);
    const Device silent = device(12, agent.port());
    for (int i = 0; i < 6; ++i) push(task(silent, 1));
    const std::vector<u32> outcomes = m_handler->outcomes(6);
    EXPECT_EQ(std::ranges::count(outcomes, u32(rc::DeviceOffline)), 5);
    EXPECT_EQ(agent.requests().size(), 4u);
}

// The index of a test's latest data must be read from the device first.
TEST_F(PollingTest, TheLatestIndexIsReadFirst) {
    SnmpAgent agent;
    agent.put(Vb(Oid("1.3.6.9.2.7"), std::int32_t(12)));
    agent.put(Vb(Oid("1.3.6.9.1.7.12.4"), std::int32_t(5)));
    const ScheduledTask polled = task(device(12, agent.port()), 1);
    polled->pStPMCollection->change([](auto& collection) { collection.oPMRes.strMibIndex = "7"; });
    auto plan = std::make_shared<CollectPlan>(*polled->pCollectRes->pPlan);
    plan->templates = {"1.3.6.9.1.<INDEX>.[1.3.6.9.2.<INDEX>].4"};
    plan->bCollecting = true;
    polled->pCollectRes->pPlan = plan;
    push(polled);
    EXPECT_EQ(m_handler->outcomes(1), Outcomes{rc::Ok});
    EXPECT_EQ(polled->pCollectRes->pMibObjList->objects[0].stCurValue, StSnmpValue(std::int64_t(5)));
    agent.put(Vb(Oid("1.3.6.9.2.7"), OctetStr("none")));
    {
        const LogCapture log;
        push(polled);
        EXPECT_EQ(m_handler->outcomes(1), Outcomes{0x39000410});
        EXPECT_TRUE(log.has("getLastestDataIndex failed: 1.3.6.9.2.7"));
    }
    EXPECT_TRUE(nothingIsOut());
}

TEST_F(PollingTest, ConstantsAreNotRequested) {
    SnmpAgent agent;
    count(agent, 65, 7);
    const ScheduledTask polled = task(device(12, agent.port()), 65);
    auto plan = std::make_shared<CollectPlan>(*polled->pCollectRes->pPlan);
    std::fill_n(plan->templates.begin(), 64, "100"); // they would fill a packet
    polled->pCollectRes->pPlan = plan;
    push(polled);
    EXPECT_EQ(m_handler->outcomes(1), Outcomes{rc::Ok});
    ASSERT_EQ(agent.requests().size(), 1u);
    EXPECT_EQ(agent.requests()[0].get_vb_count(), 1);
    const auto& objects = polled->pCollectRes->pMibObjList->objects;
    EXPECT_EQ(objects[0].stCurValue, StSnmpValue(Unsigned(100)));
    EXPECT_EQ(objects[64].stCurValue, StSnmpValue(Unsigned(7)));
}

TEST_F(PollingTest, ATemplateWithoutAnOidHasNoValue) {
    SnmpAgent agent;
    count(agent, 1, 7);
    const ScheduledTask polled = task(device(12, agent.port()), 2);
    auto plan = std::make_shared<CollectPlan>(*polled->pCollectRes->pPlan);
    plan->templates = {"", ""};
    polled->pCollectRes->pPlan = plan;
    push(polled);
    EXPECT_EQ(m_handler->outcomes(1), Outcomes{rc::NoPdu});
    EXPECT_TRUE(agent.requests().empty());
}

// An answer contains all measurements of a clock since the last one. If there are two, the second may arrive first.
TEST_F(PollingTest, AClockReturnsASeries) {
    constexpr int objects = 65;
    m_installation.run("UPDATE TDT_INDICATOR_GROUP SET BITS_TYPE = 3 WHERE INDICATOR_GRP_ID = 7");
    SnmpAgent agent;
    std::chrono::milliseconds delay = 50ms; // of the first answer
    agent.beforeReads([&] { agent.answerAfter(std::exchange(delay, 0ms)); });
    const ScheduledTask clock = task(device(12, agent.port()), objects);
    clock->pStPMCollection->change([](auto& collection) {
        collection.oCollectionIndex.ulIndiGroupID = 7;
        collection.oPMRes.strMibIndex = ".7";
    });
    auto plan = std::make_shared<CollectPlan>();
    for (int i = 1; i <= objects; ++i) {
        const std::string object = "1.3.9." + std::to_string(i);
        std::string series("\0\0\0\2"
                           "\0\0\16\20"
                           "\0\0\0\12"
                           "\0\0\0\0"
                           "\0\0\16\20"
                           "\0\0\0\24"
                           "\0\0\1\0",
                           28);
        series[15] = series[27] = static_cast<char>(i);
        agent.put(Vb(Oid(object + ".7.0.0"), OctetStr(series)));
        StructIndicatorInfo error{.ulIndicatorID = u32(i), .perfVarList = std::vector<std::string>{object + "@A"}};
        error.formulaItems = {{.type = 'I', .variable = 1}};
        plan->templates.push_back(object + ".<INDEX>.<TIMEBEGIN>.<TIMEEND>");
        plan->lstSnmpIndiConf.push_back({std::make_shared<const StructIndicatorInfo>(error), {}});
    }
    clock->pCollectRes->pPlan = std::move(plan);
    push(clock);
    const std::vector<RoundEnd> records = m_handler->ends(2);
    EXPECT_EQ(records[0].value(1) + ' ' + records[0].value(objects), "1.00000 65.00000");
    EXPECT_EQ(records[1].value(1) + ' ' + records[1].value(objects), "257.00000 321.00000");
}

// There is one record for each resource and period, even if packets are lost or devices stop responding, and nothing
// waits for them.
TEST_F(PollingTest, LostPacketsAndSilentDevicesLoseNoRecord) {
    constexpr std::size_t resources = 2000, perDevice = resources / 50;
    constexpr u32 counter = 1001;
    start({.sessions = 4, .devicesPerSession = 5, .requestsPerDevice = 10, .timeout = 20, .retries = 2});
    std::deque<SnmpAgent> agents(50);
    std::vector<Device> devices;
    for (SnmpAgent& agent : agents) {
        agent.lose(50);
        devices.push_back(device(static_cast<u32>(100 + devices.size()), agent.port()));
    }

    StructIndicatorInfo growth{.ulIndicatorID = counter, .nValueType = 1};
    growth.formulaItems = {{.type = 'I', .variable = 1}};
    const CollectPlan::Indicator indicator{std::make_shared<const StructIndicatorInfo>(growth),
                                           {{.object = 0, .rule = CollectPlan::Rule::Delta}}};
    std::vector<ScheduledTask> tasks;
    for (std::size_t i = 0; i < resources; ++i) {
        tasks.push_back(task(devices[i % 50], 3));
        auto plan = std::make_shared<CollectPlan>(*tasks[i]->pCollectRes->pPlan);
        plan->templates[0] = "1.3.6.1.2.1.2.2.1.10.<INDEX>";
        plan->lstSnmpIndiConf = {indicator};
        tasks[i]->pCollectRes->pPlan = std::move(plan);
        tasks[i]->pStPMCollection->change([&](_stPMCollectionInfo& collection) {
            collection.oCollectionIndex.strResID = std::to_string(i);
            collection.oPMRes.strMibIndex = std::to_string(1 + i / 50);
        });
    }

    const std::string none(INVALID_VALUE_TEXT);
    std::uint32_t counted = 4294960000; // will wrap around
    for (const std::size_t silent : {0, 0, 5, 0, 0}) {
        counted += 3000;
        for (std::size_t i = 0; i < 50; ++i) {
            count(agents[i], perDevice, counted + static_cast<std::uint32_t>(i));
            agents[i].beSilent(i < silent);
            devices[i]->change([](StDeviceInfo& info) { info.ucDevStatus = 1; });
        }
        std::vector<std::string> expected(resources, "3000"); // after a first sample
        for (std::size_t i = 0; i < resources; ++i)
            if (i % 50 < silent)
                expected[i] = "missing";
            else if (tasks[i]->pCollectRes->bFirstCollection)
                expected[i] = none;
        for (const ScheduledTask& polled : tasks) push(polled);

        std::vector<std::string> values(resources);
        for (const RoundEnd& end : m_handler->ends(resources)) {
            std::string& value = values[std::stoul(end.resId)];
            EXPECT_EQ(value, "") << "a second record of " << end.resId;
            value = end.code == rc::Ok ? end.value(counter) : "missing";
        }
        EXPECT_EQ(values, expected);
        EXPECT_TRUE(nothingIsOut());
        for (const ScheduledTask& polled : tasks) EXPECT_EQ(polled->uiResInProcess, 0u);
    }
}

} // namespace
