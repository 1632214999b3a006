// Configuring 200 devices, which answer after 20 ms, with a single command. Each device needs three requests, one after
// the other. The argument is the number of threads.
#include "messages/commands.h"
#include "messages/qpmsoam.h"
#include "running_configurator.h"

#include <benchmark/benchmark.h>

using namespace qPMSOAM;

namespace {

constexpr int kDevices = 200, kFirst = 1000;

void baseConfigurations(benchmark::State& state) {
    RunningConfigurator configurator(Database::Sqlite, static_cast<int>(state.range(0)));
    configurator.agent.answerAfter(20ms);
    configurator.addDevices(kDevices);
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
