#pragma once

// Northbound files that are ready for the TL1 agent.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qpmsTL1NBI {

struct QAsnTL1FileDirList : AsnSeqOf<AsnOcts> {};

struct QAsnTL1FileReadyRtp : AsnSequence {
    QAsnTL1FileDirList fileList;
    qcommon::QAsnErrInfoReturn oResult;
};

} // namespace qpmsTL1NBI
