#pragma once

#include "common/device_records.h"
#include "messages/q_pms_collector_server.h"
#include "pm_common/zone_info.h"

// Everything that the PM server returns about a device.
struct StRemoteDevAllInfo {
    u32 nDevID = 0;
    u16 nDevProtocol = 0;
    structDeviceInfo oDevBasicInfo;
    stDevProperty oDevProperty;
    stDevSNMPPara oDevSNMPPara;
    DevTypeInfo oDevTypeInfo;
    CZoneInfo cZoneInfo;
};

// Large numbers are truncated. Missing members are 0 or empty.
StRemoteDevAllInfo ParseDevAllInfoAsn(const q_PMS_Collector_Server::AsnRemoteDevAllInfo&);
