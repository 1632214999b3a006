#pragma once

#include "pm_common/setting.h"

// All number settings of the adapter.
inline constexpr NumberSetting kY1731ExtSettings[] = {
    {"", "ACCESS_Y1731EXT_FILE_REQ_THREAD_NUM", 3, 1, 1000, 3,
     "threads that request files from devices; the same number handles uploads"},
};
inline int setting(SettingKey<kY1731ExtSettings> key) { return key.read(); }
