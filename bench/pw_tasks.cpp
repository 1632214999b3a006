// The PW adapter: starting with 50 resources on each of 2,000 devices, and adding and removing one collection.
#include "adapters/pw/device_tasks.h"
#include "adapters/pw/oam_tasks.h"
#include "dbgate/testing/installation.h"
#include "measure.h"

#include <benchmark/benchmark.h>

namespace {

struct Network : TestInstallation {
    explicit Network(int resources) {
        const std::string all = numbersTo(resources), devices = numbersTo(resources / 50);
        run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) " + devices +
            "SELECT 1000 + n, 1252, 1, 'NE-' || n, '127.1.' || (n / 250) || '.' || (n % 250 + 1) FROM number");
        run("INSERT INTO PMS_COLLECTION " + all +
            "SELECT 'NE=' || (1001 + (n - 1) / 50) || ',MEG=' || n, 17310, 15, 0, '', 1001 + (n - 1) / 50, 1731, 0, "
            "'', "
            "17310, 1, 1, '2026-01-01 00:00:00', '2036-01-01 00:00:00', 0, 3012, 0 FROM number");
        run("INSERT INTO PMS_PW_TASK_RES SELECT NE_ID, RES_ID, MAIN_TYPE, 'n' || NE_ID || '_g15_y1731_0', 0 "
            "FROM PMS_COLLECTION");
        run("INSERT INTO PMS_BULK_DEV_TASK (ADAPTER, NE_ID, TASK_INDEX, INDI_GRP, GRANULARITY) " + devices +
            "SELECT 'pw', 1000 + n, 'n' || (1000 + n) || '_g15_y1731_0', 17310, 15 FROM number");
    }
};

void load(benchmark::State& state) {
    const Network network(100000);
    for (auto _ : state) {
        pw::CPWDevInfoMgmt tasks(false);
        if (tasks.init() != rc::Ok || pw::CPWOAMTaskMgr::initOAMTask() != rc::Ok ||
            pw::CPWOAMTaskMgr::getCollectTasks(1002).empty())
            state.SkipWithError("tasks are missing");
    }
    state.SetItemsProcessed(state.iterations() * 100000);
}

void addAndRemove(benchmark::State& state) {
    const Network network(static_cast<int>(state.range(0)));
    pw::CPWDevInfoMgmt tasks(false);
    if (tasks.init() != rc::Ok) state.SkipWithError("tasks are missing");
    _stPMCollectionInfo collection;
    collection.oPMRes.nMainType = 1731;
    collection.oPMRes.strResID = "NE=1002,MEG=new";
    collection.oCollectionIndex.ulIndiGroupID = 17310;
    stCollectionTask task{.ulDevID = 1002, .ulGranularity = 15, .ulIndiGroupID = 17310};
    task.lstCollection.push_back(std::make_shared<const _stPMCollectionInfo>(collection));
    for (auto _ : state)
        if (tasks.createTaskOnDevice(task, false) != rc::Ok || tasks.deleteTaskOnDevice(task, false) != rc::Ok)
            state.SkipWithError("not changed");
}

} // namespace

BENCHMARK(load)->Unit(benchmark::kMillisecond);
BENCHMARK(addAndRemove)->Arg(1000)->Arg(100000)->Unit(benchmark::kMicrosecond);

BENCHMARK_MAIN();
