#include "adapter_registry/CDevTable.h"

#include "device_info/polling/device_mgmt.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"

namespace {

// Returns the system's code for the result of a SET.
u32 mapped(int result, const StDeviceInfo* device, const LocationInfo& place = std::source_location::current()) {
    if (result == 0) return rc::Ok;
    const u32 code = CPMSCommonFunctions::getSNMPErrorCode(result);
    if (code == rc::SnmpFailed)
        CPMSLogger::writeLog({EnLogLevel::Error, code, place}, "Call Func Failed, iDevType: %d, DevErrCode: %d",
                             device ? device->usDevTypeID : 0, result);
    else
        LogProcess::Warn("Set operation failed in CDevTable::updateStatus Reason : " + getErrorMsg(code), place);
    return code;
}

} // namespace

CDevTable::CDevTable(PPSnmp& session, DevicePtr device, CollectTaskPtr task)
    : m_pSnmp(session),
      m_pStSnmpDeviceInfo(std::move(device)),
      m_pstColTask(std::move(task)) {}

int CDevTable::exchange(Pdu& pdu, int type) {
    if (!m_pStSnmpDeviceInfo || !m_pStSnmpDeviceInfo->pTarget) return snmp::Failed;
    const SnmpTarget& target = *m_pStSnmpDeviceInfo->pTarget;
    const auto ask = [&] {
        return type == Pdu::Set       ? m_pSnmp.set(pdu, target)
               : type == Pdu::GetNext ? m_pSnmp.get_next(pdu, target)
                                      : m_pSnmp.get_checked(pdu, target);
    };
    CPMSCommonFunctions::SetSecParamToPdu(m_pStSnmpDeviceInfo.get(), pdu, nullptr);
    if (target.get_version() != version3) return ask();

    const Pdu request = pdu;
    const int result = ask();
    const bool hasOtherEngine = result == static_cast<int>(rc::V3UnknownEngine) || result == snmp::Failed;
    if (!hasOtherEngine || CPMSnmpDeviceMgmt::getInstance()->resetV3Registration(*m_pStSnmpDeviceInfo) != rc::Ok)
        return result;
    pdu = request; // which the new engine has not seen yet
    return ask();
}

int CDevTable::send(Pdu& sent) {
    sent = std::exchange(m_vbList, {});
    return exchange(sent, Pdu::Set);
}

u32 CDevTable::write() {
    Pdu sent;
    return mapped(send(sent), m_pStSnmpDeviceInfo.get());
}

int CDevTable::read(std::string_view oid, int& value) {
    Pdu pdu;
    pdu += Vb(Oid(oid));
    const int result = exchange(pdu, Pdu::Get);
    if (result == snmp::Timeout) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Time out happened for device id:%u", m_pStSnmpDeviceInfo->ulDevId);
        if (const auto& target = m_pStSnmpDeviceInfo->pTarget;
            target && target->get_version() == version3 &&
            !CPMSCommonFunctions::isBehindNeChannel(*m_pStSnmpDeviceInfo))
            CPMSnmpDeviceMgmt::getInstance()->resetV3Registration(*m_pStSnmpDeviceInfo);
    }
    if (result != 0) {
        failure(static_cast<u32>(result), "Get operation failed in CDevTable::read");
        return result;
    }
    // "No such object" comes as a value too.
    return pdu.get_vb(0).get_value(value) == 0 ? 0 : static_cast<int>(rc::NoValue);
}

u32 CDevTable::updateStatus(std::string_view column, int index, int value) {
    Pdu pdu;
    pdu += Vb(Oid(std::string(column) + '.' + std::to_string(index)), std::int32_t(value));
    return mapped(exchange(pdu, Pdu::Set), m_pStSnmpDeviceInfo.get());
}
