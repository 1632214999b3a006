/*
 * Finds out which counters a device must measure for a collection task. The database gives the
 * kind of northbound file for the indicator group, the XML description of that file gives the
 * indicators with a column, and a second query gives their counter numbers. GroupFormats::load
 * joins these, and fillCapItemList remembers the result by group and picks the task's indicators
 * from it.
 */
#include "adapters/bulk_file/static_info.h"

#include "data_store/query.h"
#include "pm_common/failure.h"
#include "pm_common/files.h"
#include "pm_common/settings.h"
#include "pm_common/whole_number.h"
#include "xml_helpers/xml_file.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>

namespace bulk_file {

namespace {

// Only the existence of the localised folder is checked, not that of the file in it. If the folder
// exists but lacks the file, there is no fallback to the common one, and readColumns reports the
// path.
std::string getFormatFileName(const StFormatFile& format) {
    std::string root;
    ns_zarvosdk_wrap::GrxGetServerPath(root);
    const std::string all = root + "common/vivarevevadu/conf/";
    const std::string localised = all + "locale/" + (ZarvoGetLangType() == 0 ? "zh_CN/" : "en_US/");
    std::string name = CPMSCommonFunctions::getKwtsConfigValue(format.key, format.file);
    if (name.empty()) name = format.file;
    return (CPMSCommonFunctions::isDirectoryExists(localised) ? localised : all) + name;
}

// The indicators that the file has columns for.
u32 readColumns(const std::string& path, std::set<u32>& indicators) {
    if (!CPMSCommonFunctions::isFileExists(path))
        return failure(rc::Failed, "No North Bound JX XML config file : " + path);
    const auto file = ReadXmlFile(path);
    if (!file) return failure(rc::Failed, "Exception while reading XML file : " + path);
    const auto section = std::ranges::find(file->children, "ME", &XmlElement::name);
    if (section == file->children.end()) return failure(rc::Failed, "No ME section in " + path);
    for (const XmlElement& column : section->children) {
        const auto name = column.attributes.find("name");
        if (name == column.attributes.end() || !column.attributes.contains("value") ||
            !column.attributes.contains("ColPos"))
            continue;
        // Columns whose name isn't a whole number are skipped, so a file without numeric names
        // succeeds with an empty set.
        if (const auto id = wholeNumber<u32>(name->second)) indicators.insert(*id);
    }
    return rc::Ok;
}

} // namespace

u32 GroupFormats::load(u32 indicatorGrpId, CapItems& items) const {
    const refl::CGnlClass params{{"group", indicatorGrpId}};
    EnNBFileType type = EnNBFileType::None;
    const u32 code = query("CDLMDBInterfaceDAO::loadNBFileTypeMap__WrapSql", params,
                           [&](int found) {
                               // If the query returns several types, the first one other than None
                               // counts.
                               if (type == EnNBFileType::None) type = static_cast<EnNBFileType>(found);
                           },
                           {.failed = {rc::QueryFailed}});
    if (code != rc::Ok) return code;
    const auto format = std::ranges::find(m_files, type, &StFormatFile::type);
    if (format == m_files.end())
        return failure(rc::Failed,
                       "No Body Header information Present for FileType : " + std::to_string(static_cast<int>(type)) +
                           " of indicator group " + std::to_string(indicatorGrpId));
    std::set<u32> columns;
    if (const u32 failed = readColumns(getFormatFileName(*format), columns)) return failed;
    return query("CGroupBulkStaticInfoDAO::getCapItemByIndiID__WrapSql", params,
                 [&](u32 indicator, std::string formula) {
                     // The number before the first @ is the counter: "12@x" gives 12. Without an
                     // @, the whole text must be a number.
                     const auto item = wholeNumber<int>(std::string_view(formula).substr(0, formula.find('@')));
                     if (item && *item >= 0 && columns.contains(indicator)) items[indicator] = *item;
                 },
                 {.failed = {rc::QueryFailed}});
}

u32 GroupFormats::fillCapItemList(const stCollectionTask& task, std::set<int>& items) {
    // Held while loading too, so that two threads don't load the same group twice.
    const std::lock_guard lock(m_lock);
    auto group = m_groups.find(task.ulIndiGroupID);
    if (group == m_groups.end()) {
        CapItems loaded;
        // A failed load isn't remembered, so the next call tries again.
        if (const u32 code = load(task.ulIndiGroupID, loaded)) return code;
        group = m_groups.emplace(task.ulIndiGroupID, std::move(loaded)).first;
    }
    // The size of items can't tell whether something was found: the caller may pass a set that
    // already has entries, and two indicators may share a counter.
    bool any = false;
    for (const IndicatorPtr& indicator : task.vecIndicator) {
        const auto item = group->second.find(indicator->ulIndicatorID);
        if (item == group->second.end()) continue;
        items.insert(item->second);
        any = true;
    }
    if (!any) {
        LogProcess::Warn("m_lstCapItem is empty");
        return rc::Failed;
    }
    return rc::Ok;
}

} // namespace bulk_file
