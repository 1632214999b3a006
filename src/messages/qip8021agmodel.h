#pragma once

// Ethernet OAM settings of an NE.
#include "asnkit/asnkit.h"
#include "messages/qcommon.h"

namespace qip8021agmodel {

struct QAsnEthOamGlobalInfo : AsnSequence {
    AsnTinyInt neID;
    AsnTinyInt iPmModeEnable;
    Opt<AsnTinyInt, 0> poOperMask;
    Opt<qcommon::QAsnSingleReturn, 1> poResult;
};
struct QAsnEthOamGlobalInfoList : AsnSeqOf<QAsnEthOamGlobalInfo> {};

} // namespace qip8021agmodel
