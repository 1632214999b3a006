/*
 * Polls devices by requesting their sysObjectID and stores each result as online or offline. The
 * synchronous method waits for one device. The asynchronous one starts requests for many on a
 * shared session: startPoll registers SNMPv3 users first, sendPoll sends the request and
 * handleSnmpCallback stores the result. m_nPendingReq is raised before each request and lowered by
 * its callback or by checkSent, so the session must live until it is zero. SNMPv3 devices that are
 * silent or send reports are passed to CDeviceTimeOutHandler.
 */
#include "common/result_codes.h"
#include "device_info/polling/device_mgmt.h"
#include "device_info/polling/poll_snmp.h"
#include "device_info/polling/polled_devices.h"
#include "device_info/polling/time_out_handler.h"
#include "pm_common/confidential.h"
#include "pm_common/snmp_requests.h"
#include "snmp/v3.h"
#include "tracelog/tracelog.h"
#include "zarvo_cipher/zarvo_cipher.h"

using namespace std::chrono_literals;
using std::to_string;

namespace {

u32 findDevice(const PolledDevices& devices, u32 devId, DevicePtr& device) {
    const u32 code = devices.getDevSNMPInfoByDevID(devId, device);
    if (code != rc::Ok) LogProcess::Warn("Get device info failed, when polling device, Device ID:" + to_string(devId));
    return code;
}

Pdu createDevPollPdu(const StDeviceInfo& device) {
    static const Oid sysObjectId("1.3.6.1.2.1.1.2.0");
    Pdu pdu;
    pdu += Vb(sysObjectId);
    CPMSCommonFunctions::SetSecParamToPdu(&device, pdu, nullptr);
    return pdu;
}

void decryptCommunity(SnmpTarget& target) {
    if (target.get_readcommunity().empty()) LogProcess::Warn("octGetCommunity.get_printable is null");
    std::string community;
    // This works on the copy made by pollTarget(), so the shared record keeps the stored form. If
    // decryption fails, the copy keeps it too.
    if (const int code = CPMSCommonFunctions::decryptPassword(target.get_readcommunity(), community))
        LogProcess::Error(u32(code), "GetCommunity decrypt failed.");
    else
        target.set_readcommunity(community);
    CPMSCommonFunctions::hideCharacters(community);
}

void checkSent(int result, CPollSnmp& session, const StDeviceInfo& device) {
    if (result == snmp::Ok) return;
    --session.m_nPendingReq; // the callback won't be called
    LogProcess::Warn("failed to snmp get device status, Device ID:" + to_string(device.ulDevId));
    if (device.pTarget->get_version() == version3) // its user may be registered for an engine that no longer exists
        CDeviceTimeOutHandler::getInstance()->addTimeOutDevice(device.ulDevId);
}

} // namespace

SnmpTarget CPMSnmpDeviceMgmt::pollTarget(const StDeviceInfo& device) const {
    SnmpTarget target = *device.pTarget;
    // SNMP++ counts time-outs in hundredths of a second: 3 seconds become 300. With one retry, a
    // silent device is given up after two attempts, about 6 seconds.
    target.set_timeout(m_usPollTimeoutSecond * 100);
    target.set_retry(m_usPollRetryTimes);
    if (target.get_version() != version3) decryptCommunity(target);
    return target;
}

// Blocks until the device has answered or timed out. Errors are only returned if there is no
// session or no device record; an offline device also yields rc::Ok, because the result is the
// stored state.
u32 CPMSnmpDeviceMgmt::syncPollDevStatusAndUpdateMemory(u32 devId) {
    const auto session = CPollSnmp::open();
    if (!session) return rc::Failed;
    DevicePtr device;
    if (const u32 code = findDevice(PolledDevices({devId}), devId, device)) return code;

    bool online = true; // assumed for devices that are only reachable over the NE channel
    if (!CPMSCommonFunctions::isBehindNeChannel(*device)) {
        Pdu pdu = createDevPollPdu(*device);
        const u32 registered = handleV3Registration(device.get());
        // If the engine didn't respond, the poll is skipped and counts as a time-out, which saves
        // waiting for another one. After other registration errors the device is still polled,
        // since even an error in reply shows that it is there.
        const bool hasEngine = registered != rc::DeviceTimeout;
        const int result = hasEngine ? session->get(pdu, pollTarget(*device)) : snmp::Timeout;
        online = result != snmp::Timeout;
        LogProcess::Debug((online ? "Device Polling Status: Device is online, Device ID:"
                                  : "Device Polling Status: Device is offline, Device ID:") +
                          to_string(devId));
        const bool isStranger = registered == rc::Ok && result == snmp::Failed; // the engine doesn't have our user
        // A silent device, an unknown user or a report can mean that the engine has changed, so
        // the device is registered again and the outcome decides its state. This is left out if
        // discovery has just failed.
        if (device->pTarget->get_version() == version3 && hasEngine &&
            (!online || isStranger || pdu.get_type() == Pdu::Report))
            online = resetV3Registration(*device) == rc::Ok;
    }
    // This must come last, because resetV3Registration() also calls removeDevPollingStatus() for
    // the device.
    addDevPollingStatus(devId, online ? DEV_POLL_STATUS_ONLINE : DEV_POLL_STATUS_OFFLINE);
    return rc::Ok;
}

