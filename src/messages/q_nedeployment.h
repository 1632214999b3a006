#pragma once

// An NE moves from one collector to another.
#include "asnkit/asnkit.h"

namespace q_nedeployment {

struct QAsnMoveNEReq : AsnSequence {
    AsnInt userID;
    AsnInt neID;
    AsnInt dstProcID;
    AsnInt dstProcHandle;
};

struct QAsnMoveNERsp : AsnSequence {
    AsnInt errCode;
};

} // namespace q_nedeployment
