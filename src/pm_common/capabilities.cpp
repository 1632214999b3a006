#include "pm_common/capabilities.h"

#include "pm_common/loaded.h"
#include "pm_common/version_matching.h"

#include <algorithm>

namespace {

bool isForEveryVersion(const std::string& pattern) { return pattern.empty() || pattern == "-1" || pattern == ".*"; }

bool fits(const std::string& pattern, const std::string& detailVersion) {
    return CVersionMatching::isIndiVersionMatching(detailVersion, 0, "", pattern);
}

struct SnmpType {
    std::string pattern;
    uint32_t group;
    int method;
};

const std::vector<SnmpType>* snmpTypes(uint16_t devType) {
    using Types = std::map<uint16_t, std::vector<SnmpType>>;
    static Loaded<Types> types;
    return entryOf(types.get("pm_common::snmpTypes",
                             [](Types& all, const Row& row) {
                                 all[row[0].as<uint16_t>()].push_back(
                                     {row[1].as<std::string>(), row[2].as<uint32_t>(), row[3].as<int>()});
                             }),
                   devType);
}

struct BulkAttributes {
    std::string pattern;
    uint32_t group, period;
    int protocolType, renameSupport;
    structBulkDevTypeAttr values;

    // How many parts of the key the row specifies. Parts that it doesn't specify are 0.
    int closeness(uint32_t askedGroup, uint32_t askedPeriod) const {
        const int g = group == askedGroup, p = period == askedPeriod, v = !isForEveryVersion(pattern);
        return 8 * (g + p + v) + 4 * g + 2 * p + v;
    }
};

const BulkAttributes* bulkAttributes(uint16_t devType, const std::string& detailVersion, uint32_t group,
                                     uint32_t period) {
    using Types = std::map<uint16_t, std::vector<BulkAttributes>>;
    static Loaded<Types> all;
    const Types& types = all.get("pm_common::bulkAttributes", [](Types& map, const Row& row) {
        const auto number = [&](const char* column) { return row[column].as<int>(); };
        const auto unsignedNumber = [&](const char* column) { return row[column].as<uint32_t>(); };
        map[row["DEV_TYPE_ID"].as<uint16_t>()].push_back(
            {.pattern = row["OS_VERSION"].as<std::string>(),
             .group = unsignedNumber("INDICATOR_GRP_ID"),
             .period = unsignedNumber("PERIOD_MINUTES"),
             .protocolType = number("PROTOCOL_TYPE"),
             .renameSupport = number("RENAME_SUPPORT"),
             .values = {.collectorType = number("COLLECTOR_TYPE"),
                        .devGranularity = unsignedNumber("DEV_PERIOD"),
                        .taskType = number("TASK_TYPE"),
                        .attrCode = number("ATTR_CODE"),
                        .thirdValue = number("THIRD_VALUE"),
                        .transferInterval = unsignedNumber("TRANSFER_INTERVAL"),
                        .hostObjTypeId = unsignedNumber("HOST_OBJ_TYPE_ID")}});
    });
    const BulkAttributes* best = nullptr;
    const auto open = [](uint32_t a, uint32_t b) { return a == 0 || b == 0 || a == b; };
    if (const auto* rows = entryOf(types, devType))
        for (const BulkAttributes& row : *rows)
            if (open(row.group, group) && open(row.period, period) && fits(row.pattern, detailVersion) &&
                (!best || row.closeness(group, period) > best->closeness(group, period)))
                best = &row;
    return best;
}

} // namespace

CSnmpTypeMap* CSnmpTypeMap::getInstance() {
    static CSnmpTypeMap one;
    return &one;
}

int CSnmpTypeMap::getCollectionMethod(uint16_t devType) const {
    const auto* rows = snmpTypes(devType);
    return rows && std::ranges::any_of(*rows, [](const SnmpType& row) { return row.method == 2; }) ? 2 : 1;
}

