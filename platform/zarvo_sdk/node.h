#pragma once

#include "zarvo_sdk/export.h"

#include <json/value.h>

#include <string>

namespace ZARVO_API ns_zarvosdk_wrap {
const Json::Value& NodeSettings(); // platform.json, read once; an empty object if it doesn't exist
bool IsCloudNode();
std::string GetIRBaseURL(); // of the REST gateway, without "/" at the end; empty: none
} // namespace ns_zarvosdk_wrap

ZARVO_API int ZarvoGetLangType(); // 0 Chinese, 1 English; also decides GrxGetResPath
