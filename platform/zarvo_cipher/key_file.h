#pragma once

#include "zarvo_sdk/export.h"

#include <functional>
#include <string>

// Returns the content of a key file. If there is none, it is created with `make`. If several processes do this at once,
// one creates it and all of them read it. "" on failure, which is logged.
ZARVO_API std::string readOrMakeKeyFile(const std::string& path, int mode, const std::function<std::string()>& make);
