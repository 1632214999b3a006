/*
 * Keeps numeric settings in one table that is known at compile time, and engineSetting reads a
 * value through a key bound to this table by its template argument. Code that needs a number
 * therefore doesn't repeat section names or limits.
 */
#pragma once

#include "pm_common/setting.h"

#include <climits>

// All numeric settings of the bulk engine. See NumberSetting for the columns.
inline constexpr std::string_view kEngineSection = "PM_COLLECT_CORE";
// Being inline, the table is one object across all source files that include this header, so
// SettingKey<kEngineSettings> is the same type everywhere.
inline constexpr NumberSetting kEngineSettings[] = {
    // the process
    {kEngineSection, "PMS_NORMAL_TASK_MGR_THREAD_COUNT", 10, 1, 1000, 10, "threads of the general task manager"},
    {"", "DATA_COLLECTION_TASK_MGR_THREAD_COUNT", 5, 1, 1000, 5, "threads of the schedules' task manager"},
    {"", "OPERATION_HANDLER_TASK_MGR_THREAD_COUNT", 10, 1, 1000, 10, "threads of the commands' task manager"},
    {"", "DLM_BULK_TRAP_HANDLE", 0, 1, 1, 0, "1: traps are also used for devices that rename their uploads"},

    // tasks on devices after an upgrade
    {kEngineSection, "WAITTIME_REBUILD_DEVTASK", 90, 0, INT_MAX, 0,
     "minutes after the upgrade until they are compared"},
    {kEngineSection, "SYNC_VERSION_FOR_DEV_TASK", 0, INT_MIN, INT_MAX, 0, "not 0: all are compared after a start"},

    // files
    {"", "SUPPORT_MULTI_NIC", 1, INT_MIN, INT_MAX, 1, "0: all devices upload to one address of this machine"},
    {kEngineSection, "PW_BULK_COLLECT_PERIOD", 15, 1, INT_MAX, 15, "minutes between two fetches of history files"},
    {kEngineSection, "DLM_BULK_FILE_CHECK_INTERVAL", 5, 1, INT_MAX, 5,
     "seconds between two searches for renamed uploads"},
};
inline int engineSetting(SettingKey<kEngineSettings> key) { return key.read(); }
