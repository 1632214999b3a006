#pragma once

#include "common/result_codes.h"

// Result codes that the device information library alone gives.
namespace rc {
enum : u32 {
    EmptyServerAnswer = 0x3900030A, // the PM server knows none of the devices
    NoServerAnswer = 0x3900030B,
    NoDevicesOfVersion = 0x39000803,
    UnknownDevice = 0x39000A17,
};
}
