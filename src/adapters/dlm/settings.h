#pragma once

#include "pm_common/setting.h"

// Every number setting of the adapter.
inline constexpr NumberSetting kDlmSettings[] = {
    {"", "SNMP_AGENT_FLAG", 0, 0, 1, 0, "1: the tasks of some indicator groups have rows of their own"},
    {"PM_COLLECT_CORE", "PMS_NB_DLM_BULK_DATA_MENDING_SUPPORTED", 0, 0, 1, 1,
     "1: after a start, devices are asked for the files of the hours since COLL_TIME"},
    {"PM_COLLECT_CORE", "PMS_NB_DLM_DATA_COLLECTION_DEALY_SECONDS", 180, 0, 600, 300, "seconds from the start to that"},
};
inline int setting(SettingKey<kDlmSettings> key) { return key.read(); }
