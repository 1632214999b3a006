#pragma once

#include "zarvo_sdk/export.h"

#include <json/value.h>

#include <concepts>
#include <string>

namespace JsonUtils {

// Use this to parse external JSON, because jsoncpp throws on deep nesting. Check the type of members before reading
// them, because asInt also throws for texts.
ZARVO_API int ParseToJson(Json::Value& out, const std::string& text); // 0: parsed; otherwise out is null
ZARVO_API std::string ToText(const Json::Value&);                     // compact, with a line feed at the end

struct ObjectToJsonConverter {
    // Returns 0. Accepts a text, a number or a list of these; an empty list becomes [].
    template <class T> static int ToJson(Json::Value& out, const T& value) {
        if constexpr (std::constructible_from<Json::Value, const T&>)
            out = Json::Value(value);
        else {
            out = Json::arrayValue;
            for (const auto& item : value) ToJson(out.append(Json::Value()), item);
        }
        return 0;
    }
};

} // namespace JsonUtils
