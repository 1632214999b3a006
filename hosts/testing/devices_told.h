#pragma once

#include "common/device_records.h"

// Command of a test. The request is an AsnResDNList of device ids. The answer is another, with a line for each member
// of their records. It is sent when the follow-up work of earlier notifications is done.
inline constexpr u32 kTellDevices = 0x7E58;

DevicePtr recordOf(u32 devId); // null: the device can't be loaded; each test version of a collector defines it
