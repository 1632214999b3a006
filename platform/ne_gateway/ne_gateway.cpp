#include "ne_gateway/ne_gateway.h"

#include "dbgate/dbgate.h"

#include <future>
#include <mutex>
#include <set>
#include <unordered_map>

namespace NEP {
namespace {

using Clock = std::chrono::steady_clock;
using Owners = std::unordered_map<u32, u16>; // by NE id
using Snapshot = std::shared_ptr<const Owners>;

constexpr u16 kDefaultManager = 126;
constexpr std::chrono::seconds kReadInterval{5};

// The whole map at once: requests ask for many NEs, and a table scan costs little more than one look-up.
Snapshot readOwners(const Snapshot& previous) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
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

Snapshot owners(bool afresh) {
    static std::mutex mutex;
    static std::shared_future<Snapshot> current;
    static Clock::time_point readAt;

    std::unique_lock lock(mutex);
    if (current.valid() && !(afresh && Clock::now() - readAt >= kReadInterval)) {
        const auto shared = current;
        lock.unlock();
        return shared.get(); // perhaps another thread is reading it
    }
    const auto previous = current;
    std::packaged_task<Snapshot()> read(
        [previous] { return readOwners(previous.valid() ? previous.get() : std::make_shared<const Owners>()); });
    current = read.get_future();
    readAt = Clock::now();
    const auto shared = current;
    lock.unlock();
    read();
    return shared.get();
}

} // namespace

int GetDevOwner(CProcID& owner, u32 neId) {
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
    GetDevOwner(owner, neId);
    return owner;
}

void CNEPHelper::New_SingleNECmdImpl(CAsnNECmd& cmd, u32 neId, u32 cmdCode, const AsnType& request,
                                     std::chrono::seconds timeout) {
    cmd.add(OwnerOf(neId), cmdCode, request, timeout);
}

CAsnNEMgrBcastCmd::CAsnNEMgrBcastCmd(u32 cmdCode, const AsnType& request, std::chrono::seconds timeout) {
    std::set<u16> managers;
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
