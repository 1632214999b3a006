#pragma once

#include "common/device_records.h"
#include "files/ftp_accounts.h"
#include "zarvo_sdk/export.h"

#include <list>
#include <mutex>
#include <optional>
#include <shared_mutex>

// With which account, and to which of this machine's addresses, a device uploads its files.
class ZARVO_API CxFTPConfigInfo {
public:
    static void registerAppWithCollectorForFTP(const FTPAppInfo&); // whose account it is
    static void fetchXFTPConfig();                                 // again; a change moves varUpdateTime

    // 0. NoSnmpParameters: filled all the same. Anything else: left as it was. Device 0: SFTP, whatever the device.
    static u32 getXFTPConfg(_StxFtpConfigInfo&, u32 devId);
    // 0: the upload directory is there, writable, and its user's.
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
    std::string m_serverAddress; // for all devices, with SUPPORT_MULTI_NIC 0
};
