// 200 real-time sessions in a running collector with default settings. Each of them reads 50 interfaces every 5
// seconds, for ten minutes or BENCH_SECONDS. One device in twenty is silent.
//
// Every round of an interface must be reported, as a value or as an error. `missing` counts the rounds that are not,
// `wrong` the values that are off by more than a tenth. `delay` is the time from a round to its report, in seconds. One
// client in ten sends no handshakes, so its session must end after a minute (`gone`). At the end, the collector should
// not use more memory than after the first minute.
#include "dbgate/testing/installation.h"
#include "measure.h"
#include "messages/qpmsrtp.h"
#include "pm_server.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_devices.h"
#include "tracelog/tracelog.h"
#include "typereflect/DateTime.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <benchmark/benchmark.h>

#include <cmath>
#include <fstream>
#include <thread>

using namespace qPMSRTP;
using namespace std::chrono_literals;

namespace {

constexpr int kSessions = 200, kPorts = 50, kPeriod = 5, kFirst = 1000, kWithHandshakes = kSessions * 9 / 10;
constexpr double kRate = 10'000; // of the devices' counters

double now() { return refl::CDateTime::Now().msecs() / 1000.0; }
double memory() { // MiB
    long size = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> size >> resident;
    return resident * sysconf(_SC_PAGESIZE) / 1048576.0;
}

class Collector {
public:
    Collector() {
        std::ofstream(installation.root / "etc/oss_cfg/pms/common/vivarevevadu/conf/pm_collect_core.cfg", std::ios::app)
            << "SNMP_RTP_TIME_OUT_COUNT = 1\n";
        enterDevices();
        if (ZarvoAppMgr::Instance()->InitProcessEnv(kSnmpCollectorProcess) != 1 || !startSnmpCollector())
            throw std::runtime_error("the collector does not start");
        m_eventLoop = std::thread([] { ZarvoRunEventLoop(); });
        eventually([] { return CMonitoringCollTaskMgr::getInstance().isInitialized(); });
        std::this_thread::sleep_for(10s); // until the schedules have begun
    }
    ~Collector() {
        StopService();
        m_eventLoop.join();
        finishSnmpCollector();
        ZarvoAppMgr::Destroy();
    }

    TestInstallation installation;
    PmServer server{{kSnmpCollectorProcess, 0}};

private:
    void enterDevices() const {
        std::string community, devices, parameters, access;
        ZARVOAESCipher::encryptEx("public", community);
        for (int i = 0; i < kSessions; ++i) {
            const std::string id = (i ? ",(" : "(") + std::to_string(kFirst + i);
            devices += id + ", 100, 1, 'NE', '" + SimulatedDevices::address(i) + "')";
            parameters += id + ", 1, " + std::to_string(m_devices.port()) + ", '" + community + "')";
            access += id + ")";
        }
        installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES " +
                         devices);
        installation.run("INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY) VALUES " + parameters);
        installation.run("INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES " + access);
    }

    const SimulatedDevices m_devices{{"silent=50"}};
    std::thread m_eventLoop;
};

QAsnStartRTPReq session(int id) {
    QAsnStartRTPReq request;
    request.sessionID = id;
    request.period = kPeriod;
    for (int port = 1; port <= kPorts; ++port) {
        auto& [resource, groups] = request.resIndiInfoLst.Append();
        resource.neID = AsnTinyInt(kFirst + id);
        resource.resID.strFDN = "NE=" + std::to_string(kFirst + id) + ",PORT=" + std::to_string(port);
        resource.resType = qinvPMSBase::QAsnResType{{}, 6, -1};
        resource.resExtAttrList.getOrCreate().push_back({{}, "MIB_INDEX", std::to_string(port)});
        auto& group = groups.Append();
        group.indiGroupID = 7;
        for (const int indicator : {1001, 1002}) group.indiConfList.Append().indicatorId = indicator;
    }
    return request;
}

// Rounds of silent devices are reported late: ten packets are sent at a time, and each times out after 9 seconds.
constexpr double kPatience = 50;

class Reports {
public:
    explicit Reports(double end) : m_end(end - kPatience) {}

