#pragma once

#include <cstddef>
#include <filesystem>
#include <string_view>

// Appends to a text file that several processes write. When it is full, it is renamed to name.1.ext, the previous one
// to name.2.ext, and so on; `kept` of them are kept.
bool appendToSharedFile(const std::filesystem::path& file, std::string_view text, std::size_t full, int kept);
