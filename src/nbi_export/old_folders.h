#pragma once

#include "typereflect/DateTime.h"

#include <string>
#include <vector>

namespace nbi_export {

// Finds old folders of northbound files. Paths are absolute or belong to the file service.

std::vector<std::string>
numberedFolders(const std::string& folder); // with paths; only names that consist of digits, sorted

// For folders named YYYYMMDD…: today and the `days` days before it are kept.
void removeOldDays(const std::string& folder, const refl::CDateTime& now, int days);

// Keeps the latest `count` folders of a day; a negative number keeps all.
void dealWithOverPeriods(const std::string& day, int count);

} // namespace nbi_export
