/*
 * Checks the result codes of the queries on the static configuration, on each of two databases.
 * One function calls the queries in turn and is run three times: with the tables renamed away, for
 * rows that exist, and for IDs that do not. For each call it holds the code expected in each of
 * these cases, so callers can rely on telling a missing row from a failed statement. The contents
 * of the answers are not checked here. The test first adds the rows that the known case needs.
 */
#include "common/result_codes.h"
#include "data_store/config/device_support.h"
#include "data_store/config/device_types.h"
#include "data_store/config/indicator_groups.h"
#include "data_store/config/indicators.h"
#include "data_store/config/resource_trees.h"
#include "data_store/config/resource_types.h"
#include "data_store/config/templates.h"
#include "dbgate/testing/installation.h"
#include <source_location>

namespace {

// Converts to a reference to whatever type a parameter has, so no variable is needed for each
// result. The object is static, one for each type, so the reference stays valid during the call.
// Two parameters of the same type in one call would share it.
const struct { // receives results that are not checked
    template <class T> operator T&() const {
        static T answer;
        // Emptied on each use, so nothing from an earlier query is left in it.
        return answer = T();
    }
} out;

// The values serve as indexes into the expected codes in askEverything(), so the order must match
// there.
enum class Asked { OfKnown, OfUnknown, WithoutTables };

// Checks the result code of each query on the static configuration: for existing rows, for missing rows, and for failed
// statements.
void askEverything(Asked when) {
    using namespace CDBStaticInfoInterfaceMgr;
    dao::CSqlSession session;
    // Adding 5000 turns known IDs into unknown ones, for example 1001 into 6001 and 100 into 5100.
    // Without tables the known IDs are used, so a failure can come only from the tables and not
    // from the ID.
    const u32 n = when == Asked::OfUnknown ? 5000 : 0;
    // The defaults fit most queries. A call names its own codes where it reports a missing row or
    // a failure differently. The default argument for the place is evaluated where is() is called,
    // so a failed check names the line of that query.
    const auto is = [&](u32 code, u32 unknown = rc::NoRows, u32 failed = rc::StatementFailed,
                        const std::source_location& line = std::source_location::current()) {
        const u32 expected[] = {rc::Ok, unknown, failed};
        EXPECT_EQ(code, expected[int(when)]) << "in line " << line.line() << ", case " << int(when);
    };

    std::list<u32> indicators{1001 + n}, groups{7 + n};
    is(getIndiInfoByIndiID(1001 + n, out));
    is(getIndiInfoByIndiIDList(indicators, out));
    is(getIndiListByIndiGroupID(7 + n, out, 1));
    is(getIndiListByIndiGroupIDs(7 + n, out, 6, 1, 100, EnCollectorType::Snmp));
    is(getIndiListByResTypeID(100 + n, out));
    is(getIndiListByResTypeID(100 + n, out, true));
    is(fillIndiInfo(100 + n, 4, out));

    is(getIndiGroupInfoByIndiGroupID(7 + n, out));
    is(getIndiGroupInfoByIndiGroupIDList(groups, out));
    is(getIndiGroupInfoListByResTypeID(100 + n, out));
    // Role 4 has a row for type 100 because the test inserts one.
    is(getIndiGroupInfoListByResTypeID_RoleID(100 + n, 4, out));
    is(getIndiGroupIDListByResTypeID(100 + n, out));
    is(getProtocolList4IndicatorGroup({int(7 + n)}, out));

    // The device ID stays 12 in each case. The type carries the offset, and 5100 still fits in 16
    // bits.
    const structDeviceInfo device{.ulDevId = 12, .usDevTypeID = u16(100 + n)};
    const _stDevVersion version{.usDevTypeID = u16(100 + n)};
    // This indicator ID stays a known one, so the device type alone makes the query fail to find
    // anything.
    std::list<_StRTPIndiInfo> wanted{{.ulRtpIndiID = 1001}};
    _stPMCollectionResource port;
    // Matches the formula row that the test inserts for main type 6 and device type 100.
    port.nMainType = 6;
    // The resource type stays 100. A device type without indicators is reported with a code of its
    // own, not as missing rows.
    is(getIndiInfoForResource(100, device, out, 1), rc::NothingSupported, rc::QueryFailed);
    is(getDeviceSupportedIndicator(wanted, device), rc::NoRows, rc::QueryFailed);
    is(getPtnIndiInfoListByIndiIdList(indicators, out, 1), rc::NoRows, rc::QueryFailed);
    is(getResouceEnableFormula(version, port), rc::NoRows, rc::QueryFailed);
    // An unknown group is no error for this query, so it gives Ok with or without a match. The
    // same holds for the next one.
    is(isSupportCurrentDataQuery(12, groups, out, session), rc::Ok, rc::QueryFailed);
    is(getIndiGroupListByDevTypeAndDevDetailVersion(u16(100 + n), "", out, session), rc::Ok, rc::QueryFailed);

    // The two calls of getTDTNameList() differ just in the type of the map. Passing out would be
    // ambiguous, since it converts to either.
    std::map<u32, std::list<std::string>> names;
    std::map<u32, oStDevTDTInfo> byDeviceType;
    is(getTDTNameListByResTypeID(100 + n, out));
    // A query that reads a whole table has no ID that could be unknown, so it expects Ok in the
    // second case too.
    is(getTDTNameList(names), rc::Ok);
    is(getTDTNameList(byDeviceType), rc::Ok);
    is(getTDTResTypeByResTypeID(100 + n, out));
    is(getTechDevTeamNameByResType(100 + n, out));
    is(getMxuSupportedTDTList(out), rc::Ok);
    is(getSupportedDevTypesByTDTList({n ? "Other" : "Router"}, out), rc::NoRows, rc::QueryFailed);
    // Here 0 is the known value and 5000 the unknown one.
    is(getInstanceMap(out, int(n)));
    is(getDeviceMappingInfo(100 + n, out));

    std::map<int, std::string> typeNames;
    // As with the maps above, the type of the variable selects the overload: a single resource
    // type or a list.
    StructResourceType type;
    std::list<StructResourceType> types;
    std::list<int> typeIds{int(100 + n)};
    // This query and the next report NoRows even if the statement fails, so their callers cannot
    // tell the two cases apart.
    is(getResTypeNameByResType(typeIds, typeNames), rc::NoRows, rc::NoRows);
    is(getDestActivInfobyResTypeID(100 + n, out), rc::NoRows, rc::NoRows);
    is(getResourceTypeInfoByResTypeID(100 + n, type));
    is(getResourceTypeInfoByResTypeID(100 + n, types, true));
    is(getMemberResourceID(100 + n, out));
    is(getMemberResourceIDForNETmpl(100 + n, out));
    is(GetMemberTypeIDByResTypeLst(typeIds, out));

    is(getResourceTree(out), rc::Ok);
    is(getFilterResourceTree(out, QueryType::FilterTree), rc::Ok);
    // The test inserts a tree for user 4, so 4 is known and 5004 is not.
    is(getResourceTreeForTopoView(int(4 + n), out, nullptr));
    is(getResDetailsByScenario(out), rc::Ok);

    // A type without a style has its own code. The next query, on default templates, gives Ok even
    // for an unknown type.
    is(getTemplateResStylefromDB(session, int(100 + n), out), rc::NoResourceStyle, rc::QueryFailed);
    is(getDefaultTmplSupportStyle(int(100 + n), out, session), rc::Ok);
    is(getTestPathTypebyResTypeID(int(100 + n), out, session), rc::NoRows, rc::QueryFailed);
    // The name exists in both cases. It is the resource type that does not fit in the unknown one,
    // so the template must be looked up by both.
    is(getTemplateInfoByTmplName(session, "Interface traffic", int(100 + n), out, 0, out), rc::UnknownTemplate,
       rc::QueryFailed);
    is(getCollectorList(out), rc::Ok);
    is(getAttrValueByAttrName({1}, 100 + n, "RES_NAME", out));
    is(getLogicResAggregatorInfo(out, session), rc::Ok);
    is(getLogicResAggregatorInfoForTmplID(out, int(1 + n), session));
}

class StaticConfiguration : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, StaticConfiguration, bothDatabases, databaseName);

} // namespace

