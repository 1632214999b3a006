#pragma once

// Functions that several benchmarks use.
#include <algorithm>
#include <ctime>
#include <malloc.h>
#include <string>
#include <vector>

inline double median(std::vector<double> values) {
    std::ranges::nth_element(values, values.begin() + values.size() / 2);
    return values[values.size() / 2];
}

inline double processorTime() { // of this process, in seconds
    timespec time;
    clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &time);
    return time.tv_sec + time.tv_nsec * 1e-9;
}

inline std::size_t memoryInUse() { // allocated bytes
    const struct mallinfo2 info = mallinfo2();
    return info.uordblks + info.hblkhd;
}

// The beginning of a statement that selects n from number: 1, 2, and so on.
inline std::string numbersTo(int last) {
    return "WITH RECURSIVE number(n) AS (SELECT 1 UNION ALL SELECT n + 1 FROM number WHERE n < " +
           std::to_string(last) + ") ";
}
