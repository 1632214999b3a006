// Compares one worker and one session with a bare loop of the message library.
//
// Then measures periods of a running collector with default settings: 100,000 collections of ten counters on 5,000
// devices. The time is from the schedule's tick until all rows are in the database. `most` is the time until nine
// tenths of them are there, which silent devices and lost packets should not delay.
#include "bare_loop.h"
#include "collection_requests.h"
#include "measure.h"
#include "pm_common/settings.h"
#include "running_collector.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/polling/CSnmpProcessor.h"
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"
#include "snmp_devices.h"
#include "tracelog/tracelog.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <arpa/inet.h>
#include <benchmark/benchmark.h>

#include <fstream>

using namespace std::chrono_literals;
using namespace requests;
using Clock = std::chrono::steady_clock;

namespace {

// There are 5,000 * 20 = 100,000 collections. kAtOnce must divide this number, because the
// constructor of Network always creates whole portions.
constexpr int kDevices = 5000, kPorts = 20, kFirst = 1000, kCounters = 10, kCollections = kDevices * kPorts,
              kAtOnce = 20'000;

constexpr const char* kThreads = "threads=2"; // of the simulated devices

double secondsSince(Clock::time_point start) { return std::chrono::duration<double>(Clock::now() - start).count(); }

// Writing 5 to this file resets the peak of the resident memory to its present size.
void forgetMostMemory() { std::ofstream("/proc/self/clear_refs") << 5; }
// Reads word by word up to the label, and then the number of kilobytes behind it. Gives 0 if the
// label isn't found.
double mostMemory() { // since the last call of forgetMostMemory, in MiB
    std::ifstream status("/proc/self/status");
    for (std::string word; status >> word;)
        if (double kilobytes; word == "VmHWM:" && status >> kilobytes) return kilobytes / 1024;
    return 0;
}

// ---- one worker with one session

// Counts the rounds in progress, and doesn't report their values.
class RoundsOut : public CDataCollectionHandler {
public:
    using CDataCollectionHandler::CDataCollectionHandler;

    // Starts a round for each task and returns when all of them have ended, whether they succeeded
    // or failed.
    void push(const std::vector<ScheduledTask>& tasks) {
        // Set before the first request is pushed, because a round may end on another thread while
        // the others are still being pushed.
        m_count = static_cast<int>(tasks.size());
        m_pMsgSchedule->checkAndResetDeviceSendReceiveCount(); // as in every pass
        for (const ScheduledTask& task : tasks)
            m_pMsgSchedule->pushSnmpReq(std::make_shared<StCollectRound>(task, EnReqType::Ordinary));
        // If the count changes between reading it and waiting, wait returns at once and the loop
        // reads it again. Otherwise the thread sleeps until the last round notifies it.
        for (int count; (count = m_count) > 0;) m_count.wait(count);
    }
    int failed() const { return m_failed; }

private:
    void handleDataReport(StCollectRound&) override { ended(); }
    // A failed round must count as ended too, or push would wait forever.
    void reportFailure(StCollectRound&, u32) override {
        ++m_failed;
        ended();
    }
    void ended() {
        // The decrement is atomic and gives the new value, so exactly one thread sees 0 and wakes
        // push.
        if (--m_count == 0) m_count.notify_all();
    }

