#pragma once

#include "snmp_collector/indicators/CSnmpMibObj.h"

#include <string>
#include <string_view>

// An operand consists of a template that identifies an object and, after "@", the rule for converting its samples to a
// number.
namespace CSnmpIndi {

std::string getPlaceholderPart(std::string_view operand); // the object's template; empty: there is none
std::string_view getRulePart(std::string_view operand);

long double toLongDouble(const CSnmpMibObj&);        // the current sample
long double counterToLongDouble(const CSnmpMibObj&); // the previous sample

// The increase of a counter. If isValueOverturned() reports a wrap-around, this is taken into account. 0 if devices use
// one of the samples for "no value". `name` is the object's template.
long double getValueForCounterType(const CSnmpMibObj&, bool wrapped, std::string_view name);

} // namespace CSnmpIndi
