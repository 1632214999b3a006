#pragma once

#include "common/indicator_records.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// Indicators prepared for collecting. All resources with the same indicators share a plan.
struct CollectPlan {
    enum class Rule : char { Rate = 0, Delta = 'D', Current = 'A', Field = 'v', DateTime = 'T' };
    struct Operand {
        std::uint16_t object = 0; // position in the templates, and in a resource's objects
        Rule rule = Rule::Rate;
        static constexpr std::int16_t none = -1, missing = -2;
        std::int16_t withoutHqos = none; // the object that is used instead if this one has no value
        std::string separator;           // Field: how the text is split, and which part is used
        int field = 0;
    };
    struct Indicator {
        IndicatorPtr pInfo;
        std::vector<Operand> operands;
    };

    std::vector<std::string> templates;     // the distinct operands
    std::vector<Indicator> lstSnmpIndiConf; // 17021 comes last
    int hexType = 0;                        // 7, 11, 13: format of octet strings
    bool bCollecting = false;               // a template contains "[": the latest data index must be read first
};
using PlanPtr = std::shared_ptr<const CollectPlan>;

// Returns the plan for a list. rc::UnknownMibOid: the registry rejects an OID.
u32 planFor(const IndicatorList&, PlanPtr&);
