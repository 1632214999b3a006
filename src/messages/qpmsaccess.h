#pragma once

// Measurements that access NE managers start and end on devices.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinvpmsbase.h"

namespace qPMSACCESS {

struct QAsnStartDLMMeasureReq : AsnSequence {
    qcommon::QAsnNEIDList lstNEID;
    AsnTinyInt period;
    qinvPMSBase::QAsnResType resType;
    Opt<qcommon::QAsnNVSList, 0> poExAttrList;
};

struct QAsnDeleteDLMMeasureReq : AsnSequence {
    qcommon::QAsnNEIDList lstNEID;
    AsnTinyInt period;
    qinvPMSBase::QAsnResType resType;
    Opt<qcommon::QAsnNVSList, 0> poExAttrList;
};

struct QAsnNEResult : AsnSequence {
    AsnTinyInt neID;
    qcommon::QAsnSingleReturn return1;
};
struct QAsnNEResultList : AsnSeqOf<QAsnNEResult> {};

struct QAsnStartDLMMeasureRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn result;
    QAsnNEResultList lstStartDLMInfo;
};

struct QAsnDeleteDLMMeasureRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn result;
    QAsnNEResultList lstDeleteDLMInfo;
};

} // namespace qPMSACCESS
