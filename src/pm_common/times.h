#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <ctime>
#include <string>

struct AsnOcts;
struct UTCTime;

// A refl::CDateTime is a point in time, so "local" and "UTC" times don't need to be converted into each other.
namespace ZARVO_API CPMSCommonFunctions {
// Shifts a value so that its local fields show the local time of the network element, and back. Everything that is
// stored, sent or compared with Now() must be a real point in time. Unknown device: false.
bool convUTCTimetoNETime(refl::CDateTime& time, uint32_t devId);
bool convNETimetoUTCTime(refl::CDateTime& time, uint32_t devId);

// Parses "2026-01-31 10:15:00"; false if invalid.
bool getVarDateTimeFromAsnOcts(const AsnOcts& utcText, refl::CDateTime& out);
// Parses "10:15:00 31/01/2026".
void getVardateTimeFrmStringDateTime(const std::string& localText, refl::CDateTime& out);
// The year has two digits, so the receiver must expect a year from firstYear to firstYear + 99.
UTCTime CDateTimetoUTC(const refl::CDateTime&, int firstYear);
refl::CDateTime GetDateTime(const refl::CDateTime&); // local midnight of that day

// For outside callers.
refl::CDateTime getCurrentUTCTime();
void getUTCVarDateTime(const refl::CDateTime& local, refl::CDateTime& utc);               // utc = local
void getVarDateTimeFrmVarDBDateTime(const refl::CDateTime& stored, refl::CDateTime& out); // out = stored
void ACETimeToVarDateTime(const std::tm& localTime, refl::CDateTime& out);                // null for an impossible date
void UTCString2CDateTime(const std::string& utcText, refl::CDateTime& out); // parses "2026-01-31 10:15:00"
int getdaysInMonthYear(int month, int year);
} // namespace CPMSCommonFunctions