    std::atomic<int> m_count = 0, m_failed = 0;
};

// Builds tasks directly in memory, without a database or a schedule. All tasks share one plan, and
// those of one device share its record. With 50 devices and 100 tasks for each there are 5,000
// tasks.
std::vector<ScheduledTask> tasksOf(std::uint16_t port, int devices, int perDevice, int objects) {
    std::string community;
    CPMSCommonFunctions::encryptPassword("public", community);
    auto plan = std::make_shared<CollectPlan>();
    for (int i = 1; i <= objects; ++i) plan->templates.push_back("1.3.6.1.2.1.2.2.1.10." + std::to_string(i));
    std::vector<ScheduledTask> tasks;
    for (int i = 0; i < devices; ++i) {
        CTarget target(UdpAddress(SimulatedDevices::address(i), port));
        target.set_readcommunity(community);
        StDeviceInfo info;
        info.ulDevId = i + 1;
        info.ucDevStatus = 1;
        info.pTarget = std::make_shared<const SnmpTarget>(target);
        const auto device = std::make_shared<CSharedRecord<StDeviceInfo>>(std::move(info));
        for (int n = 0; n < perDevice; ++n) {
            auto task = std::make_shared<StCollectTask>();
            task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(_stPMCollectionInfo());
            task->pCollectRes = std::make_shared<StCollectRes>();
            task->pCollectRes->pPlan = plan;
            task->pCollectRes->pDeviceInfo = device;
            task->pCollectRes->pCollectTask = task;
            task->pCollectRes->pMibObjList = std::make_unique<CSnmpMibObjList>();
            // One entry for each object of the plan.
            task->pCollectRes->pMibObjList->objects.resize(objects);
            tasks.push_back(std::move(task));
        }
    }
    return tasks;
}

// Rounds of one packet each, per second, measured alternately with the bare loop.
void oneSession(benchmark::State& state) {
    constexpr int devices = 50, perDevice = 100, packets = devices * perDevice;
    const int objects = static_cast<int>(state.range(0));
    const TestInstallation installation;
    const SimulatedDevices network({kThreads});
    const std::vector<ScheduledTask> tasks = tasksOf(network.port(), devices, perDevice, objects);
    // Set before the processor is constructed below.
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "SNMP_PROCESS_THREAD_NUM", "1", "PUBLIC");
    const StPollingSettings settings{.sessions = 1};
    auto schedule = std::make_unique<CSnmpMsgSchedule>(settings);
    auto handler = std::make_unique<RoundsOut>(*schedule);
    // The reference stays valid after the move, because moving a unique_ptr leaves the object
    // where it is. For the same reason the handler can refer to the schedule.
    RoundsOut& rounds = *handler;
    const CSnmpProcessor processor(std::move(schedule), std::move(handler));
    rounds.push(tasks); // creates the OIDs
    std::vector<double> bare, ours, ratios;
    for (auto _ : state) {
        auto start = Clock::now();
        // The last argument is derived from the session's own settings, so the bare loop follows
        // when they change.
        bareLoop(network.port(), packets, objects, settings.devicesPerSession * settings.requestsPerDevice);
        bare.push_back(packets / secondsSince(start));
        start = Clock::now();
        rounds.push(tasks);
        ours.push_back(packets / secondsSince(start));
        // Each ratio compares two runs that directly follow each other, so a slow phase of the
        // machine affects both. The median of nine ratios then ignores single outliers.
        ratios.push_back(ours.back() / bare.back());
    }
    if (rounds.failed() > 0) state.SkipWithError("packets were lost");
    state.counters["bare/s"] = median(bare);
    state.counters["session/s"] = median(ours);
    state.counters["ratio"] = median(ratios);
}
BENCHMARK(oneSession)->Arg(10)->Arg(64)->Iterations(9)->UseRealTime()->Unit(benchmark::kMillisecond);

// ---- a running collector

// The running collector and its devices. They can be replaced by devices that behave differently.
class Network {
public:
    // The first call starts the collector and creates all collections, which takes long. The
    // benchmarks therefore call it before their loops. They share the object, so each one finds
    // the state that the previous one left.
    static Network& instance() {
        static Network one;
        return one;
    }

    void replaceDevices(const std::string& behaviour = "silent=0") {
        // The old devices must be gone before new ones can use the same port. The port can't
        // change, because enterDevices has written it to the database.
        m_devices.reset();
        m_devices.emplace(std::vector<std::string>{"port=" + std::to_string(m_port), behaviour, kThreads});
    }
    std::uint16_t port() const { return m_port; }

