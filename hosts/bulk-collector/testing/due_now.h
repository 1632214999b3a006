#pragma once

#include "zarvo_sdk/types.h"

// Command of a test, without a body. Handles what is due by the collector's clock, instead of in the next minute.
inline constexpr u32 kHandleDue = 0x7E59;
