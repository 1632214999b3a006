#pragma once

// SNMP messages that an NE manager exchanges with its device.
#include "asnkit/asnkit.h"

namespace qsnmpoverqx {

struct QAsnSnmpReq : AsnSequence {
    AsnTinyInt neID;
    AsnSecret message;
};

struct QAsnSnmpRsp : AsnSequence {
    AsnTinyInt result;
    AsnSecret message;
};

} // namespace qsnmpoverqx