TEST_P(StaticConfiguration, DistinguishesMissingRowsFromFailures) {
    // Gives the queries the rows that they need for Ok in the known case, among them a role, a
    // formula, a device type mapping, a member type, three kinds of trees, an attribute and an
    // aggregation rule.
    installation.run(R"(
        INSERT INTO TDT_INDICATOR_ROLE VALUES (100, 4, 1001);
        INSERT INTO TDT_RES_ENABLE_FORMULA (MAIN_TYPE_ID, SUB_TYPE_ID, DEV_TYPE_ID, FORMULA) VALUES (6, -1, 100, '1');
        INSERT INTO TDT_DEVICE_TYPE_MAPPING VALUES (100, 101, '');
        INSERT INTO TDT_RES_TYPE_MEMBER VALUES (100, 200, 0, 1);
        INSERT INTO TDT_RESOURCE_TYPE (PMS_RES_TYPE_ID, TYPE_NAME) VALUES (200, 'Queue');
        UPDATE TDT_RESOURCE_TYPE SET RES_STYLE = 4, DEST_ACTIV = 1, TEST_PATH_TYPE = 1 WHERE PMS_RES_TYPE_ID = 100;
        INSERT INTO TDT_RES_TREE (TREE_KIND, USER_ID, NODE_ID, PARENT_ID, NODE_NAME) VALUES
          (1, 0, 1, 0, 'A'), (2, 0, 1, 0, 'B'), (3, 4, 1, 0, 'C');
        INSERT INTO TDT_RES_ATTR (PMS_RES_TYPE_ID, ATTR_NAME, ATTR_ID) VALUES (100, 'RES_NAME', 1);
        INSERT INTO TDT_AGG_RULE VALUES (1, 1, 1001, 'SUM');
        INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, MONITOR_TMPL_ID,
            SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE)
          VALUES ('NE=12', 7, 15, 0, 12, 1, 1, 1, '2024-01-01 00:00:00', '2037-01-01 00:00:00', 3011, 0))");
    // Renaming makes statements fail without losing the rows, and a second call with the prefixes
    // swapped brings them back. The list must contain each table that a query expected to fail
    // depends on. If one is left out, its queries still give Ok.
    const auto rename = [&](const std::string& from, const std::string& to) {
        for (const std::string table : {"PMS_COLLECTION",
                                        "PMS_COLLECTOR",
                                        "PMS_MONITOR_INSTANCE",
                                        "PMS_MONITOR_TEMPLATE",
                                        "TDT_AGG_RULE",
                                        "TDT_DEVICE_TYPE",
                                        "TDT_DEVICE_TYPE_INDICATOR",
                                        "TDT_DEVICE_TYPE_MAPPING",
                                        "TDT_DEVICE_TYPE_PROTOCOL",
                                        "TDT_INDICATOR",
                                        "TDT_INDICATOR_GROUP",
                                        "TDT_INDICATOR_ROLE",
                                        "TDT_RESOURCE_TYPE",
                                        "TDT_RES_ATTR",
                                        "TDT_RES_ENABLE_FORMULA",
                                        "TDT_RES_TREE",
                                        "TDT_RES_TYPE_MAP",
                                        "TDT_RES_TYPE_MEMBER",
                                        "TDT_ROLE",
                                        "TDT_SCENARIO_RES_TYPE"})
            installation.run("ALTER TABLE " + from + table + " RENAME TO " + to + table);
    };
    rename("", "AWAY_");
    // Comes before the other cases, so no result that was read successfully in this test can hide
    // a missing table.
    askEverything(Asked::WithoutTables);
    rename("AWAY_", "");
    askEverything(Asked::OfKnown); // failures are not cached
    // Runs with the tables in place, so a wrong code here concerns the IDs and not the tables.
    askEverything(Asked::OfUnknown);
}
