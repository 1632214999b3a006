// Lines of Y.1731 history files. Compares the parser with a bare loop that splits them and converts the numbers.
#include "adapters/pw/found_resources.h"
#include "adapters/pw/history_parser.h"
#include "adapters/pw/oam_tasks.h"
#include "dbgate/testing/installation.h"

#include <benchmark/benchmark.h>
#include <fstream>

using namespace pw;

namespace {

constexpr u32 kDevice = 12, kGroup = 17310, kResType = 90173;
constexpr int kLines = 5000, kValues = 21;

struct HistoryFile : TestInstallation { // of a device whose resources are registered and collected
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

struct Parser : CPWBulkDataParserY1731History { // stores nothing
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

void bareLoop(benchmark::State& state) {
    const HistoryFile file;
    for (auto _ : state) {
        std::ifstream in(file.path);
        for (std::string line; std::getline(in, line);) {
            const std::size_t end = std::min(line.rfind(';'), line.size());
            std::vector<std::string> attributes;
            for (std::size_t at = 0, next; at < end; at = next + 1) {
                next = std::min(line.find(',', at), end);
                attributes.push_back(line.substr(at, next - at));
            }
            std::vector<double> values;
            for (std::size_t at = end + 1; at < line.size(); at = std::min(line.find(',', at), line.size()) + 1)
                values.push_back(std::strtod(&line[at], nullptr));
            benchmark::DoNotOptimize(attributes);
            benchmark::DoNotOptimize(values);
        }
    }
    state.SetItemsProcessed(state.iterations() * kLines);
}

} // namespace

BENCHMARK(bareLoop)->UseRealTime()->Unit(benchmark::kMillisecond);
BENCHMARK(parse)->UseRealTime()->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
