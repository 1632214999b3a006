#include "running_collector.h"

#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/realtime/CRTPScheduleTask.h"
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"
#include "zarvo_cipher/zarvo_cipher.h"

using namespace std::chrono_literals;

namespace {

std::unique_ptr<RunningCollector> g_collector;

struct StopsAtTheEnd : testing::Environment {
    void TearDown() override { g_collector.reset(); }
};
[[maybe_unused]] const auto* const g_stop = testing::AddGlobalTestEnvironment(new StopsAtTheEnd);

} // namespace

RunningCollector& RunningCollector::instance() {
    if (!g_collector) g_collector = std::make_unique<RunningCollector>();
    return *g_collector;
}

RunningCollector::RunningCollector()
    : m_server({3010, 0}, [this](ZarvoCmdMSG request) {
          const std::lock_guard lock(m_lock);
          m_requests.push_back(std::move(request));
          m_arrived.notify_all();
      }) {
    std::string community;
    EXPECT_EQ(ZARVOAESCipher::encryptEx("public", community), 0);
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()) + ", GET_COMMUNITY = '" +
                     community + "'");
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'SNMP_TIMEOUT_VALUE', '1'), "
                     "('PM_COLLECT_CORE', 'SNMP_RETRIES_COUNT', '1')");
    CollectClock::replace(&m_clock);
    moveClockTo(59, 59); // the schedules begin on the next boundary
    EXPECT_EQ(ZarvoAppMgr::Instance()->InitProcessEnv(kSnmpCollectorProcess), 1);
    EXPECT_TRUE(startSnmpCollector());
    m_eventLoop = std::thread([] { ZarvoRunEventLoop(); });
    EXPECT_TRUE(eventually([] { return CMonitoringCollTaskMgr::getInstance().isInitialized(); }));
    for (ZarvoTask* schedule :
         std::initializer_list<ZarvoTask*>{g_pSnmpCollectionSchedule.get(), g_pRTPScheduleTask.get()})
        schedule->SetTaskTimeInterval(1); // they look at the clock more often than they would
}

RunningCollector::~RunningCollector() {
    StopService();
    m_eventLoop.join();
    finishSnmpCollector();
    ZarvoAppMgr::Destroy();
    CollectClock::replace(nullptr);
}

ZarvoCmdMSG RunningCollector::command_(u32 code, std::string body) {
    ZarvoCmdMSG message(code, {kSnmpCollectorProcess, 0}, std::move(body));
    message.header.srcProcId = 3010;
    message.header.srcProcHandle = 0;
    return message;
}

ZarvoCmdMSG RunningCollector::nextRequest(std::chrono::seconds patience) {
    std::unique_lock lock(m_lock);
    if (!m_arrived.wait_for(lock, patience, [this] { return !m_requests.empty(); })) {
        ADD_FAILURE() << "nothing has come";
        return {};
    }
    ZarvoCmdMSG request = std::move(m_requests.front());
    m_requests.pop_front();
    return request;
}

void RunningCollector::moveClockTo(int minutes, int second) {
    const std::tm now = m_clock.now().As_tm();
    int seconds = (minutes - now.tm_min) * 60 + second - now.tm_sec;
    if (seconds <= 0) seconds += 3600;
    moveClock(std::chrono::seconds(seconds));
}

bool RunningCollector::eventually(const std::function<bool()>& happens, std::chrono::seconds patience) {
    for (const auto end = std::chrono::steady_clock::now() + patience; std::chrono::steady_clock::now() < end;
         std::this_thread::sleep_for(20ms))
        if (happens()) return true;
    return happens();
}
