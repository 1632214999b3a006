#pragma once

#include "common/nbi_records.h"

#include <string_view>

namespace nbi_export {

// What stands above the rows of a file: a line for each field of the main header, an empty line, the column titles. The
// configuration lays it out; without a layout the result is empty.
std::string headerOf(const CNBIConfigData&, EnNBFileType, const std::map<std::string_view, std::string>& fields);

// One text for each column, with commas between them. What could not be measured is left empty.
void appendValues(std::string& row, const std::map<int, std::string>& values, int columns);

} // namespace nbi_export
