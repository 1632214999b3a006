#include "nbi_export/file_format.h"

#include "common/constants.h"
#include "tracelog/tracelog.h"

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

std::optional<NBRows> writeBodyHeader(std::string& text, const CNBIConfigData& config, EnNBFileType type) {
    const auto* layout = layoutOf(config.bodyHeaderColumns, type, "Body Header");
    const auto* elements = layoutOf(config.meEntries, type, "ME");
    if (!layout || !elements) return {};
    std::multimap<int, std::string_view> columns;
    for (const auto& [name, element] : *elements) columns.emplace(element.number, element.column);
    std::vector<std::string_view> titles;
    for (const auto& [number, title] : columns) titles.push_back(title);
    const NBRows rows(*layout, titles);
    rows.appendTitles(text);
    text += '\n';
    return rows;
}

void appendRow(std::string& text, NBRows& rows, const NBRows::Fields& fields,
               const std::map<int, std::string>& values) {
    thread_local std::vector<std::string_view> cells;
    cells.assign(rows.valueCount(), {});
    for (const auto& [number, value] : values)
        if (number >= 1 && std::size_t(number) <= cells.size() && !value.starts_with(INVALID_VALUE_TEXT))
            cells[std::size_t(number) - 1] = value;
    rows.append(text, fields, cells);
}

} // namespace nbi_export
