#pragma once

#include "zarvo_sdk/types.h"

#include <map>
#include <shared_mutex>
#include <string>

// Ranges of plausible values for indicators, from "IndicatorMaxMinCfg.xml".
class CMaxMinInfoMgr {
public:
    struct Range {
        long double maximum = 0, minimum = 0;
    };
    static CMaxMinInfoMgr& getInstance();

    u32 LoadMaxMinInfo(); // adds new entries; the first one for an indicator is used
    u32 LoadMaxMinInfo(const std::string& path);
    u32 getMaxMinValue(u32 indicatorId, Range&) const; // rc::Failed: it has no range

private:
    mutable std::shared_mutex m_lock;
    std::map<u32, Range> m_ranges;
};
