// Northbound files. Compares the writers with writing the finished text, in rows per second, and packing staged files
// into an archive with only compressing the same data.
#include "dbgate/testing/installation.h"
#include "nbi_export/common_writer.h"
#include "nbi_export/dlm_writer.h"

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <fstream>
#include <unistd.h>
#include <zlib.h>

using namespace nbi_export;
namespace fs = std::filesystem;

namespace {

constexpr int kBatches = 40, kBatch = 5000;

// A line with six fixed columns and ten values. The resource is quoted because of its comma, and
// to_string writes six decimals, so row 2 has the values 34.500000, 35.500000 and so on.
std::string row(int number) {
    std::string text = "1201,\"Router 1201\",\"NE=1201,PORT=" + std::to_string(number) + "\",\"GigabitEthernet0/0/" +
                       std::to_string(number) + "\",2024-03-01 12:15:00,15";
    for (int value = 0; value < 10; ++value) text += "," + std::to_string(number * 17.25 + value);
    return text + "\n";
}

// The rows are assembled at the first call and kept, so the writers and the bare loops that they
// are compared with handle identical bytes.
const std::string& batch() {
    static const std::string rows = [] {
        std::string text;
        for (int i = 0; i < kBatch; ++i) text += row(i);
        return text;
    }();
    return rows;
}

void commonWriter(benchmark::State& state) {
    const TestInstallation installation;
    const CNBIConfigData config;
    CPMSCommonFileWriter_R writer(std::chrono::milliseconds(0));
    CNBIDataHandle data;
    data.collectionTime = refl::CDateTime(2024, 3, 1, 12, 15);
    for (auto _ : state) {
        // Each pass writes a complete file of 40 * 5,000 = 200,000 rows, including the steps
        // before and after the rows.
        writer.createFolderHandle(config, data, 1);
        NBIFilePtr file = writer.createHandle(config, data, 1);
        for (int i = 0; i < kBatches; ++i) writer.writeData(file, batch(), kBatch);
        if (writer.finishHandle(file, data, true, 1) != 0) state.SkipWithError("not written");
        writer.PrepareForPushOrPull(file, config, 1);
    }
    state.SetItemsProcessed(state.iterations() * kBatches * kBatch);
}
BENCHMARK(commonWriter)->UseRealTime();

void bareText(benchmark::State& state) {
    const TestInstallation installation;
    for (auto _ : state) {
        // Truncates the file, so each pass starts from an empty one. A failed open needs no check
        // of its own, because writing to the descriptor -1 fails too.
        const int file = ::open((installation.root / "bare.csv").c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0644);
        for (int i = 0; i < kBatches; ++i)
            if (::write(file, batch().data(), batch().size()) < 0) state.SkipWithError("not written");
        ::close(file);
    }
    state.SetItemsProcessed(state.iterations() * kBatches * kBatch);
}
BENCHMARK(bareText)->UseRealTime();

// ---- DLM files, whose writer assembles the rows

CNBIConfigData dlmFormat() {
    CNBIConfigData config;
    config.mainHeaderFields[EnNBFileType::Sys] = {{"FileName", {1, "FileName"}}};
    config.bodyHeaderColumns[EnNBFileType::Sys] = {{"DeviceID", {1, "DeviceID"}}};
    for (int i = 0; i < 10; ++i)
        config.meEntries[EnNBFileType::Sys]["ME" + std::to_string(i)].column = std::to_string(i);
    return config;
}

void dlmWriter(benchmark::State& state) {
    const TestInstallation installation;
    const CNBIConfigData config = dlmFormat();
    // Built before the loop. The writer gets separate values instead of finished text, so the
    // measured time includes turning them into lines.
    DLMSysRows rows;
    for (int i = 0; i < kBatch; ++i) {
        StDLMSysRow& row = rows["frame 0, slot 1, port " + std::to_string(i)];
        row = {"NE=1201,PORT=" + std::to_string(i), "2024-03-01 12:15:00", {}};
        // Value 3 of row 2 is 2 * 17.25 + 3 = 37.5.
        for (int value = 1; value <= 10; ++value) row.values[value] = std::to_string(i * 17.25 + value);
    }
    CPMSDLMFileWriter_R writer;
    CNBIDataHandle data;
    data.baseDir = installation.root;
    data.deviceName = "Device 1201";
    for (auto _ : state) {
        // Each pass has a device ID and name of its own.
        ++data.deviceId;
        data.deviceName = "Device " + std::to_string(data.deviceId);
        NBIFilePtr file = writer.createHandle(config, data, 0);
        // The same 5,000 rows are written 40 times, which gives as many rows per file as in
        // commonWriter.
        for (int i = 0; i < kBatches; ++i) writer.writeData(file, rows);
        if (writer.finishHandle(file, data, true, 0) != 0) state.SkipWithError("not written");
    }
    state.SetItemsProcessed(state.iterations() * kBatches * kBatch);
}
BENCHMARK(dlmWriter)->UseRealTime();

// ---- archives

constexpr int kFiles = 200; // of one batch each

void archive(benchmark::State& state) {
    const TestInstallation installation;
    CPMSDLMFileCompressor compressor;
    const fs::path staged = installation.root / "nbinterface/PMS_TEMP/DSLAM_SYS/12_15";
    refl::CDateTime hour(2024, 3, 1);
    for (auto _ : state) {
        // Writing the staged files and registering their directory isn't measured. Both are
        // repeated in each pass, so that every call of handle_timeout has a directory to pack.
        state.PauseTiming();
        fs::create_directories(staged);
        for (int i = 0; i < kFiles; ++i) std::ofstream(staged / (std::to_string(i) + ".csv")) << batch();
        compressor.addDirectoryToCompress(staged, installation.root / "nbinterface/DSLAM");
        state.ResumeTiming();
        // The time moves on before the call, so the first pass uses 01:00 and each later one the
        // next hour.
        if (compressor.handle_timeout(hour += std::chrono::hours(1)) != 0) state.SkipWithError("no archive");
    }
    // Counts the bytes before compression, as bareCompression does, so the two rates can be
    // compared.
    state.SetBytesProcessed(state.iterations() * kFiles * std::int64_t(batch().size()));
}
BENCHMARK(archive)->UseRealTime()->Unit(benchmark::kMillisecond);

void bareCompression(benchmark::State& state) {
    std::string out(1 << 20, 0);
    for (auto _ : state) {
        z_stream stream{};
        // Level 1 is the fastest one that compresses. 31 is the largest window, 15, plus 16 for
        // the gzip format.
        deflateInit2(&stream, 1, Z_DEFLATED, 31, 8, Z_DEFAULT_STRATEGY);
        for (int i = 0; i < kFiles; ++i) {
            // The interface of zlib takes a pointer to data that isn't const, but deflate doesn't
            // change its input.
            stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(batch().data()));
            stream.avail_in = uInt(batch().size());
            // deflate also stops when the output is full, so it is called until the batch is used
            // up. Each call writes over the same buffer, as the compressed data isn't needed.
            while (stream.avail_in > 0) {
                stream.next_out = reinterpret_cast<Bytef*>(out.data());
                stream.avail_out = uInt(out.size());
                deflate(&stream, Z_NO_FLUSH);
            }
        }
        deflateEnd(&stream);
    }
    state.SetBytesProcessed(state.iterations() * kFiles * std::int64_t(batch().size()));
}
BENCHMARK(bareCompression)->UseRealTime()->Unit(benchmark::kMillisecond);

} // namespace

BENCHMARK_MAIN();
