#pragma once

#include "pm_common/confidential.h"

inline constexpr auto& wipeString = CPMSCommonFunctions::hideCharacters; // for secrets that are no longer needed
