#include "ipfpm_config/mib/snmp_sessions.h"

#include "device_info/polling/device_mgmt.h"
#include "device_info/snmp_target.h"
#include "pm_common/confidential.h"
#include "pm_common/snmp_requests.h"
#include "snmp/pp_snmp.h"
#include "snmp/v3.h"
#include "snmp_qx_transport/snmp_over_qx.h"
#include "tracelog/tracelog.h"
#include "zarvo_taskmgr/process.h"

#include <mutex>

namespace {

// The file, in the process's working directory, has a counter for each engine; without its id, for each address.
void countBoot(const std::string& engine) {
    const std::string file = "snmpv3_boot_counter";
    constexpr int noFile = -2; // neither this nor a missing entry is an error
    static std::mutex lock;
    const std::lock_guard guard(lock);
    unsigned boots = 0;
    if (getBootCounter(file, engine, boots) < noFile)
        LogProcess::Info("SetupParams::Error loading snmpEngineBoots counter!");
    if (saveBootCounter(file, engine, boots + 1) != 0)
        LogProcess::Info("SetupParams::Error saving snmpEngineBoots counter!");
}

// With these results, the device may have a new engine or user, or its clock may have been set back.
bool asksForRegistration(int result) {
    constexpr int firstReport = 0x39000A03, lastReport = 0x39000A08;
    return result == snmp::Failed || result == snmp::Timeout || (result >= firstReport && result <= lastReport);
}

void logBindings(const char* what, const Pdu& pdu) {
    if (!LogProcess::isInfoEnabled()) return;
    LogProcess::Info(what);
    for (const Vb& binding : pdu) LogProcess::Info(binding.get_printable_oid() + " " + valueForLog(binding));
}

} // namespace

std::string valueForLog(const Vb& binding) {
    std::string value = binding.get_printable_value();
    if (binding.get_syntax() == SnmpSyntax::Octets) CPMSCommonFunctions::hideCharacters(value);
    return value;
}

// ---- over UDP

SnmpSession::SnmpSession(const stIPFPMDevInfo& device) : m_device(device) {
    if (device.hasShortTimeout) m_device.stSnmpPara.usTimeout = 1;
    m_device.pTarget =
        std::make_shared<const SnmpTarget>(makeSnmpTarget(m_device.stSnmpPara, m_device.strDeviceIpAddress));
}

int SnmpSession::GetNodes(Pdu& pdu) { return exchange(pdu, &PPSnmp::get_checked); }
int SnmpSession::SetNodes(Pdu& pdu) { return exchange(pdu, &PPSnmp::set); }

int SnmpSession::SetupParams(Pdu& pdu) {
    if (m_device.stSnmpPara.iVersion != version3) return snmp::Ok;
    const std::string& engineId = m_device.stSnmpPara.engineId;
    countBoot(engineId.empty() ? m_device.strDeviceIpAddress : engineId);
    CPMSCommonFunctions::SetSecParamToPdu(&m_device, pdu, nullptr);
    return static_cast<int>(CPMSnmpDeviceMgmt::getInstance()->handleV3Registration(&m_device));
}

int SnmpSession::exchange(Pdu& pdu, int (PPSnmp::*request)(Pdu&, const SnmpTarget&)) {
    if (const int code = SetupParams(pdu)) return code;
    int result = snmp::Ok;
    PPSnmp session(result);
    if (result != snmp::Ok) {
        LogProcess::Info("SnmpSession::SNMP++ Session Init Fail!");
        return result;
    }
    const Pdu sent = pdu; // any response replaces the PDU, even a report
    result = (session.*request)(pdu, *m_device.pTarget);
    if (m_device.stSnmpPara.iVersion == version3 && asksForRegistration(result) &&
        CPMSnmpDeviceMgmt::getInstance()->resetV3Registration(m_device) == 0) {
        pdu = sent;
        result = (session.*request)(pdu, *m_device.pTarget);
    }
    return result;
}

// ---- over the NE channel

int SnmpSessionOverQx::GetNodes(Pdu& pdu) {
    return exchange(pdu, &SnmpOverQx::get, CPMSCommonFunctions::getSnmpOverQxTarget());
}

int SnmpSessionOverQx::SetNodes(Pdu& pdu) {
    constexpr int tenMinutes = 60000; // in hundredths of a second
    SnmpTarget target = CPMSCommonFunctions::getSnmpOverQxTarget();
    if (m_device.hasShortTimeout || ZarvoIsExit()) return SnmpOverQx(m_device.ulDevId).tell(pdu, target);
    target.set_timeout(tenMinutes);
    return exchange(pdu, &SnmpOverQx::set, target);
}

int SnmpSessionOverQx::exchange(Pdu& pdu, int (SnmpOverQx::*request)(Pdu&, const SnmpTarget&),
                                const SnmpTarget& target) {
    logBindings("send PDU:", pdu);
    SnmpOverQx manager(m_device.ulDevId);
    const int result = (manager.*request)(pdu, target);
    logBindings("recevied PDU:", pdu);
    return result;
}
