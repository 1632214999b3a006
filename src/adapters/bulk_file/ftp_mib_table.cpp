#include "adapters/bulk_file/bulk_file_mib.h"
#include "adapters/bulk_file/mib_tables.h"
#include "loggers/device_info_logger.h"
#include "pm_common/confidential.h"
#include "pm_common/failure.h"
#include "zarvo_cipher/zarvo_cipher.h"

namespace bulk_file {

namespace {
constexpr int kFtp = 1, kSftp = 3, kSftpPort = 22, kUpload = 1, kFirstRows = 4;
}

FtpMibTable::FtpMibTable(const Family& family, PPSnmp& session, DevicePtr device)
    : CDevTable(session, std::move(device)),
      m_family(family) {}

u32 FtpMibTable::getFTPClientNextIndex(int& index) {
    if (const int result = read(zxFtpClientNextIndex, index)) return static_cast<u32>(result);
    const bool isFull = index == -1 || index == m_family.noUploadRow;
    if (index > 0 && !isFull) return rc::Ok;
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "Failed to get FTP Client Next Index DevID:=%d, Invalid Index value received:=%d",
                         m_pStSnmpDeviceInfo->ulDevId, index);
    return isFull ? rc::DeviceTableFull : rc::SnmpFailed;
}

u32 FtpMibTable::FillVBList(const _StxFtpConfigInfo& server, const StFtpClientRow& upload) {
    std::string password;
    if (ZARVOAESCipher::decryptEx(server.strPassword, password) != 0)
        return failure(rc::Failed, "The password of the file server can't be decrypted");
    const int protocol = m_family.tellsProtocol ? static_cast<int>(server.nProtocolType) : kFtp;
    const std::string row = std::to_string(upload.index);
    addToVBList(zxFtpClientProtocol, row, std::int32_t(protocol));
    addToVBList(zxFtpClientOperation, row, std::int32_t(kUpload));
    addToVBList(zxFtpClientLocalFile, row, upload.clientFile);
    addToVBList(zxFtpClientRemoteFile, row, upload.destFile);
    addToVBList(zxFtpClientServerAddress, row, IpAddress(server.strServerIP));
    addToVBList(zxFtpClientUserName, row, server.strUserName);
    addToVBList(zxFtpClientPassword, row, password);
    CPMSCommonFunctions::hideCharacters(password);
    addToVBList(zxFtpClientRowStatus, row, std::int32_t(kCreateAndGo));
    if (protocol == kSftp) addToVBList(zxFtpClientServerPort, row, std::int32_t(kSftpPort));
    CPMSLogger::writeLog({EnLogLevel::Info}, "++++++++++++ File transfer protocol used = %d  +++++++++++++++",
                         protocol);
    return rc::Ok;
}

u32 FtpMibTable::writeBulkTaskInfo() {
    Pdu sent;
    const int result = send(sent);
    if (result == 0) return rc::Ok;
    CDeviceInfoLogger::logDeviceOperInfo(m_pStSnmpDeviceInfo.get(), {sent}, static_cast<u32>(result),
                                         EnLogLevel::Error);
    return failure(static_cast<u32>(result),
                   "DEV_COMMUN_ERROR:Set operation failed in CDLMFtpMibTable::writeBulkTaskInfo");
}

u32 FtpMibTable::AddFtpInfoOnDevice(const _StxFtpConfigInfo& server, const StFtpClientRow& upload) {
    if (server.strServerIP.empty())
        return failure(rc::Failed, "CDLMFtpMibTable::AddFtpInfoOnDevice No FTP parameters received");
    if (FillVBList(server, upload) != rc::Ok)
        return failure(rc::Failed, "CDLMFtpMibTable::AddFtpInfoOnDevice Failed to fill VB List");
    if (const u32 code = writeBulkTaskInfo())
        return failure(code, "CDLMFtpMibTable::AddFtpInfoOnDevice Failed to write Task Info");
    LogProcess::Info("FTP parameters set successfully on device");
    return rc::Ok;
}

void FtpMibTable::resetFTPClientTable(const std::set<int>& kept) {
    for (int row = 1; row <= kFirstRows; ++row) {
        if (kept.contains(row)) continue;
        addToVBList(zxFtpClientRowStatus, std::to_string(row), std::int32_t(kDestroy));
        if (writeBulkTaskInfo() != rc::Ok)
            LogProcess::Warn("Call CDLMFtpMibTable::resetFTPClientTable. Fail to reset FTP client : " +
                             std::to_string(row) + " on device ID : " + std::to_string(m_pStSnmpDeviceInfo->ulDevId));
    }
}

} // namespace bulk_file
