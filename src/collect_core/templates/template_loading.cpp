/*
 * Builds nested template records from flat database rows, where each row repeats the ids of its
 * group and indicator. The helper entryOf turns sorted rows into groups by comparing each id with
 * the last entry. Loading a whole template reads the basic data, then the thresholds, then the
 * data indicators, and stops at the first failure. The two indicator lists share the threshold
 * reader and then drop the group level.
 */
#include "collect_core/templates/template_loading.h"
#include "data_store/query.h"

namespace {

// Passed to the statement as a parameter. Loading a whole template uses All, the indicator lists
// use Thresholds.
enum SupportType : int { All = 0, Thresholds = 2 };

// Returns the entry of a group or indicator. Rows are sorted, so it is the last one, or a new one is added.
template <class Entry> Entry& entryOf(std::vector<Entry>& entries, u32 Entry::*id, u32 value) {
    // Group ids 7, 7, 9 give two entries, but 7, 9, 7 would give three, so the statements must
    // keep their sorting.
    if (entries.empty() || entries.back().*id != value) entries.emplace_back().*id = value;
    return entries.back();
}

u32 readThresholds(std::string_view statement, u32 tmplId, SupportType supportType,
                   std::vector<structTCATmplIndiGrpInfo>& groups) {
    return query(statement, {{"tmplId", tmplId}, {"supportType", supportType}},
                 [&](u32 groupId, u32 indicatorId, int sequence, int crossings, bool high, double trigger, double clear,
                     int level) {
                     // Both references are fetched again for each row, because adding an entry can
                     // move the others in memory. A new group starts without indicators, so an
                     // indicator that occurs in two groups gets an entry in each.
                     auto& group = entryOf(groups, &structTCATmplIndiGrpInfo::ulIndiGroupID, groupId);
                     auto& indicator = entryOf(group.lstIndi, &structTCATmplIndiInfo::ulIndicatorID, indicatorId);
                     indicator.lstThreshold.push_back({sequence, crossings, high, trigger, clear, level});
                 },
                 {.failed = {rc::StatementFailed, Say::Error,
                             "No indicator group info given template Id: " + std::to_string(tmplId)}});
}

u32 readIndicators(std::string_view statement, u32 tmplId, std::vector<structTCATmplIndiInfo>& indicators) {
    std::vector<structTCATmplIndiGrpInfo> groups;
    const u32 code = readThresholds(statement, tmplId, Thresholds, groups);
    // The caller's old entries are dropped even if the query failed, so the code has to be checked
    // before the list is used.
    indicators.clear();
    for (auto& group : groups)
        for (auto& indicator : group.lstIndi) indicators.push_back(std::move(indicator));
    return code;
}

} // namespace

namespace CDBConfigReaderInterface {

u32 getTemplateInfoByTmplID(u32 tmplId, _stTemplateInfo& info) {
    const refl::CGnlClass id{{"tmplId", tmplId}};
    // A template that doesn't exist gives the same code as a failed query. Assigning the whole
    // record also replaces lists from an earlier use, to which the steps below would otherwise
    // append.
    u32 code = query("CDBConfigReaderInterface_DAO::getBasicTmplInfoByTmplId__WrapSql", id,
                     [&](_stTemplateInfo basic) { info = std::move(basic); },
                     {.failed = {rc::QueryFailed}, .empty = {rc::QueryFailed, Say::Error, "No rows read."}});
    if (code != rc::Ok) return code;
    // The cast turns a negative type into a large number, so one comparison rejects it together
    // with types above 2. The caller then gets Ok with the basic data alone.
    if (u32(info.nTmplType) > 2) {
        LogProcess::Warn("Template Type UNSUPPORTED");
        return rc::Ok;
    }
    code = readThresholds("CDBConfigReaderInterface_DAO::getTCATmplInfoByTmplId__WrapSql", tmplId, All,
                          info.lstTCAIndiGrp);
    if (code != rc::Ok) return code;
    return query("CDBConfigReaderInterface_DAO::getDataTmplInfoByTmplId__WrapSql", id,
                 [&](u32 groupId, u32 indicatorId) {
                     entryOf(info.lstDataIndiGrp, &structDataTmplIndiGrpInfo::ulIndiGroupID, groupId)
                         .lstIndicatorID.push_back(indicatorId);
                 },
                 {.failed = {rc::StatementFailed, Say::Error}});
}

u32 getTCATmplInfoByTmplID(u32 tmplId, std::vector<structTCATmplIndiInfo>& indicators) {
    return readIndicators("CDBConfigReaderInterface_DAO::getTCATmplInfoByTmplId__WrapSql", tmplId, indicators);
}

u32 getTrendTmplInfoByTmplId(u32 tmplId, std::vector<structTCATmplIndiInfo>& indicators) {
    return readIndicators("CDBConfigReaderInterface_DAO::getTrendTmplInfoForTmplHashMap__WrapSql", tmplId, indicators);
}

} // namespace CDBConfigReaderInterface
