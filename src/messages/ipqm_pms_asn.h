#pragma once

// Ends of real-time monitoring that name a request in place of a session.
#include "asnkit/asnkit.h"

namespace ipqm_pms_asn {

struct AsnStopRTPRpt : AsnSequence {
    AsnInt requestID;
};

using AsnRequestIDList = AsnSeqOf<AsnInt>;

struct AsnStopBatchRtpRpt : AsnSequence {
    AsnRequestIDList lstRequestID;
};

} // namespace ipqm_pms_asn
