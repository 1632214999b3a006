#pragma once

#include "pm_common/setting.h"

#include <climits>
#include <cstdlib>

namespace pw {

// Every setting of the adapter that is a number.
inline constexpr NumberSetting kSettings[] = {
    // collections and tasks
    {"PM_COLLECT_CORE", "PW_BULK_CONFIG", 1, 0, 0, 1, "0: files come from devices with collections alone"},
    {"PM_COLLECT_CORE", "Y1731_SUPPORT_DISCOVER_ALL", 0, 0, 0, 1,
     "1: devices measure everything by tasks of their own, which are taken as they are and stay"},
    {"PM", "PM_SERVER_VPN_TYPE", 0, INT_MIN, INT_MAX, 0, "of this server, as devices number it; 0: they aren't told"},
    // files
    {"PM_COLLECT_CORE", "MAX_FTP_CONN_COUNT", 10, 1, INT_MAX, 10, "files of so many devices are fetched at once"},
    {"PM_COLLECT_CORE", "FTP_CONNECT_TIMEOUT", 10, 1, INT_MAX, 10, "seconds to connect to an SFTP server"},
    {"", "Y1731_RQE_PROCESSOR_THREAD", 3, 1, 10, 3, "so many devices are asked for their files at once"},
};
inline int setting(SettingKey<kSettings> key) { return key.read(); }

// Whether a history file goes when it has been read: with "0", and with a text that is no number.
inline bool deletesReadFiles() {
    constexpr const char* key = "PMS_Y1731_WHETHER_TO_DELETE_TEMP_FILE";
    return std::atoi(CPMSCommonFunctions::getKwtsConfigValueFromDB("PM_COLLECT_CORE", key, "1").c_str()) == 0;
}

} // namespace pw
