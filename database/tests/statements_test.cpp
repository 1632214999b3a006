// Prepares every statement of all libraries against the schema, on both databases. pm_sql() adds the statements of new
// libraries to this program.
#include "dbgate/statements.h"
#include "dbgate/testing/installation.h"

namespace {

class StatementsTest : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;
};
INSTANTIATE_TEST_SUITE_P(Databases, StatementsTest, bothDatabases, databaseName);

TEST_P(StatementsTest, matchTheSchema) {
    // Tables that are created at run time, with the names in the examples of the statement files.
    installation.run(R"(
        CREATE TABLE PMDataDB.PMS_7_15_R_20000 (
          LOGIC_ID BIGINT NOT NULL, NET_ID BIGINT NOT NULL, COLLECT_TIME TIMESTAMP NOT NULL, NE_COLLECT_TIME TIMESTAMP,
          MEND_REASON INTEGER NOT NULL DEFAULT 0, I1001 NUMERIC, I1002 NUMERIC, PRIMARY KEY (LOGIC_ID, COLLECT_TIME));
        CREATE TABLE PMS_100_KPI_DATA (
          LOGIC_ID BIGINT NOT NULL, MONITOR_TMPL_ID BIGINT NOT NULL, COLLECT_TIME TIMESTAMP NOT NULL,
          I1001 numeric(23,0) null, I1002 float null, UNIQUE (LOGIC_ID, MONITOR_TMPL_ID)))");

    // Some statements need tables that others create, so this repeats as long as any more succeed.
    std::vector<std::string> refused = dao::StatementCheck::ids();
    std::map<std::string, std::string> reasons;
    for (std::size_t before = refused.size() + 1; refused.size() < before;) {
        before = refused.size();
        std::erase_if(refused, [&](const std::string& id) {
            const auto status = dao::StatementCheck::prepare(session, id);
            reasons[id] = status.GetErrText();
            return status.GetErrCode() == 0 || status.GetDBMSErrCode() == dao::CExecStatus::AlreadyExists;
        });
    }
    for (const auto& id : refused) ADD_FAILURE() << id << ": " << reasons[id];
}

} // namespace
