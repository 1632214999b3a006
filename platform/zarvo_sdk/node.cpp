#include "zarvo_sdk/node.h"

#include "zarvo_sdk/server_paths.h"

#include <json/reader.h>

#include <fstream>
#include <iostream>

namespace {

Json::Value readSettings() {
    const std::string path = ZarvoGetConfFullPath("platform.json");
    std::ifstream file(path);
    if (!file) return Json::objectValue;
    Json::Value settings;
    std::string error;
    try {
        if (Json::parseFromStream(Json::CharReaderBuilder(), file, &settings, &error) && settings.isObject())
            return settings;
    } catch (const Json::Exception& e) {
        error = e.what();
    }
    // The log can't be used, because it needs these settings.
    std::cerr << path << " is not a JSON object, the defaults are used: " << error << '\n';
    return Json::objectValue;
}

std::string textSetting(const char* name) {
    const Json::Value& value = ns_zarvosdk_wrap::NodeSettings()[name];
    return value.isString() ? value.asString() : std::string();
}

} // namespace

namespace ns_zarvosdk_wrap {

const Json::Value& NodeSettings() {
    static const Json::Value settings = readSettings();
    return settings;
}

bool IsCloudNode() {
    const Json::Value& value = NodeSettings()["cloudNode"];
    return !value.isBool() || value.asBool();
}

std::string GetIRBaseURL() {
    std::string url = textSetting("restGateway");
    url.erase(url.find_last_not_of('/') + 1);
    return url;
}

} // namespace ns_zarvosdk_wrap

int ZarvoGetLangType() { return textSetting("language") == "zh_CN" ? 0 : 1; }
