#include "common/result_codes.h"
#include "data_store/config/static_info.h"
#include "dbgate/testing/installation.h"
#include "pm_common/settings.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task_creator.h"
#include <fstream>
#include <future>
#include <gmock/gmock.h>

using testing::Contains;

class StaticInfo : public testing::TestWithParam<Database> {
protected:
    TestInstallation installation{GetParam()};
    dao::CSqlSession session;
};
INSTANTIATE_TEST_SUITE_P(Databases, StaticInfo, bothDatabases, databaseName);

TEST_P(StaticInfo, UpdatesIndexesAndStatistics) {
    EXPECT_EQ(ExecuteUpdateIndex(session), rc::Ok);
    installation.run("ALTER TABLE PMS_INSTANCE_MEMBER RENAME TO AWAY");
    EXPECT_EQ(ExecuteUpdateIndex(session), rc::IndexFailed);

    std::list<std::string> indexes;
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getTableIndexes("PMS_COLLECTION", "PMSDB", session, indexes), rc::Ok);
    EXPECT_THAT(indexes, Contains("PMS_COLLECTION_NE"));
    EXPECT_EQ(CDBStaticInfoInterfaceMgr::getTableIndexes("", "PMSDB", session, indexes), rc::Failed);
    EXPECT_EQ(ExecuteUpdateStatistic("PMS_COLLECTION", session, "PMSDB", ""), rc::Ok);
}

TEST(StaticInfoFiles, TheLibrarysOwnSettingsTakePrecedence) {
    const TestInstallation installation;
    const auto write = [&](const std::string& file, const std::string& text) {
        const auto path = installation.root / "etc" / file;
        create_directories(path.parent_path());
        std::ofstream(path) << text;
    };
    write("zarvo.cfg", "STATIC_A = general\nSTATIC_B = general\n");
    write("oss_cfg/pms/qzw/revadi/conf/pm_data_store.cfg", "STATIC_A = own\n");
    CDBStaticInfoInterfaceMgr::initstaticDBMngr();
    EXPECT_EQ(CPMSCommonFunctions::getKwtsConfigValue("STATIC_A", ""), "own");
    EXPECT_EQ(CPMSCommonFunctions::getKwtsConfigValue("STATIC_B", ""), "general");
}

TEST(CollectorMessage, HasThePmServerAsSender) {
    const TestInstallation installation;
    ZarvoAppMgr::Instance()->InitProcessEnv(3020);
    std::promise<CmdMSG> received;
    {
        const MessageBus collector(CProcID{3011, 0}, [&](CmdMSG message) { received.set_value(std::move(message)); });
        CDBStaticInfoInterfaceMgr::sendASyncMsgToCollector(nullptr, 500, 3011, 3); // nothing to send
        CDBStaticInfoInterfaceMgr::sendASyncMsgToCollector("a\0b", 501, 3011, 3);
        const CmdMSG message = received.get_future().get();
        EXPECT_EQ(message.header.cmdCode, 501u);
        EXPECT_EQ(message.header.srcProcId, 3010);
        EXPECT_EQ(message.header.dstTaskMgrId, 111);
        EXPECT_EQ(message.body, std::string("a\0b", 3));
    }
    ZarvoAppMgr::Destroy();
}
