#pragma once

// An interface and its index.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qinterfacemodel {

struct QAsnIfIndexResult : AsnSequence {
    qcommon::QAsnUniResID resID;
    AsnTinyInt ifIndex;
};
struct QAsnIfIndexResultList : AsnSeqOf<QAsnIfIndexResult> {};

} // namespace qinterfacemodel
