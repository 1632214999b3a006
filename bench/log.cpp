#include "tracelog/tracelog.h"

#include <benchmark/benchmark.h>

// Most log calls are below the level that is written, so they must cost next to nothing.
static void logCallBelowItsLevel(benchmark::State& state) {
    for (auto _ : state) {
        LogProcess::Debug("not written");
        benchmark::ClobberMemory();
    }
}
BENCHMARK(logCallBelowItsLevel);

BENCHMARK_MAIN();
