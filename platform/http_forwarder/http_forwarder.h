#pragma once

// HTTP to the platform's services.
#include "zarvo_sdk/export.h"

#include <json/value.h>

#include <chrono>
#include <string>
#include <utility>

namespace NETP {

struct SendHttpMsgReqStruct {
    std::string method, url;
    std::chrono::seconds timeout;
    std::string body; // sent as application/json
};
struct SendHttpMsgRspStruct {
    int errorCode = 0; // 0: there was an answer; else 0x39000012
    int httpStatus = 0;
    std::string body; // also of an error answer; empty when there was none
    bool IsSucceedStatusCode() const { return httpStatus / 100 == 2; }
};

// Blocks; any number at once. A URL with a host goes out; one that begins with "/", as it does where no REST gateway is
// configured, goes to the local service. What a URL cannot carry is percent-encoded on both roads, an existing "%"
// left.
ZARVO_API void DirectSendTheHttpMsg(const SendHttpMsgReqStruct&, SendHttpMsgRspStruct&);

// Gives status and body. Null takes the service away.
using LocalService = std::pair<int, Json::Value> (*)(const std::string& method, const std::string& pathAndQuery,
                                                     const Json::Value& body);
ZARVO_API void SetLocalService(LocalService);

} // namespace NETP

namespace FrameUtil {
ZARVO_API std::string GetIRReqHeadByAppVerJson(); // what stands in front of a path of the inventory
}
