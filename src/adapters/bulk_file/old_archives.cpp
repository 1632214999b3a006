/*
 * Once a day, if the settings allow it, goes through the configured northbound folders and deletes
 * archives that are too old, then staged files, whose age dayOfStaged reads from their folder
 * names.
 */
#include "adapters/bulk_file/old_archives.h"

#include "adapters/bulk_file/nb_file_writer.h"
#include "pm_common/clock.h"
#include "pm_common/nbi_files.h"
#include "pm_common/old_entries.h"

#include <cstdio>

namespace bulk_file {

namespace {

int dayOfStaged(const std::filesystem::path& folder) { // "05_03_2024_14_00"
    int day = 0, month = 0, year = 0;
    // The name 05_03_2024_14_00 gives 20240305, so later days are larger numbers. A name that
    // doesn't begin with three numbers gives kNoDay.
    return std::sscanf(folder.filename().c_str(), "%2d_%2d_%4d_", &day, &month, &year) == 3
               ? year * 10000 + month * 100 + day
               : kNoDay;
}

} // namespace

void DataFileDeleter::start() {
    if (nbi::setting("PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE") == 0) return;
    m_timer = everyDayAt(nbi::setting("PMS_NB_DLM_DELETION_TIMER_TIME"),
                         [this] { handle_timeout(CollectClock::instance().now()); });
}

void DataFileDeleter::handle_timeout(const refl::CDateTime& now) const {
    const int days = nbi::setting("PMS_NB_DLM_OLD_FILE_DELETION_DAYS_LIMIT");
    for (const auto& [base, folder] : m_folders) {
        const std::string root =
            nbi::northboundDirectory(CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, base, "")) + "/";
        nbi::deleteOldArchives(root + std::string(folder), now, m_removes);
        // Without m_removes, the call above still runs, but staged files are left alone.
        if (!m_removes) continue;
        for (const std::string& staged : subfolders(root + "PMS_TEMP")) // files that were not fetched
            deleteOldEntries(staged, days, dayOfStaged, now);
    }
}

} // namespace bulk_file
