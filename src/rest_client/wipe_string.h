#pragma once

#include "pm_common/confidential.h"

inline constexpr auto& wipeString = CPMSCommonFunctions::hideCharacters; // secrets that have been used
