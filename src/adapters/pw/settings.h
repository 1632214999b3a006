#pragma once

#include "pm_common/setting.h"

#include <climits>
#include <cstdlib>

namespace pw {

// All number settings of the adapter.
inline constexpr NumberSetting kSettings[] = {
    // collections and tasks
    {"PM_COLLECT_CORE", "PW_BULK_CONFIG", 1, 0, 0, 1, "0: only devices with collections deliver files"},
    {"PM_COLLECT_CORE", "Y1731_SUPPORT_DISCOVER_ALL", 0, 0, 0, 1,
     "1: devices measure everything with their own tasks, which are not changed"},
    {"PM", "PM_SERVER_VPN_TYPE", 0, INT_MIN, INT_MAX, 0,
     "VPN type of this server in the devices' numbering; 0: it isn't set on devices"},
    // files
    {"PM_COLLECT_CORE", "MAX_FTP_CONN_COUNT", 10, 1, 1000, 10, "devices whose files are fetched at the same time"},
    {"PM_COLLECT_CORE", "FTP_CONNECT_TIMEOUT", 10, 1, INT_MAX, 10,
     "time-out for connecting to an SFTP server, in seconds"},
    {"", "Y1731_RQE_PROCESSOR_THREAD", 3, 1, 10, 3, "devices from which files are requested at the same time"},
};
inline int setting(SettingKey<kSettings> key) { return key.read(); }

// Whether a history file is deleted after reading. It is if the setting is "0" or not a number.
inline bool deletesReadFiles() {
    constexpr const char* key = "PMS_Y1731_WHETHER_TO_DELETE_TEMP_FILE";
    return std::atoi(CPMSCommonFunctions::getKwtsConfigValueFromDB("PM_COLLECT_CORE", key, "1").c_str()) == 0;
}

} // namespace pw
