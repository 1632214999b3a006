#pragma once

#include "common/constants.h"
#include "zarvo_sdk/types.h"

#include <list>
#include <string>

// The schedule of a collection whose missed periods are read again, and how far that has come. Used by the thread that
// handles its round.
class CSnmpMendInfoPara {
public:
    int nScheduleType = 0; // 0 daily, 1 weekly, 2 monthly
    int nPeriod = 15;      // minutes
    std::list<std::string> lstTimeSegment;
    std::string strDayString;
    refl::CDateTime varLatestRecordTime = MIN_VARDBDATE; // of the latest record read from the device
    refl::CDateTime varPrevRecordTime = MIN_VARDBDATE;
    refl::CDateTime varLastRecordTime = MAX_VARDBDATE; // the last one taken into account
    refl::CDateTime varMendPosTime = MAX_VARDBDATE;
    int nMendCount = 0, nMendIndex = 0; // periods to mend, and which one is next; -1: none
    int nRepeats = 0;                   // of a period whose answer was out of order
    std::string strRecordTimeOid;       // of the device's latest-record-time object
    refl::CDateTime varTaskStartTime = MIN_VARDBDATE, varTaskEndTime = MAX_VARDBDATE;

    bool InTimeSegment(refl::CDateTime) const;
    void computeMendCount();
    int nextMendIndex(); // -1: nothing left
    bool hasMoreToMend() const;
    void addMendCount(u32 periods);

private:
    bool CheckParameter(const std::list<refl::CDateTime>& starts, const std::list<refl::CDateTime>& ends,
                        refl::CDateTime) const;
    bool isListedDay(int day) const;
    bool ProcessDailyTimeSegment(refl::CDateTime) const;
    bool ProcessWeeklyTimeSegment(refl::CDateTime) const;
    bool ProcessMonthlyTimeSegment(refl::CDateTime) const;
};
