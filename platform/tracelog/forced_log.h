#pragma once

#include <string_view>

// Same parameters as LogProcess::ForceLog; false: not written.
bool forceLog(int level, const char* category, std::string_view text);
