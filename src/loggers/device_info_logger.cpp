/*
 * Logs a device's data and, if there are any, the PDUs exchanged with it. logDeviceOperInfo checks
 * the level and picks the prefix, then calls printInfo and printPduList; logDeviceInfo takes the
 * same path with an empty list.
 */
#include "loggers/device_info_logger.h"
#include "snmp/values.h"
#include <algorithm>

void CDeviceInfoLogger::logDeviceOperInfo(const StDeviceInfo* device, const std::list<Pdu>& pdus, unsigned long code,
                                          EnLogLevel level, const LocationInfo& location) {
    const char* prefix = code == 0 ? "DEV_COMMUN:" : "DEV_COMMUN_ERROR:";
    if (!device) return CPMSLogger::writeLog({level, code, location}, "%s Device Info Pointer is NULL", prefix);
    if (!CPMSLogger::isEnabled(level)) return;
    // Raised only after the check above, so the caller's level decides whether a failure is logged
    // at all.
    if (code != 0) level = EnLogLevel::Error;

    printInfo(*device, level, code, location);
    if (!pdus.empty()) printPduList(pdus, prefix, code, level, location);
}

void CDeviceInfoLogger::logDeviceInfo(const StDeviceInfo* device, unsigned long code, EnLogLevel level,
                                      const LocationInfo& location) {
    logDeviceOperInfo(device, {}, code, level, location);
}

void CDeviceInfoLogger::printInfo(const StDeviceInfo& device, EnLogLevel level, unsigned long code,
                                  const LocationInfo& location) {
    const stDevSNMPPara& snmp = device.stSnmpPara;
    CPMSLogger::writeLog({level, code, location},
                         "Printing Device Information: Dev IP : %s, Dev ID:%u,Dev Type ID:%u, Dev Version:%s, "
                         "Dev Status:%d, SNMP Version:%d TimeOut:%u, Retries:%u",
                         device.strDeviceIpAddress.c_str(), device.ulDevId, device.usDevTypeID,
                         device.strDevVersion.c_str(), device.ucDevStatus, snmp.iVersion, snmp.usTimeout,
                         snmp.usRetries);
    // The engine and context exist only in SNMP version 3.
    if (snmp.iVersion == 3)
        CPMSLogger::writeLog({level, code, location},
                             "Printing Device SNMP V3 Information: Engine ID:%s, ContextName:%sContextID:%s,"
                             "AuthProtocol:%u",
                             printable(snmp.engineId).c_str(), snmp.strContextName.c_str(), snmp.strContextID.c_str(),
                             snmp.usAuthProtocal);
}

// Collects the valid PDUs in one text, so the length limit of PMSFlushLog applies to all of them
// together. An invalid PDU gets a line of its own and is skipped.
void CDeviceInfoLogger::printPduList(const std::list<Pdu>& pdus, const std::string& header, unsigned long code,
                                     EnLogLevel level, const LocationInfo& location) {
    std::string text = header;
    for (const Pdu& pdu : pdus) {
        if (!pdu.valid()) {
            CPMSLogger::writeLog({level, code, location}, "PDU received is not valid.");
            continue;
        }
        text += "Error Index : ";
        if (pdu.get_error_index() != 0) text += std::to_string(pdu.get_error_index());
        for (const Vb& binding : pdu) {
            const std::string oid = binding.get_printable_oid();
            text += "\nOID : " + oid + "\nValue : ";
            // For a password, the OID is logged and the value stays blank.
            if (!isOIDPwrd(oid)) text += binding.get_printable_value();
        }
    }
    // The text is an argument, not the format, because device values may contain percent signs.
    CPMSLogger::writeLog({level, code, location}, "%s", text.c_str());
}

bool CDeviceInfoLogger::isOIDPwrd(const std::string& oid) {
    static constexpr const char* passwords[] = {
        "1.3.6.1.4.1.32473.5.25.111.2.2.1.29",
        "1.3.6.1.4.1.32473.5.25.190.2.1.1.9",
        "1.3.6.1.4.1.32473.6.103.2.1.2.1.8",
    };
    // Searches for a part of the OID, because a binding's OID also has the instance at its end:
    // with ".7" appended, the first entry is still found.
    return std::ranges::any_of(passwords, [&](const char* object) { return oid.find(object) != std::string::npos; });
}
