/*
 * Turns a list of indicators into a shared plan: the distinct templates and, for each operand, the
 * position of its object and the rule for its samples. planFor() first looks in a cache keyed by
 * the indicators' addresses. If there is no living plan, a PlanBuilder takes the indicators one
 * after another with add(), and linkHqosOperands() follows when the positions of all templates are
 * known. The cache holds weak pointers, so a plan lives only as long as somebody uses it.
 */
#include "snmp_collector/indicators/collect_plan.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "pm_common/texts.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_collector/indicators/CSnmpIndi.h"
#include "snmp_collector/indicators/indicator_values.h"

#include <algorithm>
#include <cctype>
#include <map>
#include <mutex>
#include <unordered_map>

using CDataCollectionCommonFunctions::getMibIndexType;

namespace {

// Fills a plan that belongs to the caller and has to outlive the builder. m_places maps a template
// to its index in m_plan.templates, so both have to grow together.
class PlanBuilder {
public:
    explicit PlanBuilder(CollectPlan& plan) : m_plan(plan) {}

    u32 add(const IndicatorPtr& indicator) {
        CollectPlan::Indicator prepared{indicator, {}};
        if (!indicator->perfVarList) {
            CPMSLogger::writeLog({EnLogLevel::Error, rc::NoOperands},
                                 " makeCollectResourceObject :: List of MibObjOID is Empty");
            return rc::NoOperands;
        }
        for (const std::string& text : *indicator->perfVarList) {
            CollectPlan::Operand operand;
            if (const u32 code = object(text, operand.object)) return code;
            setRule(text, operand);
            // A single operand with "[" marks the whole plan.
            if (text.find('[') != text.npos) m_plan.bCollecting = true;
            prepared.operands.push_back(std::move(operand));
        }
        m_plan.lstSnmpIndiConf.push_back(std::move(prepared));
        return rc::Ok;
    }

    // Operands for a class of service refer to the plain operands, which may be in a later indicator.
    void linkHqosOperands() {
        for (CollectPlan::Indicator& indicator : m_plan.lstSnmpIndiConf)
            for (std::size_t i = 0; i < indicator.operands.size(); ++i) {
                // add() stores one operand for each text in the same order, so the index is valid
                // in both lists.
                const std::string& text = (*indicator.pInfo->perfVarList)[i];
                const auto at = text.find(HQOS_TYPE);
                if (at == text.npos || at == 0) continue;
                // Removes the marker together with the one character before it, which is why a
                // marker at the start of the text is skipped. A marker of 5 characters at position
                // 8 removes positions 7 to 12.
                const std::string plain = std::string(text).erase(at - 1, HQOS_TYPE.size() + 1);
                const auto known = m_places.find(CSnmpIndi::getPlaceholderPart(plain));
                // The plain object is only looked up and not added, so the link never causes
                // another request. `missing` tells an operand whose plain object is not in the
                // plan from one without the marker, which keeps `none`.
                indicator.operands[i].withoutHqos =
                    known != m_places.end() ? static_cast<std::int16_t>(known->second) : CollectPlan::Operand::missing;
            }
    }

private:
    // Gets the position of the operand's object. A new object is added if the configuration contains it.
    u32 object(const std::string& text, std::uint16_t& place) {
        std::string name = CSnmpIndi::getPlaceholderPart(text);
        // Text without a template is accepted only if it is a constant, which then serves as its
        // own template. A bare OID is rejected.
        if (name.empty()) {
            if (getMibIndexType(text) == CDataCollectionCommonFunctions::RealOid) return rc::NoOperands;
            name = text;
        }
        // The size before the insertion is the index that the new template will get. If the
        // registry then rejects the name, m_places has a position without a template, so a builder
        // must not be used after a failure.
        const auto [known, isNew] = m_places.try_emplace(name, m_plan.templates.size());
        if (isNew) {
            std::shared_ptr<const MibOIDInfo> info;
            if (const u32 code = CMonitoringCollTaskMgr::getInstance().getMibOIDInfoByOid(name, info)) return code;
            m_plan.templates.push_back(name);
        }
        place = static_cast<std::uint16_t>(known->second);
        return rc::Ok;
    }

