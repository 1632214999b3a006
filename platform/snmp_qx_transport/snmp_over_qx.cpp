#include "snmp_qx_transport/snmp_over_qx.h"

#include "ne_gateway/ne_gateway.h"
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp_qx_transport/qsnmpoverqx.h"

#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

#include <boost/asio/post.hpp>
#include <boost/asio/thread_pool.hpp>
#include <condition_variable>
#include <map>
#include <thread>

namespace {

constexpr u32 snmpCommand = 0xB02F01;
constexpr int waitingThreads = 8;
constexpr unsigned long noAnswer = 0x39000012;

// One request on its way to the device's manager.
class Exchange {
public:
    bool send(u32 deviceId, int type, const Pdu& pdu, const SnmpTarget& target) {
        qsnmpoverqx::QAsnSnmpReq request{.neID = deviceId};
        request.message.assign(snmp::encode({.community = target.get_readcommunity()}, type, pdu));
        if (request.message.empty()) return false;
        const std::chrono::duration<int, std::centi> timeout(std::max(1, target.get_timeout()));
        NEP::CNEPHelper::New_SingleNECmdImpl(m_command, deviceId, snmpCommand, request,
                                             std::chrono::ceil<std::chrono::seconds>(timeout));
        return m_command.Send();
    }

    int receive(Pdu& pdu) {
        qsnmpoverqx::QAsnSnmpRsp response;
        unsigned long code = 0;
        if (!m_command.Receive(code, response)) return snmp::Failed;
        if (code != 0) return code == noAnswer ? snmp::Timeout : snmp::Failed;
        Pdu answer;
        const bool answered = snmp::decode(response.message, answer) && answer.get_type() == Pdu::Response;
        if (answered) pdu = std::move(answer);
        if (response.result != 0) return response.result;
        return answered ? pdu.get_error_status() : snmp::Failed;
    }

private:
    NEP::CAsnNECmd m_command;
};

int exchange(u32 deviceId, int type, Pdu& pdu, const SnmpTarget& target) {
    if (pdu.get_vb_count() == 0) return snmp::Ok;
    Exchange exchange;
    return exchange.send(deviceId, type, pdu, target) ? exchange.receive(pdu) : snmp::Failed;
}

} // namespace

SnmpOverQx::SnmpOverQx(std::uint32_t deviceId) : m_deviceId(deviceId) {}

int SnmpOverQx::get(Pdu& pdu, const SnmpTarget& target) { return exchange(m_deviceId, Pdu::Get, pdu, target); }
int SnmpOverQx::set(Pdu& pdu, const SnmpTarget& target) { return exchange(m_deviceId, Pdu::Set, pdu, target); }

namespace {

// Requests whose askers do not wait. One thread takes the answers as they come, so that none waits behind the silence
// of another device; the pool hands them on.
class Answers {
public:
    static Answers& instance() {
        static Answers one;
        return one;
    }

    bool ask(u32 deviceId, const Pdu& pdu, const SnmpTarget& target, SnmpOverQx::Callback done) {
        qsnmpoverqx::QAsnSnmpReq request{.neID = deviceId};
        request.message.assign(snmp::encode({.community = target.get_readcommunity()}, Pdu::Get, pdu));
        std::string body;
        if (request.message.empty() || !AsnEncode(request, body)) return false;
        CProcID owner{126, 0};
        NEP::GetDevOwner(owner, deviceId);
        const std::chrono::duration<int, std::centi> timeout(std::max(1, target.get_timeout()));
        CmdMSG command(snmpCommand, owner, std::move(body));
        const std::lock_guard lock(m_lock);
        if (m_waiting.size() > 60000) return false;
        while (m_waiting.contains(++m_last) || m_last == 0)
            ;
        command.header.srcCmdHandle = m_last;
        m_waiting.emplace(m_last, Waiting{pdu, std::move(done)});
        m_exchange.ask(std::move(command), std::chrono::ceil<std::chrono::seconds>(timeout));
        m_asked.notify_one();
        return true;
    }

private:
    struct Waiting {
        Pdu pdu;
        SnmpOverQx::Callback done;
    };

    void run(const std::stop_token& stop) {
        while (!stop.stop_requested()) {
            auto result = m_exchange.next();
            std::unique_lock lock(m_lock);
            if (!result) {
                m_asked.wait(lock, stop, [&] { return !m_waiting.empty(); });
                continue;
            }
            auto entry = m_waiting.extract(result->answer.header.dstCmdHandle);
            lock.unlock();
            if (entry)
                boost::asio::post(m_pool, [result = std::move(*result), waiting = std::move(entry.mapped())]() mutable {
                    finish(result, waiting);
                });
        }
    }

    static void finish(const MessageBus::Exchange::Result& result, Waiting& waiting) {
        if (result.outcome != MessageBus::Outcome::answered)
            return waiting.done(SnmpOverQx::TimeoutReason, waiting.pdu);
        qsnmpoverqx::QAsnSnmpRsp response;
        Pdu answer;
        int code = snmp::Failed;
        if (AsnDecode(response, result.answer.body)) {
            const bool answered = snmp::decode(response.message, answer) && answer.get_type() == Pdu::Response;
            if (answered) waiting.pdu = std::move(answer);
            code = response.result != 0 ? int(response.result)
                   : answered           ? waiting.pdu.get_error_status()
                                        : int(snmp::Failed);
        }
        if (code == snmp::Timeout) return waiting.done(SnmpOverQx::TimeoutReason, waiting.pdu);
        if (code != snmp::Ok && waiting.pdu.get_error_status() == 0) waiting.pdu.set_error(code, 0);
        waiting.done(snmp::Answered, waiting.pdu);
    }

    const std::shared_ptr<MessageBus> m_bus = ZarvoAppMgr::Instance()->bus();
    MessageBus::Exchange m_exchange{*m_bus};
    std::mutex m_lock;
    std::condition_variable_any m_asked;
    std::map<u16, Waiting> m_waiting;
    u16 m_last = 0;
    boost::asio::thread_pool m_pool{waitingThreads};
    std::jthread m_thread{[this](const std::stop_token& stop) { run(stop); }};
};

} // namespace

int SnmpOverQx::get(const Pdu& pdu, const SnmpTarget& target, Callback done) {
    return Answers::instance().ask(m_deviceId, pdu, target, std::move(done)) ? snmp::Ok : snmp::Failed;
}
