#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <filesystem>
#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

// Deletes old files and folders. The caller specifies where they are, how many days to keep them, and how to get the
// date of an entry, as YYYYMMDD.
using DayOfEntry = std::function<int(const std::filesystem::path&)>;
inline constexpr int kNoDay = std::numeric_limits<int>::max(); // never old

ZARVO_API int dayNumber(const refl::CDateTime&); // 20261224
// Converts "141223_1" to 20231214. The text must continue after the date.
ZARVO_API int dateOf(std::string_view text);

// Returns the paths of entries that are more than `days` days old.
ZARVO_API std::vector<std::string> getFilesNeedBeDel(const std::string& directory, int days, const DayOfEntry&,
                                                     const refl::CDateTime& now);
ZARVO_API void deleteFiles(const std::vector<std::string>& paths); // deletes folders with their contents
inline void deleteOldEntries(const std::string& directory, int days, const DayOfEntry& dayOf,
                             const refl::CDateTime& now) {
    deleteFiles(getFilesNeedBeDel(directory, days, dayOf, now));
}
