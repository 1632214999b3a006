#pragma once

#include <cstddef>
#include <filesystem>
#include <string_view>

// Appends to a text file that several processes write. A full one is kept as name.1.ext, the one before as name.2.ext
// and so on, `kept` of them.
bool appendToSharedFile(const std::filesystem::path& file, std::string_view text, std::size_t full, int kept);
