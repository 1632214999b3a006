#pragma once

#include "common/indicator_records.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

// Indicators made ready to collect. All resources with the same indicators share one plan.
struct CollectPlan {
    enum class Rule : char { Rate = 0, Delta = 'D', Current = 'A', Field = 'v', DateTime = 'T' };
    struct Operand {
        std::uint16_t object = 0; // place in templates, and in a resource's objects
        Rule rule = Rule::Rate;
        static constexpr std::int16_t none = -1, missing = -2;
        std::int16_t withoutHqos = none; // the object that stands in when this one has no value
        std::string separator;           // Field: how the text is split, and which piece counts
        int field = 0;
    };
    struct Indicator {
        IndicatorPtr pInfo;
        std::vector<Operand> operands;
    };

    std::vector<std::string> templates;     // operand texts, each distinct one once
    std::vector<Indicator> lstSnmpIndiConf; // 17021 last
    std::vector<StructResIndicatorInfo> lstExtraConf;
    int hexType = 0;          // 7, 11, 13: how octet strings are written
    bool bCollecting = false; // a template holds "[": the latest data index comes first
};
using PlanPtr = std::shared_ptr<const CollectPlan>;

// One plan per list. 0x39000213: an OID that the registry refuses.
u32 planFor(const IndicatorList&, const std::vector<StructResIndicatorInfo>&, PlanPtr&);
