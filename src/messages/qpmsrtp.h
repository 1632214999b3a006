#pragma once

// Real-time monitoring: sessions, their data reports and handshakes.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinvpmsbase.h"
#include "messages/qinvpmsrtp.h"
#include "messages/qpmsbase.h"

namespace qPMSRTP {

struct QAsnCollectionResIndiInfo : AsnSequence {
    qPMSBase::QAsnPerfResource resourceInfo;
    qPMSBase::QAsnPerfDataIndiGroupList indiGroupList;
};
struct QAsnCollectionResIndiList : AsnSeqOf<QAsnCollectionResIndiInfo> {};

struct QAsnStartRTPReq : AsnSequence {
    AsnInt sessionID;
    AsnInt period;
    QAsnCollectionResIndiList resIndiInfoLst;
};

struct QAsnStartRTPRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn response;
};

struct QAsnUpdateRTPReq : AsnSequence {
    AsnInt sessionID;
    AsnInt period;
    QAsnCollectionResIndiList oAsnResIndiInfo;
    Opt<AsnTinyInt, 0> clearNEData;
    Opt<qPMSBase::QAsnExtParamList, 1> extAttrList;
};

struct QAsnUpdateRTPRsp : AsnSequence {
    AsnInt sessionID;
    qinvPMSRTP::QAsnErrorResponse errorResponse;
};

struct QAsnUpdateRTPStatusReq : AsnSequence {
    AsnInt sessionID;
    AsnTinyInt oOperationStatus;
    qcommon::QAsnNEIDList lstNeID;
};

struct QAsnUpdateRTPStatusRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn response;
};

struct QAsnStopRTPRpt : AsnSequence {
    AsnInt sessionID;
};

struct QAsnSessionIdList : AsnSeqOf<AsnInt> {};

struct QAsnStopAllRTPRpt : AsnSequence {
    QAsnSessionIdList sessionIDlst;
    qcommon::QAsnNEIDList lstNeID;
};

struct QAsnSessionDev : AsnSequence {
    AsnInt sessionID;
    AsnInt neID;
};
struct QAsnSessionDevList : AsnSeqOf<QAsnSessionDev> {};

struct QAsnHandShakeReq : AsnSequence {
    QAsnSessionDevList sessionList;
};

struct QAsnHandShakeRsp : AsnSequence {
    QAsnSessionDevList failedSessionList;
};

struct QAsnPMSRtpSessionHandShake : AsnSequence {
    AsnInt sessionID;
};

struct QAsnPMSRtpSessionHandShakeRsp : AsnSequence {
    AsnInt sessionID;
};

struct QAsnResData : AsnSequence {
    qcommon::QAsnUniResID resourceID;
    AsnInt indiGrpID;
    AsnInt period;
    qinvPMSRTP::QAsnErrorResponse errorResponse;
    qPMSBase::QAsnIndiValueList indiValueList;
    qcommon::QAsnDateTimeType dataCollectionTime;
};
struct QAsnResDataList : AsnSeqOf<QAsnResData> {};

struct QAsnRTPDataRpt : AsnSequence {
    AsnInt sessionID;
    QAsnResDataList resDataList;
};

struct QAsnSessionResDel : AsnSequence {
    AsnInt sessionID;
    qinvPMSBase::QAsnResIDList resList;
};
struct QAsnSessionResDelList : AsnSeqOf<QAsnSessionResDel> {};

struct QAsnRTPResDelRpt : AsnSequence {
    QAsnSessionResDelList sessionDelList;
};

} // namespace qPMSRTP
