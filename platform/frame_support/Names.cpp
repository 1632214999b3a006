/*
 * Builds qualified names of database objects, reads values out of comma-separated key=value texts,
 * and doubles quotes for SQL literals. The functions don't depend on each other. The parser keeps
 * its pairs between calls, so Parse has to run before GetValue.
 */
#include "frame_support/Names.h"

#include "dbgate/dbgate.h"

#include <algorithm>
#include <ranges>
#include <strings.h>

namespace FrameUtil {

std::string CombineDbNameObject(const std::string& db, const std::string& object) {
    std::string name = db.ends_with('.') ? db.substr(0, db.size() - 1) : db;
    if (name.empty() || object.find('.') != std::string::npos) return object;
    if (strcasecmp(name.c_str(), "PMSDB") == 0) name = dao::DefaultDBName();
    return name + "." + object;
}

std::string AppendEMSFlag(const std::string& resId, const std::string& flag) { return resId + flag; }

bool StrUIDParser::Parse(const std::string& text) {
    m_values.clear();
    // The first "=" separates key and value, so "a=b=c" gives the key "a" with the value "b=c".
    // Parts without "=" are skipped.
    for (const auto part : std::views::split(text, ',')) {
        const std::string_view pair(part.begin(), part.end());
        if (const auto equals = pair.find('='); equals != std::string_view::npos)
            m_values.emplace_back(pair.substr(0, equals), pair.substr(equals + 1));
    }
    return !m_values.empty();
}

std::string StrUIDParser::GetValue(std::string_view key) const {
    const auto found = std::ranges::find(m_values, key, &std::pair<std::string, std::string>::first);
    return found == m_values.end() ? "" : found->second;
}

} // namespace FrameUtil

namespace ZARVOCommonUtils {

std::string transDBUpdateString(const std::string& text) {
    std::string out;
    for (const char c : text) {
        if (c == '\0') break;
        // The count comes first: a quote is appended twice, another character once.
        out.append(c == '\'' ? 2 : 1, c);
    }
    return out;
}

} // namespace ZARVOCommonUtils
