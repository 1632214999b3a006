#pragma once

#include "common/indicator_records.h"
#include "zarvo_sdk/export.h"

// Prepares each indicator: the operands to read, the normalised formula, its tokens and its items. The records must not
// be shared yet. Returns the last failure; the other indicators are prepared anyway.
ZARVO_API u32 updatePerfVarListForIndicator(std::vector<StructIndicatorInfo>& indicators, const std::string& mibIndex);

// The mode in a resource's MIB index ("MODE=2/4.1"), which selects a branch of formulas with "<MODE>"; otherwise 0.
int modeOfResource(const std::string& mibIndex);
