#pragma once

// Messages that end real-time tasks of the bulk collector.
#include "asnkit/asnkit.h"

namespace RealTimePerformance {

using AsnTinyIntList = AsnSeqOf<AsnTinyInt>;

struct AsnNEProcInfo : AsnSequence_ExTag {
    AsnTinyInt neID;
    AsnTinyInt procID;
    AsnTinyInt procHandle;
};
using AsnNEProcInfoLst = AsnSeqOf<AsnNEProcInfo>;

struct AsnUpdateRTPStatusReq : AsnSequence_ExTag {
    AsnTinyInt requestID;
    AsnNEProcInfoLst lstProcInfo;
};
using AsnUpdateRTPStatusReqLst = AsnSeqOf<AsnUpdateRTPStatusReq>;

struct AsnErrInfo : AsnSequence_ExTag {
    AsnTinyIntList objID;
    Opt<AsnOcts, 0> objName;
    AsnTinyInt errCode;
    Opt<AsnOcts, 1> strOperDesc;
};
using AsnErrInfoList = AsnSeqOf<AsnErrInfo>;

struct AsnUpdateRTPStatusResponse : AsnSequence_ExTag {
    AsnTinyInt requestID;
    AsnTinyInt errorResponse;
    Opt<AsnErrInfoList, 0> errList;
};

} // namespace RealTimePerformance
