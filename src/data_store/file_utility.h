#pragma once

#include "common/result_codes.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"
#include <list>
#include <string>

namespace ZARVO_API CFileUtility {

void trim(std::string& text);           // blanks, tabs and newlines at both ends
void checkSysParams(std::string& path); // trimmed, with slashes for backslashes
int getFilesFolders(const std::string& dir, std::list<std::string>& names, bool folders); // adds; always 0
Result createDir(const std::string& path);                                                // with its parents
u32 checkDirSpace(const std::string& dir, std::string& message); // rc::DiskFull: less than 100 MB are free
Result deleteDirectory(const std::string& dir);                  // with everything in it

// For outside callers: single slashes, none at the end; rc::BadPath: nothing is left.
u32 makeFilePath(std::string& path);

} // namespace CFileUtility
