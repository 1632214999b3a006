#include "adapters/bulk_file/data_file_deleter.h"

#include "adapters/bulk_file/old_entries.h"
#include "pm_common/clock.h"
#include "pm_common/files.h"
#include "pm_common/nbi_files.h"
#include "tracelog/tracelog.h"

namespace bulk_file {

void DataFileDeleter::start() {
    if (nbi::setting("PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE") == 0) return;
    m_timer = everyDayAt(nbi::setting("PMS_NB_DLM_DELETION_TIMER_TIME"),
                         [this] { handle_timeout(CollectClock::instance().now()); });
}

void DataFileDeleter::handle_timeout(const refl::CDateTime& now) const {
    const std::size_t date = nbi::filePrefix().size() + 1;
    const auto getFileDateFromName = [&](std::string_view name) { // of a file that is no archive, a device's name
        return name.size() > date && !name.ends_with(".csv") ? dateOf(name.substr(date)) : kNoDate;
    };
    for (const auto& [base, folder] : m_folders) {
        const std::string directory =
            nbi::northboundDirectory(CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, base, "")) + "/" +
            std::string(folder);
        if (!CPMSCommonFunctions::isDirectoryExists(directory)) {
            LogProcess::Info("Directory does not Exist :" + directory);
            continue;
        }
        const std::vector<std::string> old = getFilesNeedBeDel(
            directory, nbi::setting("PMS_NB_DLM_OLD_FILE_DELETION_DAYS_LIMIT"), getFileDateFromName, now);
        if (m_removes) deleteFiles(old);
    }
}

} // namespace bulk_file
