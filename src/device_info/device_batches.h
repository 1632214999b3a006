#pragma once

#include "messages/qcommon.h"
#include "zarvo_sdk/types.h"

// Calls send(batch) with the ids in order, `size` at a time, until a call returns a code other than 0. Returns this
// code.
template <class F> u32 inBatches(const std::list<u32>& devIds, std::size_t size, F send) {
    for (auto next = devIds.begin(); next != devIds.end();) {
        qcommon::QAsnNEIDList batch;
        for (; next != devIds.end() && batch.size() < size; ++next) batch.push_back(*next);
        if (const u32 code = send(std::move(batch))) return code;
    }
    return 0;
}

inline constexpr std::size_t kNeManagerBatch = 200; // devices in one request to the NE managers
