#include "snmp_qx_transport/snmp_over_qx.h"

#include "ne_gateway/ne_gateway.h"
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp_qx_transport/qsnmpoverqx.h"

#include <boost/asio/post.hpp>
#include <boost/asio/thread_pool.hpp>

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

int SnmpOverQx::get(const Pdu& pdu, const SnmpTarget& target, Callback done) {
    auto exchange = std::make_unique<Exchange>();
    if (!exchange->send(m_deviceId, Pdu::Get, pdu, target)) return snmp::Failed;
    static boost::asio::thread_pool waiting(waitingThreads);
    boost::asio::post(waiting, [exchange = std::move(exchange), pdu = Pdu(pdu), done = std::move(done)]() mutable {
        const int result = exchange->receive(pdu);
        if (result == snmp::Timeout) return done(TimeoutReason, pdu);
        if (result != snmp::Ok && pdu.get_error_status() == 0) pdu.set_error(result, 0); // the callback sees no other
        done(snmp::Answered, pdu);
    });
    return snmp::Ok;
}
