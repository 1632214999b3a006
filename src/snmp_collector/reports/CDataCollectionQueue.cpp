/*
 * Buffers finished records between the threads that produce them and the one that stores them.
 * Good and failed records share one list but are counted separately, so a flood of failures can't
 * take the room of good values. The counters change under the lock together with the list, and are
 * atomic because the waiting and crowding checks read them without it.
 */
#include "snmp_collector/reports/CDataCollectionQueue.h"

#include "loggers/pms_logger.h"
#include "snmp_collector/settings.h"

#include <iterator>

CDataCollectionQueue::CDataCollectionQueue() : m_maxRecords(std::max(setting("MAX_COLLECTION_RECORDS"), 0)) {
    CPMSLogger::writeLog({EnLogLevel::Debug}, " ++++NORMAL REPORT QUEUE MAX_COLLECTION_RECORDS = %zu", m_maxRecords);
}

void CDataCollectionQueue::addToQueue(ReportPtr record) {
    if (!record) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "The Collection data pointer in NULL");
        return;
    }
    const bool isGood = record->uErrCode == rc::Ok;
    std::unique_lock lock(m_lock);
    if (!isGood && m_failed >= m_maxFailed) return; // not logged, because an outage of the network would fill the log
    if (isGood && m_good >= m_maxRecords) {
        lock.unlock();
        CPMSLogger::writeLog({EnLogLevel::Info}, " The data queue is full Started:, over %zu", m_maxRecords);
        return;
    }
    m_records.push_back(std::move(record));
    ++(isGood ? m_good : m_failed);
    // Equality gives a signal on reaching the mark: with a limit of 1000, at 200 good records but
    // not at 201.
    const bool isFilling = m_good == m_maxRecords / 5;
    lock.unlock();
    if (isFilling) m_filled.signal();
}

void CDataCollectionQueue::takeAll(ReportList& records) {
    const std::lock_guard lock(m_lock);
    std::ranges::move(m_records, std::back_inserter(records));
    m_records.clear();
    m_good = m_failed = 0;
}

void CDataCollectionQueue::waitForRecords(std::chrono::milliseconds limit, const std::atomic<bool>& running) {
    // The test for more than 0 matters for limits below 5, where a fifth rounds down to 0.
    m_filled.waitFor(limit, [&] { return !running || (m_good > 0 && m_good >= m_maxRecords / 5); });
}
void CDataCollectionQueue::wake() { m_filled.signal(); }
bool CDataCollectionQueue::isCrowded() const { return m_good > 0 && m_good >= m_maxRecords / 2; }