    Clock::time_point beginPeriod() {
        // Goes through 15, 30, 45 and 0, so each call begins another period of 15 minutes.
        m_minute = (m_minute + 15) % 60;
        m_collector.clock.moveTo(m_minute, 1);
        // Taken before the timer is set, so the pause below is part of the measured time.
        const auto start = Clock::now();
        const long timer = g_pSnmpCollectionSchedule->SetTaskTimeInterval(0); // ticks now
        std::this_thread::sleep_for(100ms);
        // Removes the timer again, so that it doesn't go on ticking during the period.
        g_pSnmpCollectionSchedule->DelTaskTimeInterval(timer);
        return start;
    }
    // The highest row number stands for the number of rows. SQLite finds it without reading the
    // table, which matters because period asks every 20 ms. The table must exist already, which
    // the constructor sees to.
    int stored() const {
        return std::stoi(m_collector.installation.value("SELECT MAX(ROWID) FROM PMDataDB.PMS_7_15_R_20000"));
    }
    static void waitUntilIdle() { // the last records are only written after two seconds
        // Idle means less than 0.05 seconds of processor time within 3 seconds, or under 2 % of a
        // core. The interval is longer than the two seconds after which the last records are
        // written, so a pause before that isn't mistaken for the end.
        for (double used = 1; used > 0.05;) {
            const double before = processorTime();
            std::this_thread::sleep_for(3s);
            used = processorTime() - before;
        }
    }

private:
    Network();
    void enterDevices() const;

    // The order of these members matters: the first devices determine the port, which is then kept
    // for their successors. The collector is destroyed before the devices that it polls.
    std::optional<SimulatedDevices> m_devices{std::in_place, std::vector<std::string>{kThreads}};
    const std::uint16_t m_port = m_devices->port();
    RunningCollector m_collector;
    int m_minute = 0;
};

Network::Network() {
    LogProcess::Init("bench_polling");
    // The devices and counters must be in the database before collections refer to them.
    enterDevices();
    // Five requests of 20,000 collections each. Number 45 is port 1 + 45 % 20 = 6 on device 1000 +
    // 45 / 20 = 1002.
    for (int done = 0; done < kCollections; done += kAtOnce) {
        QAsnCreateCollectionReq request = creation({});
        for (int i = done; i < done + kAtOnce; ++i)
            request.collectionList.push_back(collection(1 + i % kPorts, true, kFirst + i / kPorts));
        if (m_collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, request).response.result != 0)
            throw std::runtime_error("not all collections were created");
    }
    for (int i = 0; i < 2; ++i) { // the first has no previous values to subtract, the second creates the table
        waitUntilIdle();
        beginPeriod();
    }
}

void Network::enterDevices() const {
    // Ends in the middle of the select list, so that each use can add further columns before "FROM
    // number".
    const std::string numbers = "WITH RECURSIVE number(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM number WHERE n < " +
                                std::to_string(kDevices - 1) + ") SELECT " + std::to_string(kFirst) + " + n";
    std::string devices = "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES ";
    std::string counters = "INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, UNIT, FORMULA, "
                           "VALUE_TYPE, DECIMALS, COLUMN_NAME) VALUES ";
    // These rows are listed one by one because the addresses come from a C++ function and not from
    // an SQL expression.
    for (int i = 0; i < kDevices; ++i)
        devices +=
            (i ? ",(" : "(") + std::to_string(kFirst + i) + ", 100, 1, 'NE', '" + SimulatedDevices::address(i) + "')";
    // Adds the counters 1003 to 1010. Number 3 reads 1.3.6.1.2.1.2.2.1.1003 and is stored in
    // column I1003.
    for (int i = 3; i <= kCounters; ++i) { // two exist already
        const std::string id = std::to_string(1000 + i);
        counters += (i > 3 ? ",(" : "(") + id + ", 7, 'Counter', '1/s', '1.3.6.1.2.1.2.2.1." + id +
                    ".<INDEX>@', 2, 3, 'I" + id + "')";
    }
    const std::string added = " FROM TDT_INDICATOR WHERE INDICATOR_GRP_ID = 7 AND INDICATOR_ID > 1002";
    // The counters come first, because the statements after them select the new rows from that
    // table. The devices take over the community of device 12, and removing the two settings
    // leaves their defaults in force.
    for (const std::string& command : {
             counters,
             "INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA) "
             "SELECT 100, INDICATOR_ID, 1, INDICATOR_GRP_ID, FORMULA" +
                 added,
             "INSERT INTO TDT_MIB_OID (OID) SELECT FORMULA" + added,
             "INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) "
             "SELECT 1, 100, 7, INDICATOR_ID" +
                 added,
             devices,
             "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY) " + numbers + ", 1, " +
                 std::to_string(m_port) + ", (SELECT GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12) FROM number",
             "INSERT INTO INV_DEV_ACCESS (DEV_ID) " + numbers + " FROM number",
             std::string("DELETE FROM PMS_CONFIG WHERE CFG_KEY IN ('SNMP_TIMEOUT_VALUE', 'SNMP_RETRIES_COUNT')"),
         })
        m_collector.installation.run(command);
}

