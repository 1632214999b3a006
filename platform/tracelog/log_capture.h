#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <string_view>
#include <vector>

struct LogLine {
    int level; // 1 trace, 2 debug, 3 info, 4 warning, 5 error
    unsigned code;
    std::string text, className, method; // for forced lines: the category, and no method
};

// For tests. While it exists, it records all lines of the process, and its level and those above are enabled. Only one
// at a time.
class ZARVO_API LogCapture {
public:
    explicit LogCapture(int level = 2);
    ~LogCapture();
    LogCapture(const LogCapture&) = delete;
    LogCapture& operator=(const LogCapture&) = delete;
    std::vector<LogLine> lines() const;
    bool has(std::string_view partOfText) const;
};
