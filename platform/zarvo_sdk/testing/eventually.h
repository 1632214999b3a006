#pragma once

#include <chrono>
#include <thread>

// Waits until the condition is true; false: it timed out.
template <class Condition>
bool eventually(const Condition& isTrue, std::chrono::seconds patience = std::chrono::minutes(2)) {
    const auto end = std::chrono::steady_clock::now() + patience;
    while (!isTrue()) {
        if (std::chrono::steady_clock::now() >= end) return false;
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    }
    return true;
}
