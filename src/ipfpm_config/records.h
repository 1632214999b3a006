#pragma once

#include "common/device_records.h"

#include <atomic>
#include <list>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

// The records that commands exchange with the workers and MIB operators.

enum EnIpfpmRole {
    kMcp = 1,
    kDcp = 2,
    kTlp = 3, // target logical port of a DCP
    kMcpInstance = 4,
    kDcpInstance = 5,
    kProbeDcp = 6, // on a probe; written through its SNCs, the devices that carry it
};
enum EnIpfpmOperation { kCreate = 1, kDelete = 5, kOnSncItself = 6, kQuery = 7 };

struct stIPFPMDevInfo : StDeviceInfo {
    std::string strKWBAddress; // its transport address, for devices behind the NE channel
    bool hasShortTimeout = false;
    std::shared_ptr<std::atomic<int>> silences; // number of consecutive requests without an answer; null: not counted
};

struct stIPFPMErrInfo {
    u32 errorCode = 0;
    std::string errorText;
};

// ---- base configuration

struct stIPFPMParamItem {
    std::string strAttrKey, srtValue;
};
struct stIPFPMSNCItem {
    u32 neID = 0;
    int iState = 0; // 1 online
};
struct stQuibMeterInfo { // the probe on an interface
    std::string strMAC, strESN;
    std::list<stIPFPMSNCItem> sncList;
};
struct stIPFPMOperatorItem { // a measurement point or setting
    int iRole = 0, iOperationType = 0;
    std::vector<stIPFPMParamItem> paramList;          // names may be repeated
    stQuibMeterInfo probe;                            // for kProbeDcp
    std::vector<stIPFPMOperatorItem> memOperatorList; // written after it
};
struct stIPFPMBaseConfItem {
    int iSeq = 0;
    u32 neID = 0;
    std::vector<stIPFPMOperatorItem> operatorList;
};
struct stIPFPMBaseConfReq {
    int iScenes = 0;
    std::vector<stIPFPMBaseConfItem> itemList;
};
struct stIPFPMConfResult {
    int iSeq = 0;
    std::optional<stIPFPMErrInfo> errInfo;
};

// ---- switching a measurement

struct stPMEnableItem {
    int iSeq = 0;
    u32 neID = 0;
    std::string strFDN;
    bool bRoleType = false; // measured by a probe on the interface strFDN
    int iMonitorType = 0, iInstanceID = 0, iTlpType = 0, iLossMeasEnable = 0, iDelayMeasEnable = 0, iMeasType = 0;
    std::optional<int> iForwardTlpID, ibackwardTlpID, iTestTime;
};
struct stPMEnableReq {
    int iScenes = 0;
    std::vector<stPMEnableItem> itemList;
};
using PMEnableResults = std::map<int, u32>; // codes by sequence number

// ---- planning queries

struct stTlpInfoQuery {
    int iSeq = 0;
    u32 neID = 0;
    std::string strIfFDN, strIfIndex, strVlanId;
    std::map<std::string, std::string> extendAttrList;
};
struct stTlpIdUsedQuery {
    int iSeq = 0;
    u32 neID = 0;
    int iTlpID = 0;
};
struct stMcpLoadResult {
    u32 neID = 0;
    int maxInstNum = 0, currentInstNum = 0;
    u32 errorCode = 0;
};
struct stTlpInfoResult {
    int iSeq = 0, iTlpID = 0;
    u32 errorCode = 0;
};
struct stTlpIdUsedResult {
    int iSeq = 0, iTlpIdUsed = 0;
    u32 errorCode = 0;
};

// ---- flow detection

struct stDetectIFInfo {
    std::string strIfName, strIfFDN, strIfIndex;
    u32 neID = 0;
    bool iIsQuibMeter = false; // has a probe
    // The SNC that started the detection. It also ends it, because by then it may not be possible to look it up again.
    std::shared_ptr<const stIPFPMDevInfo> snc;
};
struct stDetectFlowInfo {
    u32 iFlowInstID = 0; // on the devices
    int iDirection = 0;  // 1 forward, 2 backward
    int iProtocol = 0, iDscp = 0;
    std::string strForwardGtpID, strBackwardGtpID;
    std::string strInnerSrcAddr, strInnerDstAddr, strOuterSrcAddr, strOuterDstAddr;
    int iOuterSrcPort = 0, iOuterDstPort = 0;
    std::vector<stDetectIFInfo> lstForwardIF, lstBackwardIF; // interfaces where the flow was found
};
struct stDetectFlowItem {
    int iOperation = 0; // kCreate, kQuery, kDelete
    int iTimeRange = 0;
    std::string strGtpTeId;
    std::vector<stDetectIFInfo> lstIFInfo; // only one in a worker's copy
    stDetectFlowInfo oFlowInfo;
    u32 iErrorCode = 0;
};
