// The collections of the bulk collector: loading all of them at the start, and finding or removing a single one.
#include "bulk_engine/entry/bulk_engine.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/uploads/CxFTPConfigInfo.h"
#include "collect_core/collections/loading.h"
#include "dbgate/testing/installation.h"
#include "measure.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int kCollections = 1000000, kOfDevice = 50;
constexpr u16 kProcess = 3012, kInstance = 1;

struct Network : TestInstallation { // its devices have 50 collections each, in five tasks
    explicit Network(int collections) {
        const std::string devices = numbersTo(collections / kOfDevice);
        run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) " + devices +
            "SELECT 1000 + n, 100, 1, 'NE-' || n, '127.1.' || (n / 250) || '.' || (n % 250 + 1) FROM number");
        run("INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT) " + devices + "SELECT 1000 + n, 1, 1161 FROM number");
        run("INSERT INTO INV_DEV_ACCESS (DEV_ID) " + devices + "SELECT 1000 + n FROM number");
        run("INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, PROTOCOL_TYPE) VALUES (100, 3);"
            "UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 2");
        run("INSERT INTO PMS_COLLECTION " + numbersTo(collections) +
            "SELECT 'NE=' || (1001 + (n - 1) / 50) || ',EQUIPMENT=1,FRAME=0,SLOT=3,PORT=' || n, 7, 15 * (1 + n % 5), 0,"
            " 'GigabitEthernet0/3/' || (n % 50), 1001 + (n - 1) / 50, 6, 0, '1.' || n, 1, 1, 1,"
            " '2026-01-01 00:00:00', '2036-01-01 00:00:00', 0, 3012, 1 FROM number");
        FTPAccountIF::SetFTPAccountInfo("PM", {.defaultServerAddress = "127.0.0.1", .rootDirectory = root.string()});
        CxFTPConfigInfo::registerAppWithCollectorForFTP({"PM"});
        setCollectorType(EnCollectorType::Bulk);
    }
};

void enterAll(benchmark::State& state) {
    CollectionList collections;
    CollectionErrorSet errors;
    if (getCollectionList(kProcess, kInstance, collections) != rc::Ok ||
        COperationHandlerTask::createCollection(collections, errors, true) != rc::Ok)
        state.SkipWithError("collections are missing");
}

// The goals: 60 seconds, and 1 GB.
void load(benchmark::State& state) {
    const Network network(kCollections);
    const std::size_t before = memoryInUse();
    for (auto _ : state) enterAll(state);
    state.counters["MB"] = double(memoryInUse() - before) / 1e6;
    state.SetItemsProcessed(kCollections);
}

// The time should not depend on the number of collections.
void findAndRemove(benchmark::State& state, bool removes) {
    const Network network(int(state.range(0)));
    enterAll(state);
    CCollectTaskInfo& store = *CCollectTaskInfo::getInstance();
    const std::list<u32> devices = store.getAllDeviceIds();
    auto device = devices.begin();
    for (auto _ : state) {
        if (++device == devices.end()) device = std::next(devices.begin());
        CollectionList collections = store.getCollectionsOfDevice(*device);
        CollectTaskSet tasks;
        collections.resize(1);
        store.getCollectTask(collections, tasks);
        if (tasks.size() != 1) state.SkipWithError("a task is missing");
        if (!removes) continue;
        CollectionErrorSet errors;
        store.removeCollections(collections);
        store.insertCollectTaskInfoinMem(collections, errors, true);
    }
}

} // namespace

BENCHMARK(load)->Iterations(1)->Unit(benchmark::kSecond)->UseRealTime();
BENCHMARK_CAPTURE(findAndRemove, find, false)->Arg(10000)->Arg(200000)->Unit(benchmark::kMicrosecond);
BENCHMARK_CAPTURE(findAndRemove, removeAndEnter, true)->Arg(10000)->Arg(200000)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();
