/*
 * Starts the collector inside the test program on first use and shares it until the tests end.
 * Database, device and clock are prepared before the start, and the event loop then runs on its
 * own thread.
 */
#include "running_collector.h"

#include "look_often.h"
#include "seed_device.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "zarvo_cipher/zarvo_cipher.h"

namespace {

std::unique_ptr<RunningCollector> g_collector;

struct StopsAtTheEnd : testing::Environment {
    // Runs before main() returns, so the collector ends before static objects are destroyed.
    void TearDown() override { g_collector.reset(); }
};
[[maybe_unused]] const auto* const g_stop = testing::AddGlobalTestEnvironment(new StopsAtTheEnd);

} // namespace

RunningCollector& RunningCollector::instance() {
    if (!g_collector) g_collector = std::make_unique<RunningCollector>();
    return *g_collector;
}

RunningCollector::RunningCollector() {
    std::string community;
    EXPECT_EQ(ZARVOAESCipher::encryptEx("public", community), 0);
    pollAgent(installation, agent, community);
    selectCollector(installation);
    clock.moveTo(59, 59); // the schedules begin on the next boundary
    EXPECT_EQ(ZarvoAppMgr::Instance()->InitProcessEnv(kSnmpCollectorProcess), 1);
    EXPECT_TRUE(startSnmpCollector());
    m_eventLoop = std::thread([] { ZarvoRunEventLoop(); });
    EXPECT_TRUE(eventually([] { return CMonitoringCollTaskMgr::getInstance().isInitialized(); }));
    lookAtTheClockOften();
}

RunningCollector::~RunningCollector() {
    // Must come before join(), which waits for the event loop to end.
    StopService();
    m_eventLoop.join();
    finishSnmpCollector();
    ZarvoAppMgr::Destroy();
}
