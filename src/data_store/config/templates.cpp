#include "data_store/config/templates.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "data_store/query.h"
#include "frame_support/Names.h"
#include <algorithm>

using enum Say;

namespace CDBStaticInfoInterfaceMgr {
namespace {

const Outcome databaseFailed{rc::Ok, Error, "DB Operation Failed. Reason "};

struct RuleRow { // an indicator of an aggregated resource or of a template
    int AGG_GROUP = 0;
    u32 INDICATOR_ID = 0, VALUE_TYPE = 0, ATTR = 0;
    u16 DECIMALS = 0;
    std::string INDICATOR_NAME, COLUMN_NAME, AGG_FORMULA;
    // for resources
    std::string RES_ID, RES_NAME;
    u32 MONITOR_TMPL_ID = 0;
    int MONITOR_INST_ID = 0, PMS_RES_TYPE_ID = 0, GRANULARITY = 0, INDICATOR_GRP_ID = 0;
    refl::CDateTime START_TIME = MIN_VARDBDATE, END_TIME = MAX_VARDBDATE;

    _stLogicResDataAggregator aggregator() const {
        return {RES_ID,
                RES_NAME,
                MONITOR_TMPL_ID,
                GRANULARITY,
                PMS_RES_TYPE_ID,
                AGG_GROUP,
                INDICATOR_GRP_ID,
                START_TIME,
                END_TIME,
                {},
                {},
                {}};
    }
};

bool isSameRule(const _stLogicResDataAggregator& a, const _stLogicResDataAggregator& b) {
    const auto key = [](const _stLogicResDataAggregator& rule) {
        return std::tie(rule.strResID, rule.strResName, rule.ulTmplID, rule.nGranularity, rule.nAggGroup,
                        rule.nIndiGroupID, rule.varStartTime, rule.varEndTime);
    };
    return key(a) == key(b);
}

// Adds the indicator to its rule, or creates the rule.
void addIndicator(std::list<_stLogicResDataAggregator>& rules, const RuleRow& row) {
    _stLogicResDataAggregator fresh = row.aggregator();
    auto rule = std::ranges::find_if(rules, [&](const auto& known) { return isSameRule(known, fresh); });
    if (rule == rules.end()) rule = rules.insert(rule, std::move(fresh));
    rule->lstIndiFormula.push_back({.indicatorId = row.INDICATOR_ID,
                                    .columnName = row.COLUMN_NAME,
                                    .valueType = row.VALUE_TYPE,
                                    .precision = row.DECIMALS,
                                    .extraText = row.INDICATOR_NAME,
                                    .extraValue = row.ATTR});
    rule->lstAggFormula.push_back({row.INDICATOR_ID, row.AGG_FORMULA, row.VALUE_TYPE});
}

} // namespace

u32 getTemplateResStylefromDB(dao::CSqlSession& session, int resTypeId, EnPerfResStyle& style) {
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getTemplateResStylefromDB__WrapSql",
                 {{"nResTypeID", resTypeId}}, [&](EnPerfResStyle found) { style = found; },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoResourceStyle}});
}

u32 getDefaultTmplSupportStyle(int resTypeId, int& style, dao::CSqlSession& session) {
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getDefaultTmplSupportStyle__WrapSql",
                 {{"nResTypeID", resTypeId}}, [&](int found) { style = found; },
                 {.failed = {rc::StatementFailed, Error, "Fail to get default template support style."}});
}

u32 getTestPathTypebyResTypeID(int resTypeId, int& testPathType, dao::CSqlSession& session) {
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getTestPathTypebyResTypeID__WrapSql",
                 {{"nResTypeID", resTypeId}}, [&](int found) { testPathType = found; },
                 {.failed = {rc::QueryFailed}, .empty = {rc::NoRows}});
}

void getGenerationPolicy(dao::CSqlSession& session, std::map<u32, int>& policies) {
    query(session, "CDBStaticInfoInterfaceMgrDAO::getGenerationPolicy__WrapSql", dao::no_param,
          [&](u32 resTypeId, int policy) { policies.try_emplace(resTypeId, policy); },
          {.empty = {rc::NoRows, Warn, "Failed to get the generation Policy from the DB"}});
}

