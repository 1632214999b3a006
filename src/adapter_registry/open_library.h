#pragma once

#include <string>

// Opens lib<name>.so where the program finds its libraries. Null: `reason` tells why not.
void* openLibrary(const std::string& name, std::string& reason);
