// Northbound files of access devices written per second, empty and with the data of an hour. Compares the writer, with
// one thread and with five as in the service, with writing the finished text.
#include "adapters/bulk_file/CBulkMemPool.h"
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/dlm/northbound_files.h"
#include "pm_common/testing/nbi_installation.h"

#include <benchmark/benchmark.h>

namespace {

constexpr int kLines = 5'000, kPeriods = 4, kIndicators = 10;

struct Hour : NbiInstallation {
    Hour() {
        std::string inserts;
        std::vector<std::string> ids;
        for (int i = 0; i < kIndicators; ++i) {
            ids.push_back(std::to_string(8031310 + i));
            names.push_back(keep("Counter " + ids.back()));
            inserts +=
                "INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, FORMULA, COLUMN_NAME) "
                "VALUES (" +
                ids.back() + ", 80313, '" + std::string(names.back()) + "', '1@', 'I" + ids.back() + "');";
        }
        run(inserts);
        writeFormat(*this, "NB_DLM_DSL_Format.xml", ids);
        for (int line = 0; line < kLines; ++line) {
            bulk_file::StAllTaskReport report{names, {}};
            const std::string_view id = keep("NE=12,FRAME=0,SLOT=1,LINE=" + std::to_string(line));
            for (int period = 0; period < kPeriods; ++period) {
                report.periods.push_back({{id, "LINE", {}}});
                for (int i = 0; i < kIndicators; ++i)
                    report.periods.back()->values.push_back(keep(std::to_string(line * 17.25 + period + i)));
            }
            data.objects[{line, 0}].push_back(std::move(report));
        }
    }
    std::string_view keep(const std::string& text) {
        char* const kept = static_cast<char*>(pool.allocate(text.size(), 1));
        return {kept, text.copy(kept, text.size())};
    }
    const std::filesystem::path file =
        share / "nbinterface/PMS_TEMP/DSL/05_03_2024_14_00/ZQK_T4100DWV_NE-12_DSL_05_03_2024_14_00.csv";

    bulk_file::CBulkMemPool pool;
    std::vector<std::string_view> names;
    bulk_file::StNBDLMData data{
        .devId = 12, .type = EnNBFileType::Dsl, .start = {2024, 3, 5, 13}, .end = {2024, 3, 5, 14}, .granularity = 15};
    std::unique_ptr<dlm::CGroupBulkNBFileWriter> writer =
        std::make_unique<dlm::CGroupBulkNBFileWriter>(dlm::kNorthboundFiles, [](auto) {});
};

const Hour* g_hour = nullptr;

bulk_file::StNBDLMData dataOf(const benchmark::State& state) {
    bulk_file::StNBDLMData data = g_hour->data;
    data.devId += u32(state.thread_index());
    if (state.range() == 0) data.objects.clear();
    return data;
}

// As in the service, each thread writes the file of a different device.
void writer(benchmark::State& state) {
    const bulk_file::StNBDLMData data = dataOf(state);
    for (auto _ : state)
        if (!g_hour->writer->generateNBFile(data)) state.SkipWithError("not written");
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(writer)->ArgName("lines")->Arg(0)->Arg(kLines)->Threads(1)->Threads(5)->UseRealTime();

void finishedText(benchmark::State& state) {
    if (!g_hour->writer->generateNBFile(dataOf(state))) state.SkipWithError("not written");
    const std::string text = read(g_hour->file);
    for (auto _ : state) {
        NewFile file(g_hour->file);
        if (!file.append(text) || !file.finish()) state.SkipWithError("not written");
    }
    state.SetItemsProcessed(state.iterations());
}
BENCHMARK(finishedText)->ArgName("lines")->Arg(0)->Arg(kLines)->UseRealTime();

} // namespace

int main(int argc, char** argv) {
    const Hour hour;
    g_hour = &hour;
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
