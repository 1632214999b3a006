#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace FrameUtil {

// "PMSDB.PMS_RESOURCE". The database is taken in any letter case and with a closing "."; "PMSDB" stands for whatever
// the configuration database is called. An object that is qualified already stays as it is.
ZARVO_API std::string CombineDbNameObject(const std::string& db, const std::string& object);
ZARVO_API std::string AppendEMSFlag(const std::string& resId, const std::string& flag);

class ZARVO_API StrUIDParser { // "neid=12,ifname=GE0/0/1"
public:
    bool Parse(const std::string& text);              // false: no key=value in it
    std::string GetValue(std::string_view key) const; // first occurrence, keys as they stand; "" when absent

private:
    std::vector<std::pair<std::string, std::string>> m_values;
};

} // namespace FrameUtil

namespace ZARVOCommonUtils {
// For outside callers that assemble statements with literals: doubles single quotes and ends at a zero byte. Bound
// values need none of it.
ZARVO_API std::string transDBUpdateString(const std::string&);
} // namespace ZARVOCommonUtils
