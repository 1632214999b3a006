#include "common/result_codes.h"
#include "pm_common/texts.h"
#include "snmp/session.h"

#include <algorithm>
#include <cstdio>

namespace {

struct ErrorText {
    uint32_t code;
    const char* text;
};

constexpr ErrorText kTexts[] = { // in ascending order
#define PM_RESULT_CODE(number, name, text) {number, text},
    PM_RESULT_CODES(PM_RESULT_CODE)
#undef PM_RESULT_CODE
};
static_assert(std::ranges::is_sorted(kTexts, {}, &ErrorText::code));

} // namespace

std::string getErrorMsg(int64_t code) {
    const auto known = std::ranges::lower_bound(kTexts, code, {}, [](const ErrorText& e) { return int64_t(e.code); });
    if (known != std::end(kTexts) && known->code == code) return known->text;
    if (code < 0x01000000) return Snmp::error_msg(code);
    char text[32];
    std::snprintf(text, sizeof text, "Error 0x%llX", static_cast<unsigned long long>(code));
    return text;
}
