#pragma once

#include <string>
#include <vector>

// Re-encrypts the devices' SNMP secrets and accounts with the installation's latest key: all of them, or after a
// failure none. `unreadable` returns the values that no key of the installation decrypts; these are not changed.
bool convertDeviceSecrets(std::vector<std::string>& unreadable);
