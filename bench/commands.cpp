// Commands of the PM server for 20,000 collections at once: the time until a running collector has answered. Each
// command needs the results of the previous ones, so it runs only once.
#include "collection_requests.h"
#include "running_collector.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"

#include <benchmark/benchmark.h>

using namespace requests;

namespace {

constexpr int kCollections = 20'000, kDevices = 500, kFirst = 1000;

QAsnCollectionConfig numbered(int number) { return collection(number, true, kFirst + number % kDevices); }

std::unique_ptr<RunningCollector> collector;

void addDevices() {
    const std::string ids = "WITH RECURSIVE number(n) AS (SELECT " + std::to_string(kFirst) +
                            " UNION ALL SELECT n + 1 FROM number WHERE n < " + std::to_string(kFirst + kDevices - 1) +
                            ") ";
    collector->installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, "
                                "IP_ADDR) " +
                                ids +
                                "SELECT n, 100, 1, 'NE-' || n, '127.0.0.1' FROM number;"
                                "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY) " +
                                ids +
                                "SELECT n, VERSION, PORT, GET_COMMUNITY FROM number, INV_SNMP_PARA WHERE "
                                "DEV_ID = 12;" +
                                "INSERT INTO INV_DEV_ACCESS (DEV_ID) " + ids + "SELECT n FROM number");
}

template <class Response, class Request> void ask(benchmark::State& state, u32 command, const Request& request) {
    for (auto _ : state)
        if (collector->server.ask<Response>(command, request).response.result != 0)
            state.SkipWithError("not all were handled");
    state.SetItemsProcessed(kCollections);
}

void create(benchmark::State& state) {
    QAsnCreateCollectionReq request = creation({});
    for (int i = 0; i < kCollections; ++i) request.collectionList.push_back(numbered(i));
    ask<QAsnCreateCollectionExRsp>(state, kCreate, request);

    const auto answered = std::chrono::steady_clock::now();
    u32 neId = 0;
    const structCollectionIndex last{
        .strResID = port(kCollections - 1, kFirst + kDevices - 1), .ulGranularity = 15, .ulIndiGroupID = 7};
    while (CMonitoringCollTaskMgr::getInstance().isCollectionAlreadySet(last, neId) != rc::Ok)
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
    state.counters["scheduled ms later"] =
        std::chrono::duration<double, std::milli>(std::chrono::steady_clock::now() - answered).count();
}

void suspend(benchmark::State& state) {
    QAsnUpdateCollectionStateReq request = statusChange(2, {});
    for (int i = 0; i < kCollections; ++i) request.collectionList.push_back(numbered(i).collectionIndex);
    ask<QAsnUpdateCollectionStateRsp>(state, kStatus, request);
}

void modify(benchmark::State& state, int operation) {
    QAsnModifyCollectionReq request;
    request.operationList.push_back(operation);
    request.dataTemplateInfo.getOrCreate().templateID = 1;
    request.monitorPlan.getOrCreate() = always();
    for (int i = 0; i < kCollections; ++i) request.modifyCollectionLst.push_back(numbered(i));
    ask<QAsnModifyCollectionRsp>(state, kModify, request);
}

void remove(benchmark::State& state) {
    QAsnDeleteCollectionReq request;
    for (int i = 0; i < kCollections; ++i) request.collectionList.push_back(numbered(i));
    ask<QAsnDeleteCollectionRsp>(state, kDelete, request);
}

} // namespace

int main(int argc, char** argv) {
    const std::pair<const char*, void (*)(benchmark::State&)> commands[] = {
        {"create", create},
        {"modify resources", [](auto& state) { modify(state, 5); }},
        {"modify template", [](auto& state) { modify(state, 0); }},
        {"modify plan", [](auto& state) { modify(state, 2); }},
        {"suspend", suspend},
        {"delete", remove},
    };
    for (const auto& [name, run] : commands)
        benchmark::RegisterBenchmark(name, run)->Iterations(1)->UseRealTime()->Unit(benchmark::kMillisecond);
    benchmark::Initialize(&argc, argv);
    collector = std::make_unique<RunningCollector>();
    addDevices();
    benchmark::RunSpecifiedBenchmarks();
    collector.reset();
}
