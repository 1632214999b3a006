#pragma once

// Requests to the proxy collector.
#include "asnkit/asnkit.h"
#include "messages/asncommon.h"

namespace PMSProxyAsn {

struct AsnDevDisconnectReq : AsnSequence_ExTag {
    ASNCommon::AsnPMSIntList iDeviceIDList;
};

struct AsnDevDisconnectRsp : AsnSequence_ExTag {
    ASNCommon::AsnErrorResponse errorResponse;
    Opt<ASNCommon::AsnPMSIntList, 0> successDevIDList;
    Opt<ASNCommon::AsnPMSIntList, 1> failedDevIDList;
};

struct AsnFileTransferReq : AsnSequence_ExTag {
    AsnInt iSequence;
    AsnInt iDeviceID;
    AsnInt iServiceType;
    AsnOcts strSourceFile;
    AsnOcts strTargetFile;
};

struct AsnFileTransferRsp : AsnSequence_ExTag {
    AsnInt iSequence;
    ASNCommon::AsnErrorResponse errorResponse;
};

} // namespace PMSProxyAsn
