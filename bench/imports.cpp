// Importing archives of PM data files with 15 threads. Compares the speed with storing the same records from memory,
// and the memory that an import needs with the size of the files.
#include "data_store/library.h"
#include "dbgate/testing/installation.h"
#include "file_import/csv_file.h"
#include "file_import/drop_directory.h"
#include "file_import/file_processor.h"
#include "file_import/indicator_details.h"

#include <benchmark/benchmark.h>
#include <fstream>
#include <sstream>

namespace fs = std::filesystem;

namespace {

constexpr int kThreads = 15, kIndicators = 10;

// The installation, its indicators and the texts of the archives, which both ways of importing
// share. The texts are made once in the constructor, so generating them is never part of a
// measured loop.
class Imports {
public:
    Imports(int archives, int records) : m_records(records) {
        m_installation.run(
            "INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (8, 100, 'Bench')");
        // The IDs 1 to 10 are the numbers that text() writes in front of each value.
        for (int i = 1; i <= kIndicators; ++i)
            m_installation.run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME)"
                               " VALUES (" +
                               std::to_string(i) + ", 8, 'x', 'I" + std::to_string(i) + "')");
        // Must precede recordsOf, which dereferences the indicator details of this interface.
        TransPMFileCollectionDBInterface::init();
        fs::create_directories(m_drop);
        for (int i = 0; i < archives; ++i) m_texts.push_back(text(i));
        store(recordsOf(m_texts.front())); // registers the resources
    }
    // The body runs before the members are destroyed, so the library finishes while the
    // installation still exists.
    ~Imports() { PMSFinishDataAccessInfoLib(); }

    static ReportList recordsOf(const std::string& text) {
        ReportList records;
        TransPMCSVFile_V2_0LineCommand command(*TransPMFileCollectionDBInterface::getIndicatorsDetail(),
                                               [&](ReportPtr record) {
                                                   records.push_back(std::move(record));
                                                   return true;
                                               });
        ParseCSV(text, command);
        return records;
    }
    // Returns after PMSWaitUntilStored, so a measured call includes the writing and not just
    // handing over the records.
    static void store(ReportList records) {
        processPMData(&records, nullptr);
        PMSWaitUntilStored();
    }
    // Writes each text as a CSV file, packs it into an archive of its own and removes the CSV
    // file. A failing command ends the program, as the measurement would otherwise run without its
    // input.
    void dropArchives() const {
        for (std::size_t i = 0; i < m_texts.size(); ++i) {
            const std::string name = std::to_string(i);
            std::ofstream(m_drop / (name + ".csv")) << m_texts[i];
            const std::string pack = "cd " + m_drop.string() + " && tar -cf - " + name + ".csv | gzip -1 > " + name +
                                     ".tar.gz && rm " + name + ".csv";
            if (std::system(pack.c_str()) != 0) std::abort();
        }
    }
    static void import() {
        std::vector<TransPMFile> files;
        // The directory of m_drop, named relative to "vyk" in the installation.
        get_files("trans/EM_PMDataFile", "tar.gz", files);
        TransPMFileProccessor<TransPMFile> processor;
        processor.open(std::move(files), kThreads);
        processor.wait();
    }
    // The same records are stored again in each pass, and those of the first archive also in the
    // constructor. The count therefore matches only if a repeated record leaves one row. 15
    // archives of 40,000 records must give 600,000 rows.
    bool isComplete() const {
        return m_installation.value("SELECT COUNT(*) FROM PMDataDB.PMS_8_15_R_20000") ==
               std::to_string(m_texts.size() * static_cast<std::size_t>(m_records));
    }

    std::vector<std::string> m_texts;

