#include "adapters/bulk_file/nb_file_formats.h"

#include "data_store/query.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/loaded.h"
#include "pm_common/settings.h"
#include "pm_common/whole_number.h"
#include "xml_helpers/xml_file.h"

#include <algorithm>

namespace bulk_file {

namespace {

using Columns = std::map<u32, StFieldInfo*>; // by indicator

// Sets the columns' names to those of their indicators, and gets the counters on devices.
u32 resolveIndicators(const Columns& columns, std::map<u32, int>& capItems) {
    std::vector<u32> ids;
    for (const auto& [id, column] : columns) ids.push_back(id);
    return query("CGroupBulkStaticInfoDAO::getCapItemByIndiID__WrapSql", {{"ids", ids}},
                 [&](u32 id, std::string name, std::string formula) {
                     columns.at(id)->name = std::move(name);
                     const auto item = wholeNumber<int>(std::string_view(formula).substr(0, formula.find('@')));
                     if (item && *item >= 0) capItems[id] = columns.at(id)->capItem = *item;
                 },
                 {.failed = {rc::QueryFailed}});
}

std::string attribute(const XmlElement& element, const char* name) {
    const auto found = element.attributes.find(name);
    return found == element.attributes.end() ? "" : found->second;
}

void readValueTexts(const XmlElement& element, EnNBFileType type, const Columns& columns, OssValues& values) {
    for (const XmlElement& child : element.children) {
        readValueTexts(child, type, columns, values);
        if (child.name != "CFG" || wholeNumber<int>(attribute(child, "FILETYPE")) != static_cast<int>(type)) continue;
        for (const XmlElement& indicator : child.children) {
            const auto column = columns.find(wholeNumber<u32>(attribute(indicator, "INDICATORID")).value_or(0));
            if (column == columns.end()) continue;
            for (const XmlElement& value : indicator.children)
                values[column->second->name][attribute(value, "NEValue")] = attribute(value, "OSSValue");
        }
    }
}

void parseDLMConversionFile(EnNBFileType type, const Columns& columns, OssValues& values) {
    const std::string path = getFormatFileName(CPMSCommonFunctions::getKwtsConfigValue(
        "PMS_NB_DLM_MAP_DEVICEENUM_OSSVALUE", "DLM_MAP_DEVICEENUM_OSSVALUE.xml"));
    const auto file = CPMSCommonFunctions::isFileExists(path) ? ReadXmlFile(path) : std::nullopt;
    if (file)
        readValueTexts(*file, type, columns, values);
    else
        LogProcess::Warn("Parsing the DLM_MAP_DEVICEENUM_OSSVALUE.xml file failed: " + path);
}

} // namespace

EnNBFileType getNBFileTypeByIndicatorGrpId(u32 indicatorGrpId) {
    static auto& types = *new Loaded<std::map<u32, EnNBFileType>>;
    const EnNBFileType* type =
        entryOf(types.get("CDLMDBInterfaceDAO::loadNBFileTypeMap__WrapSql",
                          [](auto& map, const Row& row) {
                              const u32 group = row[0].as<u32>();
                              if (!map.emplace(group, static_cast<EnNBFileType>(row[1].as<int>())).second)
                                  LogProcess::Warn("Error in DB config, there are double Indicator Grp IDs in table "
                                                   "TDT_INDICATOR_GRP_FILE_TYPE. The Indicator GrpID is " +
                                                   std::to_string(group));
                          }),
                indicatorGrpId);
    return type ? *type : EnNBFileType::None;
}

FormatPtr GroupFormats::load(const StFormatFile& file) const {
    const auto read = readNBFileFormat(getFormatFileName(CPMSCommonFunctions::getKwtsConfigValue(file.key, file.file),
                                                         m_names == Names::IndicatorIds));
    if (!read) return {};
    auto format = std::make_shared<StFileFormat>(*read);
    if (m_names == Names::AsReported) return format;
    Columns columns;
    for (StFieldInfo& column : format->columns)
        if (const auto id = wholeNumber<u32>(column.name)) columns.emplace(*id, &column);
    if (resolveIndicators(columns, format->capItems) == rc::QueryFailed) return {};
    parseDLMConversionFile(file.type, columns, format->ossValues);
    return format;
}

FormatPtr GroupFormats::format(EnNBFileType type) {
    const std::lock_guard lock(m_lock);
    FormatPtr& known = m_formats[type];
    const auto file = std::ranges::find(m_files, type, &StFormatFile::type);
    if (!known && file != m_files.end()) known = load(*file);
    return known;
}

Result GroupFormats::fillCapItemList(const stCollectionTask& task, std::set<int>& items) {
    const EnNBFileType type = getNBFileTypeByIndicatorGrpId(task.ulIndiGroupID);
    const FormatPtr known = format(type);
    if (!known)
        return failure(rc::Failed,
                       "No ME information Present for FileType : " + std::to_string(static_cast<int>(type)) +
                           " of indicator group " + std::to_string(task.ulIndiGroupID));
    bool any = false;
    std::string missing; // without a column in the file, or without a counter's number
    for (const IndicatorPtr& indicator : task.vecIndicator)
        if (const int* item = entryOf(known->capItems, indicator->ulIndicatorID)) {
            items.insert(*item);
            any = true;
        } else
            missing += " \"" + indicator->strIndiName + '"';
    if (!missing.empty()) LogProcess::Warn("Info not found for ME" + missing);
    if (any) return rc::Ok;
    return failure(rc::Failed, "m_lstCapItem is empty");
}

} // namespace bulk_file
