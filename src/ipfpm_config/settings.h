/*
 * Keeps the configurator's number settings in one constexpr table, which setting() reads through a
 * key type tied to that table. The colour flag isn't in the table: only its section and key are
 * named here, so setting() can't be used for it.
 */
#pragma once

#include "pm_common/setting.h"

#include <climits>

// All number settings of the IPFPM configurator. NumberSetting describes the columns, and where an installation sets
// the values.
inline constexpr NumberSetting kIpfpmSettings[] = {
    {"", "IPFPM_TASK_MGR_ID_THREAD_COUNT", 3, INT_MIN, 10, 10, "threads that handle commands; below 1: one"},
    {"", "IPFPM_BASE_CONF_TASK_THREAD_COUNT", 4, INT_MIN, 10, 10,
     "devices configured at the same time: base configuration and detection"},
    {"", "IPFPM_PM_ENABLE_TASK_THREAD_COUNT", 3, INT_MIN, 10, 10,
     "devices configured at the same time: switching measurements on and off"},
    {"", "IPFPM_SNMP_TIMEOUT_VALUE", 0, 1, 5, 0, "time-out in seconds; 0: the device's own setting"},
    {"", "IPFPM_SNMP_RETRIES_COUNT", 0, 1, 3, 0, "retries of a request; 0: the device's own setting"},
};
// The value is read anew at each call, not kept here.
inline int setting(SettingKey<kIpfpmSettings> key) { return key.read(); }

inline constexpr const char *kSettingsSection = "PM", *kColourFlagKey = "IPFPM_DCP_MEASURE_COLOR_FLAG_VALUE";
