#include "nbi_export/file_format.h"

#include "common/constants.h"
#include "pm_common/nbi_format.h"
#include "tracelog/tracelog.h"

#include <algorithm>
#include <vector>

namespace nbi_export {

namespace {

template <class V>
const std::map<std::string, V>* layoutOf(const NBIFieldTable<V>& tables, EnNBFileType type, const char* what) {
    const auto table = tables.find(type);
    if (table != tables.end() && !table->second.empty()) return &table->second;
    LogProcess::Warn(std::string("No ") + what +
                     " information Present for FileType : " + (type == EnNBFileType::Sys ? "SYS" : "PROVISIO"));
    return nullptr;
}

} // namespace

bool writeHeader(std::string& text, const CNBIConfigData& config, EnNBFileType type,
                 const std::map<std::string_view, std::string>& fields) {
    const auto* layout = layoutOf(config.mainHeaderFields, type, "Header");
    if (!layout) return false;
    appendHeader(text, *layout, fields);
    return true;
}

bool writeBodyHeader(std::string& text, const CNBIConfigData& config, EnNBFileType type) {
    const auto* layout = layoutOf(config.bodyHeaderColumns, type, "Body Header");
    const auto* elements = layoutOf(config.meEntries, type, "ME");
    if (!layout || !elements) return false;
    std::vector<std::string> titles;
    for (const std::string& name : arranged(*layout))
        if (name == "DeviceID" || name == "MOID" || name == "MOType" || name == "CollectionEndTime")
            titles.push_back(layout->at(name).label);
    for (const auto& [name, element] : *elements)
        if (std::ranges::find(titles, element.column) == titles.end()) titles.push_back(element.column);
    for (const std::string& title : titles) text += title + ",";
    text.back() = '\n';
    return true;
}

void appendValues(std::string& row, const std::map<int, std::string>& values, int columns) {
    auto value = values.lower_bound(1);
    for (int column = 1; column <= columns; ++column) {
        if (column > 1) row += ',';
        if (value == values.end() || value->first != column) continue;
        if (!value->second.starts_with(INVALID_VALUE_TEXT)) row += value->second;
        ++value;
    }
}

} // namespace nbi_export
