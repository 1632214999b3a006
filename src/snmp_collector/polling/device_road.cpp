/*
 * Sends requests to a device either through an SNMP session or over the NE channel, as decided
 * once in the constructor. Both ways deliver the answer through the same callback with the same
 * timeout reason, so callers needn't know which one was used. resultOf then reduces reason and
 * answer to one code.
 */
#include "snmp_collector/polling/device_road.h"

#include "loggers/device_info_logger.h"
#include "pm_common/lsvs.h"
#include "pm_common/snmp_requests.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_qx_transport/snmp_over_qx.h"

// `device` must be initialized first, because overNeChannel is calculated from it.
DeviceRoad::DeviceRoad(DevicePtr to, u32 indiGroupId, std::string virtualSystem)
    : device(std::move(to)),
      context(std::move(virtualSystem)),
      overNeChannel(CPMSCommonFunctions::isBehindNeChannel(*device, indiGroupId)) {
    // The target is a copy, so a caller can change its timeout and retries without affecting the
    // device record.
    if (overNeChannel)
        target = CDataCollectionCommonFunctions::getSnmpOverQxTarget();
    else if (device->pTarget)
        target = *device->pTarget;
}

int DeviceRoad::get(CPPSnmp& session, const Pdu& pdu, const SnmpTarget& to, Answered answered) const {
    constexpr std::size_t longestPdu = 1400; // number of bytes that fit into one Ethernet frame
    // A packet that is too long is logged but still sent.
    if (const std::size_t length = pdu.get_asn1_length(); length > longestPdu)
        CPMSLogger::writeLog({EnLogLevel::Info}, "The Pdu Length is %zu, Please Change the configuration", length);
    // The NE channel has its own reason for timeouts, which is translated here. The virtual system
    // is passed to the direct session alone.
    const int result =
        overNeChannel ? SnmpOverQx(device->ulDevId)
                            .get(pdu, to,
                                 [answered = std::move(answered)](int reason, const Pdu& answer) {
                                     answered(reason == SnmpOverQx::TimeoutReason ? snmp::Timeout : reason, answer);
                                 })
                      : session.get(
                            pdu, to,
                            [answered = std::move(answered)](int reason, Snmp&, const Pdu& answer, const SnmpTarget&) {
                                answered(reason, answer);
                            },
                            context);
    // The packet was not sent. The caller gets the code and must handle it.
    if (result != snmp::Ok)
        CDeviceInfoLogger::logDeviceOperInfo(device.get(), {pdu}, rc::RequestNotSent, EnLogLevel::Info);
    return result;
}

// `target` must have a value. Timeout and retries are taken over, so discovery waits as long as an
// ordinary request.
UTarget DeviceRoad::withoutUser() const {
    UTarget plain(target->get_address());
    plain.set_timeout(target->get_timeout());
    plain.set_retry(target->get_retry());
    return plain;
}

Pdu DeviceRoad::asking(const std::vector<std::string>& objects) const {
    Pdu pdu;
    for (const std::string& object : objects) pdu += Vb(Oid(object));
    // Requests over the NE channel go out without these security parameters.
    if (!overNeChannel) CPMSCommonFunctions::SetSecParamToPdu(device.get(), pdu, nullptr);
    return pdu;
}

int resultOf(int reason, const Pdu& answer) {
    if (reason != snmp::Answered) return reason;
    // An SNMPv3 report describes its error by the object it contains, not by the error status, so
    // it needs its own conversion.
    return answer.get_type() == Pdu::Report ? snmp::reportCode(answer) : answer.get_error_status();
}

std::string virtualSystemOf(u32 indiGroupId, u32 devId, const std::string& resId) {
    std::string context;
    // The result of the lookup isn't needed: without a match the context stays empty, which means
    // none.
    CHandleLSVSFeature::Instance()->isResHaveLSVSFeatureInMem({indiGroupId, devId, resId}, context);
    return context;
}
