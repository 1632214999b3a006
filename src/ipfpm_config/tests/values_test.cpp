// The objects that the database defines for a device, and the values that a request sets.
#include "common/result_codes.h"
#include "ipfpm_config/mib/base_config_values.h"
#include "ipfpm_config/mib/db_interface.h"

#include "dbgate/testing/installation.h"

#include <gmock/gmock.h>

using testing::ElementsAre;

namespace {

// Runs each test once for every database in bothDatabases, since the installation is created with
// the test's parameter.
class MibTables : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};

    // "SORT:TABLE ..." of the groups, "*" for several rows.
    static std::string chosen(const std::string& version, int role = 1, int scene = 0) {
        // Asks for device type 100 and operation type 1, like the rows that the test inserts. The
        // table ID is read from the group's first object, so a group without objects shows "-".
        // Every entry ends with a space, which the expected texts contain too.
        MibGroups groups;
        EXPECT_EQ(CIPFPMDBInterface::GetBaseConfParamByRoleAndAction(groups, {100, version, role, 1, scene}), 0u);
        std::string text;
        for (const stMibParamGroup& group : groups)
            text += std::to_string(group.PduSortNum) + ":" +
                    (group.Params.empty() ? "-" : std::to_string(group.Params.front().MibTableID)) +
                    (group.IsMultiMibTable ? "* " : " ");
        return text;
    }
};
INSTANTIATE_TEST_SUITE_P(Databases, MibTables, bothDatabases, databaseName);

// The objects of a group as "KEY=VALUE ...".
std::vector<std::string> textOf(const MibGroups& groups) {
    std::vector<std::string> texts;
    for (const stMibParamGroup& group : groups) {
        std::string& text = texts.emplace_back(std::to_string(group.PduSortNum) + ":");
        for (const stMibParam& param : group.Params) text += " " + param.AttrKey + "=" + param.DefaultValue;
    }
    return texts;
}

// Only the fields that matter for filling in values are set. The flag says whether the object may
// take several values from one request, one for each row.
stMibParam index(const char* key, bool isMulti = false) {
    return {.OID = "1.3", .AttrKey = key, .AttrRole = kIndex, .IsMultiSetOID = isMulti};
}
stMibParam column(const char* key, bool isMulti = false) {
    return {.OID = "1.3", .AttrKey = key, .AttrRole = 1, .IsMultiSetOID = isMulti};
}
// Has a default value and is never part of a request, so the cases show that the default survives.
const stMibParam kRow{.OID = "1.3", .DefaultValue = "4", .AttrKey = "Row", .AttrRole = kRowStatus};

} // namespace

