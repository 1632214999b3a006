#pragma once

// The error record of the real-time messages.
#include "asnkit/asnkit.h"

namespace qinvPMSRTP {

struct QAsnErrorResponse : AsnSequence {
    AsnInt errorCode;
    Opt<AsnOcts, 0> errMsg;
};

} // namespace qinvPMSRTP
