#pragma once

// Capabilities of virtual-cluster devices.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qdevcharacterop {

struct QAsnVCManageCapabilityReq : AsnSequence {
    qcommon::QAsnNEIDList lstDevID;
};

struct QAsnVCManageCapability : AsnSequence {
    AsnTinyInt iDevID;
    AsnOcts strDevPlatformVer;
    AsnOcts strDevProductVer;
    AsnOcts strCapabilityType;
    Opt<qcommon::QAsnNVSList, 0> poExAttrList;
};
struct QAsnVCManageCapabilityList : AsnSeqOf<QAsnVCManageCapability> {};

struct QAsnVCManageCapabilityRsp : AsnSequence {
    qcommon::QAsnErrInfoReturn result;
    QAsnVCManageCapabilityList lstDevCap;
};

} // namespace qdevcharacterop
