#include "snmp_collector/schedule/CSnmpMendInfoPara.h"

#include "pm_common/schedules.h"
#include "pm_common/texts.h"
#include "tracelog/tracelog.h"

#include <algorithm>

namespace {

int minuteOfDay(refl::CDateTime time) {
    const std::tm fields = time.As_tm();
    return fields.tm_hour * 60 + fields.tm_min;
}

// Both ends belong to the segment. If it ends before it begins, it continues after midnight.
bool contains(refl::CDateTime begin, refl::CDateTime end, refl::CDateTime time) {
    const std::tm fields = time.As_tm();
    const int now = minuteOfDay(time) * 60 + fields.tm_sec, from = minuteOfDay(begin) * 60, to = minuteOfDay(end) * 60;
    return from < to ? from <= now && now <= to : now <= to || now >= from;
}

} // namespace

bool CSnmpMendInfoPara::InTimeSegment(refl::CDateTime time) const {
    switch (nScheduleType) {
    case 1: return ProcessWeeklyTimeSegment(time);
    case 2: return ProcessMonthlyTimeSegment(time);
    default: return ProcessDailyTimeSegment(time);
    }
}

bool CSnmpMendInfoPara::CheckParameter(const std::list<refl::CDateTime>& starts, const std::list<refl::CDateTime>& ends,
                                       refl::CDateTime time) const {
    if (starts.size() != ends.size())
        LogProcess::Warn(" error in CheckParameter() ");
    else if (varTaskStartTime > varTaskEndTime)
        LogProcess::Warn("task start date larger than end date");
    else if (time < varTaskStartTime || time > varTaskEndTime)
        LogProcess::Warn("the latest record not in task collection period");
    else
        return true;
    return false;
}

bool CSnmpMendInfoPara::ProcessDailyTimeSegment(refl::CDateTime time) const {
    std::list<refl::CDateTime> starts, ends;
    CPMSCommonFunctions::getVarTimeListFromStringList(lstTimeSegment, starts, ends);
    if (!CheckParameter(starts, ends, time)) {
        LogProcess::Warn("check parameter failed in ProcessDailyTimeSegment() ");
        return false;
    }
    for (auto start = starts.begin(), end = ends.begin(); start != starts.end(); ++start, ++end)
        if (contains(*start, *end, time)) return true;
    return false;
}

bool CSnmpMendInfoPara::isListedDay(int day) const {
    std::list<int> days;
    CPMSCommonFunctions::createIntFromString(strDayString, days);
    return std::ranges::find(days, day) != days.end();
}

bool CSnmpMendInfoPara::ProcessWeeklyTimeSegment(refl::CDateTime time) const {
    return isListedDay(CPMSCommonFunctions::GetWeekDay(time)) && ProcessDailyTimeSegment(time);
}
bool CSnmpMendInfoPara::ProcessMonthlyTimeSegment(refl::CDateTime time) const {
    return isListedDay(time.As_tm().tm_mday) && ProcessDailyTimeSegment(time);
}

void CSnmpMendInfoPara::computeMendCount() {
    const bool isNew = varLatestRecordTime > varLastRecordTime && InTimeSegment(varLatestRecordTime);
    nMendCount = 0;
    nMendIndex = -1;
    if (!isNew) return;
    varPrevRecordTime = varLastRecordTime;
    varLastRecordTime = varMendPosTime = varLatestRecordTime;
    const auto seconds = (varLastRecordTime - varPrevRecordTime).count() / 1000;
    const int missed = nPeriod > 0 ? static_cast<int>(seconds / (nPeriod * 60)) - 1 : 0;
    if (missed < 1) return LogProcess::Warn("the mend count is 0");
    nMendCount = missed;
    nMendIndex = 0;
}

int CSnmpMendInfoPara::nextMendIndex() { return nMendIndex >= nMendCount ? -1 : ++nMendIndex; }
bool CSnmpMendInfoPara::hasMoreToMend() const { return nMendCount > std::max(nMendIndex, 0); }
void CSnmpMendInfoPara::addMendCount(u32 periods) { nMendCount += static_cast<int>(periods); }
