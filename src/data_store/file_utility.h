#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <string>

namespace ZARVO_API CFileUtility {

void trim(std::string& text);           // removes blanks, tabs and newlines at both ends
void checkSysParams(std::string& path); // trims it, and replaces backslashes with slashes
// Appends to the list; always returns 0.
int getFilesFolders(const std::string& dir, std::list<std::string>& names, bool folders);
Result createDir(const std::string& path);                       // also creates its parents
u32 checkDirSpace(const std::string& dir, std::string& message); // rc::DiskFull: less than 100 MB are free
Result deleteDirectory(const std::string& dir);                  // including its contents

// For outside callers: removes repeated slashes and those at the end; rc::BadPath: nothing is left.
u32 makeFilePath(std::string& path);

} // namespace CFileUtility
