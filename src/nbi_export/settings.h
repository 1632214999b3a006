#pragma once

#include "pm_common/nbi_files.h"

namespace nbi_export {

inline constexpr NumberSetting kSettings[] = {
    {"PM", "DATA_SAVE_STYLE", 1, INT_MIN, INT_MAX, 1, "2: files are where data are kept, so none is removed"},
    {"", "PUSH_FILE_THREAD_COUNT", 1, 1, INT_MAX, 1, "threads that send files to other systems"},

    {nbi::kCore, "PMS_NB_PROVISIO_OLD_FILE_DELETION_DAYS_LIMIT", 5, INT_MIN, INT_MAX, 5,
     "days for which they are kept"},
};
inline int setting(SettingKey<kSettings> key) { return key.read(); }

} // namespace nbi_export
