#pragma once

#include "zarvo_sdk/export.h"

#include <string>

// All files of an installation are below one directory: PM_ROOT in the environment, or else the parent of the running
// program's bin/. The functions return 1, or 0 if the directory doesn't exist. The path is set in both cases, so that
// callers that ignore the result fail there, and don't write to the current directory.
namespace ZARVO_API ns_zarvosdk_wrap {
// The root, with "/" at the end. All components are in the root itself.
int GrxGetServerPath(std::string& path, const std::string& = "", const std::string& component = "");
int GrxGetRootPath(std::string& path);
int GrxGetResPath(std::string& path); // root + "/res/en_US" or "/res/zh_CN"; callers only use the last component
std::string GetEnvValue(const std::string& name); // "" when not set
} // namespace ns_zarvosdk_wrap

ZARVO_API std::string ZarvoGetConfFullPath(const std::string& file); // root + "/etc/" + file
