#pragma once

#include "common/result_codes.h"

// Result codes that only the IPFPM configurator returns. For requests that a device rejects, there are more specific
// codes: see getIPFPMDetailErrorCode.
namespace rc {
enum : u32 {
    NoFlowInstanceId = 0x39000112,
    MibNotSupported = 0x39000A0B, // there is no MIB table for the device's type and version
    NoInterfaceType = 0x39000B47, // none of the interfaces belongs to a known device

    McpFailed = 0x40070045,
    DcpFailed = 0x40070046,
    TlpFailed = 0x40070047,
    McpLoadFailed = 0x40070049,
    IpfpmFailed = 0x4007004A,
    NoInterfaceIndex = 0x4007004B,
    TlpInfoFailed = 0x4007004C,
    TlpIdFailed = 0x4007004D,
    McpInstanceFailed = 0x4007004E,
    DcpInstanceFailed = 0x4007004F,
    InstanceInUse = 0x40070050,
    NoSnc = 0x40070051,
    SncWithoutIpfpm = 0x40070053,
    SncOffline = 0x40070055,
    NoProbeAddress = 0x40070056,
    NoInterfaceLeft = 0x4007005A,
    FlowNotReady = 0x4007005B,
    FlowTimeout = 0x4007005C,
};
}
