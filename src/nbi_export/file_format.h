#pragma once

#include "common/nbi_records.h"

#include <array>
#include <optional>
#include <string_view>
#include <vector>

namespace nbi_export {

// What stands above the rows of a file, added to its text as the configuration lays it out: a line for each field and
// an empty one. False: it has no layout for the type.
bool writeHeader(std::string& text, const CNBIConfigData&, EnNBFileType,
                 const std::map<std::string_view, std::string>& fields);

// The columns of the rows, arranged as their titles are.
struct StColumns {
    std::vector<std::size_t> fields; // which of a row's
    std::vector<int> values;         // their positions
};
// Adds the titles. None: no layout for the type.
std::optional<StColumns> writeBodyHeader(std::string& text, const CNBIConfigData&, EnNBFileType);

// The device, the object, its type and the end of the period.
using RowFields = std::array<std::string_view, 4>;
// Without the end of the line. What could not be measured is left empty.
void appendRow(std::string& text, const StColumns&, const RowFields&, const std::map<int, std::string>& values);

} // namespace nbi_export
