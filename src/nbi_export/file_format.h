#pragma once

#include "common/nbi_records.h"

#include <string_view>

namespace nbi_export {

// What stands above the rows of a file, added to its text as the configuration lays it out: a line for each field and
// an empty one; then the titles of the columns. False: it has no layout for the type.
bool writeHeader(std::string& text, const CNBIConfigData&, EnNBFileType,
                 const std::map<std::string_view, std::string>& fields);
bool writeBodyHeader(std::string& text, const CNBIConfigData&, EnNBFileType);

// One text for each column, with commas between them. What could not be measured is left empty.
void appendValues(std::string& row, const std::map<int, std::string>& values, int columns);

} // namespace nbi_export
