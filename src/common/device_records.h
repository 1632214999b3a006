#pragma once

#include "common/shared_record.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <memory>
#include <string>

class SnmpTarget;

struct structDeviceInfo { // summary
    u32 ulDevId = 0;
    u16 usDevTypeID = 0;
    u32 nDevVersionID = 0;
    std::string strDevVersion;       // version name of the device type
    std::string strDevDetailVersion; // version of its software; version patterns are compared with it
    std::string strDeviceName, strDeviceIpAddress, strDevTypeName;
};

struct stDevProperty {
    u32 iDevID = 0, iDevVersion = 0, iPort = 0;
    u16 iDevTypeID = 0;
    std::string strDevIPAddr, strDevSubnetMask, strDevMACAddr, strDevName, strDevDetailVersion;
};

struct DevTypeInfo { // one version of a device type
    u16 iDevTypeID = 0, iProtocol = 0, iDaemoniProcID = 0;
    u32 iDevVersionID = 0, iDevSeriesID = 0, iUserCreateable = 0, iEnableUpdate = 0, iSupportZone = 0, iExtAttr = 0;
    std::string strDevVersionName, strDevTypeName, strDevSeriesName, strDevSysOID, strTreeName;
};

struct StructDevTypeInfo { // device type mapping
    u32 ulDeviceTypeID = 0, ulDevTypeKind = 2;
    std::string strDevCategory, strDeviceTypeName, strDeviceTypeVersion;
    std::string strDevDetailVer;
};
using StDevTypeDetailVerInfo = StructDevTypeInfo;

struct stDevSNMPPara { // communities and passwords are encrypted
    u32 id = 0;
    int iVersion = 0; // 0 v1, 1 v2c, 3 v3
    int iPortNum = 0, iStatPollInterval = 0, iConfPollInterval = 0;
    u16 usTimeout = 0, usRetries = 0; // seconds
    u16 usGetBulkFlag = 0, usNonRepeatCnt = 0, usMaxRepeatCnt = 0;
    std::string strGetCommunity, strSetCommunity;
    std::string strUserName, strContextName, strContextID;
    std::string engineId; // authoritative engine id, in bytes; empty: must be discovered. Not the same as strContextID
    u16 usAuthProtocal = 0, usPrivProto = 0;
    std::string strAuthPwd, strPrivPwd, location;
};

struct stDeviceAccountInfo {
    u32 iDevID = 0, iNeID = 0, iDevProtocol = 0, iGatewayDevID = 0, oGatewayType = 0, iIPPort = 0, iGNEPhyID = 0;
    bool bIsGateway = false, bUseSSH = false;
    std::string strSSLPath, strTP4Port, strGatewayIP, strUserName, strPassword;
};

struct _StxFtpConfigInfo {   // where a device uploads its files, or where they are fetched from
    std::string strBaseDir;  // upload directory on this system's server, ends in "/"
    std::string strFetchDir; // directory on the device (FTP_BASE_DIR)
    std::string strServerIP, strUserName;
    std::string strPassword; // encrypted
    u32 nProtocolType = 1;   // 1 FTP, 3 SFTP
    u32 nPort = 21;
    // Last change of the account. Null, which means never read, is earlier than any time.
    refl::CDateTime varUpdateTime = refl::CDateTime::Null();
};

struct IPIfTab { // an IP interface of a device
    u32 iDevID = 0;
    u16 uIfType = 0, uIfAdminStat = 0, uIfOperStat = 0;
    int iIfIndex = 0;
    std::string szPortDescr, szIfIPAddr, szIfIPMask, szIfNetAddr;
};

struct SubmapStruct { // a device's node in the topology
    std::string strSubmapId, strDevId, strProductFDN, label, iconFile, strBackground, strComment;
    int nPosX = 0, nPosY = 0, iViewID = 0;
    u16 usTypeId = 0, usFixFlag = 0;
};

struct StDeviceInfo { // a device, as the collectors use it
    u32 ulDevId = 0;
    u16 usDevTypeID = 0;     // type used for collecting: the mapped type, if there is a mapping
    u16 usOrigDevTypeID = 0; // the device's own type
    u16 usDevVersionID = 0;  // always 0 in the bulk collector
    std::string strDevTypeName, strDevVersion, strDevDetailVersion, strDeviceName, strDeviceIpAddress;
    stDevSNMPPara stSnmpPara;
    std::shared_ptr<const SnmpTarget> pTarget; // created from stSnmpPara; null: only reachable over the NE channel
    u8 ucDevStatus = 0;                        // 1: online, 0: offline
    bool bDeleted = false;                     // stays in the cache, but status updates skip it
    bool bIsSnmpDevice = true, bSnmpParaSet = true;
    bool bIsProxyCollector = false; // reached over the NE channel of a proxy collector
    bool bIsGetDevAccountSuccess = true;
};
using DevicePtr = std::shared_ptr<const StDeviceInfo>;
using DeviceRef = std::shared_ptr<const CSharedRecord<StDeviceInfo>>;
