/*
 * Turns a resource name into a device number, and answers names that hold none with a warning and
 * 0.
 */
#include "collect_core/devices/changed_resources.h"

#include "tracelog/tracelog.h"

#include <charconv>

u32 deviceOf(const AsnOcts& resDN) {
    const std::string text = resDN.text();
    const auto digits = text.find_first_of("0123456789");
    u32 devId = 0;
    // A number too large for u32 leaves devId at 0, so it ends in the warning like a name without
    // digits.
    if (digits != std::string::npos) std::from_chars(text.data() + digits, text.data() + text.size(), devId);
    if (devId > 1) return devId; // 0 and 1 are this system
    LogProcess::Warn(" update not for device!");
    return 0;
}
