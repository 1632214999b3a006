#include "adapters/bulk_file/old_archives.h"

#include "pm_common/clock.h"
#include "pm_common/nbi_files.h"

namespace bulk_file {

void DataFileDeleter::start() {
    if (nbi::setting("PMS_NB_DLM_WHETHER_TO_DELETE_OLD_CSV_FILE") == 0) return;
    m_timer = everyDayAt(nbi::setting("PMS_NB_DLM_DELETION_TIMER_TIME"),
                         [this] { handle_timeout(CollectClock::instance().now()); });
}

void DataFileDeleter::handle_timeout(const refl::CDateTime& now) const {
    for (const auto& [base, folder] : m_folders)
        nbi::deleteOldArchives(
            nbi::northboundDirectory(CPMSCommonFunctions::getKwtsConfigValueFromDB(nbi::kCore, base, "")) + "/" +
                std::string(folder),
            now, m_removes);
}

} // namespace bulk_file
