#include "collect_core/library.h"
#include "dbgate/testing/installation.h"
#include "tracelog/log_capture.h"
#include "zarvo_taskmgr/task.h"
#include <gtest/gtest.h>

TEST(Library, StartsIfItsTaskManagersExist) {
    const TestInstallation installation;
    LogCapture log;
    EXPECT_EQ(InitCollectorLib(0, 111), rc::NoTaskManager);
    EXPECT_TRUE(log.has("the OPERATION_HANDLER_TASK_MGR is exited/not registered."));
    ZarvoCreateGnlTaskmgrFromDesc({{111, 1}});
    EXPECT_EQ(InitCollectorLib(0, 111), rc::NoTaskManager);
    EXPECT_TRUE(log.has("the DATA_COLLECTION_TASK_MGR has exited/not registered."));
    ZarvoCreateGnlTaskmgrFromDesc({{112, 1}});
    EXPECT_EQ(InitCollectorLib(0, 111), rc::Ok);
    ZarvoAppMgr::Destroy();
    EXPECT_EQ(InitCollectorLib(0, 111), rc::Ok); // only the first call checks them
    finalizeCollectorLib();
    EXPECT_FALSE(collectorLib().isInitialised());
    finalizeCollectorLib();
}

class Registration : public testing::TestWithParam<Database> {};
INSTANTIATE_TEST_SUITE_P(Databases, Registration, bothDatabases, databaseName);

TEST_P(Registration, ACollectorIsRegisteredOnce) {
    const TestInstallation installation(GetParam());
    for (const int handle : {15, 15, 16}) EXPECT_EQ(insertCollectorInfoToDB(3011, handle, "SNMPCollector"), rc::Ok);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTOR"), "2");
    installation.run("DROP TABLE PMS_COLLECTOR");
    EXPECT_EQ(insertCollectorInfoToDB(3011, 15, "SNMPCollector"), rc::InsertFailed);
}
