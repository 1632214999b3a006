#pragma once

#include "common/indicator_records.h"
#include "zarvo_sdk/export.h"

// Prepares each indicator once: the operands to read, the normalised formula, its tokens and its items. The records
// must not be shared yet. The result is the last failure; what could be prepared is there all the same.
ZARVO_API u32 updatePerfVarListForIndicator(std::vector<StructIndicatorInfo>& indicators, const std::string& mibIndex);

// The mode that a resource's MIB index names ("MODE=2/4.1"), which chooses a branch of formulas with "<MODE>"; else 0.
int modeOfResource(const std::string& mibIndex);
