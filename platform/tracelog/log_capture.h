#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <string_view>
#include <vector>

struct LogLine {
    int level; // 1 trace, 2 debug, 3 info, 4 warning, 5 error
    unsigned code;
    std::string text, className, method; // of a forced line: its category, and no method
};

// For tests. While it lives it keeps every line of the process, and the levels from its own upwards are switched on.
// One at a time.
class ZARVO_API LogCapture {
public:
    explicit LogCapture(int level = 2);
    ~LogCapture();
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;
    std::vector<LogLine> lines() const;
    bool has(std::string_view partOfText) const;
};
