#pragma once

#include "pm_common/setting.h"

#include <climits>

// All number settings of the adapter.
inline constexpr NumberSetting kKsl8Settings[] = {
    {"PM_COLLECT_CORE", "IS_MIMIC_PERSISTENT", 0, 0, 1, 0, "1: nothing is stored, and nothing is loaded at the start"},
    {"PM_COLLECT_CORE", "GET_HISTORY_FILE_THREAD_MAXCOUNT", 7, 1, 15, 15,
     "threads that fetch history files; the same number writes northbound files"},
    {"PM_COLLECT_CORE", "MAX_FTP_CONN_COUNT", 10, 1, INT_MAX, 1, "devices that upload history files at the same time"},
    {"PM_COLLECT_CORE", "TMPDIR_DEL_DAYS", 2, 1, INT_MAX, 1, "days between two clean-ups of the upload folders"},
    {"PM", "PMS_TWAMP_SET_SOURCE_OR_DEST", 0, INT_MIN, INT_MAX, 0, "2: TWAMP sessions get no tasks on devices"},
    {"PM", "PM_SERVER_VPN_TYPE", 0, INT_MIN, INT_MAX, 0,
     "VPN type that devices use to reach the upload server; 0: it isn't set on devices"},
    {"PM", "PM_SERVER_VPN_TYPE_QLT5400", 1, INT_MIN, INT_MAX, 1,
     "1: QLT5400 devices use VPN type 1 to reach the upload server; otherwise it isn't set"},
};
inline int setting(SettingKey<kKsl8Settings> key) { return key.read(); }