private:
    std::string text(int archive) const { // one period of many devices with 20 ports each
        std::ostringstream text;
        // Each archive has an hour of its own, so that records of different archives don't
        // coincide. Archive 25 gets 202401010000 + 10000 + 100 = 202401020100, which is 01:00 on
        // the second day. The days stay within January for up to 744 archives.
        text << "VERSION,2.0\nTIME," << 202401010000 + archive / 24 * 10000 + archive % 24 * 100 << ",15\n";
        for (int i = 0; i < m_records; ++i) {
            if (i % 20 == 0) text << "NEINFO," << i / 20 << '\n';
            // The resource is quoted because it contains a comma. Record 25 is port 5 of device 1.
            text << "DATA,,\"NE=" << i / 20 << ",PORT=" << i % 20 << "\",GigabitEthernet0/0/" << i % 20;
            // Record 2 has 2 * 17 + 3 = 37 for indicator 3, written as "3:37.25".
            for (int indicator = 1; indicator <= kIndicators; ++indicator)
                text << ',' << indicator << ':' << i * 17 + indicator << ".25";
            text << '\n';
        }
        return text.str();
    }

    const int m_records; // of each archive
    // Declared before m_drop, whose initializer reads its root.
    const TestInstallation m_installation;
    const fs::path m_drop = m_installation.root / "vyk/trans/EM_PMDataFile";
};

// kRecords must be a multiple of kPortion, because fromMemory moves whole portions and would
// otherwise reach past the end of a list.
constexpr int kRecords = 40000, kPortion = 500;

void fromMemory(benchmark::State& state) {
    const Imports imports(kThreads, kRecords);
    for (auto _ : state) {
        state.PauseTiming();
        ReportList all; // mixed, as 15 threads deliver them
        std::vector<ReportList> archives;
        for (const std::string& text : imports.m_texts) archives.push_back(Imports::recordsOf(text));
        // Takes records 0 to 499 of each archive in turn, then 500 to 999 of each, and so on.
        for (int from = 0; from < kRecords; from += kPortion)
            for (ReportList& records : archives)
                std::move(records.begin() + from, records.begin() + from + kPortion, std::back_inserter(all));
        state.ResumeTiming();
        Imports::store(std::move(all));
    }
    if (!imports.isComplete()) state.SkipWithError("records are missing");
    state.SetItemsProcessed(state.iterations() * kThreads * kRecords);
}

void fromArchives(benchmark::State& state) {
    const Imports imports(kThreads, kRecords);
    for (auto _ : state) {
        state.PauseTiming();
        imports.dropArchives();
        state.ResumeTiming();
        Imports::import();
    }
    if (!imports.isComplete()) state.SkipWithError("records are missing");
    state.SetItemsProcessed(state.iterations() * kThreads * kRecords);
}

// Finds a line such as "VmRSS: 2048 kB" and gives 2 for it, as stod skips the leading blanks and
// stops at the unit. Gives 0 if no line begins with the name.
double memory(const char* name) { // of this process, in MiB
    std::ifstream status("/proc/self/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with(name)) return std::stod(line.substr(line.find(':') + 1)) / 1024;
    return 0;
}

void largeArchives(benchmark::State& state) {
    const int archives = static_cast<int>(state.range(0));
    Imports imports(archives, 540000);
    double text = 0;
    for (const std::string& one : imports.m_texts) text += static_cast<double>(one.size()) / (1 << 20);
    imports.dropArchives();
    // Frees the texts, so that they aren't part of the memory before the import. The empty strings
    // remain in the vector because isComplete needs their number.
    for (std::string& one : imports.m_texts) one = {};
    std::ofstream("/proc/self/clear_refs") << 5; // resets the peak
    const double before = memory("VmRSS");
    for (auto _ : state) Imports::import();
    if (!imports.isComplete()) state.SkipWithError("records are missing");
    state.counters["text_MiB"] = text;
    // The peak during the import less what was resident before it.
    state.counters["memory_MiB"] = memory("VmHWM") - before;
}

} // namespace

// The rate is based on elapsed time, while the processor time covers all threads of the process
// and not just the one that runs the loop.
BENCHMARK(fromMemory)
    ->Name("import/from memory")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->Iterations(3);
BENCHMARK(fromArchives)
    ->Name("import/from archives")
    ->UseRealTime()
    ->Unit(benchmark::kMillisecond)
    ->MeasureProcessCPUTime()
    ->Iterations(3);
// The archives are dropped once, ahead of the loop, so there is a single pass.
BENCHMARK(largeArchives)
    ->Name("import/large archives")
    ->Arg(1)
    ->Arg(4)
    ->UseRealTime()
    ->Unit(benchmark::kSecond)
    ->Iterations(1);
BENCHMARK_MAIN();
