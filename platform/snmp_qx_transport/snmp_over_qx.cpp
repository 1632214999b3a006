/*
 * Carries SNMP requests over the message bus to the manager that owns the device. The blocking get
 * and set go through exchange, which encodes the PDU, waits for the reply and lets resultOf put
 * the device's answer in the caller's PDU. tell and the asynchronous get put the same request on
 * the bus themselves, and only the latter takes up a reply.
 */
#include "snmp_qx_transport/snmp_over_qx.h"

#include "ne_gateway/ne_gateway.h"
#include "snmp/codec.h"
#include "snmp/session.h"
#include "snmp_qx_transport/qsnmpoverqx.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

using qsnmpoverqx::QAsnSnmpReq, qsnmpoverqx::QAsnSnmpRsp;

namespace {

constexpr u32 snmpCommand = 0xB02F01;

// Without a message: the PDU cannot be sent.
QAsnSnmpReq requestFor(u32 deviceId, int type, const Pdu& pdu, const SnmpTarget& target) {
    QAsnSnmpReq request{.neID = deviceId};
    request.message.assign(snmp::encode({.community = target.get_readcommunity()}, type, pdu));
    return request;
}

// The target counts hundredths of a second and the bus whole seconds, so this rounds up: 100 gives
// 1 s, 101 gives 2 s, and 0 or less still 1 s.
std::chrono::seconds patience(const SnmpTarget& target) {
    return std::chrono::ceil<std::chrono::seconds>(
        std::chrono::duration<int, std::centi>(std::max(1, target.get_timeout())));
}

// The result, with the device's answer in place of the request if there is one.
int resultOf(const QAsnSnmpRsp& response, Pdu& pdu) {
    Pdu answer;
    const bool answered = snmp::decode(response.message, answer) && answer.get_type() == Pdu::Response;
    // Without a readable response the PDU keeps the request, so the caller still finds its OIDs
    // there.
    if (answered) pdu = std::move(answer);
    // A failure that the manager reports takes precedence over the error status in the answer.
    if (response.result != 0) return response.result;
    return answered ? pdu.get_error_status() : snmp::Failed;
}

int exchange(u32 deviceId, int type, Pdu& pdu, const SnmpTarget& target) {
    if (pdu.get_vb_count() == 0) return snmp::Ok;
    const QAsnSnmpReq request = requestFor(deviceId, type, pdu, target);
    if (request.message.empty()) return snmp::Failed;
    QAsnSnmpRsp response;
    const u32 code = NEP::AskNE(deviceId, snmpCommand, request, response, patience(target));
    // The PDU is unchanged here, because there is no response to take it from.
    if (code != 0) return code == NEP::kNotAnswered ? snmp::Timeout : snmp::Failed;
    return resultOf(response, pdu);
}

} // namespace

SnmpOverQx::SnmpOverQx(std::uint32_t deviceId) : m_deviceId(deviceId) {}

int SnmpOverQx::get(Pdu& pdu, const SnmpTarget& target) { return exchange(m_deviceId, Pdu::Get, pdu, target); }
int SnmpOverQx::set(Pdu& pdu, const SnmpTarget& target) { return exchange(m_deviceId, Pdu::Set, pdu, target); }

int SnmpOverQx::tell(const Pdu& pdu, const SnmpTarget& target) {
    const QAsnSnmpReq request = requestFor(m_deviceId, Pdu::Set, pdu, target);
    std::string body;
    if (request.message.empty() || !AsnEncode(request, body)) return snmp::Failed;
    CmdMSG command(snmpCommand, NEP::OwnerOf(m_deviceId), std::move(body));
    return ZarvoAppMgr::Instance()->bus()->send(std::move(command)) ? snmp::Ok : snmp::Failed;
}

int SnmpOverQx::get(const Pdu& asked, const SnmpTarget& target, Callback done) {
    const QAsnSnmpReq request = requestFor(m_deviceId, Pdu::Get, asked, target);
    std::string body;
    if (request.message.empty() || !AsnEncode(request, body)) return snmp::Failed;
    // The lambda has its own PDU, because the caller's may be gone when the reply comes; it is
    // mutable because resultOf overwrites that PDU with the answer.
    auto answered = [pdu = asked, done = std::move(done)](const CmdMSG* reply) mutable {
        QAsnSnmpRsp response;
        // A null reply means that nobody answered in time.
        const int result = !reply                             ? int(snmp::Timeout)
                           : AsnDecode(response, reply->body) ? resultOf(response, pdu)
                                                              : int(snmp::Failed);
        // This also covers a manager that did answer, but with a time-out of the device as its
        // result.
        if (result == snmp::Timeout) return done(TimeoutReason, pdu);
        // An error status from the device is more precise and is kept.
        if (result != snmp::Ok && pdu.get_error_status() == 0)
            pdu.set_error(result, 0); // the callback gets no other code
        done(snmp::Answered, pdu);
    };
    CmdMSG command(snmpCommand, NEP::OwnerOf(m_deviceId), std::move(body));
    return ZarvoAppMgr::Instance()->ask(std::move(command), patience(target), std::move(answered)) ? snmp::Ok
                                                                                                   : snmp::Failed;
}
