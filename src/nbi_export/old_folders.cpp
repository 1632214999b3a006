#include "nbi_export/old_folders.h"

#include "files/vyk.h"
#include "pm_common/files.h"
#include "pm_common/old_entries.h"
#include "tracelog/tracelog.h"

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
    const auto dayOf = [today = dayNumber(now)](const std::filesystem::path& path) {
        const std::string name = path.filename();
        if (!isCommonNBIDir(name)) return kNoDay;
        const int day = std::stoi(name.substr(0, 8));
        return day > today ? 0 : day; // folders of future days are deleted
    };
    deleteOldEntries(folder, days, dayOf, now);
}

void dealWithOverPeriods(const std::string& day, int count) {
    const std::vector<std::string> periods = numberedFolders(day);
    for (std::size_t i = 0; count >= 0 && i + std::size_t(count) < periods.size(); ++i) {
        LogProcess::Info("clearOverduePeriods() " + periods[i] + " need to be deleted.");
        deleteSingleFileDir(periods[i]);
    }
}

} // namespace nbi_export
