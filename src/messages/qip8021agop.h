#pragma once

// Queries and changes of the Ethernet OAM settings of NEs.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qip8021agmodel.h"

namespace qip8021agop {

struct QAsnQueryEthOamGlobalInfoReq : AsnSequence {
    AsnTinyInt iUserID;
    qcommon::QAsnNEIDList neIDList;
};

struct QAsnQueryEthOamGlobalInfoRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn oResult;
    qip8021agmodel::QAsnEthOamGlobalInfoList lstOamGlobalInfos;
};

struct QAsnModifyEthOamGlobalInfoReq : AsnSequence {
    AsnTinyInt iUserID;
    qip8021agmodel::QAsnEthOamGlobalInfoList lstOamGlobalInfos;
};

struct QAsnModifyEthOamGlobalInfoRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn oResult;
    qip8021agmodel::QAsnEthOamGlobalInfoList lstOamGlobalInfos;
};

} // namespace qip8021agop
