#pragma once

#include "pm_common/nbi_format.h"

namespace nbi_export {

// What stands above the rows of a file, added to its text as the configuration lays it out. False: it has no layout for
// the type.
bool writeHeader(std::string& text, const CNBIConfigData&, EnNBFileType,
                 const std::map<std::string_view, std::string>& fields);

// Adds the titles. None: no layout for the type.
std::optional<NBRows> writeBodyHeader(std::string& text, const CNBIConfigData&, EnNBFileType);

// Without the end of the line. The values have the numbers of their columns, from 1 on; what could not be measured is
// left empty.
void appendRow(std::string& text, NBRows&, const NBRows::Fields&, const std::map<int, std::string>& values);

} // namespace nbi_export
