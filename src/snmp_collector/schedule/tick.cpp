/*
 * Timer ticks are turned into passes over the planned tasks, one for each multiple of five
 * minutes. A tick first asks whether a pass is due; the pass then picks the active tasks to
 * collect and those that have ended, hands on the first group, and gives the second the status
 * Ended and a time that never comes. MAX_VARDBDATE stands for "no time", both in
 * m_varNextTriggerTime and in the times of tasks. If the clock is set back by more than five
 * minutes, the planned times are calculated again before the pass is decided.
 */
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "loggers/utility_logger.h"
#include "pm_common/clock.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/schedule/CSNMPCollectionProcessor.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"

#include <algorithm>

using namespace std::chrono_literals;
using enum EnCollectionStatus;

namespace {

constexpr u16 kForRemoteSystem = 2;

bool isSuspended(EnCollectionStatus half) { return half == Suspended || half == ExportSuspended; }

bool isExported(EnCollectionStatus status) {
    return status == ExportMonitoring || status == ExportSuspended || status == ExportNotStarted;
}

// Converts a stored status to the one during collection.
void start(EnCollectionStatus& status, u16& exportMark) {
    // Must come before the status changes, because ExportMonitoring and ExportNotStarted become
    // Monitoring in the next step and could not be recognised any more.
    if (isExported(status)) exportMark = kForRemoteSystem;
    if (status == NotStarted || status == ExportMonitoring || status == ExportNotStarted) status = Monitoring;
}

} // namespace

void CSnmpCollectionSchedule::ZarvoTaskTimeInterval(long timerId) {
    if (ZarvoIsExit()) {
        LogProcess::Info("SNMP collector is being stopped. Exiting from CSnmpCollectionSchedule");
        DelTaskTimeInterval(timerId);
        return;
    }
    const Turn turn(*this);
    if (m_bFirstTimer) handleFirstTimer(timerId);
    const refl::CDateTime now = CollectClock::instance().now();
    if (isPassDue(now)) pass(now);
}

// Moves the ticks to the first seconds of a minute.
void CSnmpCollectionSchedule::handleFirstTimer(long timerId) {
    DelTaskTimeInterval(timerId);
    const int second = CollectClock::instance().now().As_tm().tm_sec;
    // At 10:00:20 the next tick is set 45 seconds later, to 10:01:05. That one is within the first
    // eight seconds, so the interval becomes 60 and this method is not called again.
    m_bFirstTimer = second >= 8;
    SetTaskTimeInterval(m_bFirstTimer ? 65 - second : 60);
}

bool CSnmpCollectionSchedule::isPassDue(refl::CDateTime now) {
    // The clock was set back. After smaller changes nothing is done, because periods would be collected twice.
    if (std::exchange(m_lastTick, now) > now + 5min) countAnew();
    // Read after countAnew(), which resets the time of the next pass; the next pass then waits for
    // a minute divisible by five.
    const bool isFirst = m_varNextTriggerTime == MAX_VARDBDATE;
    if (now.As_tm().tm_min % 5 != 0 && (isFirst || withoutSeconds(m_varNextTriggerTime) > withoutSeconds(now)))
        return false;
    if (isFirst) m_varNextTriggerTime = withoutSeconds(now);
    if (m_varNextTriggerTime > now) return false; // this is the second tick in the same minute
    // If the pass planned for 10:05 only runs at 10:17, two more follow at 10:18 and 10:19, and
    // then the planned time is 10:20.
    m_varNextTriggerTime += 5min;                 // missed passes are made up for, one with each tick
    return true;
}

// Calculates all times again with the current clock, because the planned times would be too late.
void CSnmpCollectionSchedule::countAnew() {
    m_varNextTriggerTime = MAX_VARDBDATE;
    TaskList planned;
    for (const auto& [next, task] : m_mapTimeCollectTask)
        if (next != MAX_VARDBDATE) planned.push_back(task);
    // A task keeps its planned time if that is earlier than the new one, so this can only bring a
    // collection forward.
    const refl::CDateTime now = withoutSeconds(CollectClock::instance().now());
    for (const ScheduledTask& task : planned)
        setNextTime(task, std::min(task->varNextCollectTime,
                                   caculateNextCollectTime(*task, beginOfPeriod(now, task->uCollectPeriod), true)));
}

