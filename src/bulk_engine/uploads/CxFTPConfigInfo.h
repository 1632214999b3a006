#pragma once

#include "common/device_records.h"
#include "files/ftp_accounts.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <mutex>
#include <optional>
#include <shared_mutex>

// The account and the address of this machine that a device uses for its uploads.
class ZARVO_API CxFTPConfigInfo {
public:
    static void registerAppWithCollectorForFTP(const FTPAppInfo&); // the owner of the account
    static void fetchXFTPConfig();                                 // reads it again; changes update varUpdateTime

    // Returns 0. NoSnmpParameters: the settings are filled anyway. Any other code: they are unchanged. For device 0,
    // SFTP is used.
    static u32 getXFTPConfg(_StxFtpConfigInfo&, u32 devId);
    // 0: the upload directory exists, is writable and belongs to its user.
    static u32 createFTPBaseDirectory(const _StxFtpConfigInfo&);

private:
    static CxFTPConfigInfo& getInstance();
    void registerFtpAppInfo(const FTPAppInfo&);
    void fetch();
    u32 fill(_StxFtpConfigInfo&, u32 devId);
    std::string serverAddress(const StDeviceInfo&);

    std::shared_mutex m_lock;
    std::string m_appName;
    std::optional<FTPAccountInfo> m_account; // its passwords are encrypted
    refl::CDateTime m_updateTime = refl::CDateTime::Null();
    std::mutex m_addressLock;
    std::string m_serverAddress; // for all devices, if SUPPORT_MULTI_NIC is 0
};
