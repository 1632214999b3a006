#pragma once

#include "pm_common/setting.h"

#include <climits>

// Every number setting of the adapter.
inline constexpr NumberSetting kKsl8Settings[] = {
    {"PM_COLLECT_CORE", "IS_MIMIC_PERSISTENT", 0, 0, 1, 0, "1: nothing is stored, nor loaded at the start"},
    {"PM_COLLECT_CORE", "GET_HISTORY_FILE_THREAD_MAXCOUNT", 7, 1, 15, 15,
     "threads that fetch history files, and as many that write northbound files"},
    {"PM_COLLECT_CORE", "MAX_FTP_CONN_COUNT", 10, 1, INT_MAX, 1, "devices that deliver history files at once"},
    {"PM_COLLECT_CORE", "TMPDIR_DEL_DAYS", 2, 0, INT_MAX, 0, "days after which the upload folders are emptied"},
    {"PM", "PMS_TWAMP_SET_SOURCE_OR_DEST", 0, INT_MIN, INT_MAX, 0, "2: TWAMP sessions get no tasks on devices"},
    {"PM", "PM_SERVER_VPN_TYPE", 0, INT_MIN, INT_MAX, 0,
     "the VPN type with which devices reach the upload server; 0: they are told none"},
    {"PM", "PM_SERVER_VPN_TYPE_QLT5400", 1, INT_MIN, INT_MAX, 1,
     "1: QLT5400 devices reach the upload server over VPN type 1; else they are told none"},
};
inline int setting(SettingKey<kKsl8Settings> key) { return key.read(); }
