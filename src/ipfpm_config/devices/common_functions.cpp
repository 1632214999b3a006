/*
 * Decides from type and version whether a device supports IPFPM, and translates device errors into
 * codes for the client. The translation has two levels: getBaseConfErrorCode picks a rule by role
 * and leaves the detailed cases to getIPFPMDetailErrorCode.
 */
#include "ipfpm_config/devices/common_functions.h"

#include "common/result_codes.h"
#include "ipfpm_config/mib/db_interface.h"
#include "pm_common/capabilities.h"
#include "pm_common/version_matching.h"
#include "tracelog/tracelog.h"

#include <algorithm>

namespace {

// Searched from the start, so the order is free, but a device code should be listed only once: the
// first match wins.
constexpr std::pair<u32, u32> kDetailedCodes[] = {
    // from the device, for the client
    {0x41FB0004, 0x40070078}, {0x41FB0006, 0x40070074}, {0x41FB0007, 0x40070082}, {0x41FB0009, 0x4007007B},
    {0x41FB000D, 0x40070075}, {0x41FB000E, 0x40070079}, {0x41FB000F, 0x4007007A}, {0x41FB0011, 0x40070084},
    {0x41FB0013, 0x40070077}, {0x41FB0016, 0x40070080}, {0x41FB0018, 0x4007007D}, {0x41FB0023, 0x4007007E},
    {0x41FB0028, 0x40070083}, {0x41FB0029, 0x40070081}, {0x41FB003D, 0x4007007F}, {0x41FB003E, 0x40070086},
    {0x41FB003F, 0x40070087}, {0x41FB0040, 0x40070088}, {0x41FB0041, 0x40070085}, {0x41FC0002, 0x4007008B},
    {0x41FC0004, 0x4007008A}, {0x41FC0005, 0x4007008D}, {0x41FC0006, 0x4007008E}, {0x41FC0007, 0x40070094},
    {0x41FC0008, 0x40070089}, {0x41FC000A, 0x4007008C}, {0x41FC0012, 0x40070090}, {0x41FC0013, 0x4007008F},
    {0x41FC0014, 0x40070091}, {0x41FC0015, 0x40070092}, {0x41FC0016, 0x40070093},
};

} // namespace

namespace CIPFPMCommonFunctions {

int getSnmpTypeByDevInfo(const StDeviceInfo& device) {
    return CSnmpTypeMap::getInstance()->getCollectionMethod(device.usDevTypeID);
}

bool isDeviceSupportIPFPM(const StDeviceInfo& device) {
    const auto& versions = CIPFPMDBInterface::LoadSupportIPFPMVersion();
    const auto ofType = versions.find(device.usDevTypeID);
    if (ofType == versions.end()) {
        LogProcess::Warn("This device type dont support IPFPM.");
        return false;
    }
    // One matching pattern is enough. A type that is listed without patterns counts as not
    // supported.
    const bool supported = std::ranges::any_of(ofType->second, [&](const std::string& pattern) {
        return CVersionMatching::isIndiVersionMatching(device.strDevDetailVersion, 0, "", pattern);
    });
    if (!supported) LogProcess::Warn("This device dont support IPFPM.");
    return supported;
}

u32 getBaseConfErrorCode(int role, u32 code) {
    constexpr int reserved = 7;
    switch (role) {
    case kMcp:
    case kDcp:
    // Only these roles get detailed codes. 0x41FB0004 becomes 0x40070078 for kMcp, but
    // McpInstanceFailed for kMcpInstance.
    case kTlp: return getIPFPMDetailErrorCode(role, code);
    case kMcpInstance: return rc::McpInstanceFailed;
    case kDcpInstance: return rc::DcpInstanceFailed;
    case kProbeDcp:
    case reserved: return code;
    default: return rc::IpfpmFailed;
    }
}

// The table goes first and the role is only the fallback: for kDcp, 0x41FC0002 gives 0x4007008B,
// while a code that is not listed gives DcpFailed. With any other role an unlisted code is
// returned unchanged.
u32 getIPFPMDetailErrorCode(int role, u32 code) {
    const auto detailed = std::ranges::find(kDetailedCodes, code, &std::pair<u32, u32>::first);
    if (detailed != std::end(kDetailedCodes)) return detailed->second;
    switch (role) {
    case kMcp: return rc::McpFailed;
    case kDcp: return rc::DcpFailed;
    case kTlp: return rc::TlpFailed;
    default: return code;
    }
}

} // namespace CIPFPMCommonFunctions
