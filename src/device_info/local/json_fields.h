#pragma once

#include "tracelog/tracelog.h"
#include "zarvo_sdk/types.h"

#include <json/value.h>

#include <cstdlib>
#include <optional>
#include <string>
#include <variant>

// Reading what REST services answer.

// A member as text, number or flag: empty, 0 or false where the object lacks it and, with an error line, where it holds
// something else. A number keeps its low bits.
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

// How the members of an object fill a record.
template <class Record> struct JsonField {
    const char* key;
    std::variant<std::string Record::*, u32 Record::*, int Record::*, u16 Record::*> member;
    const char* label; // in the log; null: a secret
};

template <class Record, std::size_t N> void readFields(const Json::Value& object, const JsonField<Record> (&fields)[N],
                                                       Record& record,
                                                       void (*log)(std::string_view, const LocationInfo&),
                                                       const LocationInfo& place = std::source_location::current()) {
    for (const JsonField<Record>& field : fields)
        std::visit(
            [&](auto member) {
                auto& value = record.*member;
                value = jsonField<std::remove_reference_t<decltype(value)>>(object, field.key);
                if (!field.label) return;
                if constexpr (requires { std::to_string(value); })
                    log(field.label + std::to_string(value), place);
                else
                    log(field.label + value, place);
            },
            field.member);
}

// The number at the beginning of a text; 0 without digits.
inline u32 leadingNumber(const char* text) { return static_cast<u32>(std::strtoul(text, nullptr, 10)); }

// "NE=12" is the device 12; nothing without "NE=".
inline std::optional<u32> deviceIdIn(const std::string& nativeId) {
    const std::size_t at = nativeId.find("NE=");
    if (at == std::string::npos) return std::nullopt;
    return leadingNumber(nativeId.c_str() + at + 3);
}
