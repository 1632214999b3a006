#include "tracelog/tracelog.h"

#include <filesystem>

namespace {

// For "int ns::CFoo<a::B>::bar(int) const", the class is "CFoo<a::B>" and the method "bar". The name ends at the first
// "(" and begins after the last blank before it, not counting those inside "<>".
struct Names {
    std::string_view className, method;
};

Names namesIn(std::string_view signature) {
    std::size_t owner = 0, ownerEnd = 0, method = 0, end = 0;
    for (int depth = 0; end < signature.size(); ++end) {
        const char c = signature[end];
        if (c == '<') ++depth;
        if (c == '>') --depth;
        if (depth > 0) continue;
        if (c == '(') break;
        if (c == ' ') owner = ownerEnd = method = end + 1;
        if (c == ':' && signature.substr(end, 2) == "::") {
            owner = method;
            ownerEnd = end;
            method = end + 2;
            ++end;
        }
    }
    return {signature.substr(owner, ownerEnd - owner), signature.substr(method, end - method)};
}

} // namespace

std::string LocationInfo::getClassName() const {
    const std::string_view name = namesIn(m_method).className;
    return name.empty() || name == "{anonymous}" ? std::filesystem::path(m_file).stem().string() : std::string(name);
}

std::string LocationInfo::getMethodName() const { return std::string(namesIn(m_method).method); }

std::string LocationInfo::getFileAndLine() const {
    return std::filesystem::path(m_file).filename().string() + ':' + std::to_string(m_line);
}