// On return, polls may still be in progress. The caller has to go on processing the session's
// events until m_nPendingReq is zero.
void CPMSnmpDeviceMgmt::asyncPollDevStatus(CPollSnmp& session, const std::list<u32>& devIds) {
    const PolledDevices devices(devIds);
    for (const u32 devId : devIds) {
        DevicePtr device;
        if (findDevice(devices, devId, device) != rc::Ok) continue;
        if (CPMSCommonFunctions::isBehindNeChannel(*device))
            addDevPollingStatus(devId, DEV_POLL_STATUS_ONLINE);
        else
            startPoll(session, device);
        // Answers must be read in between, because the socket's buffer is small.
        while (session.SNMPProcessEvents(0ms) > 0)
            ;
    }
}

// SNMPv3 devices are registered first. If they don't respond, this doesn't delay others.
void CPMSnmpDeviceMgmt::startPoll(CPollSnmp& session, const DevicePtr& device) {
    if (!needsV3Registration(*device)) return sendPoll(session, device);
    // The record is captured as a shared pointer because the callback can run after
    // asyncPollDevStatus() has destroyed its PolledDevices. The session is captured by reference
    // and must outlive the request.
    const auto found = [this, &session, device](const OctetStr& engineId) {
        --session.m_nPendingReq;
        // A user that couldn't be added doesn't prevent the poll, as in the synchronous method.
        // Only a device without an engine is stored as offline at this point.
        if (registerV3User(*device, engineId) != rc::DeviceTimeout)
            sendPoll(session, device);
        else
            addDevPollingStatus(device->ulDevId, DEV_POLL_STATUS_OFFLINE);
    };
    ++session.m_nPendingReq;
    checkSent(ZARVOGetEngineID(device->pTarget->get_address(), session, found), session, *device);
}

void CPMSnmpDeviceMgmt::sendPoll(CPollSnmp& session, const DevicePtr& device) {
    const auto done = [this, &session, device](int reason, Snmp&, const Pdu& answer, const SnmpTarget&) {
        --session.m_nPendingReq;
        handleSnmpCallback(session, reason, answer, device);
    };
    ++session.m_nPendingReq;
    checkSent(session.get(createDevPollPdu(*device), pollTarget(*device), done), session, *device);
}

// The device's clock may have been set back. If it really is silent, its registration is kept: otherwise each request
// to it would first wait for a new one.
void CPMSnmpDeviceMgmt::registerAndPollAgain(CPollSnmp& session, const DevicePtr& device) {
    const auto found = [this, &session, device](const OctetStr& engineId) {
        --session.m_nPendingReq;
        // The device is still silent. It stays offline, as handleSnmpCallback() has already
        // stored.
        if (engineId.empty()) return;
        // Passing false avoids a blocking discovery inside the callback. The stored state is
        // removed as well, so it is set to offline next; handleSnmpCallback() only comes back here
        // for a device that was online.
        removeSnmpv3RegInfo(device.get(), false);
        addDevPollingStatus(device->ulDevId, DEV_POLL_STATUS_OFFLINE); // so that this is only done once
        startPoll(session, device);
    };
    ++session.m_nPendingReq;
    checkSent(ZARVOGetEngineID(device->pTarget->get_address(), session, found), session, *device);
}

void CPMSnmpDeviceMgmt::handleSnmpCallback(CPollSnmp& session, int reason, const Pdu& answer, const DevicePtr& device) {
    const u32 devId = device->ulDevId;
    const std::string id = to_string(devId);
    const bool online = reason != snmp::Timeout, isV3 = device->pTarget->get_version() == version3;
    LogProcess::Debug(
        (online ? "Device Polling: Device is online, Device ID:" : "Device Polling: Device is offline, Device ID:") +
        id);
    // This must be read before the new state is stored, because polling again depends on the
    // change from online to offline.
    const bool wasOnline = getDevPollingStatus(devId, false) == DEV_POLL_STATUS_ONLINE;
    addDevPollingStatus(devId, online ? DEV_POLL_STATUS_ONLINE : DEV_POLL_STATUS_OFFLINE);
    // Other SNMP versions are finished here, even after a time-out. SNMPv3 devices go on unless
    // they gave a regular answer: a time-out, a report or another failure may come from an
    // outdated registration.
    if (!isV3 || (reason == snmp::Answered && answer.get_type() != Pdu::Report)) return;
    if (!online && wasOnline && session.m_registersSilent) return registerAndPollAgain(session, device);
    LogProcess::Warn((online ? "Report received for V3 device, sending to reset. Device ID:"
                             : "Device is offline, sending to reset. Device ID:") +
                     id);
    CDeviceTimeOutHandler::getInstance()->addTimeOutDevice(devId);
}
