#pragma once

// The load of a collector.
#include "asnkit/asnkit.h"

namespace qVIVArevevaduLoad {

struct QAsnCollectionInfoRsp : AsnSequence {
    AsnInt numberOfCollection;
    AsnInt numberOfDevice;
};

} // namespace qVIVArevevaduLoad
