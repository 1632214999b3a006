/*
 * Checks the queries for resource types: their members, roles, names, trees and scenarios. The
 * fixture fills the configuration tables with a small set of types around 500, and each test calls
 * the lookup functions and compares what they return. Lists are condensed into short strings, so
 * that order and content are checked together. Several checks reuse an output variable on purpose,
 * to show whether a call adds to it or leaves it alone.
 */
#include "common/result_codes.h"
#include "data_store/config/resource_trees.h"
#include "data_store/config/resource_types.h"
#include "dbgate/testing/installation.h"
#include <fstream>
#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::Pair;

namespace {

// Type 500 has members; 501 to 503 differ in their attribute, 509 is not described anywhere. All have the member 600.
class ResourceTypes : public testing::TestWithParam<Database> {
protected:
    ResourceTypes() {
        // Type 503 is a member of 500 twice, with the roles 2 and 3, and 504 has no members at
        // all.
        installation.run(R"(
            INSERT INTO TDT_RESOURCE_TYPE
              (PMS_RES_TYPE_ID, TYPE_NAME, RES_STYLE, MEMBER_ATTR, NE_LEVEL_TCA2, DEST_ACTIV, NATTR9) VALUES
              (500, 'Service', 7, 0, 1, 4, 9), (501, 'Tunnel', NULL, 1, NULL, NULL, 0),
              (502, 'Link', NULL, 5, NULL, NULL, 0), (503, 'Port', NULL, 0, NULL, NULL, 0),
              (504, 'Empty', 4, 0, NULL, NULL, 0), (600, 'Queue', NULL, 0, NULL, NULL, 0);
            INSERT INTO TDT_RES_TYPE_MEMBER VALUES (500, 501, 1, 0), (500, 502, 1, 1), (500, 503, 2, 0), (500, 503, 3, 0),
              (500, 509, 1, 0), (501, 600, 0, 0), (502, 600, 0, 0), (503, 600, 0, 0);
            INSERT INTO TDT_ROLE VALUES (1, 'Source'), (2, 'Sink');
            INSERT INTO TDT_INDICATOR_ROLE VALUES (500, 1, 1001);
            INSERT INTO TDT_RES_TYPE_MAP VALUES (500, 'Router', 12, -1), (500, 'IP-PTN', 12, 1))");
    }
    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, ResourceTypes, bothDatabases, databaseName);

// A plus marks a member that comes with members of its own: "501 502+ " means that only 502 has
// some.
std::string members(const StructResourceType& type) {
    std::string text;
    for (const StructResTypeMember& member : type.lstMember)
        text += std::to_string(member.ulResTypeID) + (member.lstSubMember.empty() ? " " : "+ ");
    return text;
}

std::string names(const std::list<StructTreeNodeInfo>& nodes) {
    std::string text;
    for (const StructTreeNodeInfo& node : nodes) text += node.strNodeName + " ";
    return text;
}

} // namespace

TEST_P(ResourceTypes, AreDescribedWithMembersAndRoles) {
    StructResourceType service;
    EXPECT_EQ(getResourceTypeInfoByResTypeID(500, service), rc::Ok);
    // 503 is listed once despite its two rows, and 509 is left out. 501 with the attribute 1 comes
    // without its member 600.
    EXPECT_EQ(members(service), "501 502+ 503+ ");
    EXPECT_EQ(service.lstMember.back().strName, "Port");
    EXPECT_EQ(service.lstRole.back().strRoleName, "Sink");
    // Inserted in the opposite order, so the order comes from the query.
    EXPECT_THAT(service.lstTDTName, ElementsAre("IP-PTN", "Router"));
    EXPECT_EQ(std::tie(service.strName, service.nAttr6, service.nAttr9, service.nGenerationPolicy,
                       service.nTmplSupportStyle, service.nIndiRoleSupported),
              std::make_tuple("Service", -1, 9, -1, 1, 1));
    StructResourceType ofOneRole;
    EXPECT_EQ(getResourceTypeInfoByResTypeID(500, ofOneRole, 2), rc::Ok);
    // Role 2 occurs in a single row, that of 503; the rows of 501 and 502 have role 1.
    EXPECT_EQ(members(ofOneRole), "503+ ");

    std::list<StructResourceType> filtered, all;
    EXPECT_EQ(getResourceTypeInfoByResTypeID(500, filtered, true), rc::Ok);
    // Filtering keeps the members of 503 alone, whose attribute is 0. Without it, 501 and 502 have
    // theirs too.
    EXPECT_EQ(members(filtered.front()), "501 502 503+ ");
    EXPECT_EQ(getResourceTypeInfoByResTypeID(500, all, false), rc::Ok);
    EXPECT_EQ(members(all.front()), "501+ 502+ 503+ ");

    StructResourceType other;
    // NoRows doesn't mean an empty result here: what was found is filled in, such as the name.
    EXPECT_EQ(getResourceTypeInfoByResTypeID(503, other), rc::NoRows); // no TDT name
    EXPECT_EQ(other.strName, "Port");
    EXPECT_EQ(getResourceTypeInfoByResTypeID(504, other), rc::NoRows); // its members are missing
    EXPECT_EQ(getResourceTypeInfoByResTypeID(999, other), rc::NoRows);
}

