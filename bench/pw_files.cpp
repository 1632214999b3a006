// Lines of Y.1731 history files: through the parser, through a bare loop that splits them and makes the same records,
// and through one that takes nothing but the numbers.
#include "adapters/pw/history_parser.h"
#include "adapters/pw/oam_tasks.h"
#include "adapters/pw/static_info.h"
#include "dbgate/testing/installation.h"

#include <benchmark/benchmark.h>
#include <charconv>
#include <fstream>

using namespace pw;

namespace {

constexpr u32 kDevice = 12, kGroup = 17310, kResType = 90173;
constexpr int kLines = 5000, kValues = 21;

struct HistoryFile : TestInstallation { // of a device whose resources are known and measured
    HistoryFile() {
        for (int i = 7; i <= kValues; ++i)
            run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES (" +
                std::to_string(1731000 + i) + ", 17310, 'Delayed " + std::to_string(i) + "', 'I" + std::to_string(i) +
                "')");
        auto& known = CBulkPWStaticInfo::getInstance();
        stCollectionTask task{.ulDevID = kDevice, .ulGranularity = 15, .ulIndiGroupID = kGroup};
        std::ofstream file(path);
        file << "SysName=NE-12\n\n\nNum=" << kLines << "\nTime=2024-01-01 10:17:42\n\n\n";
        for (int i = 0; i < kLines; ++i) {
            const std::string number = std::to_string(100000 + i);
            const StResource resource{"NE=12,MEG=1,MEP=" + number, "MEP " + number};
            known.insertResDetailsInMap("NE = 121|" + number + "|5|||||GE0/0/1||2", resource);
            known.insertResource(kDevice, resource, kResType, true);
            _stPMCollectionInfo collection;
            collection.oPMRes = {.strResID = resource.resID, .uNeID = kDevice};
            task.lstCollection.push_back(std::make_shared<const _stPMCollectionInfo>(std::move(collection)));
            file << "TYPE 1,VC_ID " << number << ",VC_TYPE 5,PORT GE0/0/1,RMEP 2,PRI 7;";
            for (int value = 0; value < 15; ++value) file << i * 17 + value * 1031 << (value % 4 == 3 ? ".25," : ",");
            file << "0@6,\n";
        }
        CPWOAMTaskMgr::addCollectionTask(task);
    }
    const std::string path = root / "A_1.txt";
    const CollectTaskSet tasks{std::make_shared<stCollectionTask>(stCollectionTask{.ulDevID = kDevice})};
};

struct Parser : CPWBulkDataParserY1731History { // all but the storing
    u32 reportData(ReportPtr report) override {
        values += report->lstIndiValue.size();
        return rc::Ok;
    }
    std::size_t values = 0;
};

void parse(benchmark::State& state) {
    const HistoryFile file;
    for (auto _ : state) {
        Parser parser;
        parser.parseFile(file.path, file.tasks);
        if (parser.values != kLines * kValues) state.SkipWithError("records are missing");
    }
    state.SetItemsProcessed(state.iterations() * kLines);
}

// field(text) for each of a line's fields, in front of its separator.
template <class Field> void split(const std::string& line, const Field& field) {
    const char* const end = line.data() + line.size();
    for (const char* text = line.data(); text < end;) {
        const char* const next = std::find_if(text, end, [](char c) { return c == ',' || c == ';'; });
        field(std::string_view(text, std::size_t(next - text)));
        text = next + 1;
    }
}

// Nothing but numbers.
void bareNumbers(benchmark::State& state) {
    const HistoryFile file;
    for (auto _ : state) {
        std::ifstream in(file.path);
        double sum = 0;
        for (std::string line; std::getline(in, line);)
            split(line, [&](std::string_view field) {
                double value = 0;
                std::from_chars(field.data() + field.find(' ') + 1, field.data() + field.size(), value);
                sum += value;
            });
        benchmark::DoNotOptimize(sum);
    }
    state.SetItemsProcessed(state.iterations() * kLines);
}

// The same records, but nobody asks whose they are.
void bareRecords(benchmark::State& state) {
    const HistoryFile file;
    for (auto _ : state) {
        std::ifstream in(file.path);
        for (std::string line; std::getline(in, line);) {
            auto report = std::make_unique<StructResourceData>();
            report->lstIndiValue.reserve(kValues);
            split(line, [&](std::string_view field) {
                if (field.find(' ') != field.npos) return void(report->strResID += field);
                const std::size_t repeated = field.find('@');
                int count = 1;
                if (repeated != field.npos)
                    std::from_chars(field.data() + repeated + 1, field.data() + field.size(), count);
                for (; count > 0; --count) {
                    StIndicatorValue& value = report->lstIndiValue.emplace_back();
                    value.uIndiID = u32(report->lstIndiValue.size());
                    value.strIndiName = "Frames delayed";
                    value.strValue = field.substr(0, repeated);
                }
            });
            benchmark::DoNotOptimize(report);
        }
    }
    state.SetItemsProcessed(state.iterations() * kLines);
}

} // namespace

BENCHMARK(bareNumbers)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(bareRecords)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(parse)->UseRealTime()->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
