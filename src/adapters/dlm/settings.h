#pragma once

#include "pm_common/setting.h"

// Every number setting of the adapter.
inline constexpr NumberSetting kDlmSettings[] = {
    {"", "SNMP_AGENT_FLAG", 0, 0, 1, 0, "1: the tasks of some indicator groups have rows of their own"},
};
inline int setting(SettingKey<kDlmSettings> key) { return key.read(); }