TEST_P(MibTables, AreChosenByVersionAndPriority) {
    // The rows overlap on purpose: version 2.1.3 matches both patterns with sort number 1, and
    // 2.1.4 matches the third row as well. Table 13 gets no objects, and the objects of table 11
    // are inserted with the higher AttrID first.
    installation.run(R"(
        INSERT INTO TDT_IPFPM_BASE_CONFIG_ADAPT (DEV_TYPE_ID, ROLE, OPERATION_TYPE, SCENE, OS_VERSION, MIB_TABLE_ID,
                                                 PDU_SORT_NUM, ADAPT_PRIORITY, IS_MULTI_MIB_TABLE) VALUES
            (100, 1, 1, -1, '2[.].*',            10, 1, 1, 0), (100, 1, 1, -1, '2[.]1[.].*', 11, 1, 5, 0),
            (100, 1, 1, -1, 'Section=2.1.4,2.9', 12, 2, 1, 1), (100, 1, 1,  3, '.*',         13, 3, 1, 0),
            (100, 2, 1, -1, '.*',                10, 1, 1, 0), (100, 2, 1, -1, '3[.].*',     -1, 2, 1, 0);
        INSERT INTO TDT_IPFPM_SLA_PARAM (MibTableID, AttrID, VbOrderNum, OID, DataType) VALUES
            (10, 1, 1, '1.3.1', 2), (11, 9, 1, '1.3.9', 2), (11, 7, 2, '1.3.7', 2), (12, 1, 1, '1.3.1', 2);
    )");
    EXPECT_EQ(chosen("2.0.1"), "1:10 ");
    // Tables 10 and 11 both match with sort number 1; the one with priority 5 wins over the one
    // with priority 1.
    EXPECT_EQ(chosen("2.1.3"), "1:11 ");
    EXPECT_EQ(chosen("2.1.4"), "1:11 2:12* ");
    // Rows with scene -1 also apply to scene 3, so the row made for that scene is added to them
    // and doesn't replace them.
    EXPECT_EQ(chosen("2.0.1", 1, 3), "1:10 3:- ") << "a table without objects";
    EXPECT_EQ(chosen("2.0.1", 2), "1:10 ");
    // The row '.*' matches 3.0.1 too, but the table ID -1 in the other matching row empties the
    // whole result, not just its own sort number.
    EXPECT_EQ(chosen("3.0.1", 2), "") << "nothing for this version";

    MibGroups groups;
    CIPFPMDBInterface::GetBaseConfParamByRoleAndAction(groups, {100, "2.1.3", 1, 1, 0});
    // The objects are ordered by AttrID: 7 comes before 9, although 9 was inserted first and has
    // the lower VbOrderNum.
    EXPECT_EQ(groups[0].Params[0].AttrID, 7u);
    EXPECT_EQ(groups[0].Params[0].VbOrderNum, 2u);

    // Makes the query for the objects fail while the table of the groups still exists. The group
    // from the call before must stay as it was.
    installation.run("DROP TABLE TDT_IPFPM_SLA_PARAM");
    EXPECT_EQ(CIPFPMDBInterface::GetBaseConfParamByRoleAndAction(groups, {100, "2.1.3", 1, 1, 0}), rc::StatementFailed);
    EXPECT_EQ(groups.size(), 1u) << "unchanged";
}

TEST(MibValues, ComeFromTheRequest) {
    const TestInstallation installation;
    using Params = std::vector<stIPFPMParamItem>;
    // For a code other than 0, `filled` is empty, because the loop clears the groups before it
    // compares them.
    struct Case {
        const char* what;
        std::vector<stMibParam> table;
        Params request;
        u32 code;
        std::vector<std::string> filled;
    };
    // In the case with several rows, Id has three values, so one group becomes three, numbered 1
    // to 3. A has only two values, and the third row falls back to the first one, x, not to the
    // latest, y. B is no multiple object, and its value is repeated in each row. In the last case,
    // one empty index fails the whole request, although the first row is valid.
    const Case cases[] = {
        {"columns without a value are skipped",
         {index("Id"), kRow, column("A"), column("B")},
         {{"Id", "5"}, {"B", "7"}},
         0,
         {"1: Id=5 Row=4 B=7"}},
        {"no index", {index("Id"), kRow}, {}, 1, {}},
        {"index -1", {index("Id"), kRow}, {{"Id", "-1"}}, 1, {}},
        {"index of other characters", {index("Id"), kRow}, {{"Id", "5 OR"}}, 1, {}},
        {"without its optional index a table is not written, whatever else is missing",
         {index("Id"), index("zxIpfpmMcpAuthKeyId"), kRow},
         {},
         0,
         {"1:"}},
        {"interface without an index",
         {index("Id"), column("zxIpfpmDcpTlpIfIndex")},
         {{"Id", "5"}, {"zxIpfpmDcpTlpIfIndex", "NA"}},
         rc::NoInterfaceIndex,
         {}},
        {"a row for each value",
         {index("Id", true), column("A", true), column("B")},
         {{"Id", "1"}, {"A", "x"}, {"B", "b"}, {"Id", "2"}, {"A", "y"}, {"Id", "3"}},
         0,
         {"1: Id=1 A=x B=b", "2: Id=2 A=y B=b", "3: Id=3 A=x B=b"}},
        {"a later row without an index", {index("Id", true)}, {{"Id", "1"}, {"Id", ""}}, 1, {}},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        // The function changes the groups in place, so each case works on a copy of its table.
        MibGroups groups = {{.Params = test.table, .IsMultiMibTable = true}};
        EXPECT_EQ(ReplaceBaseMibParam(100, {.paramList = test.request}, groups), test.code);
        // After a failure the content of the groups is not part of what is tested, only the code.
        if (test.code != 0) groups.clear();
        EXPECT_EQ(textOf(groups), test.filled);
    }
}
