#pragma once

#include "tracelog/tracelog.h"
#include "zarvo_sdk/types.h"

#include <json/value.h>

#include <cstdlib>
#include <optional>
#include <string>
#include <variant>

// Functions for reading the answers of REST services.

// Returns a member as text, number or flag. If it is missing: empty, 0 or false. The same if it has the wrong type,
// which is logged as an error. Large numbers are truncated.
template <class T> T jsonField(const Json::Value& object, const char* key) {
    if (!object.isObject() || !object.isMember(key)) return {};
    const Json::Value& value = object[key];
    try {
        if constexpr (std::same_as<T, std::string>)
            return value.asString();
        else if constexpr (std::same_as<T, bool>)
            return value.asBool();
        else
            return static_cast<T>(value.isUInt() ? value.asUInt() : static_cast<u32>(value.asInt()));
    } catch (const std::exception& e) {
        LogProcess::Error(0, std::string("json exception:") + e.what() + key);
        return {};
    }
}

using LogLine = void (*)(std::string_view text, const LocationInfo&);

// The same, and logs it with a label.
template <class T> T loggedField(const Json::Value& object, const char* key, const std::string& label,
                                 LogLine log = LogProcess::Info,
                                 const LocationInfo& place = std::source_location::current()) {
    T value = jsonField<T>(object, key);
    if constexpr (std::same_as<T, std::string>)
        log(label + value, place);
    else
        log(label + std::to_string(value), place);
    return value;
}

// Defines how the members of an object are copied to a record.
template <class Record> struct JsonField {
    const char* key;
    std::variant<std::string Record::*, u32 Record::*, int Record::*, u16 Record::*> member;
    const char* label; // null: a secret, never logged
};

template <class Record, std::size_t N> void readFields(const Json::Value& object, const JsonField<Record> (&fields)[N],
                                                       Record& record, LogLine log,
                                                       const LocationInfo& place = std::source_location::current()) {
    for (const JsonField<Record>& field : fields)
        std::visit(
            [&](auto member) {
                using T = std::remove_reference_t<decltype(record.*member)>;
                record.*member = field.label ? loggedField<T>(object, field.key, field.label, log, place)
                                             : jsonField<T>(object, field.key);
            },
            field.member);
}

// The number at the beginning of a text; 0 if there is none.
inline u32 leadingNumber(const char* text) { return static_cast<u32>(std::strtoul(text, nullptr, 10)); }

// The device id in "NE=12"; nullopt without "NE=".
inline std::optional<u32> deviceIdIn(const std::string& nativeId) {
    const std::size_t at = nativeId.find("NE=");
    if (at == std::string::npos) return std::nullopt;
    return leadingNumber(nativeId.c_str() + at + 3);
}

inline std::string ConvertNeIdToNativeId(u32 devId) { return "NE=" + std::to_string(devId); }
