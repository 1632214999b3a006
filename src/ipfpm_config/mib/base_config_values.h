#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// The first value with this name in a request; null: there is none.
const std::string* valueOf(const stIPFPMOperatorItem&, std::string_view key);

bool isIndex(std::string_view); // only digits and dots, so it can be part of an OID

// Inserts the request's values into the groups. Columns without a value are removed; tables with several rows get one
// for each value. Returns 0; 1 if the index of a row is missing or invalid; rc::NoInterfaceIndex if an interface has no
// index.
u32 ReplaceBaseMibParam(u16 devTypeId, const stIPFPMOperatorItem&, MibGroups&);
