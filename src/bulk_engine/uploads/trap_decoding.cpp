#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/uploads/CCommonFunctions.h"
#include "device_info/polling/device_mgmt.h"
#include "loggers/pms_logger.h"
#include "messages/topology.h"
#include "pm_common/failure.h"
#include "snmp/message.h"

namespace {

// Devices are identified by their engine ids. If a device has a new engine, it is queried for the id.
u32 unloadWithKeys(const SnmpMessage& message, u32 devId, Pdu& pdu) {
    DevicePtr device;
    if (const u32 code = CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device); code != rc::Ok || !device) {
        LogProcess::Warn("GetSnmpV3Para failed!");
        return code != rc::Ok ? code : rc::Failed;
    }
    CDeviceInfoMgr::getInstance()->handleSNMPV3DeviceRegistration(*device);
    OctetStr engineId, user;
    if (const int code = message.unloadv3(pdu, engineId, user)) {
        LogProcess::Warn("Unloadv3 failed from TOPO Info! iStatus=" + std::to_string(code));
        if (CPMSnmpDeviceMgmt::getInstance()->resetV3Registration(*device) != 0) {
            LogProcess::Warn("Fail to get engineID from device. Device ID: " + std::to_string(devId));
            return rc::Failed;
        }
        if (const int again = message.unloadv3(pdu, engineId, user)) {
            LogProcess::Warn("Unloadv3 failed from Device Info! iStatus=" + std::to_string(again) +
                             ", engine_id: " + printable(engineId) + ", sec_name: " + printable(user));
            return rc::Failed;
        }
    }
    // There is one binding more than in other versions: the specific trap type.
    constexpr int typeAt = 2;
    int specificType = 0;
    if (const int code = pdu.get_vb(typeAt).get_value(specificType)) {
        LogProcess::Warn("oTrapPdu.get_vb(2).get_value(iSpecificType) failed! iRet=" + std::to_string(code));
        return static_cast<u32>(code);
    }
    pdu.delete_vb(typeAt);
    return rc::Ok;
}

} // namespace

u32 CCommonFunctions::UnLoadTrap(const AsnSendTrapStrc& trap, Pdu& pdu) {
    pdu.clear();
    SnmpMessage message;
    if (const int code = message.load(trap.strTrapPdu)) {
        LogProcess::Warn("Fail to load Pdu from Trap message. ErrorCode is: " + std::to_string(code));
        return static_cast<u32>(code);
    }
    const u32 devId = trap.ulDevID.asUnsigned();
    if (CCollectTaskInfo::getInstance()->getCollectionsOfDevice(devId).empty()) {
        LogProcess::Warn("PMS has got trap from other device ID");
        return rc::Ok;
    }
    if (message.is_v3_msg()) return unloadWithKeys(message, devId, pdu);

    LogProcess::Warn("Trap received for Device ID: ulDevID=" + std::to_string(devId));
    OctetStr community;
    snmp_version version = version1;
    if (const int code = message.unload(pdu, community, version); code != 0 || !pdu.valid()) {
        LogProcess::Warn("Invalid PDU for Bulk File Trap message from fault failed, errorCode is: " +
                         std::to_string(code));
        return rc::Failed;
    }
    return rc::Ok;
}
