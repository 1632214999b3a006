#pragma once

#include "pm_common/setting.h"

#include <climits>

// Every number setting of the bulk collector's engine. NumberSetting tells what the columns mean.
inline constexpr std::string_view kEngineSection = "PM_COLLECT_CORE";
inline constexpr NumberSetting kEngineSettings[] = {
    // the process
    {kEngineSection, "PMS_NORMAL_TASK_MGR_THREAD_COUNT", 10, 1, INT_MAX, 1, "threads of the general task manager"},
    {"", "DATA_COLLECTION_TASK_MGR_THREAD_COUNT", 5, 1, INT_MAX, 1, "threads of the schedules' task manager"},
    {"", "OPERATION_HANDLER_TASK_MGR_THREAD_COUNT", 10, 1, INT_MAX, 1, "threads of the commands' task manager"},
    {"", "DLM_BULK_TRAP_HANDLE", 0, 1, 1, 0, "1: traps tell the files of devices that rename their uploads, too"},

    // tasks on devices after an upgrade
    {kEngineSection, "WAITTIME_REBUILD_DEVTASK", 90, 0, INT_MAX, 0, "minutes until they are compared"},
    {kEngineSection, "SYNC_VERSION_FOR_DEV_TASK", 0, INT_MIN, INT_MAX, 0, "not 0: all are compared after a start"},

    // files
    {"", "SUPPORT_MULTI_NIC", 1, INT_MIN, INT_MAX, 1, "0: all devices upload to one address of this machine"},
    {kEngineSection, "PW_BULK_COLLECT_PERIOD", 15, 1, INT_MAX, 15, "minutes between two fetches of history files"},
    {kEngineSection, "DLM_BULK_FILE_CHECK_INTERVAL", 5, 1, INT_MAX, 5, "seconds between two looks for renamed uploads"},
};
inline int engineSetting(SettingKey<kEngineSettings> key) { return key.read(); }
