#include "pm_common/snmp_requests.h"

#include "common/device_records.h"
#include "common/result_codes.h"
#include "snmp/values.h"

#include <gtest/gtest.h>

using namespace CPMSCommonFunctions;

TEST(SnmpRequests, CodesOfResults) {
    const uint32_t timeout = rc::DeviceTimeout, failed = rc::SnmpFailed;
    const struct {
        int64_t result;
        uint32_t code;      // getSNMPErrorCode
        bool isCode;        // isSNMPErrorCode
        uint32_t forClient; // getNmsErrorMsgForSnmpResult
    } cases[] = {
        {0, 0, false, 0},
        {-5, timeout, true, timeout},
        {-1, failed, false, failed},
        {-12, failed, false, failed},
        {12, failed, false, 12},
        {11, failed, false, 2},
        {18, failed, false, 2},
        {6678, failed, false, 6678},
        {0x39000A05, 0x39000A05, true, 0x39000A05},
        {0x4007007C, 0x4007007C, true, 0x4007007C},
        {0x41FB0007, 0x41FB0007, true, 0x41FB0007},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(getSNMPErrorCode(c.result), c.code) << c.result;
        auto code = static_cast<uint32_t>(c.result); // as callers keep it
        EXPECT_EQ(isSNMPErrorCode(code), c.isCode) << c.result;
        EXPECT_EQ(code, c.isCode ? c.code : static_cast<uint32_t>(c.result)) << c.result;
        std::string text;
        EXPECT_EQ(getNmsErrorMsgForSnmpResult(c.result, 100, text), c.forClient) << c.result;
        EXPECT_FALSE(text.empty()) << c.result;
    }
}
