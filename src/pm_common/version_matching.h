#pragma once

#include "zarvo_sdk/export.h"

#include <string>

// The one rule by which a capability row fits a device. Both of the row's version columns have to fit:
// - the pattern, against the device's detailed version: empty, "-1" and ".*" fit every device, "Section=from,to" a
//   range of versions, anything else is a regular expression for the whole version;
// - the ids, a comma list, against the version id of the device type. Empty, "-1", a text that is no number list, or a
//   device whose id is not known (0 or below) do not restrict.
// A device whose version could not be read carries ".*" and fits only the rows for every version.
struct ZARVO_API CVersionMatching {
    static bool isIndiVersionMatching(const std::string& detailVersion, int versionId, const std::string& versionIds,
                                      const std::string& versionPattern);

    // "Section=from,to": number groups compared from left to right, both ends included, either may be empty.
    static bool isSectionStyleMatching(const std::string& pattern, const std::string& detailVersion);
};
