#pragma once

// Complete device records, for collectors that can't reach the inventory.
#include "asnkit/asnkit.h"
#include "messages/topology.h"

namespace q_PMS_Collector_Server {

struct AsnRemoteDevBasicInfo : AsnSequence {
    AsnTinyInt usDevTypeID;
    AsnInt nDevVersionID;
    AsnOcts strDevTypeName;
    AsnInt ulDevId;
    AsnOcts strDevVersion;
    AsnOcts strDevDetailVersion;
    AsnOcts strDeviceName;
    AsnOcts strDeviceIpAddress;
    AsnEmsIfZoneInfo cZoneInfo;
};

struct AsnRemoteDevAllInfo : AsnSequence {
    AsnInt nDevID;
    AsnTinyInt nDevProtocol;
    AsnRemoteDevBasicInfo oDevBasicInfo;
    AsnEmsIfUpdateDevReq oDevProperty;
    AsnSnmpPara oDevSNMPPara;
    AsnTopoDevType oDevTypeInfo;
};
using AsnlstRemoteDevAllInfo = AsnSeqOf<AsnRemoteDevAllInfo>;

} // namespace q_PMS_Collector_Server
