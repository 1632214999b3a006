#pragma once

#include <map>
#include <string>

namespace nbi_export {

// The directory that the service shares with systems outside.
std::string sharedDirectory();

bool isConfigured(const std::string& directory); // in the settings

// <base>/nbinterface. A base that is not configured is the shared directory.
std::string northboundDirectory(const std::string& base);

// DLM files are staged in <northbound>/PMS_TEMP/<group>_SYS/<time>, and archived into <northbound>/<group>.
inline constexpr const char* kModelGroups[] = {"IL2S", "DSLAM"};
const char* modelGroup(const std::string& deviceType);

// Archives called …_DDMMYY_HHMM.tar.gz, by their time as "YYYYMMDDHHMM": the oldest stands first.
std::multimap<std::string, std::string> archivesIn(const std::string& directory);

// Files that systems outside fetch: readable by all, owned by their account where this process may give them away.
void changeFilePermissionAndOwner(const std::string& path);

} // namespace nbi_export
