#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "common/constants.h"
#include "loggers/pms_logger.h"
#include "loggers/utility_logger.h"
#include "snmp_collector/clock.h"

using namespace std::chrono_literals;
using enum EnCollectionStatus;

namespace {

constexpr u16 kForRemoteSystem = 2;

// A half of a collection that a pass finds. Stored states that wait become running ones.
enum class Half { Suspended, Ended, Running };

Half halfOf(EnCollectionStatus status) {
    if (status == Suspended || status == ExportSuspended) return Half::Suspended;
    return status == Ended ? Half::Ended : Half::Running;
}

bool isExported(EnCollectionStatus status) {
    return status == ExportMonitoring || status == ExportSuspended || status == ExportNotStarted;
}

// What a pass makes of a stored status.
void start(EnCollectionStatus& status, u16& exportMark) {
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
    m_nTimerId = timerId;
    handleFirstTimer();
    const refl::CDateTime now = CollectClock::instance().now();
    if (isPassDue(now)) pass(now);
}

// Lets the ticks fall on the first seconds of a minute.
void CSnmpCollectionSchedule::handleFirstTimer() {
    if (!m_bFirstTimer) return;
    DelTaskTimeInterval(m_nTimerId);
    const int second = CollectClock::instance().now().As_tm().tm_sec;
    m_bFirstTimer = second >= 8;
    m_nTimerId = SetTaskTimeInterval(m_bFirstTimer ? 65 - second : 60);
}

bool CSnmpCollectionSchedule::isPassDue(refl::CDateTime now) {
    if (m_varNextTriggerTime != MAX_VARDBDATE && m_varNextTriggerTime > now + 5min)
        countAnew(); // the clock was set back
    const bool isFirst = m_varNextTriggerTime == MAX_VARDBDATE;
    if (now.As_tm().tm_min % 5 != 0 && (isFirst || withoutSeconds(m_varNextTriggerTime) > withoutSeconds(now)))
        return false;
    if (isFirst) m_varNextTriggerTime = withoutSeconds(now);
    if (m_varNextTriggerTime > now) return false; // a second tick in the minute of a pass
    m_varNextTriggerTime += 5min;                 // one that was missed is made up for, a step each tick
    return true;
}

// From what the clock says now: what was planned would come too late.
void CSnmpCollectionSchedule::countAnew() {
    m_varNextTriggerTime = MAX_VARDBDATE;
    TaskList planned;
    for (const auto& [next, task] : m_mapTimeCollectTask)
        if (next != MAX_VARDBDATE) planned.push_back(task);
    for (const ScheduledTask& task : planned) setNextTime(task, caculateNextCollectTime(*task, MAX_VARDBDATE, true));
}

void CSnmpCollectionSchedule::pass(refl::CDateTime now) {
    CUtilityLogger timer("SNMP_SCHED_LOG:Collection Schedule timer processing");
    const u32 minute = now.As_tm().tm_min;
    const refl::CDateTime passTime = now - std::chrono::minutes(minute % 5);
    TaskList due, ended;
    int seen = 0;
    for (const auto& [next, task] : m_mapTimeCollectTask) {
        if (++seen % 100 == 0 && ZarvoIsExit()) return;
        if (!task->bActive) continue;
        const CollectionPtr collection = task->pStPMCollection->get();
        const bool hasEnded = passTime >= collection->varEndTime;
        const u32 period = task->uCollectPeriod;
        const bool isOpen = period >= 60 || (period == 0 ? minute : minute % period) < 5; // shortly after its begin
        if (isOpen && next <= passTime) {
            const Due state = handleGetmonitorStatus(*task, hasEnded);
            if (state == Due::Collect) due.push_back(task);
            if (state == Due::Ended) ended.push_back(task);
        } else if (hasEnded && collection->uMonitorStatus != Ended) {
            ended.push_back(task);
        }
    }
    handleDataCollection(due, passTime);
    for (const ScheduledTask& task : ended) { // stays registered, but is never due again
        task->pStPMCollection->change([](_stPMCollectionInfo& record) { record.uMonitorStatus = Ended; });
        setNextTime(task, MAX_VARDBDATE);
    }
}

CSnmpCollectionSchedule::Due CSnmpCollectionSchedule::handleGetmonitorStatus(const StCollectTask& task, bool hasEnded) {
    const CollectionPtr old = task.pStPMCollection->get();
    const EnCollectionType type = old->oCollectionIndex.enColType;
    const bool hasData = type != EnCollectionType::Tca,
               hasTca = type == EnCollectionType::Tca || type == EnCollectionType::DataAndTca;
    _stPMCollectionInfo record = *old;
    if (hasData) start(record.uMonitorStatus, record.usQDVSInstance);
    if (hasTca) start(record.uTCAMonitorStatus, record.usQDVSInstance);

    const Half data = hasData ? halfOf(record.uMonitorStatus) : halfOf(record.uTCAMonitorStatus);
    const Half tca = hasTca ? halfOf(record.uTCAMonitorStatus) : data;
    Due result = Due::Collect;
    if (data == Half::Suspended && tca == Half::Suspended) {
        result = Due::No;
    } else if (hasEnded || (data == Half::Ended && tca == Half::Ended)) {
        if (hasData) record.uMonitorStatus = Ended;
        if (hasTca) record.uTCAMonitorStatus = Ended;
        result = Due::Ended;
    } else if (data != Half::Running && tca != Half::Running) {
        result = Due::Ended;
    }
    if (record.uMonitorStatus != old->uMonitorStatus || record.uTCAMonitorStatus != old->uTCAMonitorStatus ||
        record.usQDVSInstance != old->usQDVSInstance)
        task.pStPMCollection->change([&](_stPMCollectionInfo& r) {
            r.uMonitorStatus = record.uMonitorStatus;
            r.uTCAMonitorStatus = record.uTCAMonitorStatus;
            r.usQDVSInstance = record.usQDVSInstance;
        });
    return result;
}
