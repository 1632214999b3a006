/*
 * Manages the SNMP rows that tell a device where to upload its files. Each row is named after the
 * server's address, so adding, changing and deleting reach the same row without a stored index.
 * The public methods gather variables, send them with writeBulkTaskInfo and mostly turn the SNMP
 * result into a return code with checked.
 */
#include "adapters/ksl8/upload_table.h"

#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/settings.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"
#include "snmp/session.h"

namespace ksl8 {

using namespace bulk_statistics;

namespace {

std::string rowName(std::string serverAddress) { // "10.1.2.3": "PMS_10123"
    removeDots(serverAddress);
    return "PMS_" + serverAddress;
}

// Keeps a timeout apart from other errors, so that callers can tell a silent device from one that
// refused.
u32 checked(int result) {
    if (result == 0) return rc::Ok;
    LogProcess::Info("CKSL8FtpMibTable::AddFtpInfoOnDevice, Failed to write Task Info");
    return result == snmp::Timeout ? rc::DeviceTimeout : rc::Failed;
}

u32 notGiven() {
    LogProcess::Info("CKSL8FtpMibTable::AddFtpInfoOnDevice, No FTP parameters received");
    return rc::Failed;
}

} // namespace

int CKSL8FtpMibTable::writeBulkTaskInfo() {
    Pdu sent;
    return sendLogged("DEV_COMMUN_ERROR:Set operation failed in CKSL8FtpMibTable::writeBulkTaskInfo", sent);
}

u32 CKSL8FtpMibTable::writeServer(const _StxFtpConfigInfo& server, const std::string& directory, int vpnType,
                                  bool isNew) {
    // Without an address, the row name would be just "PMS_".
    if (server.strServerIP.empty()) return notGiven();
    const std::string row = rowName(server.strServerIP);
    if (!addServer(row, server, directory, isNew)) return rc::Failed;
    // For these devices the caller's VPN type is ignored. A setting of 1 gives 1, and any other
    // value gives 0, which leaves the variable out.
    if (CCommonDBInterface::isQLT5400DevType(m_pStSnmpDeviceInfo->usDevTypeID))
        vpnType = setting("PM_SERVER_VPN_TYPE_QLT5400") == 1 ? 1 : 0;
    if (vpnType != 0) addVpnType(row, vpnType);
    return checked(writeBulkTaskInfo());
}

u32 CKSL8FtpMibTable::AddFtpInfoOnDevice(const _StxFtpConfigInfo& server, const std::string& directory, int vpnType) {
    return writeServer(server, directory, vpnType, true);
}

u32 CKSL8FtpMibTable::updateFtpParameter(const _StxFtpConfigInfo& server, const std::string& directory, int vpnType) {
    return writeServer(server, directory, vpnType, false);
}

u32 CKSL8FtpMibTable::DelFtpInfoOnDevice(const std::string& serverAddress) {
    addServerStatus(rowName(serverAddress), kDestroy);
    const int result = writeBulkTaskInfo();
    // The raw result is tested first, because checked would log a failure even where the row is
    // already as wanted.
    return isAsWanted(result, kDestroy) ? u32{rc::Ok} : checked(result);
}

u32 CKSL8FtpMibTable::AddUploadConfigOnDevice(const _StxFtpConfigInfo& server) {
    if (server.strServerIP.empty()) return notGiven();
    addUpload(rowName(server.strServerIP), kCreateAndGo);
    return checked(writeBulkTaskInfo());
}

u32 CKSL8FtpMibTable::UpdateUploadConfigOnDevice(const _StxFtpConfigInfo& server) {
    if (server.strServerIP.empty()) return notGiven();
    addUpload(rowName(server.strServerIP), 0);
    const int result = writeBulkTaskInfo();
    // Called only for its log entry, as the caller gets the SNMP result itself.
    checked(result);
    return static_cast<u32>(result);
}

u32 CKSL8FtpMibTable::DelUploadConfigOnDevice(const std::string& serverAddress) {
    addUpload(rowName(serverAddress), kDestroy);
    const int result = writeBulkTaskInfo();
    return isAsWanted(result, kDestroy) ? u32{rc::Ok} : checked(result);
}

} // namespace ksl8
