#include "data_store/config/resource_trees.h"
#include "data_store/config/resource_types.h"
#include "data_store/config/static_info.h"
#include "data_store/query.h"
#include "data_store/settings.h"
#include "pm_common/capabilities.h"
#include "pm_common/whole_number.h"
#include <optional>

using enum Say;

namespace {

using Ids = std::optional<std::set<int>>; // nullopt: all

struct Tree { // which tree, and which part of it
    enum Kind : int { DynamicDisplay = 1, Filter = 2, Topology = 3 } kind;
    int userId = 0;
    Ids domains = {}, resTypes = {};
};

u32 readTree(const Tree& tree, std::list<StructTreeNodeInfo>& nodes, const Answers& answers) {
    return query(
        "CDBStaticInfoInterfaceMgrDAO::getResourceTree__WrapSql_1",
        {{"treeKind", static_cast<int>(tree.kind)},
         {"nUserId", tree.userId},
         {"anyDomain", tree.domains ? 0 : 1},
         {"domains", tree.domains.value_or(std::set<int>())},
         {"anyType", tree.resTypes ? 0 : 1},
         {"resTypes", tree.resTypes.value_or(std::set<int>())}},
        [&](StructTreeNodeInfo node) { nodes.push_back(std::move(node)); }, answers);
}

Ids configuredResTypes() {
    CDBStaticInfoInterfaceMgr::initstaticDBMngr(); // reads the file again, because the operator may have changed it
    const std::string text = resTypeFilter();
    if (text.empty()) return {};
    std::set<int> ids;
    bool isList = true;
    forEachPiece(text, ",", [&](std::string_view piece) {
        const auto id = wholeNumber<u32>(piece);
        isList = isList && id;
        if (id) ids.insert(static_cast<int>(*id));
    });
    if (!isList) {
        LogProcess::Warn("PMS_RES_TYPE_FILTER is not a list of resource types and is ignored: " + text);
        return {};
    }
    LogProcess::Info("The REstype Filter Contains the below Res Type IDs " + text);
    return ids;
}

} // namespace

namespace CDBStaticInfoInterfaceMgr {

u32 getResourceTree(std::list<StructTreeNodeInfo>& nodes) {
    Tree tree{Tree::DynamicDisplay};
    tree.resTypes = configuredResTypes();
    const std::set<int> deployed = deployedResTypes("Resource left Tree");
    if (!deployed.empty()) {
        if (!tree.resTypes) tree.resTypes = deployed;
        std::erase_if(*tree.resTypes, [&](int id) { return !deployed.contains(id); });
    }
    const u32 code = readTree(tree, nodes, {.failed = {rc::StatementFailed, Error}, .empty = {rc::NoRows}});
    if (code == rc::Ok && !deployed.empty())
        CDeployedSvrFilterGeneralFactory<CDeployedSvrResTypeIDFilter>::getInstance()->getOneTreeByLeafNodes(nodes);
    return code;
}

u32 getFilterResourceTree(std::list<StructTreeNodeInfo>& nodes, QueryType type) {
    if (type != QueryType::FilterTree) return rc::Ok;
    return readTree({Tree::Filter}, nodes,
                    {.failed = {rc::StatementFailed, Error, "dao_oResult error"},
                     .empty = {rc::NoRows, Info, "No rows read from database"}});
}

u32 getResourceTreeForTopoView(int userId, std::list<StructTreeNodeInfo>& nodes, const int* domainIds) {
    const Answers answers{.failed = {rc::StatementFailed, Error, "Fail to get resource Tree for topo view."},
                          .empty = {rc::NoRows}};
    if (userId != 0) // the trees of user 0 are for all users
        if (const u32 code = readTree({Tree::Topology, userId}, nodes, answers); code != rc::NoRows) return code;
    std::set<int> domains;
    for (; domainIds && *domainIds != 0; ++domainIds) domains.insert(*domainIds);
    return readTree({.kind = Tree::Topology, .domains = domains}, nodes, answers);
}

u32 getResDetailsByScenario(ASNCommon::AsnGetScenarioInfoResp& response) {
    std::map<std::string, ASNCommon::AsnResourceTypeList> byScenario;
    const u32 code =
        query("CDBStaticInfoInterfaceMgrDAO::getResDetailsByScenario__WrapSql", dao::no_param,
              [&](std::string scenario, u32 resTypeId) { byScenario[scenario].emplace_back().resTypeID = resTypeId; },
              {.failed = {rc::StatementFailed, Error, "Fail to get resDetails by Scenario."}});
    for (auto& [scenario, types] : byScenario) {
        auto& tree = response.scenarioList.emplace_back();
        tree.scenarioName = scenario;
        tree.resTypeIdList = std::move(types);
    }
    return code;
}

} // namespace CDBStaticInfoInterfaceMgr
