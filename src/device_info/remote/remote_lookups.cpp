#include "device_info/remote/remote_lookups.h"

#include "common/result_codes.h"
#include "device_info/device_batches.h"
#include "messages/commands.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/inventory.h"
#include "pm_common/messages.h"

#include <algorithm>

using namespace std::chrono_literals;
using q_PMS_Collector_Server::AsnlstRemoteDevAllInfo;
using std::to_string;
using Ids = std::list<u32>;

namespace {

constexpr CProcID kPmServer{3010, 0};

// A record has about 800 bytes, and an answer must be smaller than 100,000 bytes.
constexpr std::size_t kBatch = 50;

std::string failedIn(const LocationInfo& place) {
    return "failed in CRemoteCommonInterfaces::" + place.getMethodName() + "()";
}

u32 notServed(const LocationInfo& place = std::source_location::current()) {
    LogProcess::Info(place.getMethodName() + " is not supported by the remote interface", place);
    return rc::Ok;
}

} // namespace

// ---- records

bool CRemoteCommonInterfaces::DevInfoIsThere(const Ids& devIds, Devices& found, Ids& missing) const {
    std::lock_guard lock(m_lock);
    for (const u32 devId : devIds) {
        if (const auto device = m_devices.find(devId); device != m_devices.end())
            found.insert(*device);
        else
            missing.push_back(devId);
    }
    return missing.empty();
}

void CRemoteCommonInterfaces::InsertDevInfoToMem(const Devices& devices, u32 forgotten) {
    std::lock_guard lock(m_lock);
    if (forgotten != m_forgotten) return;
    for (const auto& [devId, device] : devices) m_devices[devId] = device;
}

u32 CRemoteCommonInterfaces::GetDevInfoFromPMsServer(const qcommon::QAsnNEIDList& devIds, Devices& found) {
    const u32 forgotten = [&] {
        std::lock_guard lock(m_lock);
        return m_forgotten;
    }();
    std::string body;
    if (!AsnEncode(devIds, body)) {
        LogProcess::Warn("Encode Failed,  Function: GetDevInfoFromPMsServer(), ASN Define: QAsnNEIDList");
        return rc::EncodeFailed;
    }
    CmdMSG request(cmd::GetRemoteDevices, kPmServer, std::move(body));
    request.header.dstTaskMgrId = 2;
    std::unique_ptr<CmdMSG> answer;
    const bool isSent = CPMSCommunicator::getInstance()->askNeighbour(std::move(request), answer, 30s);
    if (!answer) {
        CPMSCommonFunctions::noteInventoryOutage();
        return failure(rc::NoServerAnswer, isSent ? "get Dev all info failed.ASN Define: AsnlstRemoteDevAllInfo"
                                                  : "Failed to send message in GetDevInfoFromPMsServer.");
    }
    AsnlstRemoteDevAllInfo records;
    if (!AsnDecode(records, answer->body)) {
        LogProcess::Warn("Decode Failed,  Function: GetDevInfoFromPMsServer(), ASN Define: AsnlstRemoteDevAllInfo");
        return rc::EncodeFailed;
    }
    Devices devices;
    for (const auto& record : records)
        devices[record.nDevID.asUnsigned()] = std::make_shared<const StRemoteDevAllInfo>(ParseDevAllInfoAsn(record));
    InsertDevInfoToMem(devices, forgotten);
    found.merge(devices);
    if (std::ranges::all_of(devIds, [&](const AsnInt& id) { return found.contains(id.asUnsigned()); })) return rc::Ok;
    return failure(rc::EmptyServerAnswer, "there isn't respose asn from PMS Server.ASN Define: AsnlstRemoteDevAllInfo");
}

u32 CRemoteCommonInterfaces::GetDevInfoFromAnyWhere(const Ids& devIds, Devices& found) {
    Ids missing;
    if (DevInfoIsThere(devIds, found, missing)) return rc::Ok;
    missing.sort();
    missing.unique();
    u32 result = rc::Ok;
    inBatches(missing, kBatch, [&](const auto& batch) {
        const u32 code = GetDevInfoFromPMsServer(batch, found);
        if (code != rc::Ok) result = code;
        return code == rc::NoServerAnswer ? code : rc::Ok; // the other requests would wait just as long
    });
    return result;
}