u32 getTemplateInfoByTmplName(dao::CSqlSession& session, const std::string& name, int resTypeId, int& templateId,
                              int templateType, int& period) {
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getTemplateInfoByTmplName__WrapSql",
                 {{"nResTypeId", resTypeId}, {"nTmplType", templateType}, {"strTemplateName", name}},
                 [&](int id, int minutes) {
                     templateId = id;
                     period = minutes;
                 },
                 {.failed = {rc::QueryFailed},
                  .empty = {rc::UnknownTemplate, Info,
                            "There is no such template name Func:getTemplateInfoByTmplName , Template Name: " + name}});
}

u32 getCollectorList(std::list<int>& collectorIds) {
    return query("CDBStaticInfoInterfaceMgrDAO::getCollectorList__WrapSql", dao::no_param,
                 [&](int id) { collectorIds.push_back(id); },
                 {.failed = {rc::StatementFailed, Error, "Fail to get Collector List."}});
}

int getAttrID(const std::string& oid, const std::list<std::string>& candidates) {
    int id = -1;
    query("CDBStaticInfoInterfaceMgrDAO::getAttrID__WrapSql", {{"strOID", oid}, {"candidates", candidates}},
          [&](int found) { id = found; });
    return id;
}

u32 getAttrValueByAttrName(const std::list<long>& logicIds, long resTypeId, const std::string& attrName,
                           std::map<int, std::string>& values) {
    dao::CSqlSession session;
    std::string table;
    if (const u32 code = query(session, "CDBStaticInfoInterfaceMgrDAO::getAttrValueByAttrName__WrapSql",
                               {{"nPMSResTypeID", resTypeId}, {"strAttrName", attrName}},
                               [&](std::string name) { table = FrameUtil::CombineDbNameObject("PMSDB", name); },
                               {.failed = {rc::Ok, Error},
                                .empty = {rc::NoRows, Error, "Cannot find the attr table in getAttrValueByAttrName"}}))
        return code;
    if (logicIds.empty()) return rc::Ok;
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getAttrValueByAttrName__JoinSql",
                 {{"strAttTableChecked", table}, {"strAttrNameChecked", attrName}, {"logicIds", logicIds}},
                 [&](int id, std::string value) { values.try_emplace(id, std::move(value)); },
                 {.failed = {rc::QueryFailed, Error}});
}

u32 getLogicResAggregatorInfo(AggregatorMap& aggregators, dao::CSqlSession& session) {
    const u32 code = query(session, "CDBStaticInfoInterfaceMgrDAO::getLogicResAggregatorInfo__WrapSql",
                           {{"always", MIN_VARDBDATE}, {"never", MAX_VARDBDATE}},
                           [&](RuleRow row) {
                               addIndicator(aggregators[{row.RES_ID, row.MONITOR_TMPL_ID, row.GRANULARITY,
                                                         row.MONITOR_INST_ID, row.PMS_RES_TYPE_ID}],
                                            row);
                           },
                           {.failed = databaseFailed});
    return code != rc::Ok ? code : getMemLogicIDInfoForAggregator(aggregators, session);
}

u32 getMemLogicIDInfoForAggregator(AggregatorMap& aggregators, dao::CSqlSession& session) {
    std::map<int, std::list<long>> members;
    for (const auto& [key, rules] : aggregators) members[key.nParentInstID];
    const auto instances = std::views::keys(members);
    if (const u32 code = query(session, "CDBStaticInfoInterfaceMgrDAO::getMemLogicIDInfoForAggregator__WrapSql",
                               {{"instances", std::vector<int>(instances.begin(), instances.end())}},
                               [&](int instance, long logicId) { members[instance].push_back(logicId); },
                               {.failed = databaseFailed}))
        return code;
    for (auto& [key, rules] : aggregators)
        for (_stLogicResDataAggregator& rule : rules) rule.lstMemberLogicID = members[key.nParentInstID];
    return rc::Ok;
}

u32 getLogicResAggregatorInfoForTmplID(std::list<_stLogicResDataAggregator>& aggregators, int templateId,
                                       dao::CSqlSession& session) {
    std::list<_stLogicResDataAggregator> found;
    const u32 code = query(session, "CDBStaticInfoInterfaceMgrDAO::getLogicResAggregatorInfoForTmplID__WrapSql",
                           {{"nTmplID", templateId}}, [&](RuleRow row) { addIndicator(found, row); },
                           {.failed = databaseFailed, .empty = {rc::NoRows}});
    aggregators.splice(aggregators.end(), found);
    return code;
}

} // namespace CDBStaticInfoInterfaceMgr
