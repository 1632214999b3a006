#pragma once

#include "pm_common/setting.h"

#include <climits>

// All number settings of the adapter.
inline constexpr NumberSetting kQvSettings[] = {
    {"PM_COLLECT_CORE", "NB_DLM_FILE_WRITER_THREAD_NUM", 5, 1, 1000, 3, "threads that write northbound files"},
    {"PM_COLLECT_CORE", "PMS_DLM_DATA_STORAGE_MODE", 1, INT_MIN, INT_MAX, 1,
     "1: collected data is written to northbound files"},
};
inline int setting(SettingKey<kQvSettings> key) { return key.read(); }
