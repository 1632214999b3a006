#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

struct stDeviceAccountInfo;

// Devices that are collected through the proxy collector.
namespace ZARVO_API CDeviceMgrUtil {
void Init(); // reads the setting with their types; otherwise the first query does
bool isProxyCollectorDevType(u16 devTypeId);
bool isProxyCollectDevice(const stDeviceAccountInfo&);
u32 disconnectProxyCollectorDevice(u32 devId); // 0: failures are logged. Waits for the proxy collector
} // namespace CDeviceMgrUtil
