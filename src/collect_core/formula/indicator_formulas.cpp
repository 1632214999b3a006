#include "collect_core/formula/indicator_formulas.h"
#include "collect_core/formula/formula.h"
#include "common/result_codes.h"
#include "pm_common/failure.h"
#include "tracelog/tracelog.h"
#include <algorithm>

namespace {

constexpr std::string_view MAX_MIN = "MAX/MIN,", MODE = "<MODE>";

// Splits "a?b:c" into a, ?, b, :, c. A pair of brackets around the whole is removed.
std::vector<std::string> splitConditionalFormula(std::string_view text) {
    if (text.starts_with('(')) {
        int depth = 0;
        const auto closing = std::ranges::find_if(text, [&](char c) {
            depth += c == '(' ? 1 : c == ')' ? -1 : 0;
            return depth == 0;
        });
        if (closing == text.end() - 1) text = text.substr(1, text.size() - 2);
    }
    std::vector<std::string> parts;
    for (std::size_t from = 0;;) {
        const std::size_t marker = text.find_first_of("?:", from);
        parts.emplace_back(text.substr(from, marker - from));
        if (marker == text.npos) return parts;
        parts.emplace_back(1, text[marker]);
        from = marker + 1;
    }
}

void chooseModeBranch(std::string& formula, const std::string& mibIndex) {
    std::vector<std::string> parts = splitConditionalFormula(formula);
    if (parts.size() < 3) return;
    std::string& condition = parts[0];
    std::erase_if(condition, [](char c) { return c == '(' || c == ')'; });
    const int wanted = condition.find("==") != condition.npos ? std::atoi(condition.c_str()) : 0;
    formula = wanted == modeOfResource(mibIndex) ? parts[2] : parts.back();
}

void takeMaxMinPrefix(StructIndicatorInfo& indicator) {
    for (int count = 0; count < 2; ++count) {
        const std::size_t at = indicator.strFormula.find(MAX_MIN);
        if (at == std::string::npos) return;
        indicator.strFormula.erase(at, MAX_MIN.size());
        indicator.bMaxMinSupport = true;
        if (count > 0)
            LogProcess::Warn("MAX/MIN occurs twice in the formula of " + std::to_string(indicator.ulIndicatorID));
    }
}

u32 prepare(StructIndicatorInfo& indicator, const std::string& mibIndex) {
    std::string& formula = indicator.strFormula;
    std::vector<std::string>& operands = indicator.perfVarList.emplace();
    takeMaxMinPrefix(indicator);
    if (std::ranges::count(formula, '(') != std::ranges::count(formula, ')'))
        LogProcess::Warn("The brackets do not match in the formula of indicator " +
                         std::to_string(indicator.ulIndicatorID) + ": " + formula);
    if (formula.find(MODE) != formula.npos) chooseModeBranch(formula, mibIndex);
    CFormulaExcept::replaceFormulaOperators(formula);

    indicator.isConditionFormula = formula.find('?') != formula.npos;
    if (indicator.isConditionFormula && formula.find(':') == formula.npos) {
        indicator.isConditionFormula = false;
        return failure(rc::FormulaNotPrepared, "this is a invalid condition Formula:" + formula);
    }
    std::vector<std::string> parts{formula};
    if (indicator.isConditionFormula) parts = splitConditionalFormula(formula);

    u32 result = rc::Ok;
    formula.clear();
    for (std::string& part : parts) {
        std::vector<std::string> tokens{part};
        if (part != "?" && part != ":") {
            const std::string stored = part;
            if (const u32 code = CFormulaExcept::FormartIndictorFormula(part, operands, tokens); code != rc::Ok) {
                LogProcess::Error(code, "call MergeDividedPart() failed. expression = " + stored);
                result = code;
                continue;
            }
        }
        formula += part;
        indicator.postfixTokens.insert(indicator.postfixTokens.end(), tokens.begin(), tokens.end());
    }
    CFormulaExcept::convertStrVecToCItemVec(indicator.postfixTokens, indicator.formulaItems);
    return result;
}

} // namespace

int modeOfResource(const std::string& mibIndex) {
    if (mibIndex.find("MODE") == mibIndex.npos) return 0;
    const std::size_t slash = mibIndex.rfind('/');
    if (slash == mibIndex.npos) {
        LogProcess::Warn("Failed to get MODE value from MIBINDEX for " + mibIndex + " DLL");
        return 0;
    }
    const std::size_t equals = mibIndex.find('=');
    return equals < slash ? std::atoi(mibIndex.c_str() + equals + 1) : 0;
}

u32 updatePerfVarListForIndicator(std::vector<StructIndicatorInfo>& indicators, const std::string& mibIndex) {
    u32 result = rc::Ok;
    for (StructIndicatorInfo& indicator : indicators) {
        const bool evaluated = indicator.collectProtocol != EnCollectorType::Qx && indicator.strFormula != "Y1731";
        if (indicator.perfVarList || !evaluated) continue;
        if (const u32 code = prepare(indicator, mibIndex); code != rc::Ok) result = code;
    }
    return result;
}
