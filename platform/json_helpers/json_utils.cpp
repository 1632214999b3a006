/*
 * Converts between text and JSON values with jsoncpp, and turns both kinds of parse failure, a
 * false result and an exception, into one return code.
 */
#include "json_helpers/json_utils.h"

#include <json/reader.h>
#include <json/writer.h>

#include <memory>

int JsonUtils::ParseToJson(Json::Value& out, const std::string& text) {
    static const auto& builder = *new Json::CharReaderBuilder; // creating it takes longer than parsing a short text
    const std::unique_ptr<Json::CharReader> reader(builder.newCharReader());
    try {
        if (reader->parse(text.data(), text.data() + text.size(), &out, nullptr)) return 0;
    } catch (const Json::Exception&) {
    }
    // A failed parse can leave the members that were read before the error.
    out = Json::Value();
    return 1;
}

std::string JsonUtils::ToText(const Json::Value& value) {
    Json::StreamWriterBuilder format;
    format["indentation"] = "";
    return Json::writeString(format, value) + '\n';
}
