#include "pm_common/old_entries.h"

#include "files/vyk.h"
#include "pm_common/daily_timer.h"
#include "pm_common/files.h"
#include "tracelog/tracelog.h"

#include <charconv>

namespace fs = std::filesystem;

int dayNumber(const refl::CDateTime& time) {
    const std::tm day = time.As_tm();
    return (day.tm_year + 1900) * 10000 + (day.tm_mon + 1) * 100 + day.tm_mday;
}

int dateOf(std::string_view text) {
    int date = 0;
    const auto [end, error] = std::from_chars(text.data(), text.data() + text.size(), date);
    if (error != std::errc() || date < 0 || text.data() + text.size() - end < 2) return kNoDay;
    const int day = date / 10000 % 100, month = date / 100 % 100, year = date % 100;
    if (day < 1 || day > 31 || month < 1 || month > 12) return kNoDay;
    return (year < 50 ? 2000 + year : 1900 + year) * 10000 + month * 100 + day;
}

std::vector<std::string> getFilesNeedBeDel(const std::string& directory, int days, const DayOfEntry& dayOf,
                                           const refl::CDateTime& now) {
    const int firstKept = dayNumber(daysBefore(now, days));
    LogProcess::Info("Deleting Files for directory ... " + pathForLog(directory));
    std::vector<std::string> paths;
    std::error_code error;
    for (fs::directory_iterator entry(VYK::getAbsolutePath(directory), error), end; !error && entry != end;
         entry.increment(error)) {
        if (dayOf(entry->path()) >= firstKept) continue;
        LogProcess::Info("File to be delete: " + pathForLog(entry->path()));
        paths.push_back(directory + '/' + entry->path().filename().native());
    }
    if (error) LogProcess::Warn("Open NB Dir " + pathForLog(directory) + " Failed! " + error.message());
    return paths;
}

void deleteFiles(const std::vector<std::string>& paths) {
    for (const std::string& path : paths)
        if (CPMSCommonFunctions::removePath(path) != 0)
            LogProcess::Warn("Delete file " + pathForLog(path) + " Failed!");
}
