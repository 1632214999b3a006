#pragma once

#include "common/indicator_records.h"
#include "zarvo_sdk/export.h"
#include <span>
#include <string>
#include <string_view>
#include <vector>

// Indicator formulas: "(A@1 + B@2) * 8" becomes the operands A@1 and B@2, the normalised text ([1]+[2])*{8}, the
// postfix tokens [1] [2] + {8} * and the items that compute() evaluates for each sample. No state: usable from any
// thread.
//
// Operators, from the loosest: < > = & (>=) # (<=) $ (<>) ~ (==), + -, * /. E (a times ten to the power of what
// follows) and L (logarithm of what follows) reach up to the next comparison, closing bracket or end.
//
// A new one is a single character: normalise.cpp has its spelling and lets it end an operand, postfix.cpp says how it
// binds, compute.cpp what it gives. So no operand may hold the spelling, nor the character outside a tag.
namespace ZARVO_API CFormulaExcept {

// Spellings of stored formulas: ">=" to "&", "LG" to "L" and so on.
void replaceFormulaOperators(std::string& formula);

// All steps of one formula without conditions. Operands that the list holds already keep their numbers; new ones are
// added, unless the formula cannot be converted.
u32 FormartIndictorFormula(std::string& formula, std::vector<std::string>& operands, std::vector<std::string>& tokens);

// From a normalised text. Most mistakes in it are logged and passed over; 1: it cannot be converted.
int CreateReversePolishNotation(std::string_view normalised, std::vector<std::string>& tokens);
void convertStrVecToCItemVec(const std::vector<std::string>& tokens, std::vector<CItem>& items); // appends

// The value of a formula, values[0] being its operand 1; FORMULA_INVALID_VALUE when an operand has none.
long double anotherCompute(std::span<const CItem> items, std::span<const long double> values);
long double compute(std::span<const CItem> items, std::span<const long double> values); // conditions too

} // namespace CFormulaExcept
