#pragma once

// Device types that access NE managers add.
#include "asnkit/asnkit.h"

namespace qaccessgdm {

struct QAsnUncouplingDevInfo : AsnSequence {
    AsnInt iDevTypeId;
    AsnInt iDevTypeVersionID;
    AsnOcts strSysOID;
    AsnOcts strDevTypeName;
    AsnOcts strDevTypeVersionName;
    AsnInt iVirtualDevTypeId;
};
struct QAsnUncouplingDevInfoList : AsnSeqOf<QAsnUncouplingDevInfo> {};

struct QAsnUncouplingDevInfoRsp : AsnSequence {
    QAsnUncouplingDevInfoList oDevInfoList;
};

} // namespace qaccessgdm
