#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <cstdint>
#include <ctime>
#include <string>

class CZoneInfo;
struct AsnOcts;
struct UTCTime;

// A refl::CDateTime is an instant, so "local" and "UTC" times need no conversion into each other.
namespace ZARVO_API CPMSCommonFunctions {
// Moves a value so that its local fields show the wall clock of the network element, and back. Schedules are worked
// out between the two calls; everything stored, sent or compared with Now() is an instant. Unknown device: false.
bool convUTCTimetoNETime(refl::CDateTime& time, uint32_t devId);
bool convNETimetoUTCTime(refl::CDateTime& time, uint32_t devId);
bool convUTCTimetoNETime(refl::CDateTime& time, const CZoneInfo&); // for callers that know the zone
bool convNETimetoUTCTime(refl::CDateTime& time, const CZoneInfo&);

bool getVarDateTimeFromAsnOcts(const AsnOcts& utcText, refl::CDateTime& out); // "2026-01-31 10:15:00", else false
void getVardateTimeFrmStringDateTime(const std::string& localText, refl::CDateTime& out); // "10:15:00 31/01/2026"
UTCTime CDateTimetoUTC(const refl::CDateTime&, int firstYear); // two-digit year, read as one from firstYear on
refl::CDateTime GetDateTime(const refl::CDateTime&);           // local midnight of that day

// For outside callers.
refl::CDateTime getCurrentUTCTime();
void getUTCVarDateTime(const refl::CDateTime& local, refl::CDateTime& utc);               // utc = local
void getVarDateTimeFrmVarDBDateTime(const refl::CDateTime& stored, refl::CDateTime& out); // out = stored
void ACETimeToVarDateTime(const std::tm& localTime, refl::CDateTime& out);                // an impossible date: null
void UTCString2CDateTime(const std::string& utcText, refl::CDateTime& out);               // "2026-01-31 10:15:00"
int getdaysInMonthYear(int month, int year);
} // namespace CPMSCommonFunctions
