/*
 * Evaluates the postfix items of a formula on a small stack. compute() resolves conditions first
 * and passes just the chosen branch to anotherCompute(), which pushes constants and operand values
 * and has apply() combine the upper two. Comparisons yield 1 or 0, which is what conditions test.
 * No state outlives a call.
 */
#include "collect_core/formula/formula.h"
#include "common/constants.h"
#include "tracelog/tracelog.h"
#include <algorithm>
#include <array>
#include <cmath>

namespace CFormulaExcept {
namespace {

constexpr long double TOLERANCE = 1e-8L;

// As a default argument, the place is that of the caller, so the log shows which check failed.
long double failed(std::string_view reason, const LocationInfo& place = std::source_location::current()) {
    LogProcess::Warn(reason, place);
    return FORMULA_INVALID_VALUE;
}

// False: unknown operator.
bool apply(char op, long double a, long double b, long double& result) {
    // Equality and inequality allow for the tolerance, while the other comparisons are exact.
    // Dividing by a value within the tolerance of zero gives 0. For E, 3 and 2 give 300.
    switch (op) {
    case '+': result = a + b; return true;
    case '-': result = a - b; return true;
    case '*': result = a * b; return true;
    case '/': result = std::abs(b) > TOLERANCE ? a / b : 0; return true;
    case '<': result = a < b; return true;
    case '>': result = a > b; return true;
    case '&': result = a >= b; return true;
    case '#': result = a <= b; return true;
    case '$': result = std::abs(a - b) > TOLERANCE; return true;
    case '~':
    case '=': result = std::abs(a - b) <= TOLERANCE; return true;
    case 'E': result = std::abs(a) > TOLERANCE ? a * std::pow(10.0L, b) : a; return true;
    default: return false;
    }
}

} // namespace

// With the values 3 and 4, the items [1] [2] + {8} * leave 3, then 3 4, then 7, then 7 8, and
// finally 56.
long double anotherCompute(std::span<const CItem> items, std::span<const long double> values) {
    if (items.empty() || values.empty()) return 0;
    std::array<long double, 10> stack;
    std::size_t depth = 0;
    long double last = 0;
    const auto push = [&](long double value) {
        if (depth < stack.size()) stack[depth++] = value;
    };
    const auto usable = [&](std::size_t fromTop) {
        return depth >= fromTop && !isInvalidValue(stack[depth - fromTop]);
    };

    for (const CItem& item : items) {
        if (item.type == 'C') {
            push(item.value);
        } else if (item.type == 'I') {
            // Operands are numbered from 1, so 0 is as wrong as a number beyond the values.
            if (item.variable == 0 || item.variable > values.size()) return failed("Wrong Variate in formula !!!");
            push(values[item.variable - 1]);
        } else if (item.type == 'L') {
            // Written as a negation so that NaN is refused too, not just zero and negative values.
            if (!usable(1) || !(stack[depth - 1] > 0)) return failed("Stack empty.");
            last = stack[depth - 1] = std::log10(stack[depth - 1]);
        } else {
            // apply() is called even without usable operands, with zeros in their place, so that
            // an unknown operator is reported as such.
            const bool operands = usable(1) && usable(2);
            if (!apply(item.type, operands ? stack[depth - 2] : 0, operands ? stack[depth - 1] : 0, last))
                return failed("Existing Unrecognizable Operator in formula !!!");
            if (!operands) return failed("Wrong Variate in formula !!!");
            // Removes the right operand and overwrites the left one: at depth 3 the result goes to
            // stack[1] and the depth becomes 2.
            stack[--depth - 1] = last;
        }
    }
    if (depth == 1) return stack[0];
    LogProcess::Warn("CDataCollectionCommonFunctions::compute , Caught Exception");
    return last;
}

long double compute(std::span<const CItem> items, std::span<const long double> values) {
    for (;;) {
        const auto question = std::ranges::find(items, '?', &CItem::type);
        if (question == items.end()) return anotherCompute(items, values);
        int level = 0;
        // Finds the colon of the first question mark. In a ? b ? c : d : e, the inner question
        // mark raises the level to 1, the first colon lowers it to 0, and the second one matches.
        const auto colon = std::find_if(question + 1, items.end(), [&](const CItem& item) {
            if (item.type == '?') ++level;
            return item.type == ':' && level-- == 0;
        });
        if (colon == items.end()) return failed("Wrong Variate in formula !!!");
        // The condition must evaluate to 1 within the tolerance; a value of 2 selects the second
        // branch.
        const bool holds = std::abs(anotherCompute({items.begin(), question}, values) - 1) <= TOLERANCE;
        // The other branch is never evaluated, so missing operands there do no harm. A condition
        // inside the chosen branch is resolved in the next round.
        items = holds ? std::span(question + 1, colon) : std::span(colon + 1, items.end());
    }
}

} // namespace CFormulaExcept
