/*
 * Lists the numeric settings for status polls, their threads and the engine resets. setting()
 * reads one of them by its name in the table.
 */
#pragma once

#include "pm_common/setting.h"

/* With the first number of each row, 5 threads with 100 devices each poll up to 500 online devices
   at a time. */
inline constexpr NumberSetting kPollingSettings[] = {
    {"", "POLL_RETRY_TIMES", 1, 1, 5, 1, "retries of a status poll"},
    {"", "POLL_TIMEOUT_SECOND", 3, 1, 5, 3, "time-out of each attempt, in seconds"},
    {"", "MAX_DEV_POLL_MINUTE", 4, 3, 1440, 4, "how many minutes before its state is needed a device is polled"},
    {"", "DEV_POLL_THREAD_NUM", 5, 1, 1000, 5, "threads that poll online devices; as many poll offline ones"},
    {"", "MAX_ONLINE_DEV_COUNT", 100, 10, 2000, 100, "online devices that a thread polls at a time"},
    {"", "MAX_OFFLINE_DEV_COUNT", 500, 10, 2000, 500, "offline devices that a thread polls at a time"},
    {"", "DEV_TIMEOUT_HANDLER_INTERVAL", 30, 1, 1440, 30, "minutes between two resets of a device's SNMPv3 engine"},
    {"", "DEV_TIMEOUT_HANDLER_THRD_CNT", 1, 1, 1000, 1, "threads that reset engines"},
};
inline int setting(SettingKey<kPollingSettings> key) { return key.read(); }
