#pragma once

#include "common/result_codes.h"

// Result codes that the data store alone gives.
namespace rc {
enum : u32 {
    NoResourceStyle = 0x39000307,
    NothingSupported = 0x39000B31, // by the device, of what was asked for
    NoAlarmTable = 0x39000B38,     // is in use
    ClockPeriodOnly = 0x39000B45,  // clock measurements have tables of 15 minutes alone
};
}
