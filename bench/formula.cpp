/*
 * Times the evaluation of one prepared formula and counts the heap allocations it makes, by
 * replacing the global operator new and delete. The formula is prepared once, and the counter is
 * read after that, so the preparation doesn't appear in the result.
 */
#include "collect_core/formula/formula.h"
#include "collect_core/formula/indicator_formulas.h"
#include <benchmark/benchmark.h>
#include <cstdlib>
#include <new>

static std::size_t allocations;
[[gnu::noinline]] void* operator new(std::size_t size) {
    ++allocations;
    if (void* memory = std::malloc(size)) return memory;
    throw std::bad_alloc();
}
[[gnu::noinline]] void operator delete(void* memory) noexcept { std::free(memory); }
[[gnu::noinline]] void operator delete(void* memory, std::size_t) noexcept { std::free(memory); }

// The goal for a prepared formula of four operands: less than 200 ns and no allocation.
static void evaluate(benchmark::State& state) {
    std::vector<StructIndicatorInfo> indicators(1);
    indicators[0].strFormula = "(A@1 - B@2) / (C@3 + D@4) * 100";
    updatePerfVarListForIndicator(indicators, "");
    long double values[] = {7, 3, 2, 5};
    const std::size_t before = allocations;
    for (auto _ : state) {
        // Makes the compiler assume that the values may have changed, so it can't compute the
        // result once for all passes.
        benchmark::DoNotOptimize(values);
        benchmark::DoNotOptimize(CFormulaExcept::compute(indicators[0].formulaItems, values));
    }
    // The total of all passes, so even a single allocation shows.
    state.counters["allocations"] = double(allocations - before);
}
BENCHMARK(evaluate);

BENCHMARK_MAIN();
