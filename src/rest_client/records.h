#pragma once

// The requests and answers of the remote network PM system QDVS. Members have the names of their JSON keys, including
// the peer's spelling mistakes.

#include <cstdint>
#include <string>
#include <vector>

struct StEmsInfo { // the calling management system
    std::string emsType, emsVersion;
};

struct InstancesReq {
    virtual ~InstancesReq() = default;

    int32_t operType = 0; // 1 to 17; see the functions in rest_client.h
    StEmsInfo emsInfo;
};

// ---- instances

struct StKeyValue {
    std::string key, value;
};

struct StDayLightRule {
    int32_t month = 0, day = 0, hour = 0, minute = 0, second = 0, weekofMonth = 0, dayOfWeek = 0, dayLightRuleType = 0;
};

struct StZoneInfo {
    int32_t zone = 0, dayLightOffset = 0;
    std::string zoneName;
    StDayLightRule dayLightStartRule, dayLightEndRule;
};

struct StSnmpPara {
    int32_t snmpVersion = 0;
    std::string getCommunity, setCommunity;
    int32_t portNum = 0;
    std::string userName, contextName, contextID, engID;
    int32_t authProtocol = 0;
    std::string authPswd;
    int32_t privProtocl = 0;
    std::string privPswd;
    int32_t confPollInterval = 0, statPollInterval = 0, maxRepeatCnt = 0, nonRepeatCnt = 0;
};

struct StDevTelnetPara {
    int32_t protocolType = 0;
    std::string strLoginUser, strLoginPswd;
};

struct StExtendedQxDevInfo { // gateway access of a QX device
    int32_t nTopoNeID = 0, nPhysicalNeId = 0, devProtocol = 0;
    bool bIsGatewayNE = false;
    int32_t nGatewayNeID = 0, nGatewayType = 0, nIPPort = 0;
    std::string strTP4Address, strTP4Port, strGatewayIP, strUserName, strPassword;
};

struct StNeInfo {
    int32_t neId = 0;
    std::string neName;
    int32_t neTypeID = 0;
    std::string neTypeName;
    int32_t devVerID = 0;
    std::string devVersion, devSubVersion, address;
    int32_t isOnline = 0;
    StZoneInfo zoneInfo;
    StSnmpPara snmpPara;
    StDevTelnetPara devTelnetPara;
    uint32_t versionId = 0;
    StExtendedQxDevInfo extendedQxDevInfo; // sent unless QORVANE_NEED_EXT_QX_DEV_INFO is 0
};

struct StTcaInfo { // one threshold of an indicator
    int32_t isHighLow = 0;
    double triggerValue = 0, clearValue = 0;
    int32_t alarmLevel = 0;
};

struct StIndiInfo {
    int32_t indicatorID = 0;
    std::vector<StTcaInfo> tcaInfoList;
};

struct StTmplAttrInfo {
    int32_t indicatorRoleID = 0, attrId = 0, attrValue = 0;
};

struct StMonitorTemplate {
    int32_t templateID = 0, granulariry = 0;
    std::vector<StIndiInfo> indiList;
    std::vector<StTmplAttrInfo> tmplAttrInfo;
    uint32_t versionId = 0;
};

struct StDlmTaskInfo {
    int32_t devTaskIdx = 0;
    std::string pmsTaskIdx;
};

struct StInstanceInfo { // one collection instance on one resource
    int32_t resTypeID = 0, neID = 0;
    std::string resID, resDescription, resName;
    int32_t mainTypeID = 0, subTypeID = 0, resStyle = 0;
    std::string mibIndex;
    std::vector<StKeyValue> extAttrList;
    int32_t instanceID = 0, tmplID = 0, scheduleID = 0;
    std::string startTime, endTime;
    int32_t granulariryType = 0, status = 0;
    StDlmTaskInfo dlmTaskInfo;
    uint32_t versionId = 0;
    int32_t isSubscripInstance = 0;
};

struct StTimeSeg {
    std::string startTime, endTime;
};

struct StScheduleInfo {
    int32_t scheduleID = 0, policyType = 0;
    std::vector<int32_t> policyDays;
    std::vector<StTimeSeg> timeSeg;
    uint32_t versionId = 0;
};

struct StInstancePacket {
    std::vector<StNeInfo> ne;
    std::vector<StMonitorTemplate> monitorTemplate;
    std::vector<StInstanceInfo> instance;
    std::vector<StScheduleInfo> schedule;
    std::vector<StKeyValue> extAttrList;
};

struct StInstIdInfo {
    int32_t instanceID = 0;
    uint32_t versionId = 0;
    int32_t deviceID = 0; // only sent for deletions
};

struct StInstanceStatus {
    int32_t instanceID = 0, status = 0;
};

struct CreateInstancesReq : InstancesReq {
    StInstancePacket instancePacket;
};
struct UpdateInstancesStatusReq : InstancesReq {
    std::vector<StInstIdInfo> instIDList;
    int32_t updateType = 0;
};
struct DeleteInstancesReq : InstancesReq {
    std::vector<StInstIdInfo> instIDList;
};
struct UpdateInstancesReq : InstancesReq {
    int32_t updateType = 0;
    StInstancePacket instancePacket;
};

struct StFailedInstance {
    int32_t instanceID = 0, retCode = 0;
    std::vector<StIndiInfo> failedIndiList; // only their ids
};
struct InstancesRsp {
    int32_t retCode = 0;
    std::vector<StFailedInstance> errorInfo;
};
struct UpdateInstancesRsp {
    int32_t retCode = 0;
    std::vector<StFailedInstance> errorInfo;
};

