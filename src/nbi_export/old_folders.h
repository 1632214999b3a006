#pragma once

#include "typereflect/DateTime.h"

#include <string>
#include <vector>

namespace nbi_export {

// Folders of northbound files whose time is over. Paths are those of the file service, or absolute.

std::vector<std::string>
numberedFolders(const std::string& folder); // with the path; the names are digits alone, sorted

// Folders called YYYYMMDD… : today and `days` days before it are kept.
void removeOldDays(const std::string& folder, const refl::CDateTime& now, int days);

// The newest `count` folders of a day are kept; a negative count keeps all.
void dealWithOverPeriods(const std::string& day, int count);

} // namespace nbi_export
