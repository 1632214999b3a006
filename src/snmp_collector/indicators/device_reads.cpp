/*
 * Reads a single object from a device with an SNMP get and turns the answer into an enabled state
 * or an index to append to an OID. Both device reads go through readObject, which picks the NE
 * channel or a direct session and sets the answer only if it returns rc::Ok. latestIndexOf does no
 * reading itself, so it also serves answers that were fetched in another way.
 */
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"

#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "pm_common/snmp_requests.h"
#include "snmp/pp_snmp.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_qx_transport/snmp_over_qx.h"

namespace CDataCollectionCommonFunctions {
namespace {

// The default argument is evaluated at the call, so the log entry shows the place that failed and
// not this function.
u32 failed(u32 code, unsigned long status, const char* text,
           const LocationInfo& place = std::source_location::current()) {
    CPMSLogger::writeLog({EnLogLevel::Error, status, place}, "%s", text);
    return code;
}

u32 readObject(const StDeviceInfo& device, bool overNeChannel, const std::string& oid, Vb& answer) {
    Pdu pdu;
    pdu += Vb(Oid(oid));
    int result = 0;
    if (overNeChannel) {
        result = SnmpOverQx(device.ulDevId).get(pdu, getSnmpOverQxTarget());
    } else {
        CSnmpDeviceInfo::getInstance().handleV3Registration(device); // it may not have responded until now
        CPMSCommonFunctions::SetSecParamToPdu(&device, pdu, nullptr);
        int status = 0;
        PPSnmp session(status);
        if (status != 0) return failed(rc::NoV3Session, status, "init snmp failed.");
        if (!device.pTarget) return failed(rc::MissingRecord, 0, "Error to get snmp value.");
        result = session.get_checked(pdu, *device.pTarget);
    }
    // Only a timeout changes the device's status here. Other errors are just logged and returned
    // as rc::ReadFailed.
    if (result == snmp::Timeout) CSnmpDeviceInfo::getInstance().setDevStatus(device.ulDevId, false);
    if (result != 0) return failed(rc::ReadFailed, result, "Error to get snmp value.");
    answer = pdu.get_vb(0);
    return rc::Ok;
}

} // namespace

// Returns 1 if the object's value is 1, and rc::Ok for any other number. So rc::Ok means "read,
// but not enabled".
u32 checkIfResourceEnabled(const std::string& enableOid, u32 devId) {
    DevicePtr device;
    if (const u32 code = CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, device); code != rc::Ok) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Get dev info,Failed. dev Id : %u", devId);
        return code;
    }
    Vb answer;
    std::int64_t value = 0;
    if (const u32 code = readObject(*device, CPMSCommonFunctions::isBehindNeChannel(*device), enableOid, answer))
        return code;
    if (answer.get_value(value) != 0) return rc::NotANumber;
    if (value != 1) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Info}, "Resource is already eanbled for the device ID %u", devId);
    return 1;
}

// An indexOid that is already filled is used as it is. An empty one is derived from the template
// and handed back to the caller.
u32 getLastestDataIndex(const StDeviceInfo& device, const std::string& slaTemplate, const std::string& mibIndex,
                        std::string& indexOid, std::string& latestIndex, u32 indiGroupId) {
    if (indexOid.empty())
        if (const u32 code = getSLALastestDataIndexOID(slaTemplate, mibIndex, indexOid))
            return failed(code, code, "get SLA Lastest Data Index OID failed.");
    Vb answer;
    const u32 code = readObject(device, CPMSCommonFunctions::isBehindNeChannel(device, indiGroupId), indexOid, answer);
    return code != rc::Ok ? code : latestIndexOf(answer, latestIndex);
}

// The result starts with a dot, so that it can be appended to an OID. A Counter64 needs two parts,
// because one part of an OID has at most 32 bits: 4294967301 is 1 * 2^32 + 5 and gives ".1.5".
// Other numbers give one part, 7 gives ".7".
u32 latestIndexOf(const Vb& binding, std::string& latestIndex) {
    std::int64_t number = 0;
    std::uint64_t counter = 0;
    if (binding.get_syntax() == SnmpSyntax::Counter64 && binding.get_value(counter) == 0)
        latestIndex = '.' + std::to_string(counter >> 32) + '.' + std::to_string(counter & 0xFFFFFFFF);
    else if (binding.get_value(number) == 0)
        latestIndex = '.' + std::to_string(number);
    else
        return rc::NotANumber; // otherwise a different OID would be read
    return rc::Ok;
}

} // namespace CDataCollectionCommonFunctions
