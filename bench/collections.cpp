// Loading a collector's collections at the start, and looking up their templates, schedules and indicators.
#include "collect_core/collections/loading.h"
#include "collect_core/library.h"
#include "dbgate/testing/installation.h"
#include "measure.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int kCollections = 500000, kTemplates = 1000;

// The goal: less than 1 KB for each collection.
void load(benchmark::State& state, Database database) {
    const TestInstallation installation(database);
    installation.run("INSERT INTO PMS_COLLECTION " + numbersTo(kCollections) +
                     "SELECT 'NE=' || (n / 20) || ',EQUIPMENT=1,FRAME=0,SLOT=3,PORT=' || n, 7, 15, 0,"
                     " 'GigabitEthernet0/3/' || (n % 20), n / 20, 6, 0, '1.' || n, n % 1000 + 1, 1, 1,"
                     " '2026-01-01 00:00:00', '2036-01-01 00:00:00', 0, 3011, 1 FROM number");
    installation.run("INSERT INTO PMS_MONITOR_INSTANCE (MONITOR_INST_ID, MONITOR_TMPL_ID, RES_ID, PMS_RES_TYPE_ID) "
                     "SELECT ROW_NUMBER() OVER (ORDER BY RES_ID), MONITOR_TMPL_ID, RES_ID, 100 FROM PMS_COLLECTION");
    for (auto _ : state) {
        const std::size_t before = memoryInUse();
        CollectionList collections;
        if (CDBConfigReaderInterface::getCollectionList(3011, 1, collections, 0) != rc::Ok ||
            collections.size() != kCollections || collections.back()->oCollectionIndex.uMonitorInstID == 0)
            state.SkipWithError("collections are missing");
        state.counters["bytes each"] = double(memoryInUse() - before) / kCollections;
    }
    state.SetItemsProcessed(state.iterations() * kCollections);
}

// All threads look up all templates at the same time. After the first pass, everything is cached.
void lookUp(benchmark::State& state, bool withIndicators) {
    static std::unique_ptr<TestInstallation> installation;
    if (state.thread_index() == 0) {
        installation = std::make_unique<TestInstallation>();
        installation->run("DELETE FROM PMS_MONITOR_TEMPLATE; INSERT INTO PMS_MONITOR_TEMPLATE"
                          " (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, PERIOD_MINUTES) " +
                          numbersTo(kTemplates) + "SELECT n, 100, 0, 15 FROM number");
        installation->run("DELETE FROM PMS_TEMPLATE_INDICATOR; INSERT INTO PMS_TEMPLATE_INDICATOR"
                          " (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) " +
                          numbersTo(kTemplates) + "SELECT n, 100, 7, INDICATOR_ID FROM number, TDT_INDICATOR");
        installation->run("DELETE FROM PMS_SCHEDULE; INSERT INTO PMS_SCHEDULE (SCHEDULE_ID, SCHEDULE_TYPE) " +
                          numbersTo(kTemplates) + "SELECT n, 0 FROM number");
    }
    u32 id = u32(state.thread_index()) * 100;
    const _stDevVersion device{.usDevTypeID = 100, .nDevVersionID = 1, .strDevDetailVersion = "V8R10"};
    for (auto _ : state) {
        id = id % kTemplates + 1;
        TemplatePtr info;
        CCollectorLibInterfaceMgr::PolicyPtr policy;
        if (getTemplateInfoByTmplID(id, info) != rc::Ok || getSchedulePolicyByID(id, policy) != rc::Ok)
            state.SkipWithError("not found");
        if (!withIndicators) continue;
        IndicatorList indicators;
        bool partial = false;
        if (getIndiInfoLst(device, id, 7, indicators, partial, "1", 6, -1) != rc::Ok || indicators.size() != 2)
            state.SkipWithError("indicators are missing");
    }
    if (state.thread_index() == 0) {
        collectorLib().release();
        installation.reset();
    }
}

} // namespace

BENCHMARK_CAPTURE(load, sqlite, Database::Sqlite)
    ->Name("collections/load")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(3);
BENCHMARK_CAPTURE(load, postgresql, Database::Postgresql)
    ->Name("collections/load from PostgreSQL")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->Iterations(1);
BENCHMARK_CAPTURE(lookUp, records, false)
    ->Name("collections/template and schedule")
    ->UseRealTime()
    ->Threads(1)
    ->Threads(8)
    ->MinWarmUpTime(0.2);
BENCHMARK_CAPTURE(lookUp, indicators, true)
    ->Name("collections/the same and indicators")
    ->UseRealTime()
    ->Threads(1)
    ->Threads(8)
    ->MinWarmUpTime(0.2);
BENCHMARK_MAIN();
