#pragma once

#include "zarvo_sdk/export.h"

#include <list>
#include <map>
#include <string>

namespace ZARVOcommon {

// The upload accounts as named attributes of FTP and SFTP servers.
class ZARVO_API FTPConfigure {
public:
    using Servers = std::map<std::string, std::map<std::string, std::string>>; // server, attribute, value

    static FTPConfigure* instance();
    int getNames(std::list<std::string>& names); // of the applications; 0x39000109 if there are none
    int getServers(const std::string& name, Servers& servers);
    int getDirectory(std::string& path); // the first account's root directory
};

} // namespace ZARVOcommon
