#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <string>

// An operator's action. Callers truncate OperateObject after 254 and OperateDesc after 4095 characters.
struct ZarvoLogInfo {
    std::uint32_t UserID = 0, OSTID = 0, CmdID = 0;
    std::string OperateObject, OperateDesc;
    int result = 0, nLogType = 0, iLogGroupID = 0;
    std::uint8_t OTID = 0, resultLevel = 0;
    std::string DecriptionExtendSno;
};

namespace FrameUtil {
ZARVO_API int WriteOperationLog(const ZarvoLogInfo&); // writes a line of JSON to log/operation.log; 1: written
}
