#pragma once

#include "typereflect/DateTime.h"
#include "zarvo_sdk/export.h"

#include <filesystem>
#include <functional>
#include <limits>
#include <string>
#include <string_view>
#include <vector>

// Files and folders that go when they are old. Whoever has some says where they lie, for how many days they stay, and
// how an entry tells its day: as YYYYMMDD.
using DayOfEntry = std::function<int(const std::filesystem::path&)>;
inline constexpr int kNoDay = std::numeric_limits<int>::max(); // never old

ZARVO_API int dayNumber(const refl::CDateTime&); // of the calendar
// "141223_1": 20231214. The date ends before some character, and something must follow that.
ZARVO_API int dateOf(std::string_view text);

// The folder's entries from before the last `days` days, with their paths.
ZARVO_API std::vector<std::string> getFilesNeedBeDel(const std::string& directory, int days, const DayOfEntry&,
                                                     const refl::CDateTime& now);
ZARVO_API void deleteFiles(const std::vector<std::string>& paths); // folders with what they hold
inline void deleteOldEntries(const std::string& directory, int days, const DayOfEntry& dayOf,
                             const refl::CDateTime& now) {
    deleteFiles(getFilesNeedBeDel(directory, days, dayOf, now));
}
