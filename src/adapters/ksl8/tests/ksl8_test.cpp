// Statistics tasks on a K8 device, with the real database.
#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/ksl8/adapter_interface.h"
#include "pm_common/texts.h"
#include "snmp/pp_snmp.h"

#include <gtest/gtest.h>

using namespace ksl8;

namespace {

// "n…_g15_i100_t0" on device 12 has resources of object type 12.
class K8 : public testing::Test {
protected:
    K8() {
        installation.run(R"(
            INSERT INTO PMS_CONFIG VALUES ('PM', 'HOST_IP', '10.1.2.3');
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, INDICATOR_GRP_ID, HOST_OBJ_TYPE_ID, TRANSFER_INTERVAL)
                VALUES (100, 7, 12, 60), (100, 8, 12, 60);
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES (8, 100, 'errors'))");
        restart();
    }
    void restart() {
        adapter.reset();
        tasks.reset();
        database.emplace();
        tasks.emplace(*database);
        EXPECT_EQ(tasks->init(), rc::Ok);
        adapter.emplace(*tasks);
    }

    static CollectionPtr collection(u32 group, int port) {
        _stPMCollectionInfo record;
        record.uTmplID = 1;
        record.oPMRes.strResID = record.oCollectionIndex.strResID = "NE=12,PORT=" + std::to_string(port);
        record.oPMRes.strMibIndex = record.oCollectionIndex.strMibIndex = std::to_string(port);
        record.oPMRes.uNeID = record.oCollectionIndex.uNeID = 12;
        record.oPMRes.nMainType = 6;
        record.oPMRes.nSubType = 1;
        record.oCollectionIndex.ulIndiGroupID = group;
        record.oCollectionIndex.ulGranularity = 15;
        return std::make_shared<const _stPMCollectionInfo>(std::move(record));
    }
    static CollectTaskPtr task(u32 group, int firstPort, int lastPort) {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = 12;
        task->ulGranularity = task->ulDevGranularity = 15;
        task->ulIndiGroupID = group;
        for (int port = firstPort; port <= lastPort; ++port) task->lstCollection.push_back(collection(group, port));
        return task;
    }

    TestInstallation installation;
    std::optional<CKSL8DBInterface> database;
    std::optional<CKSL8DevInfoMgmt> tasks;
    std::optional<CKSL8AdapterInterface> adapter;
    CollectionErrorSet errors;
};

} // namespace

TEST_F(K8, Starts) {
    const ManagedDevice device(installation);
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 42)}, errors), rc::Ok);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_KSL8_RES_INFO"), "42");
}
