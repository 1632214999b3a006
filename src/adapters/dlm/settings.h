#pragma once

#include "pm_common/setting.h"

#include <climits>

// Every number setting of the adapter.
inline constexpr NumberSetting kDlmSettings[] = {
    {"", "SNMP_AGENT_FLAG", 0, 0, 1, 0, "1: the tasks of some indicator groups have rows of their own"},
    {"PM_COLLECT_CORE", "PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED", 0, 0, 1, 1,
     "1: after a start, devices are asked for the files of the hours since COLL_TIME"},
    {"PM_COLLECT_CORE", "PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS", 180, 0, 600, 300, "seconds from the start to that"},
    {"PM_COLLECT_CORE", "PMS_NB_DLM_GENERATE_DELAY_TIME_MINS_FOR_SEG", 20, 0, 59, 20,
     "minutes after six hours at which their northbound files are written"},
    {"PM_COLLECT_CORE", "NB_DLM_FILE_WRITER_THREAD_NUM", 5, 1, INT_MAX, 3, "threads that write northbound files"},
    {"PM", "GPON_NBI_BULK_FILE", 1, INT_MIN, INT_MAX, 1, "2: northbound files are named by the devices' numbers"},
};
inline int setting(SettingKey<kDlmSettings> key) { return key.read(); }
