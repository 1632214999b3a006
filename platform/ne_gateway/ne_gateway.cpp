/*
 * Routes requests for network elements to the processes that manage them. Owners come from a table
 * in the database, kept in memory as an immutable snapshot that one background thread replaces, so
 * callers can search it without holding the lock. Single requests look up one owner and fall back
 * to the default manager, while a broadcast collects the distinct managers from the snapshot. The
 * two asking functions build such a command, send it and wait for one answer.
 */
#include "ne_gateway/ne_gateway.h"

#include "dbgate/dbgate.h"

#include <condition_variable>
#include <mutex>
#include <set>
#include <thread>
#include <unordered_map>

using namespace std::chrono_literals;

namespace NEP {
namespace {

using Clock = std::chrono::steady_clock;
using Owners = std::unordered_map<u32, u16>; // by NE id
using Snapshot = std::shared_ptr<const Owners>;

constexpr u16 kDefaultManager = 126;

// Reads the whole map, because requests contain many NEs, and a table scan takes little more time than one look-up.
Snapshot readOwners(const Snapshot& previous) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    // A failed query keeps the old owners, so a database error doesn't send every NE to the
    // default manager.
    if (session.Select("NEP::getOwners", dao::no_param, rows).GetErrCode() != 0) return previous;
    auto owners = std::make_shared<Owners>();
    u32 neId = 0;
    u16 manager = 0;
    while (rows.FetchNextRow()) {
        rows >> neId >> manager;
        owners->emplace(neId, manager != 0 ? manager : kDefaultManager);
    }
    return owners;
}

// NEs are added, and move to other managers. A separate thread reads the map, so that a hanging database only delays
// callers that need newer data.
class OwnerTable {
public:
    Snapshot get(bool afresh) {
        std::unique_lock lock(m_lock);
        // A normal call accepts data up to 60 seconds old, an urgent one 5. Only one read runs at
        // a time.
        if (!m_isReading && Clock::now() - m_readAt >= (afresh ? 5s : 60s)) {
            m_isReading = true;
            // Set at the start and also kept after a failed read, so a broken database isn't
            // queried again on each call.
            m_readAt = Clock::now();
            // The assignment joins the previous thread while the lock is held. That can't
            // deadlock: m_isReading is only seen as false after that thread has released the lock
            // for the last time.
            m_reader = std::jthread([this, previous = m_owners] {
                auto owners = readOwners(previous);
                const std::lock_guard reading(m_lock);
                m_owners = std::move(owners);
                m_isReading = false;
                m_read.notify_all();
            });
        }
        // Waiting releases the lock, which the reader needs to store its result. Without any
        // owners the wait lasts up to 60 seconds, otherwise up to 1, after which the old snapshot
        // is returned.
        if (afresh || m_owners->empty())
            m_read.wait_for(lock, m_owners->empty() ? 60s : 1s, [this] { return !m_isReading; });
        return m_owners;
    }

private:
    std::mutex m_lock;
    std::condition_variable m_read;
    Snapshot m_owners = std::make_shared<const Owners>();
    // Lies far enough back that the first call starts a read.
    Clock::time_point m_readAt = Clock::now() - 1h;
    bool m_isReading = false;
    // Must stay the last member: it is destroyed first and joins the thread, which still uses the
    // members above.
    std::jthread m_reader;
};

Snapshot owners(bool afresh) {
    static OwnerTable table;
    return table.get(afresh);
}

} // namespace

int GetDevOwner(CProcID& owner, u32 neId) {
    // The first round takes what is known, so only an NE that is missing there costs a wait for
    // newer data. An NE that has moved is therefore still found under its old manager until the
    // next read is finished.
    for (const bool afresh : {false, true}) {
        const auto known = owners(afresh);
        if (const auto entry = known->find(neId); entry != known->end()) {
            owner = {entry->second, 0};
            return 0;
        }
    }
    return -1;
}

CProcID OwnerOf(u32 neId) {
    CProcID owner{kDefaultManager, 0};
    // The result can be ignored, because the owner is left unchanged when the NE isn't found.
    GetDevOwner(owner, neId);
    return owner;
}

void CNEPHelper::New_SingleNECmdImpl(CAsnNECmd& cmd, u32 neId, u32 cmdCode, const AsnType& request,
                                     std::chrono::seconds timeout) {
    cmd.add(OwnerOf(neId), cmdCode, request, timeout);
}

CAsnNEMgrBcastCmd::CAsnNEMgrBcastCmd(u32 cmdCode, const AsnType& request, std::chrono::seconds timeout) {
    std::set<u16> managers;
    // The set gives each manager one request, however many NEs it has. A manager without NEs in
    // the table gets none.
    for (const auto& [neId, manager] : *owners(true)) managers.insert(manager);
    leaveSilentAlone();
    for (const u16 manager : managers) add({manager, 0}, cmdCode, request, timeout);
}

static u32 ask(CAsnNECmd& command, AsnTarget response) {
    unsigned long code = 0;
    return command.Send() && command.Receive(code, response) ? static_cast<u32>(code) : kNotAnswered;
}

u32 AskManager(u32 neId, u32 cmdCode, const AsnType& request, AsnTarget response, std::chrono::seconds timeout) {
    CAsnNECmd command;
    command.leaveSilentAlone();
    CNEPHelper::New_SingleNECmdImpl(command, neId, cmdCode, request, timeout);
    return ask(command, response);
}

u32 AskNE(u32 neId, u32 cmdCode, const AsnType& request, AsnTarget response, std::chrono::seconds timeout) {
    CAsnNECmd command;
    CNEPHelper::New_SingleNECmdImpl(command, neId, cmdCode, request, timeout);
    return ask(command, response);
}

} // namespace NEP
