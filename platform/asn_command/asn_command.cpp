/*
 * Sends requests to several processes over the application's bus and returns one result for each.
 * add() encodes and queues them, Send() opens an exchange and asks all at once, and each Receive()
 * then takes one result until none is left. The requests are kept after sending, because a result
 * refers to its request by index. Objects that leave silent processes alone share one record of
 * who was silent.
 */
#include "asn_command/asn_command.h"

#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/silent_neighbours.h"
#include "zarvo_taskmgr/task.h"

#include <vector>

namespace {
using Clock = std::chrono::steady_clock;
constexpr unsigned long kEncodeFailed = 0x39000001, kDecodeFailed = 0x39000002, kNoAnswer = 0x39000012;

// One record for the whole program, created on first use, so that a command benefits from the
// time-outs of earlier ones.
SilentNeighbours& silentProcesses() {
    static SilentNeighbours one;
    return one;
}
} // namespace

struct CAsnCmd::Impl {
    struct Request {
        CmdMSG msg;
        std::string process;
        std::chrono::seconds timeout;
        Clock::time_point askedAt;
    };
    std::vector<Request> requests, sent;
    bool isComplete = true; // every request could be encoded
    bool leavesSilentAlone = false;
    std::size_t notAsked = 0; // whose packets have not been received

    std::shared_ptr<MessageBus> bus;
    std::unique_ptr<MessageBus::Exchange> exchange; // ends before the bus
};

CAsnCmd::CAsnCmd() : m_impl(std::make_unique<Impl>()) {}
CAsnCmd::~CAsnCmd() = default;

void CAsnCmd::add(CProcID to, u32 cmdCode, const AsnType& request, std::chrono::seconds timeout) {
    std::string body;
    if (!AsnEncode(request, body)) {
        LogProcess::Error(kEncodeFailed, "The request of command " + std::to_string(cmdCode) + " is too long");
        // One request that can't be encoded stops them all: Send() returns false until Destroy()
        // starts afresh.
        m_impl->isComplete = false;
    }
    m_impl->requests.push_back({CmdMSG(cmdCode, to, std::move(body)),
                                std::to_string(to.procId) + '.' + std::to_string(to.procHandle),
                                timeout,
                                {}});
}

void CAsnCmd::leaveSilentAlone() { m_impl->leavesSilentAlone = true; }

bool CAsnCmd::Send() {
    m_impl->bus = ZarvoAppMgr::Instance()->bus();
    if (!m_impl->bus || !m_impl->isComplete) return false;
    m_impl->exchange = std::make_unique<MessageBus::Exchange>(*m_impl->bus);
    m_impl->sent = std::exchange(m_impl->requests, {});
    // Counts skipped requests too, so that it stays the index in sent. If the second of three is
    // skipped, the answers carry 0 and 2, and Receive() finds the right processes.
    u16 number = 0;
    for (auto& [msg, process, timeout, askedAt] : m_impl->sent) {
        msg.header.srcCmdHandle = number++; // comes back with the answer
        askedAt = Clock::now();
        if (m_impl->leavesSilentAlone) timeout = silentProcesses().patience(process, timeout, askedAt);
        if (timeout > timeout.zero())
            m_impl->exchange->ask(std::move(msg), timeout);
        else
            ++m_impl->notAsked;
    }
    return true;
}

bool CAsnCmd::Receive(unsigned long& errCode, AsnTarget response) {
    if (!m_impl->exchange) return false;
    // Processes that weren't asked are reported first, without any waiting.
    if (m_impl->notAsked > 0) {
        --m_impl->notAsked;
    } else {
        const auto result = m_impl->exchange->next();
        if (!result) return false;
        const Impl::Request& request = m_impl->sent.at(result->answer.header.dstCmdHandle);
        if (result->outcome == MessageBus::Outcome::answered) {
            silentProcesses().answered(request.process);
            errCode = AsnDecode(response, result->answer.body) ? 0 : kDecodeFailed;
            return true;
        }
        // Only a time-out that has fully passed counts as silence, not a request that failed
        // earlier.
        if (m_impl->leavesSilentAlone && Clock::now() >= request.askedAt + request.timeout)
            silentProcesses().leftUnanswered(request.process, request.askedAt);
    }
    // Empties the response, which may still hold the previous packet.
    response.decode({});
    errCode = kNoAnswer;
    return true;
}

// This also forgets queued requests and the choice made with leaveSilentAlone().
void CAsnCmd::Destroy() { m_impl = std::make_unique<Impl>(); }

CAsnPhyCmd::CAsnPhyCmd(u32 cmdCode, const AsnType& request, CProcID to, std::chrono::seconds timeout) {
    add(to, cmdCode, request, timeout);
}
