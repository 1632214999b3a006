// Statistics tasks on a K8 router, with the real database.
#include "files/testing/file_server.h"
#include "k8_fixture.h"

#include <fstream>
#include <thread>

using namespace ksl8;

TEST_F(K8, GroupsShareATask) {
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 42)}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), std::string(kTask) + ' ');
    EXPECT_EQ(measured().size(), 42u);
    EXPECT_TRUE(measured().contains("P42")) << "under their own names";
    EXPECT_EQ(stored(), "42 1");

    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(8, 40, 45)}, errors), rc::Ok);
    EXPECT_EQ(stored(), "45 1");
    store(*task(7, 1, 42));
    store(*task(8, 40, 45));
    restart();
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 42)}, errors), rc::Ok);
    EXPECT_EQ(measured(), (std::set<std::string>{"P40", "P41", "P42", "P43", "P44", "P45"}));
    EXPECT_EQ(stored(), "6 1");
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(8, 40, 45)}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), "");
    EXPECT_EQ(stored(), "0 0");
    EXPECT_TRUE(errors.empty());
}

TEST_F(K8, ReportsWhatTheDeviceRefuses) {
    {
        const ManagedDevice device(installation, "--refuse " + rowOf("P3"));
        EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 42)}, errors), rc::Failed);
        ASSERT_EQ(errors.size(), 1u);
        EXPECT_EQ(errors.begin()->oCollectionIndex.strResID, "NE=12,PORT=3");
        EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceRefusedResource);
        EXPECT_EQ(measured().size(), 41u);
        EXPECT_EQ(stored(), "41 1");
        EXPECT_EQ(installation.value("SELECT STATUS FROM PMS_ABNORMAL_INST_STATUS WHERE RES_ID = 'NE=12,PORT=3'"),
                  "19");
    }
}
