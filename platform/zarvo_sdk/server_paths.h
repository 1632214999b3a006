#pragma once

#include "zarvo_sdk/export.h"

#include <string>

// Everything that an installation reads and writes lies under one directory: PM_ROOT in the environment, and without it
// the directory above the running program's bin/. The functions give 1, or 0 where there is no such directory; the path
// names it all the same, so that whoever goes on fails there and leaves nothing in the current directory.
namespace ZARVO_API ns_zarvosdk_wrap {
// The root, with a closing "/". Every component lives in the root itself.
int GrxGetServerPath(std::string& path, const std::string& = "", const std::string& component = "");
int GrxGetRootPath(std::string& path);
int GrxGetResPath(std::string& path); // root + "/res/en_US" or "/res/zh_CN"; callers use the last component alone
std::string GetEnvValue(const std::string& name); // "" when not set
} // namespace ns_zarvosdk_wrap

ZARVO_API std::string ZarvoGetConfFullPath(const std::string& file); // root + "/etc/" + file
