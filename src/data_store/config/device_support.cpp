/*
 * Works out which indicators, formulas and indicator groups apply to a device, mostly by reading
 * capability rows and comparing their version columns with the device's version. Where rows
 * compete for one formula, the fitting row with the highest priority wins; whether current data
 * can be queried is settled by the first fitting row instead. The lambdas given to query see one
 * row at a time and keep their state in locals of the surrounding function, so some results depend
 * on the order of the rows. The test for enabled groups goes through a cached map per device type
 * and version.
 */
#include "data_store/config/device_support.h"
#include "common/cache.h"
#include "common/result_codes.h"
#include "data_store/query.h"
#include "device_info/lookups.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "pm_common/version_matching.h"
#include <algorithm>

using enum Say;

namespace {

// Compares the device with the version columns of a capability row.
bool fits(const structDeviceInfo& device, const std::string& versionIds, const std::string& pattern) {
    return CVersionMatching::isIndiVersionMatching(device.strDevDetailVersion, static_cast<int>(device.nDevVersionID),
                                                   versionIds, pattern);
}

bool isMissing(const _StRTPIndiInfo& indicator) { return !isDelivered(indicator.strFormula); }

// Row shared by the two queries that build groups of indicators: groupOf reads the group columns,
// indicator() the others. Only getIndiInfoForResource looks at the version columns.
struct RealTimeRow {
    u32 INDICATOR_GRP_ID = 0, GRP_TYPE = 0, INDICATOR_ID = 0;
    std::string GRP_NAME, GRP_DESC, INDICATOR_NAME, UNIT;
    u32 VALUE_TYPE = 0, DECIMALS = 0, ATTR = 0;
    std::string VERSION_IDS, OS_VERSION, FORMULA;
    int PRIORITY = 0;

    // A negative priority becomes 0 before the cast, because -1 as u32 would be 4294967295 and
    // outrank every real priority.
    _StRTPIndiInfo indicator() const {
        return {.strRtpText1 = UNIT,
                .strRtpText2 = INDICATOR_NAME,
                .strFormula = FORMULA,
                .ulRtpIndiID = INDICATOR_ID,
                .ulRtpValue1 = VALUE_TYPE,
                .ulRtpValue2 = DECIMALS,
                .ulPriority = static_cast<u32>(std::max(PRIORITY, 0)),
                .ulRtpValue3 = ATTR};
    }
};

// Rows must be sorted by group.
_StRTPIndiGrpInfo& groupOf(std::list<_StRTPIndiGrpInfo>& groups, const RealTimeRow& row) {
    // Only the last group is compared: rows of groups 5, 5, 7 give two entries, while 5, 7, 5
    // would give three.
    if (groups.empty() || groups.back().ulIndiGrpID != row.INDICATOR_GRP_ID)
        groups.push_back({.strGrpText1 = row.GRP_NAME,
                          .strGrpText2 = row.GRP_DESC,
                          .ulIndiGrpID = row.INDICATOR_GRP_ID,
                          .ulGrpValue = row.GRP_TYPE});
    return groups.back();
}

} // namespace

