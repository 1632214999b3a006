#pragma once

// Interface indexes of resources, asked of the NE managers.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinterfacemodel.h"

namespace qinterfaceop {

struct QAsnGetIfIndexByFDNReq : AsnSequence {
    AsnTinyInt userID;
    qcommon::QAsnUniResIDList resIDList;
};

struct QAsnGetIfIndexByFDNRsp : AsnSequence {
    qinterfacemodel::QAsnIfIndexResultList resultList;
    qcommon::QAsnErrInfoReturn errMsg;
};

} // namespace qinterfaceop
