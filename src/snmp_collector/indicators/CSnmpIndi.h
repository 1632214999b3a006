#pragma once

#include "snmp_collector/indicators/CSnmpMibObj.h"

#include <string>
#include <string_view>

// An operand text names an object by its template, and behind "@" the rule by which its samples become a number.
namespace CSnmpIndi {

std::string getPlaceholderPart(std::string_view operand); // the object's name; empty: the operand names none
std::string_view getRulePart(std::string_view operand);

long double toLongDouble(const CSnmpMibObj&);        // of the current sample
long double counterToLongDouble(const CSnmpMibObj&); // of the one before

// What a counter has grown by, also over its end when isValueOverturned() says that it wrapped; 0 when a sample is one
// that devices give for "no value". `name` is the object's.
long double getValueForCounterType(const CSnmpMibObj&, bool wrapped, std::string_view name);

} // namespace CSnmpIndi
