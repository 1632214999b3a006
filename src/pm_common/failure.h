#pragma once

#include "tracelog/tracelog.h"
#include "zarvo_sdk/types.h"

// Logs why a call fails, and returns its result.
inline u32 failure(u32 code, const std::string& reason, const LocationInfo& place = std::source_location::current()) {
    LogProcess::Error(code, reason, place);
    return code;
}
