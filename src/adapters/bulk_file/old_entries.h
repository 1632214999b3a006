#pragma once

#include "pm_common/files.h"
#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

// Files and folders that go when the date in their names is old.
namespace bulk_file {

// "141223_1": 20231214. The date ends before some character, and something must follow that.
inline constexpr int kNoDate = std::numeric_limits<int>::max(); // never old
ZARVO_API int dateOf(std::string_view text);

// The folder's entries from before the last `days` days, with their paths.
using DateOfName = std::function<int(std::string_view name)>;
ZARVO_API std::vector<std::string> getFilesNeedBeDel(const std::string& directory, int days, const DateOfName&,
                                                     const refl::CDateTime& now);
ZARVO_API void deleteFiles(const std::vector<std::string>& paths); // folders with what they hold

using CPMSCommonFunctions::folderBelow;

} // namespace bulk_file
