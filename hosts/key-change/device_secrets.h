#pragma once

#include <string>
#include <vector>

// Converts the devices' SNMP secrets and accounts to the installation's newest key: all of them, or after a failure
// none. `unreadable` names the values that no key of the installation deciphers; these stay.
bool convertDeviceSecrets(std::vector<std::string>& unreadable);
