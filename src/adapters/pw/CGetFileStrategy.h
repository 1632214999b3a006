#pragma once

#include "zarvo_sdk/types.h"

#include <string>
#include <vector>

namespace pw {

// Which of a device's files are new. Their names end in "_", a digit and ".dat" or ".txt". The device writes the digits
// 0, 1 and 2 in turn and keeps the newest two files.
namespace CGetFileStrategy {

using Names = std::vector<std::string>;

// In the order in which they are to be fetched. Sets `notChanged` when a file is the one that was fetched last.
Names whichFileToGet(u32 devId, const Names& listed, bool& notChanged);
void setFileHavegot(u32 devId, const std::string& name);

} // namespace CGetFileStrategy

} // namespace pw
