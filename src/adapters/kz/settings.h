#pragma once

#include "pm_common/setting.h"

// All number settings of the adapter, except for those that it shares with other families.
inline constexpr NumberSetting kKzSettings[] = {
    {"PM_COLLECT_CORE", "ASYNC_PROCESS_THREAD_NUM", 8, 1, 4, 5, "threads that handle the requests of a period"},
    {"PM_COLLECT_CORE", "DEV_RESP_PROCESS_THREAD_NUM", 15, 1, 11, 11, "threads that handle reports of uploaded files"},
    {"PM_COLLECT_CORE", "NB_DLM_FILE_WRITER_THREAD_NUM", 5, 1, 2, 3, "threads that write northbound files"},
};
inline int setting(SettingKey<kKzSettings> key) { return key.read(); }
