/*
 * Passes collected values on to the remote PM system in batches. Producers call addToQueue() from
 * their own threads; a background thread takes the whole list every 5 seconds, sends it in slices
 * and puts back what failed, ahead of what has arrived since. m_lock guards just m_records and
 * isn't held during a request, so a slow remote system doesn't hold up the producers. The request
 * size is kept from one pass to the next and so adapts to what the remote system can handle.
 */
#include "snmp_collector/reports/CQorvaneDataCollectionQueue.h"

#include "dbgate/parameter.h"
#include "frame_support/Names.h"
#include "loggers/pms_logger.h"
#include "pm_common/settings.h"
#include "rest_client/rest_client.h"
#include "snmp_collector/settings.h"

#include <algorithm>
#include <iterator>

using namespace std::chrono_literals;

namespace {
constexpr int kCollectedData = 12, kTimeout = 60;
} // namespace

// The thread is started here and not in the constructor, so an object that is created directly
// sends only when processQueue() is called.
CQorvaneDataCollectionQueue& CQorvaneDataCollectionQueue::getInstance() {
    static CQorvaneDataCollectionQueue instance;
    static std::once_flag started;
    std::call_once(started, [] { instance.m_thread = std::thread([] { instance.svc(); }); });
    return instance;
}

// A negative setting becomes 0, because as an unsigned size it would turn into a huge limit. With
// 0, nothing that failed is kept.
CQorvaneDataCollectionQueue::CQorvaneDataCollectionQueue()
    : strEmsVersion(CQDVSVersionMgr::getInstance()->getCurrEmsVer()),
      m_maxRecords(std::max(setting("MAX_COLLECTION_RECORDS"), 0)) {}

// m_bRunning must change before the signal, because svc() tests it when it wakes up. The join
// waits for a request that is in progress.
CQorvaneDataCollectionQueue::~CQorvaneDataCollectionQueue() {
    m_bRunning = false;
    m_stop.signal();
    if (m_thread.joinable()) m_thread.join();
}

void CQorvaneDataCollectionQueue::addToQueue(ReportPtr record) {
    if (!record) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "The Collection data pointer in NULL");
        return;
    }
    const std::lock_guard lock(m_lock);
    m_records.push_back(std::move(record));
}

void CQorvaneDataCollectionQueue::svc() {
    while (!m_stop.waitFor(5s, [this] { return !m_bRunning; }) && !ZarvoIsExit()) processQueue();
}

// m_requestSize is used without the lock, so two threads must not run this at the same time.
void CQorvaneDataCollectionQueue::processQueue() {
    ReportList records;
    {
        const std::lock_guard lock(m_lock);
        records.swap(m_records);
    }
    std::size_t sent = 0;
    while (sent < records.size()) {
        const std::size_t count = std::min(m_requestSize, records.size() - sent);
        const bool isSent = send(std::span(records).subspan(sent, count));
        // After a failure with 1000 the next sizes are 500, 250 and so on; each success doubles
        // the size again, up to 1000. The lower limit is needed because 1 / 2 is 0, and an empty
        // request would never advance the loop.
        m_requestSize = std::clamp<std::size_t>(isSent ? m_requestSize * 2 : m_requestSize / 2, 1, kLargestRequest);
        if (!isSent) {
            // Perhaps the remote system fails because of this record, so the others come first the next time.
            if (count == 1) std::rotate(records.begin() + sent, records.begin() + sent + 1, records.end());
            break;
        }
        sent += count;
    }
    if (sent == records.size()) return;

    // If the remote system stays unavailable, the oldest records are discarded.
    const std::lock_guard lock(m_lock);
    records.erase(records.begin(), records.begin() + sent);
    std::ranges::move(m_records, std::back_inserter(records));
    // With a limit of 1000 and 1200 records, the first 200 are dropped.
    if (records.size() > m_maxRecords) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "%zu records could not be sent to the remote PM system",
                             records.size() - m_maxRecords);
        records.erase(records.begin(), records.end() - m_maxRecords);
    }
    m_records = std::move(records);
}

// True means that the records are finished with, not that they were accepted: after a refusal, or
// an answer without a code, processQueue() doesn't send them again.
bool CQorvaneDataCollectionQueue::send(std::span<const ReportPtr> records) const {
    StIndiDataReq request;
    request.operType = kCollectedData;
    request.emsInfo.emsType = "T4100";
    request.emsInfo.emsVersion = strEmsVersion;
    for (const ReportPtr& record : records) {
        StIndiGrpData group;
        group.nIndiGrpID = static_cast<int>(record->uIndiGroupID);
        group.nGranularity = static_cast<int>(record->uGranularity);
        group.strCollectionTime = record->varMonitorTime.AsString("%H:%M:%S");
        group.strResID = FrameUtil::AppendEMSFlag(record->strResID, "");
        for (const StIndicatorValue& value : record->lstIndiValue)
            group.lstIndiData.push_back(
                {static_cast<int>(value.uIndiID), dao::toUtf8(value.strValue.value_or(""))}); // as JSON requires
        request.lstNEIndiData.push_back({static_cast<int>(record->uDevID), {std::move(group)}});
    }
    StIndiDataResp response{.retCode = -1}; // stays like this if the answer has no code
    const int result = httpProxySendCollectData(request, response, kTimeout);
    if (result != 0)
        CPMSLogger::writeLog({EnLogLevel::Warn}, "%zu records not sent to the remote PM system: 0x%X", records.size(),
                             static_cast<unsigned>(response.retCode));
    else if (response.retCode != 0) // it would reject them again
        CPMSLogger::writeLog({EnLogLevel::Warn}, "The remote PM system has refused %zu records: %d", records.size(),
                             response.retCode);
    return result == 0;
}
