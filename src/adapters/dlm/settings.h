/*
 * Holds the adapter's number settings in one compile-time table and offers a function that reads
 * them. An entry joins a group name and a key with its numbers and a description. Limits such as 0
 * and 59 confine a delay in minutes, while INT_MIN and INT_MAX leave a setting without narrower
 * ones. Callers pass a key to setting(), which reads the value through a SettingKey that is tied
 * to this table.
 */
#pragma once

#include "pm_common/setting.h"

#include <climits>

// All number settings of the adapter, except for those that it shares with other families.
inline constexpr NumberSetting kDlmSettings[] = {
    {"", "SNMP_AGENT_FLAG", 0, 0, 1, 0, "1: the tasks of some indicator groups have fixed rows"},
    {"PM_COLLECT_CORE", "ASYNC_PROCESS_THREAD_NUM", 8, 1, 1000, 5, "threads that handle the requests of a period"},
    {"PM_COLLECT_CORE", "DEV_RESP_PROCESS_THREAD_NUM", 15, 1, 1000, 11,
     "threads that handle reports of uploaded files"},
    {"PM_COLLECT_CORE", "PMS_NB_DLM_GENERATE_DELAY_TIME_MINS_FOR_SEG", 20, 0, 59, 20,
     "minutes between the end of six hours and the writing of their northbound files"},
    {"PM_COLLECT_CORE", "MAX_FTP_SESSION_FOR_SEG", 30, 1, INT_MAX, 30,
     "simultaneous uploads of six-hour files; has no effect"},
    {"PM_COLLECT_CORE", "MAX_FTP_SESSION_FOR_XLIN", 30, 30, 50, 30,
     "simultaneous uploads of XLIN files; has no effect"},
    {"PM_COLLECT_CORE", "NB_DLM_FILE_WRITER_THREAD_NUM", 5, 1, 1000, 3, "threads that write northbound files"},
    {"PM", "GPON_NBI_BULK_FILE", 1, INT_MIN, INT_MAX, 1, "2: the names of northbound files contain the device's id"},

    // deletion of old files
    {"", "DEVICE_FILE_DELETION_THREAD", 1, 1, 20, 1, "threads that delete and rename files on request"},
    {"PM_COLLECT_CORE", "PMS_NB_XLIN_WHETHER_TO_DELETE_XLIN_TAR_FILE", 0, INT_MIN, INT_MAX, 0,
     "not 0: old XLIN archives are deleted"},
    {"PM_COLLECT_CORE", "PMS_NB_XLIN_TAR_DELETION_TIMER_TIME", 4, 0, 23, 4, "hour of the day when they are deleted"},
    {"PM_COLLECT_CORE", "PMS_NB_XLIN_TAR_DELETION_DAYS_LIMIT", 2, 1, 7, 2, "days to keep them"},
    {"PM_COLLECT_CORE", "PMS_NB_XLIN_OLD_DIR_DELETION_TIME", 18, 0, 23, 18,
     "hour of the day when old XLIN uploads are deleted"},
    {"PM_COLLECT_CORE", "PMS_NB_XLIN_OLD_DIR_DELETION_DAYS", 2, 1, 7, 2, "days to keep old XLIN uploads"},
    {"PM_COLLECT_CORE", "PMS_NB_XLIN_BULK_FILE_CHECK_INTERVAL", 5, 5, 60, 5,
     "seconds between two checks of XLIN uploads"},
};
// The table is a template argument of SettingKey, so the key's type says which table it belongs
// to. Nothing is kept here: each call reads again, so code that needs the same value throughout a
// step has to hold on to the result.
inline int setting(SettingKey<kDlmSettings> key) { return key.read(); }
