#pragma once

// Resource types and lists of resources, in the inventory's form.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qinvPMSBase {

struct QAsnResType : AsnSequence {
    AsnTinyInt resMainType;
    AsnTinyInt resSubType;
};

struct QAsnResIDList : AsnSeqOf<qcommon::QAsnUniResID> {};

} // namespace qinvPMSBase
