#pragma once

#include "zarvo_sdk/export.h"

#include <list>
#include <map>
#include <string>

namespace ZARVOcommon {

// The upload accounts as named attributes of an FTP and an SFTP server.
class ZARVO_API FTPConfigure {
public:
    using Servers = std::map<std::string, std::map<std::string, std::string>>; // server, attribute, value

    static FTPConfigure* instance();
    int getNames(std::list<std::string>& names); // of the applications; 0x39000109 when there is none
    int getServers(const std::string& name, Servers& servers);
    int getDirectory(std::string& path); // the first account's root directory
};

} // namespace ZARVOcommon