void CRemoteCommonInterfaces::forgetDevice(u32 devId) {
    std::lock_guard lock(m_lock);
    m_devices.erase(devId);
    ++m_forgotten;
}

void CRemoteCommonInterfaces::leaveOutUnknown(Ids& devIds) {
    Devices found;
    GetDevInfoFromAnyWhere(devIds, found);
    devIds.remove_if([&](u32 devId) { return !found.contains(devId); });
}

// ---- lookups by device id

template <class Read>
u32 CRemoteCommonInterfaces::askForOne(u32 devId, u32 otherwise, Read read, const LocationInfo& place) {
    Devices found;
    GetDevInfoFromAnyWhere({devId}, found);
    const auto device = found.find(devId);
    if (device == found.end()) return failure(otherwise, failedIn(place), place);
    read(*device->second);
    return rc::Ok;
}

// Stops at the first unknown device, after adding those before it.
template <class Add>
u32 CRemoteCommonInterfaces::askForAll(const Ids& devIds, u32 otherwise, Add add, const LocationInfo& place) {
    Devices found;
    const u32 code = GetDevInfoFromAnyWhere(devIds, found);
    for (const u32 devId : devIds) {
        const auto device = found.find(devId);
        if (device == found.end())
            return failure(otherwise,
                           "call GetDevInfoFromAnyWhere() " + failedIn(place) + ",DevID(" + to_string(devId) +
                               ") ErrCode(" + to_string(code) + ")",
                           place);
        add(*device->second);
    }
    return rc::Ok;
}

// Skips unknown devices. Fails if all are unknown.
template <class T, class Read> u32 CRemoteCommonInterfaces::askForKnown(const Ids& devIds, u32 otherwise,
                                                                        std::map<u32, T>& out, Read read,
                                                                        const LocationInfo& place) {
    Devices found;
    GetDevInfoFromAnyWhere(devIds, found);
    bool any = false;
    for (const u32 devId : devIds) {
        if (const auto device = found.find(devId); device != found.end()) {
            out[devId] = read(*device->second);
            any = true;
        } else
            LogProcess::Warn("failed in " + place.getMethodName() + ", Dev ID is : " + to_string(devId), place);
    }
    return any ? rc::Ok : failure(otherwise, place.getMethodName() + " all failed !", place);
}

template <class Fits> CRemoteCommonInterfaces::Device CRemoteCommonInterfaces::firstKnown(Fits fits) const {
    std::lock_guard lock(m_lock);
    const auto device = std::ranges::find_if(m_devices, [&](const auto& entry) { return fits(*entry.second); });
    return device == m_devices.end() ? nullptr : device->second;
}

u32 CRemoteCommonInterfaces::getDeviceInfoByDevID(u32 devId, structDeviceInfo& info) {
    return askForOne(devId, rc::UnknownDevice, [&](const auto& device) { info = device.oDevBasicInfo; });
}

u32 CRemoteCommonInterfaces::getDevName(u32 devId, std::string& name) {
    return askForOne(devId, rc::NoDeviceInfo, [&](const auto& device) { name = device.oDevBasicInfo.strDeviceName; });
}

u32 CRemoteCommonInterfaces::getDevIPByDevID(u32 devId, std::string& ip) {
    return askForOne(devId, rc::NoDeviceIp, [&](const auto& device) { ip = device.oDevBasicInfo.strDeviceIpAddress; });
}

u32 CRemoteCommonInterfaces::getMACAddrByDevID(u32 devId, std::string& mac) {
    return askForOne(devId, rc::Failed, [&](const auto& device) { mac = device.oDevProperty.strDevMACAddr; });
}

u32 CRemoteCommonInterfaces::getDevTypeIDByDevID(u32 devId, u16& devTypeId) {
    return askForOne(devId, rc::DeviceIdZero,
                     [&](const auto& device) { devTypeId = device.oDevBasicInfo.usDevTypeID; });
}