    static void setRule(const std::string& text, CollectPlan::Operand& operand) {
        using enum CollectPlan::Rule;
        const auto at = text.rfind('@');
        if (at == text.npos && getMibIndexType(text) != CDataCollectionCommonFunctions::RealOid) {
            operand.rule = Current; // a constant
            return;
        }
        const char letter = at == text.npos || at + 1 == text.size() ? '\0' : text[at + 1];
        // Case is ignored, so "@d" and "@D" both give Delta. The exception is Field, which needs a
        // lowercase "v". A missing or unknown letter gives Rate.
        switch (std::toupper(static_cast<unsigned char>(letter))) {
        case 'D': operand.rule = Delta; break;
        case 'A':
        case 'S':
        case 'H':
        case 'P': operand.rule = Current; break;
        case 'T': operand.rule = DateTime; break;
        default: operand.rule = letter == 'v' ? Field : Rate;
        }
        if (operand.rule != Field) return;

        // {;"1}: the separator, and after a quote and another character the number of the part.
        const auto open = text.find('{'), close = text.find('}', open);
        // For {;"#2} the text between the braces splits into ; and #2, which gives the separator
        // ";" and part 2.
        const auto pieces = open == text.npos || close == text.npos
                                ? std::vector<std::string>()
                                : CPMSCommonFunctions::SplitStr(text.substr(open + 1, close - open - 1), "\"");
        // Set before the checks, so that each early return leaves an invalid part number and not
        // the default 0.
        operand.field = -1; // invalid: there is no such part
        if (pieces.size() < 2 || pieces[0].empty() || pieces[1].size() < 2) return;
        const std::string number = pieces[1].substr(1);
        if (!CPMSCommonFunctions::isNumeric(number)) return;
        operand.separator = pieces[0];
        operand.field = std::atoi(number.c_str());
    }

    CollectPlan& m_plan;
    std::unordered_map<std::string, std::size_t> m_places;
};

} // namespace

// On failure nothing is cached, and the next call tries again. The order of the list is part of
// the key, so the same indicators in another order get a separate plan.
u32 planFor(const IndicatorList& indicators, PlanPtr& plan) {
    static std::mutex mutex;
    // The plans keep their indicators alive.
    static std::map<std::vector<const StructIndicatorInfo*>, std::weak_ptr<const CollectPlan>> plans;
    // Raw addresses are sufficient as a key: an address can be reused only after the plan that
    // held the indicator is gone, and then lock() returns null.
    std::vector<const StructIndicatorInfo*> key;
    for (const IndicatorPtr& indicator : indicators) key.push_back(indicator.get());
    {
        const std::lock_guard lock(mutex);
        if (const auto known = plans.find(key); known != plans.end() && (plan = known->second.lock())) return rc::Ok;
    }

    // The plan is built without the lock, so other lists are not held up, but two threads may
    // build the same plan at once.
    const auto fresh = std::make_shared<CollectPlan>();
    PlanBuilder builder(*fresh);
    IndicatorList ordered = indicators;
    // Puts kMaximumBandwidthUse last and keeps the order of the others. This works on a copy
    // because the key has already been taken from the caller's order.
    std::ranges::stable_partition(ordered, [](const auto& i) { return i->ulIndicatorID != kMaximumBandwidthUse; });
    for (const IndicatorPtr& indicator : ordered)
        if (const u32 code = builder.add(indicator)) {
            CPMSLogger::writeLog({EnLogLevel::Error, code}, "addMibObj method call failed");
            return code;
        }
    builder.linkHqosOperands();
    fresh->hexType = CDataCollectionCommonFunctions::checkIfHexString(ordered);

    const std::lock_guard lock(mutex);
    // Has to come before plans[key], because a newly created entry is an empty weak pointer and
    // would count as expired.
    std::erase_if(plans, [](const auto& entry) { return entry.second.expired(); });
    auto& place = plans[key];
    plan = place.lock();
    // If another thread has stored its plan in the meantime, that one is returned and `fresh` is
    // dropped, so that equal lists still share one plan.
    if (!plan) place = plan = fresh;
    return rc::Ok;
}
