#pragma once

#include "common/indicator_records.h"
#include "zarvo_sdk/export.h"
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Indicator formulas. "(A@1 + B@2) * 8" is converted into the operands A@1 and B@2, the normalised text ([1]+[2])*{8},
// the postfix tokens [1] [2] + {8} * and the items that compute() evaluates for each sample. The functions have no
// state and are thread-safe.
//
// Operators in ascending precedence: < > = & (>=) # (<=) $ (<>) ~ (==), then + -, then * /. E (a times ten to the power
// of what follows) and L (logarithm of what follows) apply to everything up to the next comparison, closing bracket or
// end. In stored formulas, < always begins a tag: write b > a, not a < b.
//
// A new operator must be a single character. normalise.cpp defines its spelling and where an operand ends, postfix.cpp
// its precedence, and compute.cpp its result. Operands must not contain the spelling, or the character outside a tag.
namespace ZARVO_API CFormulaExcept {

// Replaces the spellings in stored formulas: ">=" by "&", "LG" by "L" and so on.
void replaceFormulaOperators(std::string& formula);

// Does all steps for a formula without conditions. Operands that are already in the list keep their numbers. New ones
// are added, unless the formula cannot be converted.
u32 FormartIndictorFormula(std::string& formula, std::vector<std::string>& operands, std::vector<std::string>& tokens);

// Converts a normalised text. Most mistakes are logged and skipped; 1: it cannot be converted.
int CreateReversePolishNotation(std::string_view normalised, std::vector<std::string>& tokens);
void convertStrVecToCItemVec(const std::vector<std::string>& tokens, std::vector<CItem>& items); // appends

// The value of a formula; values[0] is its operand 1. FORMULA_INVALID_VALUE if an operand has no value.
long double anotherCompute(std::span<const CItem> items, std::span<const long double> values);
long double compute(std::span<const CItem> items, std::span<const long double> values); // also evaluates conditions

} // namespace CFormulaExcept
