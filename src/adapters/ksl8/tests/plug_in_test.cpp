// The plug-in can only be started once in a process, so each case has its own process.
#include "adapter_registry/CAdapterFactory.h"
#include "k8_fixture.h"

namespace {

class K8PlugIn : public K8 {
protected:
    explicit K8PlugIn(const std::string& settings = "") : K8(settings) {
        installation.run("INSERT INTO PMS_ADAPTER VALUES (100, 2, 'pm_adapter_ksl8'), (101, 2, 'pm_adapter_ksl8'), "
                         "(102, 7, 'pm_adapter_ksl8'); INSERT INTO TDT_SNMP_TYPE VALUES (102, '', 0, 2)");
        CAdapterFactory::getInstance()->setCollectorType(EnCollectorType::Bulk);
    }
    ~K8PlugIn() override { CAdapterFactory::finalise(); }
    void works() {
        const ManagedDevice device(installation);
        CDeviceAdaptorInterface* const plugIn = findAdapter({100});
        ASSERT_TRUE(plugIn);
        EXPECT_EQ(findAdapter({101}), plugIn);
        EXPECT_EQ(findAdapter({100, ADAPTER_INTER_FACE_TYPE::Data}), plugIn);
        EXPECT_EQ(findAdapter({100, ADAPTER_INTER_FACE_TYPE::Reserved}), nullptr);
        EXPECT_EQ(findAdapter({102, ADAPTER_INTER_FACE_TYPE::Config, EnCollectorType::NeChannel}), plugIn);
        EXPECT_EQ(plugIn->ApplyConfigOnDevice({task(7, 1, 3)}, errors), rc::Ok);
        EXPECT_EQ(measured().size(), 3u);
        EXPECT_EQ(plugIn->DeleteConfigOnDevice({task(7, 1, 3)}, errors), rc::Ok);
        EXPECT_EQ(taskNames() + stored(), "0 0");
    }
};

struct K8PlugInMisconfigured : K8PlugIn {
    K8PlugInMisconfigured()
        : K8PlugIn("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'GET_HISTORY_FILE_THREAD_MAXCOUNT', 'many'), "
                   "('PM_COLLECT_CORE', 'IS_MIMIC_PERSISTENT', '-7'), ('PM', 'PM_SERVER_VPN_TYPE', 'x')") {}
};
struct K8PlugInWithoutTables : K8PlugIn {
    K8PlugInWithoutTables()
        : K8PlugIn("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'IS_MIMIC_PERSISTENT', '1')") {}
};

} // namespace

TEST(K8PlugInProcess, Ends) {
    for (const char* name : {"K8PlugIn.DISABLED_Starts", "K8PlugIn.DISABLED_StartsAfterAFailure",
                             "K8PlugInMisconfigured.DISABLED_Starts", "K8PlugInWithoutTables.DISABLED_StoresNothing"}) {
        ChildProcess process(PM_BINARY_DIR "/bin/pm_adapter_ksl8_tests",
                             {"--gtest_also_run_disabled_tests", "--gtest_filter=" + std::string(name)});
        std::string output;
        for (std::string line = process.readLine(); !line.empty(); line = process.readLine()) output += line + '\n';
        EXPECT_EQ(process.wait(), 0) << output;
    }
}

TEST_F(K8PlugIn, DISABLED_Starts) { works(); }
TEST_F(K8PlugInMisconfigured, DISABLED_Starts) { works(); }

TEST_F(K8PlugIn, DISABLED_StartsAfterAFailure) {
    installation.run("ALTER TABLE PMS_BULK_DEV_TASK RENAME TO AWAY");
    EXPECT_EQ(findAdapter({100}), nullptr);
    installation.run("ALTER TABLE AWAY RENAME TO PMS_BULK_DEV_TASK");
    works();
}

TEST_F(K8PlugInWithoutTables, DISABLED_StoresNothing) {
    const ManagedDevice device(installation);
    EXPECT_EQ(findAdapter({100})->ApplyConfigOnDevice({task(7, 1, 3)}, errors), rc::Ok);
    EXPECT_EQ(column(bulk_statistics::kResourceRowStatus).size(), 3u);
    EXPECT_EQ(findAdapter({100})->DeleteConfigOnDevice({task(7, 1, 3)}, errors), rc::Ok);
    EXPECT_EQ(taskNames() + stored(), "0 0");
}
