#pragma once

// Queries for the addresses of transport NEs, which their managers answer.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qtransinventoryne {

struct QAsnGetPTNTransNEInfoReq : AsnSequence {
    qcommon::QAsnNEIDList lstNEID;
};

struct QAsnPTNTransNEInfo : AsnSequence {
    AsnTinyInt neID;
    AsnTinyInt phyID;
    AsnTinyInt extID;
    Opt<AsnOcts, 0> strGNEFDN;
    Opt<AsnOcts, 1> strIP;
    Opt<qcommon::QAsnNVSList, 2> poExAttrList;
    Opt<qcommon::QAsnSingleReturn, 3> poReturn;
};
struct QAsnPTNTransNEInfoList : AsnSeqOf<QAsnPTNTransNEInfo> {};

struct QAsnGetPTNTranNEInfoRsp : AsnSequence {
    QAsnPTNTransNEInfoList lstNEInfo;
    qcommon::QAsnErrInfoReturn errMsg;
};

} // namespace qtransinventoryne
