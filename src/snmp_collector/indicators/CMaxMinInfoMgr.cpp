/*
 * Loads ranges of indicator values from an XML file into a map keyed by indicator ID and answers
 * lookups from that map. LoadMaxMinInfo() without arguments builds the path below the server's
 * root and calls the overload that parses the file and walks its elements. The file is parsed
 * before the lock is taken, so lookups wait during the walk but not during the reading. Until a
 * load has added entries, getMaxMinValue() fails for each ID.
 */
#include "snmp_collector/indicators/CMaxMinInfoMgr.h"

#include "common/result_codes.h"
#include "loggers/pms_logger.h"
#include "pm_common/files.h"
#include "xml_helpers/xml_file.h"
#include "zarvo_sdk/server_paths.h"

#include <cstdlib>
#include <functional>
#include <mutex>
#include <strings.h>

namespace {

// The default argument is evaluated where failed() is called, so the log shows the place of the
// failure and not this helper.
u32 failed(const std::string& why, const LocationInfo& place = std::source_location::current()) {
    CPMSLogger::writeLog({EnLogLevel::Warn, 0, place}, "%s", why.c_str());
    return rc::Failed;
}

void forEachChild(const XmlElement& parent, const char* name, const std::function<void(const XmlElement&)>& visit) {
    for (const XmlElement& child : parent.children)
        if (strcasecmp(child.name.c_str(), name) == 0) visit(child);
}

// A matching element is visited and then searched as well, so a nested RESOURCE_TYPE gets its own
// visit. forEachChild() in contrast looks at direct children only and ignores case.
void forEachResourceType(const XmlElement& parent, const std::function<void(const XmlElement&)>& visit) {
    for (const XmlElement& child : parent.children) { // at any level; the names are case-sensitive
        if (child.name == "RESOURCE_TYPE") visit(child);
        forEachResourceType(child, visit);
    }
}

std::string attribute(const XmlElement& element, const char* name) {
    for (const auto& [key, value] : element.attributes)
        if (strcasecmp(key.c_str(), name) == 0) return value;
    return {};
}

} // namespace

CMaxMinInfoMgr& CMaxMinInfoMgr::getInstance() {
    static CMaxMinInfoMgr instance;
    return instance;
}

u32 CMaxMinInfoMgr::LoadMaxMinInfo() {
    std::string root;
    // This call signals success with 1, unlike the rc codes used elsewhere here.
    if (ns_zarvosdk_wrap::GrxGetServerPath(root) != 1) return failed("Main:Failed to get the server path");
    return LoadMaxMinInfo(root + "etc/oss_cfg/pms/common/vivarevevadu/conf/IndicatorMaxMinCfg.xml");
}

u32 CMaxMinInfoMgr::LoadMaxMinInfo(const std::string& path) {
    if (!CPMSCommonFunctions::isFileExists(path)) return failed("Main: XML File " + path + " does not exist.");
    const auto document = ReadXmlFile(path);
    if (!document) return rc::Failed;

    const std::unique_lock lock(m_lock);
    forEachResourceType(*document, [&](const XmlElement& type) {
        forEachChild(type, "INDICATOR_GROUP", [&](const XmlElement& group) {
            forEachChild(group, "INDICATOR", [&](const XmlElement& indicator) {
                // A missing or non-numeric ID becomes 0, and the test before try_emplace drops
                // that indicator.
                const auto id = static_cast<u32>(std::strtoul(attribute(indicator, "ID").c_str(), nullptr, 10));
                Range range;
                // Makes a visitor that writes an element's number to the given bound. A missing
                // element leaves the bound at 0, and if an element is repeated, the last one
                // counts.
                const auto number = [](long double& into) {
                    return [&into](const XmlElement& e) { into = std::strtod(e.text.c_str(), nullptr); };
                };
                forEachChild(indicator, "MAX_VALUE", number(range.maximum));
                forEachChild(indicator, "MIN_VALUE", number(range.minimum));
                if (id != 0) m_ranges.try_emplace(id, range);
            });
        });
    });
    return rc::Ok;
}

// If the indicator has no range, the caller's `range` keeps its former content.
u32 CMaxMinInfoMgr::getMaxMinValue(u32 indicatorId, Range& range) const {
    const std::shared_lock lock(m_lock);
    const auto found = m_ranges.find(indicatorId);
    if (found == m_ranges.end()) return rc::Failed;
    range = found->second;
    return rc::Ok;
}
