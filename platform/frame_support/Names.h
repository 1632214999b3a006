#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace FrameUtil {

// "PMSDB.PMS_RESOURCE". The database may be in any case and end in "."; "PMSDB" is replaced by the actual name of the
// configuration database. A qualified object name is returned unchanged.
ZARVO_API std::string CombineDbNameObject(const std::string& db, const std::string& object);
ZARVO_API std::string AppendEMSFlag(const std::string& resId, const std::string& flag);

class ZARVO_API StrUIDParser { // "neid=12,ifname=GE0/0/1"
public:
    bool Parse(const std::string& text);              // false: it contains no key=value
    std::string GetValue(std::string_view key) const; // the first match, case-sensitive; "" if there is none

private:
    std::vector<std::pair<std::string, std::string>> m_values;
};

} // namespace FrameUtil

namespace ZARVOCommonUtils {
// For outside callers that assemble statements with literals: doubles single quotes, and stops at a zero byte. Bound
// values don't need this.
ZARVO_API std::string transDBUpdateString(const std::string&);
} // namespace ZARVOCommonUtils
