#include "collect_core/formula/formula.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <array>
#include <optional>

namespace CFormulaExcept {
namespace {

struct Spelling {
    std::string_view stored, code;
};
constexpr std::array<Spelling, 7> SPELLINGS{
    {{">=", "&"}, {"<=", "#"}, {"<>", "$"}, {"==", "~"}, {"<index>", "<INDEX>"}, {"LG", "L"}, {"Exp", "E"}}};

bool isFormulaOperatorChar(char c) { return std::string_view("-/<=>#$()*+LE&~").find(c) != std::string_view::npos; }

bool hasPlaceholderTag(std::string_view operand) {
    return containsAny(operand, VALUE_PLACEHOLDERS) || containsAny(operand, std::array{"<DM>", "<LM>"});
}

bool isFormulaNumber(std::string_view text) {
    const auto consistsOf = [](std::string_view part, std::string_view characters) {
        return !part.empty() && part.find_first_not_of(characters) == std::string_view::npos;
    };
    if (text.starts_with("0x") || text.starts_with("0X")) return consistsOf(text.substr(2), "0123456789abcdefABCDEF");
    return consistsOf(text, "0123456789.") && std::ranges::count(text, '.') <= 1;
}

// Returns where the operand that begins at `from` ends. It includes a tag, whatever that contains. If there is a '<'
// without '>', the rest of the text is one operand, or nothing if it starts with this '<'.
std::size_t operandEnd(std::string_view text, std::size_t from) {
    for (std::size_t at = from; at < text.size(); ++at) {
        if (text[at] == '<') {
            const std::size_t close = text.find('>', at);
            if (close == std::string_view::npos) {
                LogProcess::Warn("No Match Found for '<' :strExp = " + std::string(text));
                return at == from ? from : text.size();
            }
            at = close;
        } else if (isFormulaOperatorChar(text[at])) {
            return at;
        }
    }
    return text.size();
}

bool beginsOperand(char c) { return c == '<' || !isFormulaOperatorChar(c); }

// Adds the operands that are read from the device, in order of appearance.
void MakeMibOperandDict(std::vector<std::string>& operands, std::string_view text) {
    for (std::size_t at = 0, end; at < text.size(); at = end) {
        end = at + 1;
        if (!beginsOperand(text[at])) continue;
        end = operandEnd(text, at);
        if (end == at) break;
        const std::string_view operand = text.substr(at, end - at);
        const bool fromDevice = operand.find('@') != std::string_view::npos || hasPlaceholderTag(operand);
        if (fromDevice && std::ranges::find(operands, operand) == operands.end()) operands.emplace_back(operand);
    }
}

// Returns the normalised text. Unknown operands are skipped; if the last one is unknown, nullopt is returned.
std::optional<std::string> convertFormula(const std::vector<std::string>& operands, std::string_view text) {
    std::string normalised;
    bool known = true;
    for (std::size_t at = 0; at < text.size();) {
        if (!beginsOperand(text[at])) {
            normalised += text[at++];
            continue;
        }
        std::size_t end = operandEnd(text, at);
        if (end == at) break;
        // After a number, '<' is a comparison.
        const std::size_t less = std::min(text.find('<', at), end);
        const bool number = isFormulaNumber(text.substr(at, less - at));
        if (number) end = less;

        const std::string_view operand = text.substr(at, end - at);
        const auto place = std::ranges::find(operands, operand);
        known = number || place != operands.end();
        if (number)
            normalised.append("{").append(operand).append("}");
        else if (known)
            normalised.append("[").append(std::to_string(place - operands.begin() + 1)).append("]");
        at = end;
        if (at < text.size()) normalised += text[at++];
    }
    return known ? std::optional(normalised) : std::nullopt;
}

} // namespace

void replaceFormulaOperators(std::string& formula) {
    for (const auto& [stored, code] : SPELLINGS)
        for (std::size_t at; (at = formula.find(stored)) != std::string::npos;)
            formula.replace(at, stored.size(), code);
}

u32 FormartIndictorFormula(std::string& formula, std::vector<std::string>& operands, std::vector<std::string>& tokens) {
    std::string text = formula;
    std::erase(text, ' ');
    const std::size_t known = operands.size();
    MakeMibOperandDict(operands, text);
    std::optional<std::string> normalised = convertFormula(operands, text);
    if (!normalised) {
        LogProcess::Error(rc::FormulaInvalid,
                          "Error in convertFormula() for first converting invalid Formula " + formula);
        operands.resize(known);
        return rc::FormulaInvalid;
    }
    formula = std::move(*normalised);
    if (CreateReversePolishNotation(formula, tokens) != 0) {
        LogProcess::Error(rc::FormulaInvalid,
                          "Error in CreateReversePolishNotation() for second converting invalid Formula " + formula);
        operands.resize(known);
        return rc::FormulaInvalid;
    }
    return rc::Ok;
}

} // namespace CFormulaExcept
