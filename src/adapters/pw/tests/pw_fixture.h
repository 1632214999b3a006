#pragma once

#include "adapters/bulk_file/testing/managed_device.h"
#include "adapters/bulk_statistics/bulk_statistics_mib.h"
#include "adapters/pw/device_tasks.h"
#include "adapters/pw/oam_tasks.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/collections/updates.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_common/texts.h"

#include <gtest/gtest.h>

// Device 12 delivers groups 7 and 8 to the adapter, and for EVPN group 9.
class Pw : public testing::Test {
protected:
    static void SetUpTestSuite() { // the process only finds the other services in one installation
        s_installation.emplace();
        s_outside.emplace();
        s_installation->run(R"(
            INSERT INTO TDT_RESOURCE_TYPE (PMS_RES_TYPE_ID, TYPE_NAME, TEST_PATH_TYPE) VALUES (101, 'EVPN', 10000);
            INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES
                (8, 100, 'delays'), (9, 101, 'EVPN');
            UPDATE TDT_DEVICE_TYPE_INDICATOR SET PROTOCOL = 6;
            INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA) VALUES
                (100, 1003, 6, 8, 'x'), (100, 1004, 6, 9, 'x');
            INSERT INTO TDT_SNMP_TYPE (DEV_TYPE_ID, COLLECT_METHOD) VALUES (7000, 2); -- behind NE managers
            UPDATE INV_DEVICE SET DETAIL_VERSION = 'V8R10';
            INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, OS_VERSION, TRANSFER_INTERVAL) VALUES (100, 'V8R10', 30);
            UPDATE TDT_DEVICE_TYPE SET TDT_NAME = 'IP-PTN' WHERE DEV_TYPE_ID = 7000)");
    }
    static void TearDownTestSuite() {
        s_outside.reset();
        s_installation.reset();
    }
    Pw() {
        installation.run("DELETE FROM PMS_COLLECTION; DELETE FROM PMS_BULK_DEV_TASK; DELETE FROM PMS_PW_TASK_RES");
        setPMMode(1);
        restart();
    }
    void restart(bool discoversAll = false) {
        tasks = std::make_unique<pw::CPWDevInfoMgmt>(discoversAll);
        EXPECT_EQ(tasks->init(), rc::Ok);
        EXPECT_EQ(pw::CPWOAMTaskMgr::initOAMTask(), rc::Ok);
    }
    void setPMMode(int mode) { installation.run("UPDATE INV_DEVICE SET PM_MODE = " + std::to_string(mode)); }

    static CollectTaskPtr task(u32 group, const std::vector<std::string>& resources, int mainType = 1731,
                               EnCollectionType type = EnCollectionType::Data) {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = 12;
        task->ulGranularity = 15;
        task->ulIndiGroupID = group;
        for (const std::string& resource : resources) {
            _stPMCollectionInfo collection;
            collection.varStartTime = refl::CDateTime(2020, 1, 1);
            collection.varEndTime = refl::CDateTime(2037, 1, 1);
            collection.uTmplID = 1;
            collection.oPMRes.uNeID = collection.oCollectionIndex.uNeID = 12;
            collection.oPMRes.nMainType = mainType;
            collection.oPMRes.strResID = collection.oCollectionIndex.strResID = resource;
            collection.oCollectionIndex.ulIndiGroupID = group;
            collection.oCollectionIndex.ulGranularity = 15;
            collection.oCollectionIndex.enColType = type;
            task->lstCollection.push_back(std::make_shared<const _stPMCollectionInfo>(std::move(collection)));
        }
        return task;
    }
    static void store(const CollectTaskPtr& task) { // as the engine does after calling the adapter
        CollectionList failed;
        EXPECT_EQ(insertCollectionInfo(kBulkCollectorProcess, 0, task->lstCollection, failed), rc::Ok);
    }

    // "n127001_g15_y1731_0 22", sorted: the tasks with the type of their resources.
    static std::string onDevice() {
        using namespace bulk_statistics;
        int status = 0;
        PPSnmp session(status);
        const SnmpTarget target = ManagedDevice::target();
        std::string found;
        for (Oid last(kTaskName);;) {
            Pdu pdu;
            pdu += Vb(last);
            if (session.get_next(pdu, target) != 0) return found;
            last = pdu.get_vb(0).get_oid();
            if (!last.get_printable().starts_with(std::string(kTaskName) + '.')) return found;
            const std::string name = pdu.get_vb(0).get_printable_value();
            found += (found.empty() ? "" : ", ") + name;
            for (const char* type : {"22", "29"}) {
                Pdu resources;
                resources += Vb(Oid(std::string(zxPMStatisticsTaskInstanceType) + '.' +
                                    CPMSCommonFunctions::EncodeAscii(name) + '.' + type + ".1.42"));
                session.get(resources, target);
                if (resources.get_vb(0).has_value()) found += std::string(" ") + type;
            }
        }
    }
    std::string inTables() { // "<tasks> <resources>"
        return installation.value("SELECT COUNT(*) FROM PMS_BULK_DEV_TASK") + ' ' +
               installation.value("SELECT COUNT(*) FROM PMS_PW_TASK_RES");
    }

    inline static std::optional<TestInstallation> s_installation;
    inline static std::optional<StandIns> s_outside;
    const TestInstallation& installation = *s_installation;
    std::unique_ptr<pw::CPWDevInfoMgmt> tasks;
    CollectionErrorSet errors;
};