u32 CRemoteCommonInterfaces::getDevDetailVersionByDevID(u32 devId, std::string& detailVersion) {
    return askForOne(devId, rc::NoVersionName,
                     [&](const auto& device) { detailVersion = device.oDevBasicInfo.strDevDetailVersion; });
}

u32 CRemoteCommonInterfaces::getDevVersionName(u32 devId, std::string& versionName) {
    return askForOne(devId, rc::NoVersionName,
                     [&](const auto& device) { versionName = device.oDevBasicInfo.strDevVersion; });
}

u32 CRemoteCommonInterfaces::getDevProtocol(u16& protocol, u32 devId) {
    return askForOne(devId, rc::NoDeviceProtocol, [&](const auto& device) { protocol = device.nDevProtocol; });
}

u32 CRemoteCommonInterfaces::getNEZoneInfo(u32 devId, CZoneInfo& zone) {
    return askForOne(devId, rc::NoZone, [&](const auto& device) { zone = device.cZoneInfo; });
}

u32 CRemoteCommonInterfaces::getNEtimeFromUTC(u32 devId, const _ZARVOSDateTime& utc, _ZARVOSDateTime& ne) {
    CZoneInfo zone;
    if (const u32 code = getNEZoneInfo(devId, zone))
        return failure(code, "call getNEZoneInfo failed in CRemoteCommonInterfaces::getNEtimeFromUTC. for devID(" +
                                 to_string(devId) + ").");
    if (zone.StandardTimeToLocalTime(utc, ne)) return rc::Ok;
    return failure(rc::NoNeTime,
                   "call StandardTimeToLocalTime failed in CRemoteCommonInterfaces::getNEtimeFromUTC. for "
                   "devID(" +
                       to_string(devId) + ").");
}

u32 CRemoteCommonInterfaces::getUTCtimeFromNEtime(u32 devId, _ZARVOSDateTime& utc, const _ZARVOSDateTime& ne) {
    CZoneInfo zone;
    if (const u32 code = getNEZoneInfo(devId, zone))
        return failure(code, "call getNEZoneInfo failed in CRemoteCommonInterfaces::getUTCtimeFromNEtime. for devID(" +
                                 to_string(devId) + ").");
    if (zone.LocalTimeToStandardTime(ne, utc)) return rc::Ok;
    return failure(rc::NoUtcTime,
                   "call LocalTimeToStandardTime failed in CRemoteCommonInterfaces::getUTCtimeFromNEtime. "
                   "for devID(" +
                       to_string(devId) + ").");
}

// ---- lookups of many devices

u32 CRemoteCommonInterfaces::getDevProperty(const Ids& devIds, std::list<stDevProperty>& properties) {
    return askForAll(devIds, rc::NoDeviceProperty,
                     [&](const auto& device) { properties.push_back(device.oDevProperty); });
}

u32 CRemoteCommonInterfaces::getDevPropertyEx(const Ids& devIds, std::list<stDevPropertyEx>& properties) {
    return askForAll(devIds, rc::NoDeviceProperty,
                     [&](const auto& device) { properties.push_back({device.oDevProperty}); });
}

// Returns no engine ids: the server's may be old, and the SNMPv3 registration discovers them.
u32 CRemoteCommonInterfaces::getDevSNMPPara(const Ids& devIds, std::list<stDevSNMPPara>& paras) {
    Ids without;
    const u32 code = askForAll(devIds, rc::NoSnmpParameters, [&](const auto& device) {
        if (device.oDevSNMPPara.id == 0) return without.push_back(device.nDevID);
        paras.push_back(device.oDevSNMPPara);
        paras.back().engineId.clear();
    });
    for (const u32 devId : without) forgetDevice(devId); // it may get them later
    if (code != rc::Ok || without.empty() || !paras.empty()) return code;
    return failure(rc::NoSnmpParameters, "The PM server has no SNMP parameters of these devices");
}

u32 CRemoteCommonInterfaces::getDevIPByDevID(const Ids& devIds, std::map<u32, std::string>& ips) {
    return askForKnown(devIds, rc::NoDeviceIp, ips,
                       [](const auto& device) { return device.oDevBasicInfo.strDeviceIpAddress; });
}

