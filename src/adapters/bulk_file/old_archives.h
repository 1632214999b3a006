#pragma once

#include "pm_common/daily_timer.h"

#include <span>
#include <string_view>

namespace bulk_file {

struct StArchiveFolder {   // <base>/nbinterface/<folder>
    std::string_view base; // setting
    std::string_view folder;
};

// Deletes northbound archives some days after the date in their names, "ZQK_T4100DWV_141223_1100.tar.gz". They are
// created by nbi_export/dlm_archives.h, which deletes them in the same way in its own processes. Files below PMS_TEMP
// that have not been archived are deleted too.
class ZARVO_API DataFileDeleter {
public:
    // If `removes` is false, old archives are only logged.
    explicit DataFileDeleter(std::span<const StArchiveFolder> folders, bool removes = true)
        : m_folders(folders),
          m_removes(removes) {}

    void start(); // runs daily, if the settings say so
    void handle_timeout(const refl::CDateTime& now) const;

private:
    const std::span<const StArchiveFolder> m_folders;
    const bool m_removes;
    CTimerHandlerTask::Registration m_timer;
};

} // namespace bulk_file
