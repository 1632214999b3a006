#include "nbi_export/file_format.h"

#include "common/constants.h"
#include "pm_common/nbi_format.h"
#include "tracelog/tracelog.h"

#include <algorithm>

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

std::optional<StColumns> writeBodyHeader(std::string& text, const CNBIConfigData& config, EnNBFileType type) {
    constexpr RowFields names = {"DeviceID", "MOID", "MOType", "CollectionEndTime"};
    const auto* layout = layoutOf(config.bodyHeaderColumns, type, "Body Header");
    const auto* elements = layoutOf(config.meEntries, type, "ME");
    if (!layout || !elements) return {};
    StColumns columns;
    for (const std::string& name : arranged(*layout))
        if (const auto field = std::ranges::find(names, name); field != names.end()) {
            columns.fields.push_back(std::size_t(field - names.begin()));
            text += layout->at(name).label + ",";
        }
    std::multimap<int, std::string> titles;
    for (const auto& [name, element] : *elements) titles.emplace(element.number, element.column);
    for (const auto& [number, title] : titles) {
        columns.values.push_back(int(columns.values.size()) + 1);
        text += title + ",";
    }
    text.back() = '\n';
    return columns;
}

void appendRow(std::string& text, const StColumns& columns, const RowFields& fields,
               const std::map<int, std::string>& values) {
    for (const std::size_t field : columns.fields) (text += fields[field]) += ',';
    for (const int position : columns.values) {
        const auto value = values.find(position);
        if (value != values.end() && !value->second.starts_with(INVALID_VALUE_TEXT)) text += value->second;
        text += ',';
    }
    text.pop_back();
}

} // namespace nbi_export
