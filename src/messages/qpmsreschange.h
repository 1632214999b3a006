#pragma once

// Changes of resources, and the communication parameters of devices.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"
#include "messages/qinventorydctools.h"
#include "messages/qinvpmsbase.h"
#include "messages/qpmsbase.h"

namespace qPMSResChange {

struct QAsnResMibIndexPair : AsnSequence {
    qcommon::QAsnUniResID resID;
    AsnOcts newMibIndex;
};
struct QAsnResMibIndexPairList : AsnSeqOf<QAsnResMibIndexPair> {};

struct QAsnMibIndexChangedRpt : AsnSequence {
    QAsnResMibIndexPairList changedResMibIndexPairList;
};

struct QAsnResDeleteRpt : AsnSequence {
    qinvPMSBase::QAsnResIDList deletedResIDList;
};

struct QAsnResAttrChangeRpt : AsnSequence {
    qPMSBase::QAsnResAttrList changedResAttrList;
};

struct QAsnGetCommunicationsParaReq : AsnSequence {
    qcommon::QAsnNEIDList nelist;
};

struct QAsnGetCommunicationsParaRsp : AsnSequence {
    qinventorydctools::QAsnDevicePropertiesLst devCommList;
    qcommon::QAsnErrInfoReturn errResult;
};

struct QAsnPMSDevInfoRpt : AsnSequence {
    AsnTinyInt devId;
    AsnInt devTypeId;
    AsnInt devVerTypeId;
    AsnOcts strDevVersion;
    Opt<AsnInt, 0> roleID;
};

} // namespace qPMSResChange
