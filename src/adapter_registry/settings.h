#pragma once

#include "pm_common/setting.h"

// All numeric settings of the library.
inline constexpr NumberSetting kAdapterSettings[] = {
    {"PM_COLLECT_CORE", "IS_JX_OR_QV", 0, 0, 2, -1,
     "which library serves access devices: 0 pm_adapter_dlm, 1 pm_adapter_qv, 2 pm_adapter_solvik"},
    {"", "SNMP_TIMEOUT_VALUE", 0, 1, 5, 0,
     "seconds, instead of the value in the device's parameters; 0: that value is used"},
    {"", "SNMP_RETRIES_COUNT", 0, 1, 3, 0, "the same for the number of retries"},
};
inline int setting(SettingKey<kAdapterSettings> key) { return key.read(); }
