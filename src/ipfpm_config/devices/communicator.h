#pragma once

#include "loggers/asn_info_logger.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/failure.h"

namespace CIPFPMComnunicatorInterface {

// Sends a request to the manager of an NE. Returns 0, or the reason why there is no response.
template <class Response> u32 sendNECmd(const AsnType& request, u32 command, u32 neId, Response& response) {
    constexpr std::chrono::seconds timeout{60};
    if (const u32 code = NEP::AskManager(neId, command, request, response, timeout))
        return failure(code, "Call method failed, NE " + std::to_string(neId) + ", command " + std::to_string(command));
    CAsnInfoLogger::logAsnOperInfo(request, response, 0, EnLogLevel::Info);
    return 0;
}

} // namespace CIPFPMComnunicatorInterface
