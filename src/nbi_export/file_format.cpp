#include "nbi_export/file_format.h"

#include "common/constants.h"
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

// The texts by position; `textOf` gives that of a name. What has no valid position or no label is left out.
template <class TextOf>
std::vector<std::string> arranged(const std::map<std::string, StNBIField>& layout, const TextOf& textOf) {
    std::vector<std::string> texts(layout.size());
    for (const auto& [name, field] : layout)
        if (field.position >= 1 && std::size_t(field.position) <= texts.size() && !field.label.empty())
            texts[std::size_t(field.position) - 1] = textOf(name, field.label);
    return texts;
}

} // namespace

std::string headerOf(const CNBIConfigData& config, EnNBFileType type,
                     const std::map<std::string_view, std::string>& fields) {
    const auto* mainHeader = layoutOf(config.mainHeaderFields, type, "Header");
    const auto* columns = layoutOf(config.bodyHeaderColumns, type, "Body Header");
    const auto* elements = layoutOf(config.meEntries, type, "ME");
    if (!mainHeader || !columns || !elements) return {};

    std::string header;
    for (const std::string& line : arranged(*mainHeader, [&](const std::string&name, const std::string&label) {
             const auto field = fields.find(name);
             return field == fields.end() ? std::string() : label + "," + field->second;
         }))
        header += line + "\n";
    header += "\n";

    std::vector<std::string> titles = arranged(*columns, [](const std::string& name, const std::string& label) {
        constexpr std::string_view known[] = {"DeviceID", "MOID", "MOType", "CollectionEndTime"};
        return std::ranges::find(known, name) == std::end(known) ? std::string() : label;
    });
    std::erase(titles, "");
    for (const auto& [name, element] : *elements)
        if (std::ranges::find(titles, element.column) == titles.end()) titles.push_back(element.column);
    for (const std::string& title : titles) header += (&title == &titles.front() ? "" : ",") + title;
    return header + "\n";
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
