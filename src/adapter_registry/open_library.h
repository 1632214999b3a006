#pragma once

#include <string>

// Opens lib<name>.so in the program's library path. Null: `reason` explains why it failed.
void* openLibrary(const std::string& name, std::string& reason);
