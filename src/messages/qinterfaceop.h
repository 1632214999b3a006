#pragma once

// Queries for the interface indexes of resources, which NE managers answer.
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
