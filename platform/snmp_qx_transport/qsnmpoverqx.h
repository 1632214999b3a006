#pragma once

// SNMP messages that an NE manager exchanges with its device.
#include "asnkit/asnkit.h"

namespace qsnmpoverqx {

struct QAsnSnmpReq : AsnSequence {
    AsnTinyInt neID;
    AsnSecret message; // SNMPv2c; the manager inserts the device's address and credentials
};

struct QAsnSnmpRsp : AsnSequence {
    AsnTinyInt result; // 0, or the result of the manager's request
    AsnSecret message; // the device's answer, if there is one
};

} // namespace qsnmpoverqx