u32 CRemoteCommonInterfaces::getDevName(const Ids& devIds, std::map<u32, std::string>& names) {
    return askForKnown(devIds, rc::NoDeviceInfo, names,
                       [](const auto& device) { return device.oDevBasicInfo.strDeviceName; });
}

u32 CRemoteCommonInterfaces::getNEZoneInfo(const Ids& devIds, std::map<u32, CZoneInfo>& zones) {
    zones.clear();
    return askForKnown(devIds, rc::NoZone, zones, [](const auto& device) { return device.cZoneInfo; });
}

u32 CRemoteCommonInterfaces::GetDeviceInfoByDevIDLst(const Ids& devIds, std::map<u32, structDeviceInfo>& infos) {
    return askForKnown(devIds, rc::UnknownDevice, infos, [](const auto& device) { return device.oDevBasicInfo; });
}

// ---- lookups among the devices in memory

u32 CRemoteCommonInterfaces::getDevIDByDevIP(u32& devId, const std::string& ip) {
    const Device device = firstKnown([&](const auto& d) { return d.oDevBasicInfo.strDeviceIpAddress == ip; });
    if (!device)
        return failure(rc::NoDeviceId, "get devID faild by devIP in CRemoteCommonInterfaces::getDevIDByDevIP()");
    devId = device->nDevID;
    return rc::Ok;
}

u32 CRemoteCommonInterfaces::getDevTypeInfoByTypeID(u16 devTypeId, DevTypeInfo& type) {
    const Device device = firstKnown([&](const auto& d) { return d.oDevBasicInfo.usDevTypeID == devTypeId; });
    if (!device) return failure(rc::NoTypeInfo, "get devTypeInfo faild by devTypeID");
    type = device->oDevTypeInfo;
    return rc::Ok;
}

u32 CRemoteCommonInterfaces::getDevTypeInfoByTypeIDAndVerID(u16 devTypeId, int versionId,
                                                            std::list<DevTypeInfo>& types) {
    const Device device = firstKnown([&](const auto& d) {
        return d.oDevBasicInfo.usDevTypeID == devTypeId && d.oDevBasicInfo.nDevVersionID == static_cast<u32>(versionId);
    });
    if (device) {
        types.push_back(device->oDevTypeInfo);
        return rc::Ok;
    }
    // The new type of a device that changes, or the type that it is treated as: the configuration has them all.
    std::list<DevTypeInfo> configured;
    CDeviceAdapterInterfaces::GetDevTypeInfoByDevTypeIDAndDevVersionID(devTypeId, versionId, configured);
    if (configured.empty()) return failure(rc::NoTypeVersionInfo, "not found devType by devTypeID and VerID");
    types.splice(types.end(), configured);
    return rc::Ok;
}

u32 CRemoteCommonInterfaces::getDevIDByDevTypeID(u16 devTypeId, Ids& devIds) {
    devIds.clear();
    std::unique_lock lock(m_lock);
    for (const auto& [devId, device] : m_devices)
        if (device->oDevBasicInfo.usDevTypeID == devTypeId) devIds.push_back(devId);
    lock.unlock();
    if (!devIds.empty()) return rc::Ok;
    LogProcess::Warn("get devID faild by devTypeID in CRemoteCommonInterfaces::getDevIDByDevTypeID()");
    return rc::NoDeviceOfType;
}

// ---- information that the PM server's records don't have

u32 CRemoteCommonInterfaces::getDevAccountInfo(const Ids&, std::map<u32, stDeviceAccountInfo>&) { return notServed(); }
u32 CRemoteCommonInterfaces::GetSubmapIdByDevFromZarvo(u32, std::list<std::string>&) { return notServed(); }
u32 CRemoteCommonInterfaces::GetBulkSubmapInfoFromZarvo(const std::list<std::string>&,
                                                        std::map<std::string, SubmapStruct>&) {
    return notServed();
}
u32 CRemoteCommonInterfaces::GetDevIPIfInfoFromZarvo(const Ids&, std::map<u32, std::list<IPIfTab>>&) {
    return notServed();
}
u32 CRemoteCommonInterfaces::getDevTelnetPara(const Ids&, std::list<stDevTELNETPara>&) { return rc::Ok; }
