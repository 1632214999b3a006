#pragma once

#include "pm_common/settings.h"

// A library's table of numeric settings, with one row for each. They are read by key; a key that isn't in the table
// doesn't compile.
//
//   inline constexpr NumberSetting kSettings[] = {{"PM_COLLECT_CORE", "SNMP_TIMEOUT_VALUE", 3, 1, 10, 3, "seconds"}};
//   inline int setting(SettingKey<kSettings> key) { return key.read(); }
//   ... setting("SNMP_TIMEOUT_VALUE") ...

struct NumberSetting {
    std::string_view section; // of the table PMS_CONFIG; empty: the setting is in the configuration files
    std::string_view key;
    int dflt;        // used if there is no entry
    int least, most; // accepted range
    int otherwise;   // replaces an entry outside this range
    std::string_view meaning;

    ZARVO_API int read() const; // a value that is not accepted is logged once
};

template <const auto& Table> class SettingKey {
public:
    consteval SettingKey(const char* key) : m_row(find(key)) {}
    int read() const { return m_row.read(); }

private:
    static consteval const NumberSetting& find(std::string_view key) {
        for (const NumberSetting& row : Table)
            if (row.key == key) return row;
        throw "no such setting";
    }
    const NumberSetting& m_row;
};
