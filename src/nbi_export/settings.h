#pragma once

#include "pm_common/nbi_files.h"

namespace nbi_export {

inline constexpr NumberSetting kSettings[] = {
    {"PM", "DATA_SAVE_STYLE", 1, INT_MIN, INT_MAX, 1,
     "2: the files are the only copy of the data, so they are never deleted"},
    {"", "PUSH_FILE_THREAD_COUNT", 1, 1, 1000, 1, "threads that send files to other systems"},

    {nbi::kCore, "PMS_NB_PROVISIO_OLD_FILE_DELETION_DAYS_LIMIT", 5, INT_MIN, INT_MAX, 5,
     "days to keep provisioning files"},
};
inline int setting(SettingKey<kSettings> key) { return key.read(); }

} // namespace nbi_export
