#pragma once

#include "pm_common/daily_timer.h"

#include <span>
#include <string_view>

namespace bulk_file {

struct StArchiveFolder {   // <base>/nbinterface/<folder>
    std::string_view base; // setting
    std::string_view folder;
};

// Northbound archives go some days after the date in their names, "ZQK_T4100DWV_141223_1100.tar.gz". They are those of
// nbi_export/dlm_archives.h, which does the same in processes that make some. So do the files that wait for one below
// PMS_TEMP.
class ZARVO_API DataFileDeleter {
public:
    // Without `removes` the log only tells what is old.
    explicit DataFileDeleter(std::span<const StArchiveFolder> folders, bool removes = true)
        : m_folders(folders),
          m_removes(removes) {}

    void start(); // daily from now on, when the settings ask for it
    void handle_timeout(const refl::CDateTime& now) const;

private:
    const std::span<const StArchiveFolder> m_folders;
    const bool m_removes;
    CTimerHandlerTask::Registration m_timer;
};

} // namespace bulk_file
