#pragma once

#include "common/result_codes.h"

// Result codes that the collector core alone gives.
namespace rc {
enum : u32 {
    UnknownTemplateType = 0x39000115,
    NoStyle = 0x39000308,              // of a template; also: no template applies
    IndicatorGroupFailed = 0x39000313, // its description could not be read
    FormulaNotPrepared = 0x39000498,
    NoFtpDirectory = 0x39000A1E,
};
}