    void add(const QAsnRTPDataRpt& report) {
        for (const QAsnResData& data : report.resDataList) {
            const auto& t = data.dataCollectionTime;
            const double time =
                refl::CDateTime(t.sYear, t.cMonth, t.cDay, t.cHour, t.cMinute, t.cSecond).msecs() / 1000.0;
            const bool isError = data.errorResponse.errorCode != 0;
            (isError ? errors : values) += 1;
            if (!isError) ++m_delays[std::clamp<std::size_t>((now() - time) * 100, 0, m_delays.size() - 1)];
            for (const auto& value : data.indiValueList)
                wrong += std::fabs(std::strtod(value.indiValue.c_str(), nullptr) / kRate - 1) > 0.1;

            if (report.sessionID >= kWithHandshakes) gone = std::max(gone, time);
            if (time > m_end) continue;
            Reported& reported = m_reported[{report.sessionID, data.resourceID.strFDN.text()}];
            ++reported.rounds;
            reported.first = std::min(reported.first, time);
            reported.last = std::max(reported.last, time);
        }
    }
    int missing() const {
        int count = (kSessions * kPorts - static_cast<int>(m_reported.size()));
        for (const auto& [resource, reported] : m_reported) {
            const double last = resource.first < kWithHandshakes ? m_end - kPeriod : reported.last;
            count += static_cast<int>((std::max(last, reported.last) - reported.first) / kPeriod) + 1 - reported.rounds;
        }
        return count;
    }
    double delay(double share) const { // seconds
        double count = 0;
        std::size_t i = 0;
        while (i + 1 < m_delays.size() && (count += m_delays[i]) < share * values) ++i;
        return i / 100.0;
    }
    double values = 0, errors = 0, wrong = 0, gone = 0;

private:
    struct Reported { // of an interface
        int rounds = 0;
        double first = 1e99, last = 0; // times of rounds
    };
    const double m_end;
    std::map<std::pair<int, std::string>, Reported> m_reported;
    std::array<int, 6000> m_delays{}; // hundredths of a second
};

void sessions(benchmark::State& state) {
    LogProcess::Init("bench_realtime");
    const char* const length = std::getenv("BENCH_SECONDS");
    const double duration = length ? std::atof(length) : 600;
    Collector collector;
    for (auto _ : state) {
        const double start = now();
        Reports reports(start + duration);
        for (int id = 0; id < kSessions; ++id)
            if (collector.server.ask<QAsnStartRTPRsp>(0xB00617, session(id)).response.result != 0)
                state.SkipWithError("a session does not start");
        state.counters["start/ms"] = (now() - start) * 1000 / kSessions;

        QAsnHandShakeReq handshake;
        for (int id = 0; id < kWithHandshakes; ++id) handshake.sessionList.Append().sessionID = id;
        double nextHandshake = 0, processor = processorTime();
        for (double time; (time = now()) < start + duration;) {
            if (time > nextHandshake) {
                nextHandshake = time + 20;
                if (!collector.server.ask<QAsnHandShakeRsp>(0xB00619, handshake).failedSessionList.empty())
                    state.SkipWithError("a session is gone too early");
            }
            if (time > start + 60 && state.counters["MiB first"] == 0) state.counters["MiB first"] = memory();
            QAsnRTPDataRpt report;
            if (AsnDecode(report, collector.server.nextRequest().body)) reports.add(report);
        }
        state.counters["MiB last"] = memory();
        state.counters["core%"] = (processorTime() - processor) * 100 / duration;
        state.counters["delay50%"] = reports.delay(0.5);
        state.counters["delay99%"] = reports.delay(0.99);
        state.counters["delay100%"] = reports.delay(1);
        state.counters["values"] = reports.values;
        state.counters["errors"] = reports.errors;
        state.counters["missing"] = reports.missing();
        state.counters["wrong"] = reports.wrong;
        state.counters["gone"] = reports.gone - start;
    }
}
BENCHMARK(sessions)->Iterations(1)->UseRealTime()->Unit(benchmark::kSecond);

} // namespace

BENCHMARK_MAIN();
