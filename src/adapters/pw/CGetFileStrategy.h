#pragma once

#include "zarvo_sdk/types.h"

#include <string>
#include <vector>

namespace pw {

// Determines which of a device's files are new. Their names end in "_", a digit and ".dat" or ".txt". The device uses
// the digits 0, 1 and 2 in turn, and keeps the last two files.
namespace CGetFileStrategy {

using Names = std::vector<std::string>;

// Returns the files in the order for fetching them. Sets `notChanged` if a file is the one that was fetched last.
Names whichFileToGet(u32 devId, const Names& listed, bool& notChanged);
void setFileHavegot(u32 devId, const std::string& name);

} // namespace CGetFileStrategy

} // namespace pw