TEST_P(ResourceTypes, HaveNamesAndMembers) {
    std::map<int, std::string> typeNames;
    EXPECT_EQ(getResTypeNameByResType({999}, typeNames), rc::NoRows);
    // One known type is enough for Ok; the unknown 999 is just absent from the map.
    EXPECT_EQ(getResTypeNameByResType({500, 999, 100}, typeNames), rc::Ok);
    EXPECT_THAT(typeNames, ElementsAre(Pair(100, "Interface"), Pair(500, "Service")));
    int value = 0;
    EXPECT_EQ(getDestActivInfobyResTypeID(500, value), rc::Ok);
    EXPECT_EQ(getDestActivInfobyResTypeID(501, value), rc::NoRows);
    // DEST_ACTIV of 501 is NULL. The variable still has the 4 of type 500, so a call without a
    // result leaves it unchanged.
    EXPECT_EQ(value, 4);

    std::list<int> ids;
    EXPECT_EQ(getMemberResourceIDForNETmpl(500, ids), rc::Ok);
    EXPECT_EQ(getMemberResourceID(503, ids), rc::Ok);
    // The second call added 600 to the 502 of the first instead of replacing the list.
    EXPECT_THAT(ids, ElementsAre(502, 600));
    std::list<int> types{501, 502}, none;
    EXPECT_EQ(GetMemberTypeIDByResTypeLst(types, ids), rc::Ok);
    // 501 and 502 share the member 600, which must not be counted twice: three ids, not four.
    EXPECT_EQ(ids.size(), 3u);
    EXPECT_EQ(GetMemberTypeIDByResTypeLst(none, ids), rc::NoRows);
}

TEST_P(ResourceTypes, AreShownInTrees) {
    // SORT_NO puts Ports (2) before Services (3), against the order of their node ids.
    installation.run(R"(
        INSERT INTO TDT_RES_TREE
          (TREE_KIND, USER_ID, NODE_ID, PARENT_ID, NODE_NAME, PMS_RES_TYPE_ID, DOMAIN_ID, SORT_NO, BNODEFLAG2) VALUES
          (1, 0, 1, 0, 'All', 0, 0, 1, 0), (1, 0, 2, 1, 'Services', 500, 0, 3, 7), (1, 0, 3, 1, 'Ports', 503, 0, 2, 0),
          (2, 0, 1, 0, 'Filter', 0, 0, 0, 0), (3, 0, 1, 0, 'Domain5', 0, 5, 0, 0), (3, 0, 2, 0, 'Domain6', 0, 6, 0, 0),
          (3, 0, 3, 0, 'Domain9', 0, 9, 0, 0), (3, 4, 1, 0, 'Own', 500, 0, 0, 0))");
    const auto settings = installation.root / "etc/oss_cfg/pms/qzw/revadi/conf/pm_data_store.cfg";
    create_directories(settings.parent_path());
    auto shown = [&, change = 1min](const std::string& filter) mutable {
        std::ofstream(settings) << "PMS_RES_TYPE_FILTER = " << filter << "\n";
        // Gives the versions of the file distinct times, 1, 2 and 3 minutes ahead. Written in
        // quick succession, they might otherwise share one, and a reader that goes by the time
        // would miss a change.
        std::filesystem::last_write_time(settings, std::filesystem::file_time_type::clock::now() + change++);
        std::list<StructTreeNodeInfo> nodes;
        EXPECT_EQ(getResourceTree(nodes), rc::Ok);
        return nodes;
    };
    // The filter lists the types to show. 500 isn't in it, so Services is hidden, while the node
    // without a type stays.
    EXPECT_EQ(names(shown("3, 503,7")), "All Ports ");
    // With a semicolon the list isn't valid and is ignored as a whole; reading just the 503 would
    // hide Services.
    EXPECT_EQ(names(shown("503; 7")), "All Ports Services ");
    const StructTreeNodeInfo services = shown("").back();
    EXPECT_TRUE(services.bNodeFlag2 && services.bNELevelTCAInfo2 && !services.bNELevelTCAInfo1);
    EXPECT_EQ(services.nParentID, 1);

    std::list<StructTreeNodeInfo> nodes;
    EXPECT_EQ(getFilterResourceTree(nodes, QueryType(2)), rc::Ok);
    EXPECT_EQ(getFilterResourceTree(nodes, QueryType::FilterTree), rc::Ok);
    // The node appears once, although both calls were given the same list.
    EXPECT_EQ(names(nodes), "Filter ");

    // The 0 ends the array, so 6 is not read and Domain6 must not show up.
    const int domains[] = {9, 5, 0, 6};
    const auto topology = [&](int user, const int* of) {
        std::list<StructTreeNodeInfo> found;
        getResourceTreeForTopoView(user, found, of);
        return names(found);
    };
    EXPECT_EQ(topology(4, domains), "Own ");
    // User 5 has no nodes and gets those of user 0, whereas user 4 above sees just its own.
    EXPECT_EQ(topology(5, domains), "Domain5 Domain9 ");
    EXPECT_EQ(topology(0, domains), "Domain5 Domain9 ");
    EXPECT_EQ(topology(5, nullptr), "");
}

TEST_P(ResourceTypes, BelongToScenarios) {
    ASNCommon::AsnGetScenarioInfoResp response;
    // No scenarios at all is Ok with an empty list, not NoRows as in other lookups.
    EXPECT_EQ(getResDetailsByScenario(response), rc::Ok);
    EXPECT_TRUE(response.scenarioList.empty());
    installation.run("INSERT INTO TDT_SCENARIO_RES_TYPE VALUES ('b', 2), ('a', 1), ('b', 3)");
    EXPECT_EQ(getResDetailsByScenario(response), rc::Ok);
    // Three rows become two scenarios, as both rows of 'b' are merged into one entry with the
    // types 2 and 3.
    ASSERT_EQ(response.scenarioList.size(), 2u);
    EXPECT_EQ(response.scenarioList.front().scenarioName, "a");
    ASSERT_EQ(response.scenarioList.back().resTypeIdList.size(), 2u);
    EXPECT_EQ(response.scenarioList.back().resTypeIdList.back().resTypeID, 3);
}
