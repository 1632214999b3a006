#include "dbgate/dbgate.h"
#include "dbgate/testing/installation.h"

#include <chrono>

namespace {
class SessionTest : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;
};
INSTANTIATE_TEST_SUITE_P(Databases, SessionTest, bothDatabases, databaseName);

TEST_P(SessionTest, seed) {
    EXPECT_EQ(installation.value("SELECT RES_ID FROM {PMSDBName}.PMS_RESOURCE"), "NE=12,PORT=1");
    EXPECT_EQ(installation.value("SELECT count(*) FROM PMDataDB.TCA_ALARM_20000"), "0");
    EXPECT_EQ(installation.value("SELECT count(*) FROM PMS_SV_100_MONINST"), "0");
}
TEST_P(SessionTest, seed2) {
    EXPECT_EQ(installation.value("SELECT RES_ID FROM {PMSDBName}.PMS_RESOURCE"), "NE=12,PORT=1");
}
} // namespace
