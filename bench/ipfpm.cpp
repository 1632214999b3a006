// Base configurations of 200 devices that answer after 20 ms, in one command to the running program. Each takes three
// requests, one after the other; the argument is the number of threads.
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"

#include <benchmark/benchmark.h>

using namespace qPMSOAM;

namespace {

constexpr int kDevices = 200, kFirst = 1000;

void addDevices(RunningConfigurator& configurator) {
    const std::string numbers = "WITH RECURSIVE number(n) AS (SELECT 0 UNION ALL SELECT n + 1 FROM number WHERE n < " +
                                std::to_string(kDevices - 1) + ") ";
    configurator.installation.run(
        "INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DETAIL_VERSION, DEV_NAME, IP_ADDR) " + numbers +
        "SELECT 1000 + n, 100, 'V1.0', 'NE', '127.0.1.' || (n + 1) FROM number;"
        "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, TIMEOUT, RETRIES, SET_COMMUNITY, GET_COMMUNITY) " +
        numbers +
        "SELECT 1000 + n, VERSION, PORT, TIMEOUT, 2, SET_COMMUNITY, GET_COMMUNITY FROM number, INV_SNMP_PARA WHERE "
        "DEV_ID = 12");
}

void baseConfigurations(benchmark::State& state) {
    RunningConfigurator configurator(Database::Sqlite, static_cast<int>(state.range(0)));
    configurator.agent.answerAfter(20ms);
    addDevices(configurator);
    QAsnConfigIPFPMReq request;
    for (int i = 0; i < kDevices; ++i) {
        auto& item = request.configIPFPMReqItemLst.Append();
        item.neID = kFirst + i;
        item.operatorItemLst.push_back({.iRole = 1, .iOperationType = 1});
        item.operatorItemLst.front().paramItemLst.push_back({{}, "zxIpfpmMcpInstId", "5"});
    }
    configurator.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, QAsnConfigIPFPMReq()); // the program has started
    for (auto _ : state)
        for (const auto& result : configurator.ask<QAsnConfigIPFPMRsp>(cmd::ConfigureIPFPM, request).resultList)
            if (result.errMsg.errorCode != 0) state.SkipWithError("a device was not configured");
    state.SetItemsProcessed(state.iterations() * kDevices);
}
BENCHMARK(baseConfigurations)->Arg(1)->Arg(10)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
