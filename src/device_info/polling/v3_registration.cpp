/*
 * Registers SNMPv3 users for the engines of devices and removes them again. Registration discovers
 * the engine ID, then adds the user with the decrypted passwords. Two maps link devices and
 * engines in both directions, and a set holds the devices whose user was added; all three are
 * guarded by m_registrationMutex, which isn't held during discovery. A reset removes the old
 * engine and then registers the device from scratch.
 */
#include "common/result_codes.h"
#include "device_info/polling/device_mgmt.h"
#include "pm_common/failure.h"
#include "snmp/v3.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <algorithm>

using std::to_string;

namespace {

// The result is empty if no session could be opened or no engine was found. registerV3User()
// reports both as rc::DeviceTimeout.
OctetStr discoverEngineId(const UdpAddress& address) {
    int status = snmp::Failed;
    Snmp session(status);
    OctetStr engineId;
    if (status == snmp::Ok)
        ZARVOGetEngineID(address, engineId, session);
    else
        LogProcess::Info("SnmpSession::SNMP++ Session Init Fail!");
    return engineId;
}

bool usesV3(const StDeviceInfo& device) {
    return !device.bIsProxyCollector && device.pTarget && device.pTarget->get_version() == version3;
}

AutoPassword plainText(const std::string& stored) {
    std::string plain;
    // If decryption fails, the stored text itself is used as the password.
    return AutoPassword(CPMSCommonFunctions::decryptPassword(stored, plain) == 0 ? std::move(plain) : stored);
}

} // namespace

bool CPMSnmpDeviceMgmt::needsV3Registration(const StDeviceInfo& device) {
    if (!usesV3(device)) return false;
    const OctetStr last = snmp::lastEngineAt(device.pTarget->get_address());
    const std::lock_guard lock(m_registrationMutex);
    if (!m_lstV3RegisteredDev.contains(device.ulDevId)) return true;
    const auto known = m_mapDevEngineID.find(device.ulDevId);
    // A registered device is registered again if its address last answered with a different
    // engine: registered for A and last seen as B gives true. If no engine was seen there, the
    // registration is kept.
    return !last.empty() && known != m_mapDevEngineID.end() && known->second != last; // it has been replaced
}

u32 CPMSnmpDeviceMgmt::handleV3Registration(const StDeviceInfo* device) {
    if (!device || !needsV3Registration(*device)) return rc::Ok;
    return registerV3User(*device, discoverEngineId(device->pTarget->get_address()));
}

// Registers the device's user for the discovered engine. Returns rc::DeviceTimeout if there is none.
Result CPMSnmpDeviceMgmt::registerV3User(const StDeviceInfo& device, const OctetStr& engineId) {
    const std::string id = to_string(device.ulDevId);
    if (engineId.empty()) {
        LogProcess::Error(rc::V3UserFailed, "Failed to Discover SNMPV3 engineid for Device:" + id);
        return rc::DeviceTimeout;
    }
    LogProcess::Info("After discovery, Device ID - " + id + ", Engine ID - " + printable(engineId));
    {
        const std::lock_guard lock(m_registrationMutex);
        m_mapDevEngineID[device.ulDevId] = engineId;
        // An existing owner is left in place at first, so that a duplicate engine ID can be
        // reported before the newest device takes it over. If the engine belongs to device 7 and
        // device 9 registers, 7 is logged and 9 is stored.
        u32& owner = m_mapEngineIDDev.try_emplace(engineId, device.ulDevId).first->second;
        if (owner != device.ulDevId)
            LogProcess::Warn("SNMP :: Issue - Engine ID already registerd for " + to_string(owner));
        owner = device.ulDevId;
    }
    const stDevSNMPPara& para = device.stSnmpPara;
    LogProcess::Warn("SNMP :: Register SNMPV3 Device : " + id + " engineid : " + printable(engineId) +
                     " strUserName : " + para.strUserName + " auth : " + to_string(para.usAuthProtocal) +
                     "--  priv : " + to_string(para.usPrivProto) + "--");
    constexpr u16 none = 1; // records without a protocol have 0
    // The lower bound turns protocol 0 into 1 and leaves larger numbers as they are.
    const int code = ZARVOSnmpv3AddUser(engineId, para.strUserName, std::max(none, para.usAuthProtocal),
                                        plainText(para.strAuthPwd).text(), std::max(none, para.usPrivProto),
                                        plainText(para.strPrivPwd).text(), device.pTarget->get_address());
    if (code != SNMPv3_USM_OK) {
        failure(u32(code), "Failed to Register SNMPV3 for Device:" + id);
        return rc::V3UserFailed;
    }
    LogProcess::Info("Success register SNMPV3 Paras for Device ID - " + id + ", Engine ID - " + printable(engineId));
    const std::lock_guard lock(m_registrationMutex);
    // The device is only listed once its user exists. After a failed first registration it is
    // still missing here, so the next poll tries again.
    m_lstV3RegisteredDev.insert(device.ulDevId);
    return rc::Ok;
}

int CPMSnmpDeviceMgmt::removeSnmpv3RegInfo(const StDeviceInfo* device, bool asksDevice) {
    if (!device) return 0;
    const u32 devId = device->ulDevId;
    OctetStr engineId;
    {
        const std::lock_guard lock(m_registrationMutex);
        m_lstV3RegisteredDev.erase(devId);
        if (const auto known = m_mapDevEngineID.extract(devId)) engineId = known.mapped();
    }
    // If no engine was recorded, the device itself can be asked, so that an engine known only to
    // the SNMP library is removed too. Callers that must not wait for the network pass false.
    if (engineId.empty() && asksDevice && usesV3(*device)) engineId = discoverEngineId(device->pTarget->get_address());
    int result = 0;
    if (!engineId.empty()) {
        LogProcess::Warn("SNMP :: Remove SNMPV3 registration Device : " + to_string(devId) +
                         " engineid : " + printable(engineId));
        result = v3MP::instance()->remove_engine_id(engineId);
        const std::lock_guard lock(m_registrationMutex);
        m_mapEngineIDDev.erase(engineId);
    }
    // This is also reached if no engine was found. Callers that want to keep a state must store it
    // after this call.
    removeDevPollingStatus(devId);
    return result;
}

u32 CPMSnmpDeviceMgmt::resetV3Registration(const StDeviceInfo& device) {
    const std::string id = to_string(device.ulDevId);
    // The removal has to come first: while the device is still listed with its current engine,
    // handleV3Registration() would return rc::Ok without doing anything. A failed removal is
    // reported as a time-out, which the synchronous poll takes as offline.
    if (const int code = removeSnmpv3RegInfo(&device); code != SNMPv3_MP_OK) {
        failure(u32(code), "Resetting USM EngineID Failed, Device ID:" + id);
        return rc::DeviceTimeout;
    }
    LogProcess::Warn("Resetting USM EngineID Success, Device ID:" + id);
    const u32 code = handleV3Registration(&device);
    LogProcess::Warn((code == rc::Ok ? "Device is online and V3 User added successfully, Device ID:"
                                     : "Failed to add V3 User, Device ID:") +
                     id);
    return code;
}
