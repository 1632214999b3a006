#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/types.h"
#include <string>

std::string pmsFolder(); // of the installation, with a slash at the end
// The folder for files of a group and period. It has a subfolder for each date, and these have one for each minute.
std::string dataFolder(u32 indiGroupId, u32 granularity);

refl::CDateTime minuteOf(const refl::CDateTime&); // the time that is used in file names

// Returns the folder for files of a group, period and minute, and creates it if necessary. Fails if the disk is full.
u32 getFileDir(u32 indiGroupId, u32 granularity, const refl::CDateTime&, std::string& folder);

// Whether the problem only affects this path, for example because there is a file with the folder's name. The data for
// this path is then discarded and logged. Waiting, as for a full disk, would block all other files.
bool isGivenUp(const std::string& path, std::size_t records);
