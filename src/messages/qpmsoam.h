#pragma once

// IP flow measurement, Ethernet OAM of NEs, and details of OAM resources.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinvpmsoam.h"
#include "messages/qinvpmsrtp.h"

namespace qPMSOAM {

struct QAsnIPFPMParamItem : AsnSequence {
    AsnOcts strAttrKey;
    AsnOcts srtValue;
};
struct QAsnIPFPMParamItemLst : AsnSeqOf<QAsnIPFPMParamItem> {};

struct QAsnIPFPMOperatorItemLst;
struct QAsnIPFPMOperatorItem : AsnSequence {
    AsnInt iRole;
    AsnInt iOperationType;
    QAsnIPFPMParamItemLst paramItemLst;
    Opt<QAsnIPFPMOperatorItemLst, 0> memOperatorItemLst;
};
struct QAsnIPFPMOperatorItemLst : AsnSeqOf<QAsnIPFPMOperatorItem> {};

struct QAsnConfigIPFPMReqItem : AsnSequence {
    AsnInt iSeq;
    AsnTinyInt neID;
    QAsnIPFPMOperatorItemLst operatorItemLst;
};
struct QAsnConfigIPFPMReqItemLst : AsnSeqOf<QAsnConfigIPFPMReqItem> {};

struct QAsnConfigIPFPMReq : AsnSequence {
    AsnTinyInt userID;
    AsnInt iScenes;
    QAsnConfigIPFPMReqItemLst configIPFPMReqItemLst;
};

struct QAsnConfigIPFPMRspItem : AsnSequence {
    AsnInt iSeq;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};
struct QAsnConfigIPFPMRspItemLst : AsnSeqOf<QAsnConfigIPFPMRspItem> {};

struct QAsnConfigIPFPMRsp : AsnSequence {
    qinvPMSRTP::QAsnErrorResponse errMsg;
    QAsnConfigIPFPMRspItemLst resultList;
};

struct QAsnIPFPMEnableReqItem : AsnSequence {
    AsnInt iSeq;
    AsnTinyInt neID;
    AsnInt iMonitorType;
    AsnInt iInstanceID;
    AsnInt iTlpType;
    AsnInt iLossMeasEnable;
    AsnInt iDelayMeasEnable;
    AsnInt iMeasType;
    Opt<AsnInt, 0> iForwardTlpID;
    Opt<AsnInt, 1> ibackwardTlpID;
    Opt<AsnInt, 2> iTestTime;
    Opt<AsnInt, 3> irole;
    Opt<AsnOcts, 4> strFDN;
};
struct QAsnIPFPMEnableReqItemLst : AsnSeqOf<QAsnIPFPMEnableReqItem> {};

struct QAsnIPFPMEnablePMReq : AsnSequence {
    AsnTinyInt userID;
    AsnInt iScenes;
    QAsnIPFPMEnableReqItemLst enableReqItemLst;
};

struct QAsnIPFPMEnablePMRspItem : AsnSequence {
    AsnInt iSeq;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};
struct QAsnIPFPMEnablePMRspItemLst : AsnSeqOf<QAsnIPFPMEnablePMRspItem> {};

struct QAsnIPFPMEnablePMRsp : AsnSequence {
    QAsnIPFPMEnablePMRspItemLst resultList;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnSetIPFPMColorConfigReq : AsnSequence {
    AsnOcts strColorConfig;
    AsnOcts colorConfigValue;
};

struct QAsnSetIPFPMColorConfigRsp : AsnSequence {
    AsnOcts strColorConfig;
    AsnOcts colorConfigValue;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnIPFPMGetLoadReq : AsnSequence {
    AsnTinyInt userID;
    qcommon::QAsnNEIDList neIDLst;
};

struct QAsnIPFPMLoadItem : AsnSequence {
    AsnTinyInt neID;
    AsnInt maxInstNum;
    AsnInt currentInstNum;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};
struct QAsnIPFPMLoadItemLst : AsnSeqOf<QAsnIPFPMLoadItem> {};

struct QAsnIPFPMGetLoadRsp : AsnSequence {
    QAsnIPFPMLoadItemLst iResultList;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnIPFPMGetTlpInfoReqItem : AsnSequence {
    AsnInt iSeq;
    AsnTinyInt neID;
    AsnOcts strIfFDN;
    Opt<AsnOcts, 0> strVlanId;
    Opt<qcommon::QAsnNVSList, 1> extendAttrList;
};
struct QAsnIPFPMGetTlpInfoReqItemLst : AsnSeqOf<QAsnIPFPMGetTlpInfoReqItem> {};

struct QAsnIPFPMGetTlpInfoReq : AsnSequence {
    AsnTinyInt userID;
    QAsnIPFPMGetTlpInfoReqItemLst getTlpInfoReqItemList;
};

struct QAsnIPFPMTlpInfoItem : AsnSequence {
    AsnInt iSeq;
    AsnInt iTlpID;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};
struct QAsnIPFPMTlpInfoItemLst : AsnSeqOf<QAsnIPFPMTlpInfoItem> {};

struct QAsnIPFPMGetTlpInfoRsp : AsnSequence {
    QAsnIPFPMTlpInfoItemLst iResultList;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnIPFPMCheckTlpIdUsedReqItem : AsnSequence {
    AsnInt iSeq;
    AsnTinyInt neID;
    AsnInt iTlpID;
};
struct QAsnIPFPMCheckTlpIdUsedReqItemLst : AsnSeqOf<QAsnIPFPMCheckTlpIdUsedReqItem> {};

struct QAsnIPFPMCheckTlpIdUsedReq : AsnSequence {
    AsnTinyInt userID;
    QAsnIPFPMCheckTlpIdUsedReqItemLst checkTlpIdUsedReqItemList;
};

struct QAsnIPFPMTlpIdUsedItem : AsnSequence {
    AsnInt iSeq;
    AsnInt iTlpIdUsed;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};
struct QAsnIPFPMTlpIdUsedItemLst : AsnSeqOf<QAsnIPFPMTlpIdUsedItem> {};

struct QAsnIPFPMCheckTlpIdUsedRsp : AsnSequence {
    QAsnIPFPMTlpIdUsedItemLst iResultList;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnIFAttrInfo : AsnSequence {
    AsnTinyInt neID;
    AsnOcts ifName;
    AsnOcts ifFDN;
    Opt<qcommon::QAsnNVSList, 0> poExAttrList;
};
struct QAsnIFAttrInfoLst : AsnSeqOf<QAsnIFAttrInfo> {};

struct QAsnDetectFlowInfobyIFReq : AsnSequence {
    AsnOcts innerSrcAddr;
    AsnOcts innerDstAddr;
    AsnInt timeRange;
    QAsnIFAttrInfoLst lstIFAttrInfo;
};

struct QAsnDetectFlowInfobyIFRsp : AsnSequence {
    AsnOcts outerSrcAddr;
    AsnOcts outerDstAddr;
    AsnInt outerSrcPort;
    AsnInt outerDstPort;
    AsnInt protocol;
    AsnInt dscp;
    AsnOcts forwardGtpID;
    AsnOcts backwardGtpID;
    QAsnIFAttrInfoLst forwardIFList;
    QAsnIFAttrInfoLst backwardIFList;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnGetQuibMeterInfobyIFReq : AsnSequence {
    qcommon::QAsnUniResIDList ifLst;
};

struct QAsnSNC : AsnSequence {
    AsnTinyInt neID;
    AsnInt state;
    Opt<qcommon::QAsnNVSList, 0> poExAttrList;
};
struct QAsnSNCLst : AsnSeqOf<QAsnSNC> {};

struct QAsnQuibMeterInfo : AsnSequence {
    AsnOcts strFDN;
    AsnOcts strType;
    AsnOcts strQuibVersion;
    AsnOcts strESN;
    QAsnSNCLst sncLst;
    Opt<qcommon::QAsnNVSList, 0> poExAttrList;
    Opt<AsnOcts, 1> strSncSupportVer;
};
struct QAsnQuibMeterInfoLst : AsnSeqOf<QAsnQuibMeterInfo> {};

struct QAsnGetQuibMeterInfobyIFRsp : AsnSequence {
    qinvPMSRTP::QAsnErrorResponse errMsg;
    QAsnQuibMeterInfoLst quibMeterInfoLst;
};

struct QAsnOAMResIDLst : AsnSeqOf<AsnOcts> {};

struct QAsnGetOAMResDetailReq : AsnSequence {
    AsnTinyInt userID;
    qinvPMSOAM::QAsnOAMResourceType resType;
    QAsnOAMResIDLst resIDLst;
};

struct QAsnGetOAMResDetailRsp : AsnSequence {
    qinvPMSOAM::QAsnOAMResourceLst flowResourceLst;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnGetOAMCollectSideNELstReq : AsnSequence {
    AsnTinyInt userID;
};

struct QAsnFlowNEInfo : AsnSequence {
    AsnTinyInt neID;
    AsnInt flowCount;
    AsnOcts neName;
};
struct QAsnFlowNEInfoList : AsnSeqOf<QAsnFlowNEInfo> {};

struct QAsnGetOAMCollectSideNELstRsp : AsnSequence {
    QAsnFlowNEInfoList collectSideNEList;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

struct QAsnOAMFilterList : AsnSeqOf<qcommon::QAsnNVSList> {};
struct QAsnOAMInfoList : AsnSeqOf<qcommon::QAsnNVSList> {};

struct QAsnOAMInfoReq : AsnSequence {
    AsnTinyInt iNeID;
    QAsnOAMFilterList oamFiltList;
};

struct QAsnOAMInfoRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn oResult;
    QAsnOAMInfoList oamInfoList;
};

} // namespace qPMSOAM