namespace CDBStaticInfoInterfaceMgr {

u32 getIndiInfoForResource(u32 resTypeId, const structDeviceInfo& device, std::list<_StRTPIndiGrpInfo>& groups,
                           int supportType) {
    // Groups are gathered apart from the caller's list, so a failed query leaves that list as it
    // was.
    std::list<_StRTPIndiGrpInfo> found;
    const u32 code = query(
        "CDBStaticInfoInterfaceMgrDAO::getIndiInfoForResource__WrapSql",
        {{"in_zStDevInfo_usDevTypeID", device.usDevTypeID}, {"nResTypeID", resTypeId}, {"nSupportType", supportType}},
        [&](RealTimeRow row) {
            // Priorities of 0 or less never count, so the cast to u32 below cannot wrap.
            if (row.PRIORITY <= 0 || !fits(device, row.VERSION_IDS, row.OS_VERSION)) return;
            auto& indicators = groupOf(found, row).lstRtpIndicators;
            // Rows of one indicator must follow one another, since only the last indicator is
            // compared. With priorities 1, 3, 2 the first row is added, the second replaces it and
            // the third is dropped; on a tie the earlier row stays.
            if (indicators.empty() || indicators.back().ulRtpIndiID != row.INDICATOR_ID)
                indicators.push_back(row.indicator());
            else if (static_cast<u32>(row.PRIORITY) > indicators.back().ulPriority)
                indicators.back() = row.indicator();
        },
        {.failed = {rc::QueryFailed}});
    if (code != rc::Ok) return code;
    for (_StRTPIndiGrpInfo& group : found) {
        // Filtering waits until the best row is known. If the row with priority 3 has an
        // undelivered formula, the indicator goes, even if a row with priority 1 had a usable one;
        // filtering row by row would bring that one back. Groups left without indicators are not
        // passed on.
        std::erase_if(group.lstRtpIndicators, isMissing);
        if (!group.lstRtpIndicators.empty()) groups.push_back(std::move(group));
    }
    return groups.empty() ? rc::NothingSupported : rc::Ok;
}

u32 getDeviceSupportedIndicator(std::list<_StRTPIndiInfo>& indicators, const structDeviceInfo& device) {
    if (indicators.empty()) {
        LogProcess::Info("Empty indicator list found");
        return rc::Failed;
    }
    // The same id may occur several times in the list, and each occurrence must get the formula,
    // hence a multimap. The pointers stay valid because list elements do not move and none is
    // removed while rows are read.
    std::multimap<u32, _StRTPIndiInfo*> byId;
    std::list<u32> ids;
    for (_StRTPIndiInfo& indicator : indicators) {
        byId.emplace(indicator.ulRtpIndiID, &indicator);
        ids.push_back(indicator.ulRtpIndiID);
    }
    bool anyFits = false;
    const u32 code = query("CDBStaticInfoInterfaceMgrDAO::getDeviceSupportedIndicator__WrapSql",
                           {{"in_zStDevInfo_usDevTypeID", device.usDevTypeID}, {"indiIds", ids}},
                           [&](std::string versionIds, std::string pattern, std::string formula, u32 id, u32 priority) {
                               if (!fits(device, versionIds, pattern)) return;
                               for (auto [entry, end] = byId.equal_range(id); entry != end; ++entry) {
                                   // The priority already in the entry is the bar to beat: an
                                   // entry that starts at 0 takes a row with 2 and then one with
                                   // 5, but not a later 4 or a second 5.
                                   if (priority <= entry->second->ulPriority) continue;
                                   entry->second->ulPriority = priority;
                                   entry->second->strFormula = formula;
                                   anyFits = true;
                               }
                           },
                           {.failed = {rc::QueryFailed, Error}});
    if (code != rc::Ok) return code;
    // Must come after the last use of byId, whose pointers would dangle for removed elements. It
    // also runs when no row fitted, so the list is already reduced when rc::NoRows is returned.
    indicators.remove_if(isMissing);
    if (anyFits) return rc::Ok;
    LogProcess::Info("Device indicator info not found");
    return rc::NoRows;
}

// Neither compares versions nor weighs priorities: each row becomes an entry, so an indicator with
// two rows in a group is listed twice.
u32 getPtnIndiInfoListByIndiIdList(std::list<u32>& indiIds, std::list<_StRTPIndiGrpInfo>& groups, int supportType) {
    if (indiIds.empty()) {
        LogProcess::Info("Indicator ID list is empty");
        return rc::Failed;
    }
    std::list<_StRTPIndiGrpInfo> found;
    const u32 code = query("CDBStaticInfoInterfaceMgrDAO::getPtnIndiInfoListByIndiIdList__WrapSql",
                           {{"indiIds", indiIds}, {"nSupportType", supportType}},
                           [&](RealTimeRow row) { groupOf(found, row).lstRtpIndicators.push_back(row.indicator()); },
                           {.failed = {rc::QueryFailed}, .empty = {rc::NoRows}});
    groups.splice(groups.end(), found);
    return code;
}

u32 getResouceEnableFormula(const _stDevVersion& device, _stPMCollectionResource& resource) {
    int best = 0;
    const u32 code =
        query("CDBStaticInfoInterfaceMgrDAO::getResouceEnableFormula__WrapSql",
              {{"nMainType", resource.nMainType}, {"nSubType", resource.nSubType}, {"usDevTypeID", device.usDevTypeID}},
              [&](std::string versionIds, std::string pattern, int priority, std::string formula) {
                  // Starting from 0, priorities 2, 5, 5 store the first formula, replace it with
                  // the second and ignore the third. The cheap priority test comes first and
                  // spares the version comparison.
                  if (priority <= best || !CVersionMatching::isIndiVersionMatching(
                                              device.strDevDetailVersion, device.nDevVersionID, versionIds, pattern))
                      return;
                  best = priority;
                  resource.strEnableFormula = std::move(formula);
              },
              {.failed = {rc::QueryFailed}});
    // best is above 0 exactly when a formula was stored; otherwise the resource keeps the formula
    // it came with.
    if (code != rc::Ok || best > 0) return code;
    LogProcess::Debug("Device indicator info not found");
    return rc::NoRows;
}

u32 isSupportCurrentDataQuery(u32 deviceId, std::list<u32> indiGroupIds, bool& supported, dao::CSqlSession& session) {
    // Set before any check, so that each early return leaves a defined answer.
    supported = false;
    if (indiGroupIds.empty()) {
        LogProcess::Info(
            "In CDBStaticInfoInterfaceMgr::isSupportCurrentDataQuery(), Indicator group list size is zero ");
        return rc::EmptyInput;
    }
    structDeviceInfo device;
    if (const u32 code = PMSGetDeviceInfoByDevID(deviceId, device))
        return failure(code, "Get dev info, Failed. dev Id:" + std::to_string(deviceId));
    bool decided = false; // by the first row that matches
    return query(session, "CDBStaticInfoInterfaceMgrDAO::isSupportCurrentDataQuery__WrapSql",
                 {{"in_oDevVer_usDevTypeID", device.usDevTypeID}, {"indiGroupIds", indiGroupIds}},
                 [&](std::string pattern, int current) {
                     // The first fitting row decides even if it says no: fitting rows with 0 and
                     // then 1 give false. These rows carry no version ids, so only the pattern is
                     // compared.
                     if (decided || !fits(device, {}, pattern)) return;
                     decided = true;
                     supported = current != 0;
                 },
                 {.failed = {rc::QueryFailed}});
}

u32 getIndiGroupListByDevTypeAndDevDetailVersion(u16 devTypeId, const std::string& version,
                                                 std::list<u32>& indiGroupIds, dao::CSqlSession& session) {
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getIndiGroupListByDevTypeAndDevDetailVersion__WrapSql",
                 {{"usDevTypeID", devTypeId}},
                 [&](std::string pattern, u32 group) {
                     // The caller knows only the version text, so -1 and an empty text take the
                     // places of the version ids. A group with two matching patterns is added
                     // twice.
                     if (CVersionMatching::isIndiVersionMatching(version, -1, {}, pattern))
                         indiGroupIds.push_back(group);
                 },
                 {.failed = {rc::QueryFailed}});
}

} // namespace CDBStaticInfoInterfaceMgr

