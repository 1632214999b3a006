/*
 * Keeps the scheduled tasks in a map sorted by time, with a second map that finds them by
 * collection. The index holds iterators into the time map, so setNextTime() and erase() always
 * change both together. Those two and find() must be called within a Turn, which records the
 * thread that is handling a message or tick. Requests go to the processor that init() creates, so
 * init() must succeed before rounds are pushed or a pass begins.
 */
#include "snmp_collector/schedule/CSnmpCollectionSchedule.h"

#include "common/constants.h"
#include "device_info/polling/poll_schedule.h"
#include "loggers/pms_logger.h"
#include "messages/commands.h"
#include "pm_common/messages.h"
#include "snmp_collector/SnmpCollAppMgr.h"
#include "snmp_collector/polling/CSnmpProcessor.h"

#include <algorithm>
#include <system_error>

namespace {

// Every key of m_byCollection must pass through here, for adding as well as for searching, or
// entries would not be found.
structCollectionIndex withoutType(structCollectionIndex key) {
    key.enColType = EnCollectionType::None;
    return withoutInstance(std::move(key));
}

} // namespace

CSnmpCollectionSchedule::CSnmpCollectionSchedule(ZarvoTaskMgr* manager, const char* name)
    : ZarvoGnlTask(manager, name),
      m_varNextTriggerTime(MAX_VARDBDATE) {}
CSnmpCollectionSchedule::~CSnmpCollectionSchedule() = default;

// If a thread can't be started, the standard library throws std::system_error; the pointer then
// stays null and the result is false.
bool CSnmpCollectionSchedule::init() {
    try {
        m_pSnmpProcessor = std::make_unique<CSnmpProcessor>(std::make_unique<CSnmpMsgSchedule>());
    } catch (const std::system_error&) {
        LogProcess::Warn("CSnmpCollectionSchedule::init() Failed to active CSnmpProcessor threads");
    }
    return m_pSnmpProcessor != nullptr;
}

void CSnmpCollectionSchedule::sendInternalMsgToInitializeCollection() {
    constexpr struct {
        u32 code;
        const char* failure;
    } messages[] = {
        {cmd::LoadCollections, "CSnmpCollectionSchedule :: InitEnv Failed to send message to initialize"},
        {cmd::PollDevices, "Failed to send message to initialize DevicepollingStatus"},
        {cmd::LoadAlarms, "Failed to send message to initialize"},
        {cmd::ReadMaxMinInfo, "Failed to send message to read MaxMinInfo config xml"},
    };
    // A message that can't be sent is logged, and the others are still tried.
    for (const auto& [code, failure] : messages)
        if (!CPMSCommonFunctions::sendInternalMsg({}, 0, code)) LogProcess::Warn(failure);
}

void CSnmpCollectionSchedule::pushSnmpReq(RoundPtr round) {
    m_pSnmpProcessor->schedule().pushSnmpReq(std::move(round));
}
void CSnmpCollectionSchedule::passBegins() { m_pSnmpProcessor->schedule().checkAndResetDeviceSendReceiveCount(); }

CSnmpCollectionSchedule::Turn::Turn(CSnmpCollectionSchedule& schedule) : m_thread(schedule.m_turn) {
    // The assertion fails if a turn begins while another one is open, whether nested or on a
    // second thread.
    assert(m_thread == std::thread::id());
    m_thread = std::this_thread::get_id();
}
CSnmpCollectionSchedule::Turn::~Turn() { m_thread = {}; }

// ---- the map and its index

CSnmpCollectionSchedule::Index::iterator CSnmpCollectionSchedule::entryOf(const ScheduledTask& task) {
    const auto [first, last] = m_byCollection.equal_range(withoutType(task->pStPMCollection->get()->oCollectionIndex));
    const auto entry = std::find_if(first, last, [&](const auto& known) { return known.second->second == task; });
    return entry != last ? entry : m_byCollection.end();
}

void CSnmpCollectionSchedule::setNextTime(const ScheduledTask& task, refl::CDateTime next) {
    checkTurn();
    const CollectionPtr collection = task->pStPMCollection->get();
    // MAX_VARDBDATE stands for no next time, so no poll is needed before it.
    if (next != MAX_VARDBDATE) CSnmpDevPollSchedule::getInstance()->pushDevPollTask({collection->oPMRes.uNeID, next});
    task->varNextCollectTime = next;
    if (const auto known = entryOf(task); known != m_byCollection.end()) {
        // The key of a map entry is constant, so a task that moves from 10:00 to 10:05 is taken
        // out as a node, changed and inserted again. Extracting makes the old iterator invalid,
        // which is why the index must store the new one.
        auto node = m_mapTimeCollectTask.extract(known->second);
        node.key() = next;
        known->second = m_mapTimeCollectTask.insert(std::move(node));
    } else {
        m_byCollection.emplace(withoutType(collection->oCollectionIndex), m_mapTimeCollectTask.emplace(next, task));
    }
}

void CSnmpCollectionSchedule::erase(const ScheduledTask& task) {
    checkTurn();
    const auto known = entryOf(task);
    if (known == m_byCollection.end()) return;
    // The time map comes first, because its iterator is stored in the index entry that is erased
    // next. Unknown tasks are ignored.
    m_mapTimeCollectTask.erase(known->second);
    m_byCollection.erase(known);
}

ScheduledTask CSnmpCollectionSchedule::find(const structCollectionIndex& key) const {
    checkTurn();
    const auto [first, last] = m_byCollection.equal_range(withoutType(key));
    // An exact match wins over a merged task. A key with type Data finds the Data task if there is
    // one, otherwise the DataAndTca task; a key with DataAndTca never finds a single half. The
    // type is read from the task's current record, so a merge needs no change of the index.
    for (const EnCollectionType type : {key.enColType, EnCollectionType::DataAndTca})
        for (auto entry = first; entry != last; ++entry) {
            const ScheduledTask& task = entry->second->second;
            if (task->pStPMCollection->get()->oCollectionIndex.enColType == type) return task;
        }
    return nullptr;
}
