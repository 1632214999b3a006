#include "bulk_engine/uploads/CxFTPConfigInfo.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_engine/settings.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/qinventoryne.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/capabilities.h"
#include "pm_common/confidential.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "zarvo_cipher/zarvo_cipher.h"

using namespace std::chrono_literals;

namespace {

constexpr u32 kSftp = 3;

std::optional<FTPAccountInfo> withPasswords(FTPAccountInfo account,
                                            int (*convert)(const std::string& from, std::string& to)) {
    for (std::string* password : {&account.ftpPassword, &account.sftpPassword}) {
        std::string converted;
        const int code = convert(*password, converted);
        CPMSCommonFunctions::hideCharacters(*password);
        if (code != 0) return std::nullopt;
        *password = std::move(converted);
    }
    return account;
}

// Holds the passwords in plain text, and wipes them at the end.
class PlainAccount {
public:
    explicit PlainAccount(std::optional<FTPAccountInfo> account) : m_account(std::move(account)) {}
    PlainAccount(const PlainAccount&) = delete;
    ~PlainAccount() {
        if (!m_account) return;
        CPMSCommonFunctions::hideCharacters(m_account->ftpPassword);
        CPMSCommonFunctions::hideCharacters(m_account->sftpPassword);
    }
    const std::optional<FTPAccountInfo>& operator*() const { return m_account; }

private:
    std::optional<FTPAccountInfo> m_account;
};

std::string getTransDevIP(u32 devId) { // the address of a device that is reached through another NE; empty: not known
    qinventoryne::QAsnGetNEInfoReq request;
    request.neList.push_back(devId);
    qinventoryne::QAsnGetNEInfoRsp response;
    if (const u32 code = NEP::AskManager(devId, cmd::TE_Q_CMD_GET_NE, request, response, 60s)) {
        LogProcess::Error(code, "Call method failed, call func - cmd.Receive");
        return {};
    }
    CAsnInfoLogger::logAsnOperInfo(request, response, 0, EnLogLevel::Info);
    if (response.result.result != 0) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "CxFTPConfigInfo::getTransDevIP: get ne info Failed! DevID: %u",
                             devId);
        return {};
    }
    for (const auto& ne : response.neInfoList)
        if (ne.neID.asUnsigned() == devId && ne.address) return ne.address->text();
    return {};
}

} // namespace

CxFTPConfigInfo& CxFTPConfigInfo::getInstance() {
    static CxFTPConfigInfo instance;
    return instance;
}

void CxFTPConfigInfo::registerAppWithCollectorForFTP(const FTPAppInfo& app) { getInstance().registerFtpAppInfo(app); }
void CxFTPConfigInfo::fetchXFTPConfig() { getInstance().fetch(); }
u32 CxFTPConfigInfo::getXFTPConfg(_StxFtpConfigInfo& config, u32 devId) { return getInstance().fill(config, devId); }

void CxFTPConfigInfo::registerFtpAppInfo(const FTPAppInfo& app) {
    {
        const std::lock_guard lock(m_lock);
        m_appName = app.appName;
        m_account.reset();
    }
    fetch();
}

void CxFTPConfigInfo::fetch() {
    std::string appName;
    std::optional<FTPAccountInfo> stored;
    {
        const std::shared_lock lock(m_lock);
        appName = m_appName;
        stored = m_account;
    }
    if (appName.empty()) return LogProcess::Warn("Application name not registered for FTP");
    std::list<FTPAccountInfo> accounts;
    if (const int code = FTPAccountIF::GetFTPAccountInfoByAppName(appName, accounts))
        return LogProcess::Error(static_cast<u32>(code), "Failed to get FTP Account Info by App Name");
    if (accounts.empty()) return LogProcess::Warn("Failed to fetch FTP Details for AppName:" + appName);

    const PlainAccount fetched(std::move(accounts.front()));
    if (stored) {
        const PlainAccount known(withPasswords(*stored, CPMSCommonFunctions::decryptPassword));
        if (*known == *fetched) return;
        LogProcess::Warn("FTP/SFTP account info is changed");
    }
    auto encrypted = withPasswords(**fetched, CPMSCommonFunctions::encryptPassword);
    if (!encrypted) return LogProcess::Error(rc::Failed, "The passwords of the FTP account cannot be encrypted");
    const std::lock_guard lock(m_lock);
    m_account = std::move(encrypted);
    m_updateTime = refl::CDateTime::Now();
    LogProcess::Info("FTP/SFTP account info uppdated in memory");
}

