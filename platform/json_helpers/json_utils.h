#pragma once

#include "zarvo_sdk/export.h"

#include <json/value.h>

#include <concepts>
#include <string>

namespace JsonUtils {

// JSON from outside goes through here: jsoncpp itself throws on deep nesting. Test members before you read them, since
// asInt of a text throws too.
ZARVO_API int ParseToJson(Json::Value& out, const std::string& text); // 0: parsed; otherwise out is null
ZARVO_API std::string ToText(const Json::Value&);                     // compact, with a closing line feed

struct ObjectToJsonConverter {
    // 0. A text, a number, or a list of such; no element: [].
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
