#pragma once

#include "zarvo_sdk/export.h"

#include <string>

// The rule that determines whether a capability row applies to a device. Both version columns of the row must match:
// - the pattern is compared with the device's detailed version: empty, "-1" and ".*" match every device,
//   "Section=from,to" matches a range of versions, anything else is a regular expression for the whole version;
// - the ids, a list separated by commas, are compared with the version id of the device type. There is no restriction
//   if the list is empty, "-1" or invalid, or if the device's id is unknown (0 or below).
// A device whose version could not be read has ".*", and only matches rows for every version.
struct ZARVO_API CVersionMatching {
    static bool isIndiVersionMatching(const std::string& detailVersion, int versionId, const std::string& versionIds,
                                      const std::string& versionPattern);

    // "Section=from,to": groups of numbers are compared from left to right; both ends are included, and either may be
    // empty.
    static bool isSectionStyleMatching(const std::string& pattern, const std::string& detailVersion);
};
