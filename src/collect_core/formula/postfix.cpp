#include "collect_core/formula/formula.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <array>
#include <charconv>

namespace CFormulaExcept {
namespace {

struct Precedence {
    std::string_view operators, yieldTo; // operators on the stack that are applied first
};
constexpr std::array<Precedence, 3> PRECEDENCES{{{"+-E", "*/+-"}, {"*/", "*/"}, {"<>=&#$~", "+-*/EL<>=&#$~"}}};

template <class T> T number(std::string_view text) {
    T value = 0;
    std::from_chars(text.data(), text.data() + text.size(), value);
    return value;
}

// Adds the operand that begins at `at`, and returns where it ends.
std::size_t takeOperand(std::string_view text, std::size_t at, std::vector<std::string>& tokens) {
    const bool isNumber = text[at] == '{';
    const std::size_t end = std::min(text.find(isNumber ? '}' : ']', at), text.size());
    const std::string_view inside = text.substr(at + 1, end - at - 1);
    if (end < text.size() && inside.find_first_not_of(isNumber ? "0123456789." : "0123456789") == inside.npos)
        tokens.emplace_back(text.substr(at, end - at + 1));
    else
        LogProcess::Warn("Formula is wrong  !!!");
    return end;
}

} // namespace

int CreateReversePolishNotation(std::string_view text, std::vector<std::string>& tokens) {
    tokens.clear();
    std::string operators;   // a stack
    bool afterValue = false; // the previous token is an operand or a closing bracket
    const auto emit = [&] {
        tokens.emplace_back(1, operators.back());
        operators.pop_back();
    };

    for (std::size_t at = 0; at < text.size(); ++at) {
        const char c = text[at];
        if (c == '{' || c == '[') {
            if (afterValue) { // the rest cannot be parsed then
                LogProcess::Warn("Formula for begining is wrong  !!!");
                continue;
            }
            afterValue = true;
            at = takeOperand(text, at, tokens);
        } else if (c == '(') {
            if (afterValue) return 1;
            operators += c;
        } else if (c == 'L') {
            if (afterValue) LogProcess::Warn("Formula for log is wrong  !!!");
            afterValue = false;
            operators += c;
        } else if (c == ')') {
            if (!afterValue) {
                LogProcess::Warn("Formula for endtag is wrong  !!!");
                continue;
            }
            while (operators.size() > 1 && operators.back() != '(') emit();
            if (operators.ends_with('('))
                operators.pop_back();
            else
                LogProcess::Warn("' () '  are not matched in the formula !!!");
        } else {
            const auto row =
                std::ranges::find_if(PRECEDENCES, [&](auto& p) { return p.operators.find(c) != p.operators.npos; });
            if (row == PRECEDENCES.end()) {
                tokens.clear();
                LogProcess::Warn("Existing Unrecognizable Operator in formula!!!");
                return 1;
            }
            if (!afterValue) {
                LogProcess::Warn("Formula for endtag is wrong  !!!");
                continue;
            }
            afterValue = false;
            while (!operators.empty() && row->yieldTo.find(operators.back()) != row->yieldTo.npos) emit();
            operators += c;
        }
    }

    while (!operators.empty() && operators.back() != '(') emit();
    if (!operators.empty())
        LogProcess::Warn("' () '  are not matched in the formula !!!");
    else if (!afterValue)
        LogProcess::Warn("Formula for endtag is wrong  !!!");
    return 0;
}

void convertStrVecToCItemVec(const std::vector<std::string>& tokens, std::vector<CItem>& items) {
    for (const std::string& token : tokens) {
        if (token.empty()) continue;
        const std::string_view inside = std::string_view(token).substr(1, token.size() - 1);
        if (token[0] == '[')
            items.push_back({.type = 'I', .variable = number<u32>(inside)});
        else if (token[0] == '{')
            items.push_back({.type = 'C', .value = number<long double>(inside)});
        else
            items.push_back({.type = token.size() == 1 ? token[0] : '\0'});
    }
}

} // namespace CFormulaExcept
