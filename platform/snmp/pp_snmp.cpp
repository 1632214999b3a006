#include "snmp/pp_snmp.h"
#include "snmp/v3.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include <algorithm>
#include <string.h>

namespace {

using Request = int (Snmp::*)(Pdu&, const SnmpTarget&);

int send(Snmp& session, Request request, Pdu& pdu, const SnmpTarget& stored) {
    if (pdu.get_vb_count() == 0) return snmp::Ok;
    SnmpTarget target = stored;
    if (target.get_version() != version3) {
        const bool writes = request == &Snmp::set;
        std::string community;
        if (ZARVOAESCipher::decryptEx(writes ? target.get_writecommunity() : target.get_readcommunity(), community) !=
            0)
            return snmp::Failed;
        writes ? target.set_writecommunity(community) : target.set_readcommunity(community);
        explicit_bzero(community.data(), community.size());
    }
    const int result = (session.*request)(pdu, target);
    if (result != snmp::Ok || pdu.get_type() != Pdu::Report) return result;
    // Reports are not returned as answers, because their counter would be taken for the value.
    return snmp::reportCode(pdu);
}

int sendChecked(Snmp& session, Request request, Pdu& pdu, const SnmpTarget& target) {
    const int result = send(session, request, pdu, target);
    if (result != snmp::Ok) return result;
    constexpr int noSuchName = 2;
    const auto ended = [](const Vb& vb) { return vb.get_syntax() == SnmpSyntax::EndOfMibView; };
    return std::any_of(pdu.begin(), pdu.end(), ended) ? noSuchName : pdu.get_error_status();
}

} // namespace

PPSnmp::PPSnmp(int& status) : m_snmp(status) {}

int PPSnmp::get(Pdu& pdu, const SnmpTarget& target) { return send(m_snmp, &Snmp::get, pdu, target); }
int PPSnmp::get_checked(Pdu& pdu, const SnmpTarget& target) { return sendChecked(m_snmp, &Snmp::get, pdu, target); }
int PPSnmp::get_next(Pdu& pdu, const SnmpTarget& target) { return sendChecked(m_snmp, &Snmp::get_next, pdu, target); }
int PPSnmp::set(Pdu& pdu, const SnmpTarget& target) { return sendChecked(m_snmp, &Snmp::set, pdu, target); }
