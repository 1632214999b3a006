#pragma once

#include "common/constants.h"
#include "zarvo_sdk/types.h"

#include <list>
#include <string>

// The schedule of a collection whose missed periods are read later, and the progress of this. Only used by the thread
// that handles its round.
class CSnmpMendInfoPara {
public:
    int nScheduleType = 0; // 0 daily, 1 weekly, 2 monthly
    int nPeriod = 15;      // minutes
    std::list<std::string> lstTimeSegment;
    std::string strDayString;
    refl::CDateTime varLatestRecordTime = MIN_VARDBDATE; // the latest record that was read from the device
    refl::CDateTime varPrevRecordTime = MIN_VARDBDATE;
    refl::CDateTime varLastRecordTime = MAX_VARDBDATE; // the last record that was processed
    refl::CDateTime varMendPosTime = MAX_VARDBDATE;
    int nMendCount = 0, nMendIndex = 0; // number of missed periods, and the next one to read; -1: none
    int nRepeats = 0;                   // for a period whose answer was out of order
    std::string strRecordTimeOid;       // the device's object with the time of the latest record
    refl::CDateTime varTaskStartTime = MIN_VARDBDATE, varTaskEndTime = MAX_VARDBDATE;

    bool InTimeSegment(refl::CDateTime) const;
    void computeMendCount();
    int nextMendIndex(); // -1: none is left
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
