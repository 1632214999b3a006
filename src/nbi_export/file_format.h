#pragma once

#include "pm_common/nbi_format.h"

namespace nbi_export {

// Adds the header that the configuration defines for the file to its text. False: there is none for this type.
bool writeHeader(std::string& text, const CNBIConfigData&, EnNBFileType,
                 const std::map<std::string_view, std::string>& fields);

// Adds the titles. Nullopt: there is no layout for this type.
std::optional<NBRows> writeBodyHeader(std::string& text, const CNBIConfigData&, EnNBFileType);

// Without a line end. The keys of the values are column numbers, starting at 1; values that could not be measured are
// empty.
void appendRow(std::string& text, NBRows&, const NBRows::Fields&, const std::map<int, std::string>& values);

} // namespace nbi_export
