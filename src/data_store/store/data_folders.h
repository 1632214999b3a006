#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <string>

std::string pmsFolder(); // of the installation, with a slash at its end
// The folder for files of a group and period. It has one for each date, and that one for each minute.
std::string dataFolder(u32 indiGroupId, u32 granularity);

refl::CDateTime minuteOf(const refl::CDateTime&); // files are named by it

// The folder for files of a group, period and minute. It is made where it is missing; a full disk is a failure.
u32 getFileDir(u32 indiGroupId, u32 granularity, const refl::CDateTime&, std::string& folder);

// Something is wrong with this path alone, as when a file stands in a folder's place. What belongs there is given up
// and logged; to wait for it, as for a full disk, would hold up all other files.
bool isGivenUp(const std::string& path, std::size_t records);
