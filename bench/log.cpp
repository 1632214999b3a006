#include "tracelog/tracelog.h"

#include <benchmark/benchmark.h>

// Most calls of the log stand below its level: they have to cost next to nothing.
static void logCallBelowItsLevel(benchmark::State& state) {
    for (auto _ : state) {
        LogProcess::Debug("not written");
        benchmark::ClobberMemory();
    }
}
BENCHMARK(logCallBelowItsLevel);

BENCHMARK_MAIN();
