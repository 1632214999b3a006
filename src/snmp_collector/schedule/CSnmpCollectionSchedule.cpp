#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "common/constants.h"
#include "device_info/polling/poll_schedule.h"
#include "loggers/pms_logger.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/polling/CDataCollectionHandler.h"

namespace {

structCollectionIndex withoutType(structCollectionIndex key) {
    key.enColType = EnCollectionType::None;
    key.uMonitorInstID = 0; // as in the registry
    return key;
}

} // namespace

CSnmpCollectionSchedule::CSnmpCollectionSchedule(ZarvoTaskMgr* manager, const char* name)
    : ZarvoGnlTask(manager, name),
      m_varNextTriggerTime(MAX_VARDBDATE) {}
CSnmpCollectionSchedule::~CSnmpCollectionSchedule() = default;

bool CSnmpCollectionSchedule::init() {
    m_pSnmpProcessor = std::make_unique<CSnmpProcessor>(std::make_unique<CSnmpMsgSchedule>());
    return true;
}

void CSnmpCollectionSchedule::sendInternalMsgToInitializeCollection() {
    constexpr struct {
        u32 code;
        const char* failure;
    } messages[] = {
        {35328, "CSnmpCollectionSchedule :: InitEnv Failed to send message to initialize"},
        {35335, "Failed to send message to initialize DevicepollingStatus"},
        {35332, "Failed to send message to initialize"},
        {35334, "Failed to send message to read MaxMinInfo config xml"},
    };
    for (const auto& [code, failure] : messages)
        if (!CPMSCommonFunctions::sendInternalMsg({}, 0, code, kCommandTaskMgr))
            CPMSLogger::writeLog({EnLogLevel::Warn}, "%s", failure);
}

void CSnmpCollectionSchedule::pushSnmpReq(RoundPtr round) {
    m_pSnmpProcessor->schedule().pushSnmpReq(std::move(round));
}
void CSnmpCollectionSchedule::passBegins() { m_pSnmpProcessor->schedule().checkAndResetDeviceSendReceiveCount(); }

// ---- the map and its index

void CSnmpCollectionSchedule::insert(const ScheduledTask& task, refl::CDateTime next) {
    const auto place = m_mapTimeCollectTask.emplace(next, task);
    m_byCollection.emplace(withoutType(task->pStPMCollection->get()->oCollectionIndex), place);
}

void CSnmpCollectionSchedule::erase(const ScheduledTask& task) {
    const auto [first, last] = m_byCollection.equal_range(withoutType(task->pStPMCollection->get()->oCollectionIndex));
    for (auto entry = first; entry != last; ++entry) {
        if (entry->second->second != task) continue;
        m_mapTimeCollectTask.erase(entry->second);
        m_byCollection.erase(entry);
        return;
    }
}

void CSnmpCollectionSchedule::move(const ScheduledTask& task, refl::CDateTime next) {
    erase(task);
    insert(task, next);
}

ScheduledTask CSnmpCollectionSchedule::find(const structCollectionIndex& key) const {
    const auto [first, last] = m_byCollection.equal_range(withoutType(key));
    for (const EnCollectionType type : {key.enColType, EnCollectionType::DataAndTca})
        for (auto entry = first; entry != last; ++entry) {
            const ScheduledTask& task = entry->second->second;
            const structCollectionIndex known = task->pStPMCollection->get()->oCollectionIndex;
            const bool sameIndex =
                known.strMibIndex.empty() || key.strMibIndex.empty() || known.strMibIndex == key.strMibIndex;
            if (known.enColType == type && sameIndex) return task;
        }
    return nullptr;
}

// Moves a task that is scheduled, and has its device polled before it is due.
void CSnmpCollectionSchedule::setNextTime(const ScheduledTask& task, refl::CDateTime next) {
    if (next != MAX_VARDBDATE)
        CSnmpDevPollSchedule::getInstance()->pushDevPollTask({task->pStPMCollection->get()->oPMRes.uNeID, next});
    task->varNextCollectTime = task->varNENextCollectTime = next;
    move(task, next);
}
