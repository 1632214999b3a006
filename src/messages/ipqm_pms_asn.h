#pragma once

// Messages that end real-time monitoring and identify a request instead of a session.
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
