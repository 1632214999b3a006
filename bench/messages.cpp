/*
 * Times the encoding and decoding of one large request and reports bytes per second. The request
 * is built at its first use and shared by both benchmarks. The decoder reads what the encoder made
 * of it, so both work on the same content.
 */
#include "messages/qpmsservercollector.h"

#include <benchmark/benchmark.h>

// The largest request in practice: 10,000 collections created at once. Encoding and decoding it may take 10 ms each.
static const qPMSServerCollector::QAsnCreateCollectionReq& request() {
    static const auto request = [] {
        qPMSServerCollector::QAsnCreateCollectionReq request;
        for (int i = 0; i < 10000; ++i) {
            auto& collection = request.collectionList.Append();
            collection.collectionIndex = {.collectionType = 1, .indiGrpID = 7519, .period = 15};
            // These IDs are above the range of a signed 32-bit number but fit an unsigned one.
            collection.perfResourceInfo = {.neID = 3000000000u + i,
                                           .resID = "neid=12,ifname=GigabitEthernet0/0/" + std::to_string(i)};
            collection.perfResourceInfo.resName = "GigabitEthernet0/0/" + std::to_string(i);
            auto& group = collection.dataTemplateInfo.getOrCreate().indiGroupList.Append();
            for (int indicator = 0; indicator < 10; ++indicator)
                group.indiConfList.Append().indicatorId = 1000 + indicator;
        }
        return request;
    }();
    return request;
}

static void encodeTenThousandRecords(benchmark::State& state) {
    std::string body;
    for (auto _ : state)
        if (!AsnEncode(request(), body, 100'000'000)) state.SkipWithError("not encoded");
    state.SetBytesProcessed(state.iterations() * body.size());
}
BENCHMARK(encodeTenThousandRecords)->Unit(benchmark::kMillisecond);

static void decodeTenThousandRecords(benchmark::State& state) {
    std::string body;
    // Encoded once outside the loop, so only decoding is measured.
    AsnEncode(request(), body, 100'000'000);
    for (auto _ : state) {
        // A new object in each pass, so that nothing is left from the previous one. Its
        // construction and destruction are part of the time.
        qPMSServerCollector::QAsnCreateCollectionReq received;
        if (!AsnDecode(received, body)) state.SkipWithError("not decoded");
    }
    state.SetBytesProcessed(state.iterations() * body.size());
}
BENCHMARK(decodeTenThousandRecords)->Unit(benchmark::kMillisecond);

BENCHMARK_MAIN();