// ---- a period

// Returns the number of collections on devices that answer.
int answering(int silent) {
    // The argument must be the number in the behaviour "silent=...", or period waits for a wrong
    // number of rows.
    int devices = 0;
    for (int i = 0; i < kDevices; ++i)
        devices += !SimulatedDevices::isSilent(inet_addr(SimulatedDevices::address(i).c_str()), silent);
    return devices * kPorts;
}

void period(benchmark::State& state, const std::string& behaviour, int most, int all) {
    Network& network = Network::instance();
    network.replaceDevices(behaviour);
    double mostAfter = 0, memory = 0, processor = 0;
    for (auto _ : state) {
        network.waitUntilIdle();
        forgetMostMemory();
        const double before = processorTime();
        // Read before the period begins, so the waits below count only rows that are added after
        // this point.
        const int known = network.stored();
        const auto start = network.beginPeriod();
        // Gives up after 60 seconds, so missing rows show as a time of about a minute instead of
        // blocking the benchmark. Both waits count from the same start, so the second time
        // includes the first.
        const auto waitFor = [&](int records) {
            while (network.stored() < known + records && secondsSince(start) < 60) std::this_thread::sleep_for(20ms);
            return secondsSince(start);
        };
        mostAfter += waitFor(most);
        // The time is set by hand, which keeps the wait for the idle state out of the result.
        state.SetIterationTime(waitFor(all));
        memory = std::max(memory, mostMemory());
        processor += processorTime() - before;
    }
    // The sums are divided by the number of periods, while the memory below is the highest of all
    // periods.
    state.counters["most"] = benchmark::Counter(mostAfter, benchmark::Counter::kAvgIterations);
    state.counters["processor"] = benchmark::Counter(processor, benchmark::Counter::kAvgIterations);
    state.counters["MiB"] = memory;
}

// The processor time between two periods, as a percentage of one core.
void idle(benchmark::State& state) {
    Network::instance().waitUntilIdle();
    const double before = processorTime();
    for (auto _ : state) std::this_thread::sleep_for(10s);
    // Seconds used out of 10, times 100, is the same as times 10: 0.03 seconds are 0.3 %. This
    // holds for the single iteration that is registered.
    state.counters["core%"] = (processorTime() - before) * 10;
}

constexpr int kMost = kCollections * 9 / 10; // with 5 % of the packets lost, these are still read at the first attempt
BENCHMARK_CAPTURE(period, all answer, "silent=0", kMost, kCollections)
    ->Iterations(3)
    ->UseManualTime()
    ->Unit(benchmark::kSecond);
// Runs after the period in which all devices answer, so the collector has its full load of
// collections but a quiet network.
BENCHMARK(idle)->Iterations(1);
// The behaviours count in thousandths: loss=50 is 5 %, and silent=100 below is 500 of 5,000
// devices.
BENCHMARK_CAPTURE(period, 5 % of the packets lost, "loss=50", kMost, kCollections)
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kSecond);
// This is the last one, because silent devices have no previous values in the next period.
BENCHMARK_CAPTURE(period, 500 silent devices, "silent=100", answering(100), answering(100))
    ->Iterations(1)
    ->UseManualTime()
    ->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
