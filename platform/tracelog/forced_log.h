#pragma once

#include <string_view>

bool forceLog(int level, const char* category, std::string_view text); // as LogProcess::ForceLog; false: not written
