#include "asn_command/asn_command.h"

#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

#include <vector>

namespace {
constexpr unsigned long kEncodeFailed = 0x39000001, kDecodeFailed = 0x39000002, kNoAnswer = 0x39000012;
}

struct CAsnCmd::Impl {
    struct Request {
        CmdMSG msg;
        std::chrono::seconds timeout;
    };
    std::vector<Request> requests;
    bool isComplete = true; // every request could be encoded

    std::shared_ptr<MessageBus> bus;
    std::unique_ptr<MessageBus::Exchange> exchange; // ends before the bus
};

CAsnCmd::CAsnCmd() : m_impl(std::make_unique<Impl>()) {}
CAsnCmd::~CAsnCmd() = default;

void CAsnCmd::add(CProcID to, u32 cmdCode, const AsnType& request, std::chrono::seconds timeout) {
    std::string body;
    if (!AsnEncode(request, body)) {
        LogProcess::Error(kEncodeFailed, "The request of command " + std::to_string(cmdCode) + " is too long");
        m_impl->isComplete = false;
    }
    m_impl->requests.push_back({CmdMSG(cmdCode, to, std::move(body)), timeout});
}

bool CAsnCmd::Send() {
    m_impl->bus = ZarvoAppMgr::Instance()->bus();
    if (!m_impl->bus || !m_impl->isComplete) return false;
    m_impl->exchange = std::make_unique<MessageBus::Exchange>(*m_impl->bus);
    for (auto& [msg, timeout] : m_impl->requests) m_impl->exchange->ask(std::move(msg), timeout);
    m_impl->requests.clear();
    return true;
}

bool CAsnCmd::Receive(unsigned long& errCode, AsnTarget response) {
    if (!m_impl->exchange) return false;
    const auto result = m_impl->exchange->next();
    if (!result) return false;
    if (result->outcome == MessageBus::Outcome::answered) {
        errCode = AsnDecode(response, result->answer.body) ? 0 : kDecodeFailed;
    } else {
        response.decode({});
        errCode = kNoAnswer;
    }
    return true;
}

void CAsnCmd::Destroy() { m_impl = std::make_unique<Impl>(); }

CAsnPhyCmd::CAsnPhyCmd(u32 cmdCode, const AsnType& request, CProcID to, std::chrono::seconds timeout) {
    add(to, cmdCode, request, timeout);
}
