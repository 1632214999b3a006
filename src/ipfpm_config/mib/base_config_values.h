#pragma once

#include "ipfpm_config/mib/mib_params.h"
#include "ipfpm_config/records.h"

// The value that a request gives under a name, the first one; null: none.
const std::string* valueOf(const stIPFPMOperatorItem&, std::string_view key);

bool isIndex(std::string_view); // may stand in an OID: digits and dots

// Puts the request's values into the groups. Columns that it does not name are left out, tables with several rows get
// one for each value. 0; 1 for a row whose index is missing or no index; 0x4007004B for an interface without an index.
u32 ReplaceBaseMibParam(u16 devTypeId, const stIPFPMOperatorItem&, MibGroups&);
