#pragma once

// OAM resources, as listed by the OAM adapter.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinvpmsrtp.h"

namespace qinvPMSOAM {

struct QAsnOAMResourceType : AsnSequence {
    AsnInt mainType;
    AsnInt subType;
};

struct QAsnOAMAttributeItem : AsnSequence {
    AsnOcts strKey;
    AsnOcts strValue;
};
struct QAsnOAMAttributeItemLst : AsnSeqOf<QAsnOAMAttributeItem> {};

struct QAsnOAMIPFPMTLP : AsnSequence {
    AsnTinyInt neResID;
    AsnOcts ifResID;
};
struct QAsnOAMIPFPMTLPLst : AsnSeqOf<QAsnOAMIPFPMTLP> {};

struct QAsnOAMIPFPMTCA : AsnSequence {
    AsnInt iLossRatioUpThres;
    AsnInt iLossRatioLowThres;
    AsnInt iOneDelayUpThres;
    AsnInt iOneDelayLowThres;
    AsnInt iTwoDelayUpThres;
    AsnInt iTwoDelayLowThres;
};

struct QAsnOAMResourceAttr : AsnSequence {
    AsnTinyInt neID;
    AsnOcts resName;
    AsnOcts resIDAtNE;
    QAsnOAMAttributeItemLst resAttrLst;
    QAsnOAMIPFPMTLPLst srcTlpList;
    QAsnOAMIPFPMTLPLst dstTlpList;
    Opt<QAsnOAMIPFPMTCA, 0> ipfpmTCA;
};

struct QAsnOAMResource : AsnSequence {
    AsnOcts resID;
    QAsnOAMResourceAttr resAttr;
};
struct QAsnOAMResourceLst : AsnSeqOf<QAsnOAMResource> {};

struct QAsnGetOAMResourceLstReq : AsnSequence {
    AsnTinyInt userID;
    QAsnOAMResourceType resType;
    Opt<qcommon::QAsnNEIDList, 0> filterNELst;
    Opt<QAsnOAMAttributeItemLst, 1> filterAtrrLst;
};

struct QAsnGetOAMResourceLstRsp : AsnSequence {
    QAsnOAMResourceLst flowResourceLst;
    qinvPMSRTP::QAsnErrorResponse errMsg;
};

} // namespace qinvPMSOAM