namespace CDeviceConfigEnableStaticInfo {
namespace {

using structEnableTypeIndiGrp = std::map<u32, std::list<u32>>; // groups by enable type

// The version goes into the statement here, so no row is compared in code. Rows (31, 2), (32, 2),
// (31, 4) become 2: 31, 32 and 4: 31.
u32 getIndicatorGroupByDeviceType(const std::pair<u16, std::string>& device, structEnableTypeIndiGrp& groups) {
    return query("CDeviceConfigEnableStaticInfoDAO::getIndicatorGroupByDeviceType__WrapSql",
                 {{"in_stDevTypeInfo_usDevTypeID", device.first}, {"sqlseg_varStrDevVersion", device.second}},
                 [&](u32 group, u32 enableType) { groups[enableType].push_back(group); },
                 {.failed = {rc::StatementFailed}, .empty = {rc::NoRows, Error, "mapEnableTypeIndiGrp is empty."}});
}

} // namespace

bool isDevEnableSupportForIndiGrp(const _stDevVersion& device, std::list<u32> indiGroupIds, u32 enableType) {
    // Created on first use and never deleted, so no destructor runs at exit while other threads
    // may still call this.
    static auto& cache = *new OnePerInstallation<Cache<std::pair<u16, std::string>, structEnableTypeIndiGrp>>;
    const std::pair key{device.usDevTypeID, device.strDevDetailVersion};
    std::shared_ptr<const structEnableTypeIndiGrp> groups;
    // Any code but rc::Ok answers false, so the caller cannot tell a failed query from a group
    // that is not enabled.
    if (cache.get().get(key, groups, [&](auto& fresh) { return getIndicatorGroupByDeviceType(key, fresh); }) != rc::Ok)
        return false;
    const auto enabled = groups->find(enableType);
    // An empty list of groups gives false as well, since any_of then finds nothing.
    return enabled != groups->end() && std::ranges::any_of(indiGroupIds, [&](u32 id) {
               return std::ranges::find(enabled->second, id) != enabled->second.end();
           });
}

} // namespace CDeviceConfigEnableStaticInfo
