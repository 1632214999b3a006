/*
 * Keeps the records of open sessions by session number, under one lock. Different clients may use
 * the same number, so a list can mix their records, and clientOf tells them apart. Queries return
 * copies of the lists, which share the records themselves. Taking a record out doesn't stop its
 * polling, because the schedule holds it too and drops it only when bStopMark is set.
 */
#include "snmp_collector/realtime/CRTPSessionInfo.h"

#include <algorithm>
#include <set>

CRTPSessionInfo& CRTPSessionInfo::getInstance() {
    static CRTPSessionInfo instance;
    return instance;
}

void CRTPSessionInfo::insertRTPSessionInfo(RTPRecord record) {
    const std::lock_guard lock(m_lock);
    // The index is evaluated before the argument is moved into the list, so the record can still
    // be read for its number.
    m_sessions[record->nRequestId].push_back(std::move(record));
}

RTPRecordList CRTPSessionInfo::getRTPSessionInfo(u32 sessionId) const {
    const std::lock_guard lock(m_lock);
    const auto session = m_sessions.find(sessionId);
    return session == m_sessions.end() ? RTPRecordList() : session->second;
}

RTPRecordList CRTPSessionInfo::getRTPSessionInfo(u32 sessionId, const StReceiverIdentity& client) const {
    RTPRecordList records = getRTPSessionInfo(sessionId);
    const auto isForeign = [&](const RTPRecord& one) { return !(clientOf(*one) == StRTPClientKey{sessionId, client}); };
    // If session 7 has two records of client A and one of client B, A gets its two, while a sender
    // without records gets all three.
    if (!std::ranges::all_of(records, isForeign)) records.remove_if(isForeign);
    return records;
}

RTPRecordList CRTPSessionInfo::all() const {
    RTPRecordList records;
    const std::lock_guard lock(m_lock);
    for (const auto& [id, session] : m_sessions) records.insert(records.end(), session.begin(), session.end());
    return records;
}

RTPRecordList CRTPSessionInfo::removeRTPSessionInfo(u32 sessionId) {
    const std::lock_guard lock(m_lock);
    const auto session = m_sessions.extract(sessionId);
    return session.empty() ? RTPRecordList() : std::move(session.mapped());
}

RTPRecordList CRTPSessionInfo::stopRTPSessionForClient(const StRTPClientKey& client) {
    return take([&](const StRTPReqInfo& record) { return clientOf(record) == client; }, false);
}

// A session client can add resources under the same number, so only the same resource and group is
// replaced. For a single-answer client, a new start replaces the whole earlier request.
RTPRecordList CRTPSessionInfo::takeReplaced(const StRTPReqInfo& begun) {
    return take(
        [&](const StRTPReqInfo& old) {
            return clientOf(old) == clientOf(begun) &&
                   (begun.uClientKind != EnClientKind::Session ||
                    (old.strResID == begun.strResID && old.ulIndiGroupID == begun.ulIndiGroupID));
        },
        false);
}

RTPRecordList CRTPSessionInfo::getRTPSessionInfoByDevId(u32 neId) {
    return take([=](const StRTPReqInfo& record) { return record.uNeID == neId; }, false);
}

RTPRecordList CRTPSessionInfo::getRTPSessionInfoByResId(const std::string& resId) {
    return take([&](const StRTPReqInfo& record) { return record.strResID == resId; }, true);
}

void CRTPSessionInfo::removeRTPReqfromRTPSession(const StRTPReqInfo& gone) {
    const std::lock_guard lock(m_lock);
    const auto session = m_sessions.find(gone.nRequestId);
    if (session == m_sessions.end()) return;
    // Compares addresses, not contents, so that a late removal of a replaced record doesn't hit
    // its successor for the same resource.
    session->second.remove_if([&](const RTPRecord& record) { return record.get() == &gone; });
    if (session->second.empty()) m_sessions.erase(session);
}

// The predicate runs under the lock, which isn't recursive, so it must not call this class.
// Sessions left without records are erased.
RTPRecordList CRTPSessionInfo::take(const std::function<bool(const StRTPReqInfo&)>& isWanted, bool oneOfEachSession) {
    RTPRecordList taken;
    std::set<StRTPClientKey> sessions; // those from which a record was taken
    const std::lock_guard lock(m_lock);
    for (auto session = m_sessions.begin(); session != m_sessions.end();) {
        RTPRecordList& records = session->second;
        for (auto next = records.begin(); next != records.end();) {
            // The iterator advances first, because splice moves the node to the other list and its
            // successor there is a different one.
            const auto record = next++;
            // The client is part of the key, so two clients with the same session number each give
            // up one record. The set is touched only for wanted records.
            if (!isWanted(**record) || (oneOfEachSession && !sessions.insert(clientOf(**record)).second)) continue;
            taken.splice(taken.end(), records, record);
        }
        session = records.empty() ? m_sessions.erase(session) : std::next(session);
    }
    return taken;
}