// ---- devices and resources

struct StResUpdateInfo {
    int32_t resTypeID = 0, devID = 0;
    std::string resID, resName, mibIndex;
    uint32_t versionId = 0;
};

struct StOssResInfo {
    std::string strId, ossResName, ossResType, mibIndex;
};
struct StNESynchOssResInfo {
    int32_t devID = 0, pmsTypeID = 0;
    std::vector<StOssResInfo> lstOssResInfo;
};

struct DeleteDeviceReq : InstancesReq {
    std::vector<int32_t> deviceIDList;
};
struct UpdateDevInfoReq : InstancesReq {
    std::vector<StNeInfo> neInfoList;
};
struct UpdateResInfoReq : InstancesReq {
    std::vector<StResUpdateInfo> resInfoList;
};
struct StSyncOSSResInfoReq : InstancesReq {
    std::vector<StNESynchOssResInfo> lstNESynchOssResInfo;
};
struct GetResourceCountReq : InstancesReq {
    int32_t resTypeID = 0;
};

struct DeleteDeviceRsp {
    int32_t retCode = 0;
    std::vector<int32_t> failedDevList;
};
struct UpdateDevInfoRsp {
    int32_t retCode = 0;
};
struct UpdateResInfoRsp {
    int32_t retCode = 0;
};
struct StSyncOSSResInfoRsp {
    int32_t retCode = 0;
};
struct StEqrCount {
    int32_t resTypeId = 0, resCount = 0;
    double resEQRVal = 0;
};
struct GetResourceCountRsp {
    int32_t retCode = 0;
    std::vector<StEqrCount> eqrCountList;
};

// ---- synchronisation

struct SynchAllReq : InstancesReq {
    int32_t syncType = 0;
    std::vector<uint32_t> lstIds;
};
struct StEmsVersionSyncReq : InstancesReq {
    std::string strUpgradedEMSVersion;
};
struct StSyncStaticDataReq : InstancesReq {
    std::string strTableName;
    int32_t isSyncComplete = 0;
    std::vector<std::string> columnNameList;
    std::vector<std::vector<std::string>> rowData;
};
struct GetSyncNEReq : InstancesReq {
    uint32_t syncType = 0;
};
struct QDVSRollBackReq : InstancesReq {};

struct StIdVersionNum {
    int32_t id = 0, versionId = 0;
    int32_t flag = 0; // not part of the reply
};
struct SynchAllRsp {
    int32_t retCode = 0;
    std::vector<StIdVersionNum> lstIdVersionNum;
};
struct StEmsVersionSyncResp {
    int32_t nRequireSync = 0, retCode = 0;
    std::string strCurrentQDVSVersion;
};
struct StSyncStaticDataResp {
    int32_t retCode = 0;
};
struct StSyncNe {
    int32_t syncType = 0;
    std::vector<int32_t> neList;
};
struct GetSyncNERsp {
    int32_t retCode = 0;
    std::vector<StSyncNe> syncNeList;
};
struct QDVSRollBackRes {
    int32_t retCode = 0;
};

struct StPeriodInfo {
    int32_t period = 0, groupID = 0;
    std::string dateTime;
};

// ---- collected data and history

struct StIndiValue {
    int32_t id = 0;
    std::string val;
};
struct StIndiGrpData { // one indicator group of one resource at one collection time
    int32_t nIndiGrpID = 0, nGranularity = 0;
    std::string strCollectionTime, strResID;
    std::vector<StIndiValue> lstIndiData;
};
struct StNEIndiData {
    int32_t neID = 0;
    std::vector<StIndiGrpData> lstIndiGrpData;
};
struct StIndiDataReq : InstancesReq {
    std::vector<StNEIndiData> lstNEIndiData;
};
struct StIndiDataResp {
    int32_t retCode = 0;
};

struct StQDVSDQRes { // one resource of a history query
    int32_t iResTypeID = 0, iNEID = 0, iPeriod = 0;
    std::string strResID;
    std::vector<StIndiInfo> lstIndicatorID;
};
struct stQDVSHistoryDataReq : InstancesReq {
    std::string strStartTime, strEndTime;
    std::vector<StQDVSDQRes> lstQDVSDQRes;
    std::vector<StKeyValue> extAttrList;
};
struct StDataRec { // one collection time
    std::string strCollTime;
    std::vector<StIndiValue> lstIndiVal;
};
struct StHistoryData {
    int32_t iErrCode = 0, iResTypeID = 0, iPeriod = 0;
    std::string strResID;
    std::vector<StDataRec> lstDataRec, lstMaxDataRec, lstMinDataRec;
};
struct stQDVSHistoryDataRsp {
    int32_t retCode = 0;
    std::vector<StHistoryData> lsthistoryData;
};

// ---- the public key of QDVS

struct stQdvsRsaKeyFetchRsp {
    uint32_t errorCode = 0;
    std::string strModulus, strPublicE;
};

// ---- a network device of the platform's inventory

struct PMSSysDeviceInfo {
    std::string resId, name, nativeId, remark, version, phyNeID, productName, ipAddress, macAddress, location, sn,
        manufacturer, parentNativeId, detailDevTypeName, devLsrid, devSysName;
    int32_t devTypeID = 0, detailDevType = 0, logicID = 0;
    bool container = false;
};
