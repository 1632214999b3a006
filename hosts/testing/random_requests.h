/*
 * Numbers and plans are drawn from one shared generator, so the order of the draws matters too: an
 * added or moved call of any() changes what the same seed produces after it.
 */
#pragma once

#include "collection_requests.h"

#include <cstdlib>
#include <random>

// For tests that send random commands. The same seed produces the same commands.
class RandomRequests {
protected:
    static unsigned setting(const char* variable, unsigned otherwise) { // from the environment
        const char* const text = std::getenv(variable);
        return text ? static_cast<unsigned>(std::strtoul(text, nullptr, 10)) : otherwise;
    }
    int any(int from, int to) { return std::uniform_int_distribution(from, to)(random); }

    requests::QAsnMonitorPlan anyPlan(const std::string& otherEnd) {
        requests::QAsnMonitorPlan plan = requests::always();
        // One plan in three on average ends at otherEnd; the rest keep the end that always() gave
        // them.
        if (any(0, 2) == 0) plan.collectionEndTime = otherEnd;
        plan.schedulePolicyID = AsnTinyInt(any(0, 1) * 50);
        plan.repeatPeriod = AsnTinyInt(0);
        plan.dateSegmentList.getOrCreate();
        for (int i = 0; i < 3; ++i) plan.timeSegmentList.getOrCreate().Append();
        return plan;
    }

    std::mt19937 random;
};
