#pragma once

#include "zarvo_sdk/export.h"

#include <concepts>
#include <cstdint>
#include <list>
#include <string>
#include <string_view>
#include <vector>

namespace ZARVO_API CPMSCommonFunctions {
bool isNumeric(std::string_view); // -12, 3.5

// Whether the whole text matches an ECMAScript pattern. For patterns from tables and files: an invalid pattern never
// matches and is logged once; texts longer than 4096 bytes never match.
bool isRegexMatch(const std::string& text, const std::string& pattern);

std::vector<std::string> SplitStr(const std::string& text, const std::string& separator); // keeps empty fields

// Texts that are not numbers are skipped.
void convertStringToList(const std::string&, char separator, std::list<uint32_t>& out);
std::list<int> convertStrToIntListBySep(const std::string&, char separator);
void createIntFromString(const std::string& commaList, std::list<int>& out);

std::string EncodeAscii(const std::string&);     // "ab": "2.97.98"; "": "0"
void convDatatoScientific(double&);              // rounds to six significant digits
std::string convertMEToNEID(const std::string&); // "NE=123", "…,NE=123,…" or "123": "123"; no digits: ""

// The first two integers in the text, whatever is between them; -1 if missing.
void ParseAndGetMainTypeAndSubType(const std::string& moc, int& mainType, int& subType);
} // namespace CPMSCommonFunctions

ZARVO_API std::string getErrorMsg(int64_t code); // for system codes and SNMP results; never empty
ZARVO_API std::string trim(std::string);

// Only for exactly bool and uint8_t, so that pointers or other numbers are not converted.
std::string toString(std::same_as<bool> auto value) { return value ? "true" : "false"; }
std::string toString(std::same_as<uint8_t> auto value) { return std::to_string(value); }

struct ZARVO_API CResourceCommonFunc {
    static std::string getMOCFromResID(const std::string& resId); // the last key: "PORT" for "NE=12,PORT=3"
};
