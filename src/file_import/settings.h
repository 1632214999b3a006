#pragma once

#include "pm_common/setting.h"
#include <climits>

// All number settings of the library. Those without a section are in zarvo.cfg, the others in PMS_CONFIG.
inline constexpr NumberSetting kImportSettings[] = {
    {"TRANS", "IsSingleNodeEnv", 0, INT_MIN, INT_MAX, 0,
     "1: archives are in a local directory, not in the file service"},
    {"PM", "PM_DATAFILE_THREAD_NUMBER", 1, INT_MIN, INT_MAX, 1, "archives that are read at the same time, 1 to 15"},
    {"", "PM_DATA_FILE_REMOVE_TIME", 7200, 0, INT_MAX, 7200, "seconds that an archive is kept after its import"},
};
inline int importSetting(SettingKey<kImportSettings> key) { return key.read(); }
