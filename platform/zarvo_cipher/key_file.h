#pragma once

#include <functional>
#include <string>

// The content of a key file, which `make` gives when there is none yet. Of several processes that find none, one makes
// it and all read that one. "" after a failure, which is logged.
std::string readOrMakeKeyFile(const std::string& path, int mode, const std::function<std::string()>& make);
