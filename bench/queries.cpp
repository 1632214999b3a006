// Queries on collected data: joining the groups of a query, and reading a month of 15-minute data of 1,000 resources.
#include "data_store/queries/history.h"
#include "data_store/queries/pm_data.h"
#include "dbgate/testing/installation.h"

#include <benchmark/benchmark.h>

using namespace std::chrono_literals;

namespace {

constexpr int kResources = 1000, kPeriods = 31 * 96;
const refl::CDateTime kBegin(2026, 1, 1, 0, 0, 0, 0, true);

void joinGroups(benchmark::State& state) { // three of them; the last one has different times
    const auto group = [rows = state.range(0)](int shift) {
        PMRows all;
        for (long i = 0; i < rows; ++i) {
            auto& row = all.emplace_back();
            row.logicId = i % kResources;
            row.collectTime = kBegin + (i / kResources + shift) * 15min;
            row.valueList = {"1.5", "2.5"};
        }
        return all;
    };
    for (auto _ : state) {
        state.PauseTiming();
        PMRows all, groups[] = {group(0), group(0), group(5)};
        state.ResumeTiming();
        for (int i = 0; i < 3; ++i) CDBCollectionTableInterface::join(all, std::move(groups[i]), 2 * i, 6);
        state.PauseTiming();
        all.clear();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * state.range(0) * 3);
    state.SetComplexityN(state.range(0));
}

struct Month : TestInstallation {
    explicit Month(Database database) : TestInstallation(database) {
        std::string resources;
        for (int i = 2; i <= kResources; ++i)
            resources +=
                (i > 2 ? ", (" : "(") + std::to_string(i) + ", 'NE=12,PORT=" + std::to_string(i) + "', 100, 12)";
        run("INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, NE_ID) VALUES " + resources);
        dao::CSqlSession session;
        std::ignore = createCollectionTable(7, 15, 1, FIRST_TABLE, session, true, "", {});
        std::vector<refl::CDateTime> times;
        for (int i = 0; i < kPeriods; ++i) times.push_back(kBegin + i * 15min);
        session.ExecSql_OnlyForFrame("Month", dao::SQL_ANY,
                                     "INSERT INTO PMDataDB.PMS_7_15_R_20000 (LOGIC_ID, NET_ID, COLLECT_TIME, I1001, "
                                     "I1002) SELECT LOGIC_ID, 12, :times, LOGIC_ID * 17.25, LOGIC_ID FROM PMS_RESOURCE",
                                     {{"times", times}});
    }
};

const Month& month(Database database) { // created once for all queries on a product
    static std::pair<Database, std::unique_ptr<Month>> last;
    if (!last.second || last.first != database) {
        last.second.reset(); // only one can exist at a time
        last = {database, std::make_unique<Month>(database)};
    }
    return *last.second;
}

void rowsOfAMonth(benchmark::State& state, Database database) {
    month(database);
    std::list<long> logicIds;
    for (int i = 1; i <= kResources; ++i) logicIds.push_back(i);
    std::list<structIndiFormulaInfo> indicators;
    for (const u32 id : {1001, 1002})
        indicators.push_back(
            {.indicatorId = id, .columnName = "I" + std::to_string(id), .valueType = 2, .precision = 3});
    for (auto _ : state) {
        PMRows rows;
        getPMData(logicIds, kBegin, kBegin + 24h * 31, 15, EnumLogicType::Or, indicators, rows, false,
                  EnPerfDataQueryType(state.range(0)));
        if (rows.size() != std::size_t(kPeriods) * (state.range(0) ? 1 : kResources))
            state.SkipWithError("rows are missing");
        state.PauseTiming();
        rows.clear();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * kPeriods * kResources);
}

void historyOfAMonth(benchmark::State& state, Database database) {
    month(database);
    qpfmpms::QAsnPMFilterList filters;
    auto& filter = filters.Append();
    filter.neID = 12;
    auto& object = filter.monObj.Append().monObj;
    object.strFDN = "NE=12";
    object.neID = 12;
    for (auto _ : state) {
        qpfmpms::QAsnPMRecordList records;
        GetHisPM(filters, int(kBegin.secs()), int(kBegin.secs()) + 31 * 86400, 3, records);
        if (records.size() != std::size_t(kPeriods) * kResources) state.SkipWithError("records are missing");
        state.PauseTiming();
        records.clear();
        state.ResumeTiming();
    }
    state.SetItemsProcessed(state.iterations() * kPeriods * kResources);
}

} // namespace

BENCHMARK(joinGroups)
    ->Name("queries/join three groups")
    ->RangeMultiplier(10)
    ->Range(1000, 1000000)
    ->Unit(benchmark::kMillisecond)
    ->Complexity(benchmark::oN);

int main(int argc, char** argv) {
    for (const auto& [database, product] :
         {std::pair(Database::Sqlite, ""), {Database::Postgresql, " on PostgreSQL"}}) {
        const std::string month = std::string("queries/month") + product;
        for (auto* const one :
             {benchmark::RegisterBenchmark((month + ", raw and summed").c_str(), rowsOfAMonth, database)
                  ->Arg(0)
                  ->Arg(1),
              benchmark::RegisterBenchmark((month + ", as history").c_str(), historyOfAMonth, database)})
            one->UseRealTime()->Unit(benchmark::kMillisecond)->Iterations(1);
    }
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
