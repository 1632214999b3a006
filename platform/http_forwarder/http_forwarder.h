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
    // In bytes; parsed, an answer can need fifty times as much memory. The inventory returns pages of 1000 objects, and
    // at most about 1 kB for each of 30,000 devices.
    std::size_t longestAnswer = 32u << 20;
};
struct SendHttpMsgRspStruct {
    int errorCode = 0; // 0: there was an answer; otherwise 0x39000012
    int httpStatus = 0;
    std::string body; // also set for error responses; empty if there was no answer
    bool IsSucceedStatusCode() const { return httpStatus / 100 == 2; }
};

// Blocks; thread-safe. URLs with a host are sent over the network. URLs that begin with "/", which are used if no REST
// gateway is configured, go to the local service. In both cases, characters that are invalid in URLs are
// percent-encoded, but an existing "%" is kept.
ZARVO_API void DirectSendTheHttpMsg(const SendHttpMsgReqStruct&, SendHttpMsgRspStruct&);

// Returns status and body. Null removes the service.
using LocalService = std::pair<int, Json::Value> (*)(const std::string& method, const std::string& pathAndQuery,
                                                     const Json::Value& body);
ZARVO_API void SetLocalService(LocalService);

} // namespace NETP

namespace FrameUtil {
ZARVO_API std::string GetIRReqHeadByAppVerJson(); // the prefix for paths of the inventory
}
