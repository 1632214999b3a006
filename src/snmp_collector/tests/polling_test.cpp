#include "dbgate/testing/installation.h"
#include "snmp/testing/agent.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <condition_variable>
#include <gtest/gtest.h>

using namespace std::chrono_literals;

namespace {

constexpr std::string_view kColumn = "1.3.6.1.2.1.2.2.1.10";

// Keeps what becomes of each round, in place of a report.
class CountingHandler : public CDataCollectionHandler {
public:
    using CDataCollectionHandler::CDataCollectionHandler;

    bool updateReceivedVb(StCollectRound& round, const Oid& oid, StSnmpValue value, std::size_t asked) override {
        CSnmpMibObj* const object = round.pCollectRes->pMibObjList->takeUnusedMibObj(oid, asked);
        if (object) object->pushValue(std::move(value));
        return object;
    }
    void handleDataReport(StCollectRound& round) override { note(round, rc::Ok); }
    void autoMendData(StCollectRound&) override {}
    bool addReportToDB(StCollectRound&) override { return false; }
    void reportFailure(StCollectRound& round, u32 code) override { note(round, code); }

    // What has come since the last call, as soon as there are `count`.
    std::vector<u32> outcomes(std::size_t count) {
        std::unique_lock lock(m_lock);
        EXPECT_TRUE(m_changed.wait_for(lock, 30s, [&] { return m_outcomes.size() >= count; })) << m_outcomes.size();
        return std::exchange(m_outcomes, {});
    }

private:
    void note(const StCollectRound&, u32 code) {
        const std::lock_guard lock(m_lock);
        m_outcomes.push_back(code);
        m_changed.notify_all();
    }

    std::mutex m_lock;
    std::condition_variable m_changed;
    std::vector<u32> m_outcomes;
};

class PollingTest : public testing::Test {
protected:
    PollingTest() {
        EXPECT_EQ(CPMSCommonFunctions::encryptPassword("public", m_community), 0);
        auto schedule = std::make_unique<CSnmpMsgSchedule>(StPollingSettings{
            .sessions = 2, .devicesPerSession = 2, .requestsPerDevice = 3, .timeout = 5, .retries = 1});
        auto handler = std::make_unique<CountingHandler>(*schedule);
        m_handler = handler.get();
        m_processor = std::make_unique<CSnmpProcessor>(std::move(schedule), std::move(handler));
    }

    DeviceRef device(u32 devId, std::uint16_t port) {
        CTarget target(UdpAddress("127.0.0.1", port));
        target.set_readcommunity(m_community);
        StDeviceInfo info;
        info.ulDevId = devId;
        info.ucDevStatus = 1;
        info.pTarget = std::make_shared<const SnmpTarget>(target);
        return std::make_shared<CSharedRecord<StDeviceInfo>>(std::move(info));
    }

    ScheduledTask task(const DeviceRef& device, int objects) {
        auto plan = std::make_shared<CollectPlan>();
        for (int i = 1; i <= objects; ++i) plan->templates.push_back(std::string(kColumn) + '.' + std::to_string(i));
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

    void push(const ScheduledTask& task, EnReqType type = EnReqType::Ordinary) {
        m_processor->schedule().pushSnmpReq(std::make_shared<StCollectRound>(task, type));
    }

    TestInstallation m_installation;
    std::string m_community;
    CountingHandler* m_handler;
    std::unique_ptr<CSnmpProcessor> m_processor;
};

TEST_F(PollingTest, ARoundReadsAllObjects) {
    SnmpAgent agent;
    for (int i = 1; i <= 130; ++i) agent.put(Vb(Oid(std::string(kColumn) + '.' + std::to_string(i)), Counter32(i)));
    const auto polled = task(device(12, agent.port()), 130);
    push(polled);
    EXPECT_EQ(m_handler->outcomes(1), std::vector<u32>{rc::Ok});
    EXPECT_EQ(agent.requests().size(), 3u);
    const auto& objects = polled->pCollectRes->pMibObjList->objects;
    for (int i = 1; i <= 130; ++i) EXPECT_EQ(objects[i - 1].stCurValue, StSnmpValue(Unsigned(i)));
}

} // namespace