void CSnmpCollectionSchedule::pass(refl::CDateTime now) {
    CUtilityLogger timer("SNMP_SCHED_LOG:Collection Schedule timer processing");
    const u32 minute = now.As_tm().tm_min, ofDay = now.As_tm().tm_hour * 60 + minute;
    const refl::CDateTime passTime = withoutSeconds(now) - std::chrono::minutes(minute % 5);
    TaskList due, ended;
    int seen = 0;
    for (const auto& [next, task] : m_mapTimeCollectTask) {
        if (++seen % 100 == 0 && ZarvoIsExit()) return;
        if (!task->bActive) continue;
        const CollectionPtr collection = task->pStPMCollection->get();
        const bool hasEnded = passTime >= collection->varEndTime;
        // Periods of an hour or more can be made up for at any minute, shorter ones only in their
        // first five minutes. With a period of 15, 10:17 is open (617 % 15 = 2), but 10:20 is not
        // (620 % 15 = 5).
        const u32 period = task->uCollectPeriod;
        // Shortly after the begin of the period.
        const bool isOpen = period >= 60 || (period == 0 ? minute : ofDay % period) < 5;
        if (isOpen && next <= passTime) {
            const Due state = handleGetmonitorStatus(*task, hasEnded);
            if (state == Due::Collect) due.push_back(task);
            if (state == Due::Ended) ended.push_back(task);
        } else if (hasEnded && collection->uMonitorStatus != Ended) {
            ended.push_back(task);
        }
    }
    handleDataCollection(due, passTime);
    CSnmpCollectionLoader::loadLeftOut();
    CSnmpDeviceInfo::getInstance().updateProxyDevices();
    CSNMPCollectionProcessor::getInstance().writeWhatWasMissed();
    for (const ScheduledTask& task : ended) { // they stay registered, but are never due again
        task->pStPMCollection->change([](_stPMCollectionInfo& record) {
            // Also set if the collection only has thresholds, because the loop above looks at this
            // field to see whether an end was already recorded.
            record.uMonitorStatus = Ended;
            if (record.oCollectionIndex.enColType != EnCollectionType::Data && !isSuspended(record.uTCAMonitorStatus))
                record.uTCAMonitorStatus = Ended;
        });
        setNextTime(task, MAX_VARDBDATE);
    }
}

CSnmpCollectionSchedule::Due CSnmpCollectionSchedule::handleGetmonitorStatus(const StCollectTask& task, bool hasEnded) {
    const CollectionPtr old = task.pStPMCollection->get();
    const EnCollectionType type = old->oCollectionIndex.enColType;
    const bool hasData = type != EnCollectionType::Tca, hasTca = !hasData || type == EnCollectionType::DataAndTca;
    EnCollectionStatus data = old->uMonitorStatus, tca = old->uTCAMonitorStatus;
    u16 exportMark = old->usQDVSInstance;
    if (hasData) start(data, exportMark);
    if (hasTca) start(tca, exportMark);

    // A collection with a single half uses it for both values, so the checks of both halves fit it
    // too.
    const EnCollectionStatus first = hasData ? data : tca, second = hasTca ? tca : data;
    Due result = Due::Collect;
    // Checked before the end, so a fully suspended collection keeps its suspended status here even
    // after its end time.
    if (isSuspended(first) && isSuspended(second)) {
        result = Due::No;
    } else if (hasEnded) {
        if (hasData) data = Ended;
        if (hasTca) tca = Ended;
        result = Due::Ended;
    } else if (!isPolled(first) && !isPolled(second)) {
        result = Due::Ended;
    }
    if (data != old->uMonitorStatus || tca != old->uTCAMonitorStatus || exportMark != old->usQDVSInstance)
        task.pStPMCollection->change([=](_stPMCollectionInfo& record) {
            record.uMonitorStatus = data;
            record.uTCAMonitorStatus = tca;
            record.usQDVSInstance = exportMark;
        });
    return result;
}