int CSnmpTypeMap::getCollectionMethod(uint16_t devType, const std::string& detailVersion, uint32_t indiGroupId) const {
    const auto* rows = snmpTypes(devType);
    if (!rows) return 1;
    const SnmpType* best = nullptr; // a row for the group takes precedence over one for all groups
    for (const SnmpType& row : *rows)
        if ((row.group == 0 || row.group == indiGroupId) && fits(row.pattern, detailVersion) &&
            (!best || row.group > best->group))
            best = &row;
    return best ? best->method : 1;
}

CBitsConfigInterface* CBitsConfigInterface::getInstance() {
    static CBitsConfigInterface one;
    return &one;
}

int CBitsConfigInterface::getBITSType(uint32_t indiGroupId) const {
    using Groups = std::map<uint32_t, int>;
    static Loaded<Groups> groups;
    const int* type =
        entryOf(groups.get("pm_common::clockGroups",
                           [](Groups& all, const Row& row) { all[row[0].as<uint32_t>()] = row[1].as<int>(); }),
                indiGroupId);
    return type ? *type : 0;
}

bool CBitsConfigInterface::isCreateBITSTable(uint32_t indiGroupId) const { return getBITSType(indiGroupId) != 0; }

CBulkDevAttributeMap* CBulkDevAttributeMap::getInstance() {
    static CBulkDevAttributeMap one;
    return &one;
}

const structBulkDevTypeAttr* CBulkDevAttributeMap::getBulkDevTypeAttribute(const structDevTypeIdVersionkey& key,
                                                                           const std::string& detailVersion) const {
    const auto* row = bulkAttributes(key.devTypeId, detailVersion, key.indiGroupId, key.granularity);
    return row ? &row->values : nullptr;
}

int CBulkDevAttributeMap::getProtocolTypeByDeviceTypeId(uint16_t devTypeId, const std::string& detailVersion) const {
    const auto* row = bulkAttributes(devTypeId, detailVersion, 0, 0);
    return row ? row->protocolType : 0;
}

int CBulkDevAttributeMap::getRenameSupportByDeviceTypeId(const structNoTrapKey& key) const {
    const auto* row = bulkAttributes(key.devTypeId, key.version, 0, 0);
    return row ? row->renameSupport : 0;
}

CBulkStaticInfoMgr* CBulkStaticInfoMgr::getInstance() {
    static CBulkStaticInfoMgr one;
    return &one;
}

int CBulkStaticInfoMgr::LoadBulkStatInfo() {
    types();
    return 0;
}

const std::map<std::string, std::vector<StBulkVersion>>& CBulkStaticInfoMgr::types() const {
    using Types = std::map<std::string, std::vector<StBulkVersion>>;
    static Loaded<Types> all;
    return all.get("pm_common::bulkGroups", [](Types& map, const Row& row) {
        const auto text = [&](const char* column) { return row[column].as<std::string>(); };
        const std::string priority = text("PRIORITY"), version = text("OS_VERSION");
        const std::string pattern = isForEveryVersion(version) ? ".*" : version;
        auto& versions = map[text("DEV_TYPE_ID")];
        if (versions.empty() || versions.back().pattern != pattern || versions.back().priority != priority)
            versions.push_back({pattern, priority, {}});
        versions.back().groupMethods[row["INDICATOR_GRP_ID"].as<uint32_t>()] = row["PROTOCOL"].as<uint32_t>();
    });
}

CUpgradeImpactedConf* CUpgradeImpactedConf::getInstance() {
    static CUpgradeImpactedConf one;
    return &one;
}

void CUpgradeImpactedConf::getImpactedColumnLst(uint32_t indiGroupId, std::list<std::string>& columns) const {
    using Groups = std::map<uint32_t, std::list<std::string>>;
    static Loaded<Groups> groups;
    const auto* added = entryOf(
        groups.get("pm_common::columnsOfUpgrade",
                   [](Groups& all, const Row& row) { all[row[0].as<uint32_t>()].push_back(row[1].as<std::string>()); }),
        indiGroupId);
    if (added) columns.insert(columns.end(), added->begin(), added->end());
}

bool CPMSCommonFunctions::IsSLAIndicatorGroup(int groupType) { return groupType == 2; }
uint32_t CPMSCommonFunctions::getGranualityForPTN(uint32_t granularity) { return granularity < 1440 ? 15 : 1440; }
