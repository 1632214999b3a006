#include "nbi_export/old_folders.h"

#include "files/vyk.h"
#include "pm_common/daily_timer.h"
#include "pm_common/files.h"
#include "tracelog/tracelog.h"

#include <algorithm>

namespace nbi_export {

namespace {

bool isCommonNBIDir(const std::string& name) { return name.find_first_not_of("0123456789") == std::string::npos; }

void deleteSingleFileDir(const std::string& path) {
    if (CPMSCommonFunctions::removePath(path) != 0) LogProcess::Warn("Delete Directory \"" + path + "\" fail");
}

} // namespace

std::vector<std::string> numberedFolders(const std::string& folder) {
    std::list<std::string> names;
    VYK::readDir(folder, names);
    std::vector<std::string> paths;
    for (const std::string& name : names)
        if (isCommonNBIDir(name)) paths.push_back(folder + "/" + name);
    return paths;
}

void removeOldDays(const std::string& folder, const refl::CDateTime& now, int days) {
    std::vector<std::string> kept;
    for (int day = 0; day <= days; ++day) kept.push_back(folder + "/" + daysBefore(now, day).AsString("%Y%m%d"));
    for (const std::string& path : numberedFolders(folder)) {
        if (std::ranges::any_of(kept, [&](const std::string& day) { return path.starts_with(day); })) continue;
        LogProcess::Info("clearOverdueFile() delete " + path + " according to days");
        deleteSingleFileDir(path);
    }
}

void dealWithOverPeriods(const std::string& day, int count) {
    const std::vector<std::string> periods = numberedFolders(day);
    for (std::size_t i = 0; count >= 0 && i + std::size_t(count) < periods.size(); ++i) {
        LogProcess::Info("clearOverduePeriods() " + periods[i] + " need to be deleted.");
        deleteSingleFileDir(periods[i]);
    }
}

} // namespace nbi_export