u32 CxFTPConfigInfo::fill(_StxFtpConfigInfo& config, u32 devId) {
    u32 protocol = kSftp, result = rc::Ok;
    std::string server;
    if (devId != 0) {
        DevicePtr device;
        result = CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device);
        if (result == rc::NoSnmpParameters && device)
            LogProcess::Warn("Failed to get NM EM SNMP Para, will continue to get FTP para");
        else if (result != rc::Ok || !device) {
            LogProcess::Error(result, "Failed to get Device information by DeviceId: " + std::to_string(devId));
            return rc::Failed;
        }
        protocol = static_cast<u32>(CBulkDevAttributeMap::getInstance()->getProtocolTypeByDeviceTypeId(
            device->usDevTypeID, device->strDevDetailVersion));
        server = serverAddress(*device);
        if (server.empty())
            LogProcess::Debug("Failed to get FTP Server IP for DevId:" + std::to_string(devId) +
                              ", Default IP will be used !!!");
    }

    std::shared_lock lock(m_lock);
    if (!m_account) { // it may have been created in the meantime
        lock.unlock();
        fetch();
        lock.lock();
    }
    if (!m_account) return failure(rc::Failed, "FTP Account Info not available for AppName:" + m_appName);
    const FTPAccountInfo& account = *m_account;
    const bool isSftp = protocol == kSftp;
    config.nProtocolType = protocol;
    config.strBaseDir = account.rootDirectory + '/' + account.subDirectory;
    if (!config.strBaseDir.ends_with('/')) config.strBaseDir += '/';
    config.nPort = isSftp ? account.sftpPort : account.ftpPort;
    config.strUserName = isSftp ? account.sftpUserName : account.ftpUserName;
    config.strPassword = isSftp ? account.sftpPassword : account.ftpPassword;
    config.strServerIP = server.empty() ? account.defaultServerAddress : server;
    config.varUpdateTime = m_updateTime;
    return result;
}

// The address of this machine that the device can reach.
static std::string addressToward(const StDeviceInfo& device) {
    std::string address = device.strDeviceIpAddress, own;
    if (CSnmpTypeMap::getInstance()->getCollectionMethod(device.usDevTypeID) == 2)
        if (std::string behind = getTransDevIP(device.ulDevId); !behind.empty()) address = std::move(behind);
    CPMSCommonFunctions::getLocalIPAddress(address, own);
    return own;
}

// Each device has its own address, or all have that of the first one.
std::string CxFTPConfigInfo::serverAddress(const StDeviceInfo& device) {
    if (engineSetting("SUPPORT_MULTI_NIC") != 0) return addressToward(device);
    {
        const std::lock_guard lock(m_addressLock);
        if (!m_serverAddress.empty()) return m_serverAddress;
    }
    std::string address = addressToward(device);
    const std::lock_guard lock(m_addressLock);
    if (m_serverAddress.empty()) m_serverAddress = std::move(address);
    return m_serverAddress;
}

u32 CxFTPConfigInfo::createFTPBaseDirectory(const _StxFtpConfigInfo& config) {
    if (config.strBaseDir.empty())
        return failure(rc::DirectoryFailed, "createFTPBaseDirectory::The Base Directory path is NULL");
    const std::string& path = config.strBaseDir;
    if (!CPMSCommonFunctions::isDirectoryExists(path) && CPMSCommonFunctions::createDir(path) != 0)
        return failure(rc::BadPath, "OUTPUT_DATA_FILE_ERROR:Leaving CxFTPConfigInfo::createFTPBaseDirectory() Error "
                                    "creating new directory :" +
                                        path);
    if (!CPMSCommonFunctions::isBaseDirWritable(path))
        return failure(rc::BadPath, "OUTPUT_DATA_FILE_ERROR:Error base directory not writable" + path);
    const int code = CPMSCommonFunctions::changeFTPDirOwnerAndGroup(path, config.strUserName);
    if (code != 0)
        CPMSLogger::writeLog({EnLogLevel::Warn},
                             "Error code - %u,OUTPUT_DATA_FILE_ERROR:Fail to change FTP directory to user's owner. "
                             "Maybe PMS is not runned by super user that it has no permission to do that.User name is: "
                             "%s. FTP root directory is: %s. IP is: %s. ",
                             static_cast<u32>(code), config.strUserName.c_str(), path.c_str(),
                             config.strServerIP.c_str());
    return static_cast<u32>(code);
}
