/*
 * Replaces the collect clock for as long as the object exists, with both kinds of time derived
 * from one atomic value that other threads may read.
 */
#pragma once

#include "pm_common/clock.h"

#include <atomic>

struct FixedClock : CollectClock { // only changes when a test sets it
    explicit FixedClock(refl::CDateTime start) : time(start) { CollectClock::replace(this); }
    ~FixedClock() override { CollectClock::replace(nullptr); }
    refl::CDateTime now() const override { return time; }
    // Follows `time`, so it runs backwards if a test does.
    std::chrono::steady_clock::time_point steady() const override {
        return std::chrono::steady_clock::time_point(std::chrono::seconds(now().secs()));
    }
    std::atomic<refl::CDateTime> time;
};
