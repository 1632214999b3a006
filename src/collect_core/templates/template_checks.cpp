/*
 * Answers questions about single templates, each with a named statement whose row callback writes
 * the result. The answers passed to the query decide which code and log message a failure or an
 * empty result gets. Because the callbacks do the writing, an output mostly keeps the caller's
 * value when no row arrives. The lookup by key has two stages: it tries the resource itself first
 * and then the whole network element.
 */
#include "collect_core/templates/template_checks.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "data_store/query.h"
#include <algorithm>

namespace {

// Returns the template in the last row.
u32 readTemplate(std::string_view statement, const refl::CGnlClass& params, u32& tmplId, std::string& name,
                 const Answers& answers) {
    return query(
        statement, params,
        [&](u32 id, std::string text) {
            tmplId = id;
            name = std::move(text);
        },
        answers);
}

// Templates of a whole network element apply to all its resources.
u32 getTCATemplateNameIDbyTemplKeyForNELevel(const StTmplKey& key, u32& tmplId, std::string& name) {
    // Built before the query because both messages below end with it.
    const std::string text = "TCA template name and ID for NE Level. Granularity is " +
                             std::to_string(key.nGranularity) + ", Indicator group ID is " +
                             std::to_string(key.ulIndiGroupID) + ", strResID is " + key.strResID;
    // Only a trend flag of exactly 1 selects the trend table; any other value reads the threshold
    // table.
    return readTemplate(
        "CDBConfigReaderInterfaceDAO::getTCATemplateNameIDbyTemplKeyForNELevel__WrapSql",
        {{"key", key}, {"strTemplateIndiTable", key.nIsTrend == 1 ? "PMS_TREND_INDICATOR" : "PMS_TEMPLATE_THRESHOLD"}},
        tmplId, name,
        {.failed = {rc::QueryFailed, Say::Warn, "Fail to get " + text},
         .empty = {rc::NoStyle, Say::Warn, "Not found " + text}});
}

// Serves both the TCA and the trend getter, so a change to this statement affects both.
u32 readStyle(u32 tmplId, int& style) {
    return query("CDBConfigReaderInterfaceDAO::getTCATemplateStylebyTemplID__WrapSql", {{"tmplId", tmplId}},
                 [&](int value) { style = value; },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoStyle, Say::Error, "No rows read."}});
}

} // namespace

namespace CDBConfigReaderInterface {

bool checkIfTemplateUsed(u32 id, u32 procId, u32 procHandle, EnCheckType type) {
    // The row callback is empty because only the existence of a row matters, not its content.
    const u32 code =
        query(type == EnCheckType::Template ? "CDBConfigReaderInterfaceDAO::checkIfTemplateUsed__WrapSql_1"
                                            : "CDBConfigReaderInterfaceDAO::checkIfTemplateUsed__WrapSql_2",
              {{"id", id}, {"procId", procId}, {"procHandle", procHandle}}, [](int) {}, {.empty = {rc::NoRows}});
    // Comparing with NoRows instead of Ok makes a failed query count as "used", so a template is
    // not taken for unused just because the database could not be asked.
    return code != rc::NoRows;
}

u32 getTemplateTypeByTmplID(u32 tmplId, int& type) {
    return query("CDBConfigReaderInterfaceDAO::getTemplateTypeByTmplID__WrapSql", {{"tmplId", tmplId}},
                 [&](int value) { type = value; }, {.empty = {rc::NoRows, Say::Error, "No rows read."}});
}

// Finding no row is a valid answer here: found stays false and the template is not a trend.
u32 isTemplateTrendOrNot(u32 tmplId, bool& isTrend) {
    bool found = false;
    const u32 code = query("CDBConfigReaderInterfaceDAO::isTemplateTrendOrNot__WrapSql", {{"tmplId", tmplId}},
                           [&](int) { found = true; });
    // After a failure, found says nothing about the template, so the caller's value is kept.
    if (code == rc::Ok) isTrend = found;
    return code;
}

u32 getHaapTrafficLimitByTemplateId(u32 tmplId, long double& limit) {
    // The value is read as a double and then widened, so the limit has no more than double
    // precision.
    return query("CDBConfigReaderInterfaceDAO::getHaapTrafficLimitByTemplateId__WrapSql", {{"tmplId", tmplId}},
                 [&](double value) { limit = value; }, {.empty = {rc::NoRows}});
}

u32 getTmplInfoByTmplID(u32 tmplId, structTmplSummaryInfo& info) {
    return query("CDBConfigReaderInterfaceDAO::getTmplInfoByTmplID__WrapSql", {{"tmplId", tmplId}},
                 [&](structTmplSummaryInfo found) { info = std::move(found); },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows, Say::Warn, "Tmpl Info not found"}});
}

u32 getTCATemplateStylebyTemplID(u32 tmplId, int& style) { return readStyle(tmplId, style); }
u32 getTrendTemplateStylebyTemplID(u32 tmplId, int& style) { return readStyle(tmplId, style); }

u32 getTCATemplateNameIDbyTemplKey(const StTmplKey& key, u32& tmplId, std::string& name) {
    const u32 code = readTemplate("CDBConfigReaderInterfaceDAO::getTCATemplateNameIDbyTemplKey__WrapSql",
                                  {{"key", key}}, tmplId, name, {.failed = {rc::QueryFailed}, .empty = {rc::NoRows}});
    // Only a lookup without rows goes on to the network element. A failed query is returned at
    // once, so that it is not mistaken for a resource without its own template.
    if (code != rc::NoRows) return code;
    // The second stage has just two outcomes for the caller. A failed query there also becomes
    // NoStyle, and the log tells the difference.
    return getTCATemplateNameIDbyTemplKeyForNELevel(key, tmplId, name) == rc::Ok ? u32(rc::Ok) : u32(rc::NoStyle);
}

u32 getThresholdConfByIndiGrpID(u32 indiGrpId, std::list<structIndiThresholdConf>& indicators) {
    bool valid = true;
    const u32 code =
        query("CDBConfigReaderInterfaceDAO::getThresholdConfByIndiGrpID__WrapSql", {{"indiGrpId", indiGrpId}},
              [&](int indicatorId, int sequence, int crossings, bool high, double trigger, double clear, int level) {
                  // Once a level is outside 1 to 4, valid stays false and the remaining rows are
                  // skipped. If the third row has level 5, the thresholds of the first two rows
                  // stay in the list.
                  valid = valid && level >= 1 && level <= 4;
                  if (!valid) return;
                  // The caller's list decides which indicators are filled. A row for another
                  // indicator is logged and adds nothing.
                  const auto place = std::ranges::find(indicators, indicatorId, &structIndiThresholdConf::nIndicatorID);
                  if (place != indicators.end())
                      place->lstThreshold.push_back({sequence, crossings, high, trigger, clear, level});
                  else
                      LogProcess::Warn("TCA Conf info is redundancy. IndiID: " + std::to_string(indicatorId));
              },
              {.failed = {rc::QueryFailed}});
    // A wrong level overrides the code of the query, so the caller gets an error although the
    // statement itself ran.
    return valid ? code : u32(rc::QueryFailed);
}

u32 getActiveTCATable(std::string& table) {
    return query("CDBConfigReaderInterfaceDAO::getActiveTCATable__WrapSqlExt", {{"openEnd", OPEN_TABLE_END}},
                 [&](std::string name) { table = std::move(name); });
}

} // namespace CDBConfigReaderInterface
