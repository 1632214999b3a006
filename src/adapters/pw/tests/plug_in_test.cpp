// The plug-in can only be started once in a process, so each case has its own process.
#include "adapter_registry/CAdapterFactory.h"
#include "pw_fixture.h"

namespace {

class PwPlugIn : public Pw {
protected:
    PwPlugIn() {
        installation.run("INSERT INTO PMS_ADAPTER VALUES (100, 6, 'pm_adapter_pw')");
        CAdapterFactory::getInstance()->setCollectorType(EnCollectorType::Bulk);
    }
    ~PwPlugIn() override { CAdapterFactory::finalise(); }
    static CDeviceAdaptorInterface* plugIn(u32 devType, ADAPTER_INTER_FACE_TYPE kind = ADAPTER_INTER_FACE_TYPE::Data) {
        return findAdapter({devType, kind, EnCollectorType::Y1731});
    }
    void works() {
        const ManagedDevice device(installation);
        CDeviceAdaptorInterface* const adapter = plugIn(3000);
        ASSERT_TRUE(adapter);
        EXPECT_EQ(plugIn(100), adapter);
        EXPECT_EQ(plugIn(100, ADAPTER_INTER_FACE_TYPE::Config), adapter);
        EXPECT_EQ(plugIn(100, ADAPTER_INTER_FACE_TYPE::Reserved), nullptr);
        EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, {"a"})}, errors), rc::Ok);
        EXPECT_EQ(onDevice() + ' ' + inTables(), "n127001_g15_y1731_0 22 1 1");
        EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, {"a"})}, errors), rc::Ok);
        EXPECT_EQ(onDevice() + inTables(), "0 0");
    }
};

} // namespace

TEST(PwPlugInProcess, Ends) {
    for (const char* name : {"Starts", "StartsWithWrongSettings", "StartsAfterAFailure", "WorksOverTheNeChannel"}) {
        ChildProcess process(
            PM_BINARY_DIR "/bin/pm_adapter_pw_tests",
            {"--gtest_also_run_disabled_tests", "--gtest_filter=PwPlugIn.DISABLED_" + std::string(name)});
        std::string output;
        for (std::string line = process.readLine(); !line.empty(); line = process.readLine()) output += line + '\n';
        EXPECT_EQ(process.wait(), 0) << output;
    }
}

TEST_F(PwPlugIn, DISABLED_Starts) { works(); }

TEST_F(PwPlugIn, DISABLED_StartsWithWrongSettings) {
    installation.run(R"(INSERT INTO PMS_CONFIG VALUES
        ('PM_COLLECT_CORE', 'PW_BULK_CONFIG', 'x'), ('PM_COLLECT_CORE', 'Y1731_SUPPORT_DISCOVER_ALL', 'no'),
        ('PM_COLLECT_CORE', 'MAX_FTP_CONN_COUNT', '-3'), ('PM', 'PM_SERVER_VPN_TYPE', ''))");
    works();
}

TEST_F(PwPlugIn, DISABLED_StartsAfterAFailure) {
    for (const char* table : {"PMS_BULK_DEV_TASK", "PMS_COLLECTION"}) {
        installation.run("ALTER TABLE " + std::string(table) + " RENAME TO AWAY");
        EXPECT_EQ(plugIn(3000), nullptr);
        installation.run("ALTER TABLE AWAY RENAME TO " + std::string(table));
    }
    works();
}

TEST_F(PwPlugIn, DISABLED_WorksOverTheNeChannel) {
    installation.run("INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (100, 2)");
    works();
    const ManagedDevice device(installation);
    ASSERT_EQ(tasks->createTaskOnDevice(*task(7, {"a"}), false), rc::Ok);
    installation.run("DELETE FROM PMS_BULK_DEV_TASK; DELETE FROM PMS_PW_TASK_RES");
    restart();
    EXPECT_EQ(tasks->createTaskOnDevice(*task(7, {"a"}), false), rc::Ok) << "the device already has it";
    EXPECT_EQ(onDevice() + ' ' + inTables(), "n127001_g15_y1731_0 22 1 1");
}
