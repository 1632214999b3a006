// Statistics tasks on a K8 router, with the real database.
#include "bulk_engine/tasks/CFWDataReportListener.h"
#include "collect_core/collections/updates.h"
#include "k8_fixture.h"
#include "snmp/testing/agent.h"

using namespace ksl8;

using Names = std::set<std::string>;

// Group 7 has ports 1 to 42 and group 8 has 40 to 45. Three ports belong to both, so the shared
// task has 45 resources instead of 48. Deleting one group must leave the ports of the other, and
// the task goes with the last group.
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
    // The adapter loses its memory of which group uses which port, and needs the collections
    // stored above to keep ports 40 to 42 in the next step.
    restart();
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 42)}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P40", "P41", "P42", "P43", "P44", "P45"}));
    EXPECT_EQ(stored(), "6 1");
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(8, 40, 45)}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), "");
    EXPECT_EQ(stored(), "0 0");
    EXPECT_TRUE(errors.empty());
}

// Uses an agent that records its requests, to check their number and order.
TEST_F(K8, SendsFewRequests) {
    SnmpAgent agent;
    agent.put(Vb(Oid(bulk_statistics::zxBulkStatEnable.oid), std::int32_t(2)));
    std::string community;
    ZARVOAESCipher::encryptEx("public", community);
    installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()) + ", GET_COMMUNITY = '" +
                     community + "', SET_COMMUNITY = '" + community + "'");
    // The adapter would otherwise go on using a remembered record of the device, without the port
    // and communities set above.
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 42)}, errors), rc::Ok);
    std::string sets;
    for (const Pdu& request : agent.requests())
        if (request.get_type() == Pdu::Set) {
            // The first variable stands for the whole request. Of its OID, the five characters
            // after the common arc and a dot are enough to tell the tables apart.
            const std::string oid = request.get_vb(0).get_printable_oid();
            sets += oid.substr(bulk_statistics::kMibArc.size() + 1, 5) + " x" + std::to_string(request.get_vb_count()) +
                    ", ";
        }
    // The 42 ports take two requests, one with 41 variables and one with the last port, instead of
    // 42. The task comes before its resources.
    EXPECT_EQ(sets, "1.1.0 x1, 1.5.1 x4, 1.6.1 x41, 1.6.1 x1, ");
    // The next test has another agent or device, so it must not find a record with this agent's
    // port.
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// If the device refuses a single port, the others are measured and stored. If the task itself
// can't be created or recorded, each port gets an error and nothing may remain on the device or in
// the tables.
TEST_F(K8, ReportsWhatTheDeviceRefuses) {
    {
        const ManagedDevice device(installation, "--refuse " + rowOf("P3"));
        EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 42)}, errors), rc::Failed);
        ASSERT_EQ(errors.size(), 1u);
        EXPECT_EQ(errors.begin()->oCollectionIndex.strResID, "NE=12,PORT=3");
        EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceRefusedResource);
        EXPECT_EQ(measured().size(), 41u);
        EXPECT_EQ(stored(), "41 1");
        EXPECT_EQ(installation.value("SELECT STATUS FROM PMS_ABNORMAL_INST_STATUS"), "19");

        errors.clear();
        EXPECT_EQ(adapter->ApplyConfigOnDevice({task(8, 3, 3)}, errors), rc::Failed) << "in an existing task";
        EXPECT_EQ(errors.size(), 1u);
        // The request also names port 3, which was refused before and has no row. Its deletion
        // still succeeds, and with it the task's.
        EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 42)}, errors), rc::Ok);
        EXPECT_EQ(stored(), "0 0");
        errors.clear();
        EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 3, 3)}, errors), rc::Failed);
        EXPECT_EQ(taskNames(), "") << "it would measure nothing";
        EXPECT_EQ(stored(), "0 0");
    }
    // Starts a device with these options, applies three ports and returns the number of errors. In
    // the silent case the device's tables can't be read either, so there the check only tells
    // something about the database.
    const auto failures = [&](const std::string& options) {
        const ManagedDevice device(installation, options);
        errors.clear();
        adapter->ApplyConfigOnDevice({task(7, 1, 3)}, errors);
        EXPECT_EQ(taskNames() + stored(), "0 0");
        return errors.size();
    };
    EXPECT_EQ(failures("--refuse " + std::string(bulk_statistics::kTaskRowStatus)), 3u);
    EXPECT_EQ(failures("--refuse " + std::string(bulk_statistics::zxBulkStatEnable)), 3u);
    EXPECT_EQ(installation.value("SELECT MAX(STATUS) FROM PMS_ABNORMAL_INST_STATUS WHERE RES_ID = 'NE=12,PORT=1'"),
              "16");
    EXPECT_EQ(failures("--silent"), 3u);
    // Without this column the resources can't be stored, although the device has accepted them by
    // then. The adapter must take the task back from the device.
    installation.run("ALTER TABLE PMS_KSL8_RES_INFO RENAME COLUMN SUB_TYPE_ID TO AWAY");
    EXPECT_EQ(failures(""), 3u) << "not left on the device";
}

// The device still answers the first read and is silent when the task is to be created.
TEST_F(K8, BlamesTheTaskWhenItsCreationTimesOut) {
    SnmpAgent agent;
    agent.put(Vb(Oid(bulk_statistics::zxBulkStatEnable.oid), std::int32_t(1)));
    agent.beforeReads([&] { agent.beSilent(true); }); // after this answer
    ManagedDevice::manage(installation, agent.port());
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 1)}, errors), rc::Failed);
    ASSERT_EQ(errors.size(), 1u);
    // The operator sees the same code as for a refused task, not DeviceTimeout, although the
    // answer was missing.
    EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceRefused);
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// After a general error, the caller gets the same code for both.
TEST_F(K8, ShowsOperatorsWhatWasRefused) {
    SnmpAgent agent;
    agent.put(Vb(Oid(bulk_statistics::zxBulkStatEnable.oid), std::int32_t(1)));
    ManagedDevice::manage(installation, agent.port());
    // Each pair has the column that is refused and the reason that must be stored for operators.
    // The caller's error is DeviceRefused in both rounds.
    for (const auto& [refused, reason] : {std::pair(bulk_statistics::kResourceRowStatus, rc::DeviceRefusedResource),
                                          std::pair(bulk_statistics::kTaskRowStatus, rc::DeviceRefused)}) {
        // Refuses requests whose last variable is in this column. Status 5 is SNMP's general error
        // and 0 is success. The column is copied into the function because the agent keeps it
        // beyond this round of the loop.
        agent.onSet = [column = std::string(refused)](const Pdu& pdu) {
            const int last = pdu.get_vb_count() - 1;
            return pdu.get_vb(last).get_printable_oid().starts_with(column) ? 5 : 0;
        };
        errors.clear();
        EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 1)}, errors), rc::Failed);
        ASSERT_EQ(errors.size(), 1u);
        EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceRefused);
        EXPECT_EQ(installation.value("SELECT ERROR_CODE FROM PMS_ABNORMAL_INST_STATUS"), std::to_string(reason));
    }
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// Suspending deletes the resources but keeps the task, on the device and in its table, even when
// it has become empty. Port 3 belongs to both groups, so it remains until the second one is
// suspended too.
TEST_F(K8, SuspendsAndResumes) {
    const ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, 1, 3), faults = task(8, 3, 4);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets, faults}, errors), rc::Ok);
    ASSERT_EQ(adapter->updateCollectionStatus(false, {octets}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P3", "P4"})) << "the other group needs these";
    ASSERT_EQ(adapter->updateCollectionStatus(false, {faults}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), std::string(kTask) + ' ') << "it is kept without resources";
    EXPECT_EQ(stored(), "0 1");

    store(*octets);
    store(*faults);
    // A restarted adapter must learn from the stored status which collections are suspended: 2
    // stands for these, and 1 for active ones.
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 2");
    restart();
    ASSERT_EQ(adapter->updateCollectionStatus(true, {octets}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P1", "P2", "P3"}));
    EXPECT_EQ(stored(), "3 1");
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 1 WHERE INDICATOR_GRP_ID = 7");
    restart();
    // Group 8 has nothing on the device at this point. Its deletion must not take away port 3,
    // which the active group 7 measures.
    ASSERT_EQ(adapter->DeleteConfigOnDevice({faults}, errors), rc::Ok) << "a suspended one";
    EXPECT_EQ(measured(), (Names{"P1", "P2", "P3"}));
    // Now no group is left, suspended or not, so the task is deleted as well.
    ASSERT_EQ(adapter->DeleteConfigOnDevice({octets}, errors), rc::Ok);
    EXPECT_EQ(taskNames() + stored(), "0 0");
    EXPECT_TRUE(errors.empty());
}

// The process may end between the changes of device, tables and collections. The same command then works again.
TEST_F(K8, WorksAgainAfterARestart) {
    const ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, 1, 50);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    installation.run("DELETE FROM PMS_KSL8_RES_INFO WHERE MIB_INDEX < '3'");
    restart();
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok) << "the device has more than the table";
    EXPECT_EQ(stored(), "50 1");
    // Now the adapter knows neither the task nor its ports and has to create them, while the
    // device still has them. Rows that exist already must not count as errors.
    installation.run("DELETE FROM PMS_KSL8_RES_INFO; DELETE FROM PMS_BULK_DEV_TASK");
    restart();
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok) << "only the device has it";
    EXPECT_EQ(stored(), "50 1");
    EXPECT_EQ(measured().size(), 50u);
    store(*octets);

    // This empties the task on the device. The statement below then puts the 50 rows back into the
    // table, as if the process had ended after changing the device but before changing the table.
    ASSERT_EQ(adapter->updateCollectionStatus(false, {octets}, errors), rc::Ok);
    tasks->UpdtTaskInfo({12, 15, 100}, kTask);
    installation.run(
        "INSERT INTO PMS_KSL8_RES_INFO SELECT 12, 'n123_g15_i100_t0', MIB_INDEX, 0, 0, RES_ID FROM PMS_COLLECTION");
    restart();
    ASSERT_EQ(adapter->DeleteConfigOnDevice({octets}, errors), rc::Ok) << "the table has more than the device";
    EXPECT_EQ(taskNames() + stored(), "0 0");
    EXPECT_TRUE(errors.empty());
}

// Several blocks start a new device without any tasks, while the adapter still remembers what it
// wrote to the one before. A change to one group must then also restore the resources of the other
// group and the upload server.
TEST_F(K8, FindsWhatADeviceHasLost) {
    auto octets = task(7, 1, 3), faults = task(8, 3, 4);
    _StxFtpConfigInfo server{.strBaseDir = installation.root / "ftp",
                             .strServerIP = "127.0.0.1",
                             .strUserName = "pm",
                             .varUpdateTime = refl::CDateTime::Now()};
    ZARVOAESCipher::encryptEx("secret", server.strPassword);
    octets->oXFtpConfig = faults->oXFtpConfig = server;
    {
        const ManagedDevice device(installation);
        ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    }
    {
        const ManagedDevice anew(installation);
        ASSERT_EQ(adapter->ApplyConfigOnDevice({faults}, errors), rc::Ok);
        EXPECT_EQ(measured(), (Names{"P1", "P2", "P3", "P4"})) << "including those of the other group";
        EXPECT_EQ(column(bulk_statistics::kServerAddress).size(), 1u) << "where it uploads to";
    }
    {
        const ManagedDevice again(installation);
        ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 4, 4)}, errors), rc::Ok)
            << "which it already measures for the other group";
        EXPECT_EQ(measured(), (Names{"P1", "P2", "P3", "P4"}));
    }
    // This device has lost everything again and also refuses port 2 of group 7, while the request
    // is for ports 3 and 4 of group 8.
    const ManagedDevice starting(installation, "--refuse " + rowOf("P2")); // its second card isn't ready yet
    ASSERT_EQ(adapter->ApplyConfigOnDevice({faults}, errors), rc::Ok);
    // The request succeeded for its own ports, so the refusal of port 2 is no error of this call.
    // It does leave the table, though: 3 of the 4 resources remain stored.
    EXPECT_TRUE(errors.empty());
    EXPECT_EQ(stored(), "3 1");
    // Of the three ports in this task, the result only contains the one that is no longer stored,
    // so the next attempt doesn't repeat the others.
    const CollectTaskSet lost = adapter->findLostTasks({octets});
    ASSERT_EQ(lost.size(), 1u) << "the next period tries again";
    EXPECT_EQ((*lost.begin())->lstCollection.size(), 1u);
    // Port 2 has no row on the device or in the table by now, but its collection still has to be
    // deleted without an error.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 2, 2)}, errors), rc::Ok);
    EXPECT_TRUE(errors.empty()) << "there is nothing to delete";

    const ManagedDevice another(installation); // which only gets a new task
    const auto hourly = task(7, 1, 1);
    // Another period means another task on the device, so this request says nothing about the
    // tasks with 15 minutes.
    hourly->ulGranularity = hourly->ulDevGranularity = 60;
    hourly->oXFtpConfig = server;
    ASSERT_EQ(adapter->ApplyConfigOnDevice({hourly}, errors), rc::Ok);
    // This deletes the task with 15 minutes. The hourly one remains, so it isn't the last task and
    // the device must keep its upload server.
    ASSERT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 4), faults}, errors), rc::Ok);
    EXPECT_EQ(adapter->getPerfData({hourly}, *CFWDataReportListener::getInstance()), rc::Ok);
    EXPECT_EQ(column(bulk_statistics::kServerAddress).size(), 1u);
}

// The other collector has deleted its tasks on the device.
TEST_F(K8, SetsUpDevicesOfAnotherCollector) {
    store(*task(7, 1, 3));
    // Gives the collections another handle than store() does, and adds the tables' rows as the
    // other collector would have written them.
    installation.run(R"(
        UPDATE PMS_COLLECTION SET PROC_HANDLE = 1;
        INSERT INTO PMS_BULK_DEV_TASK (ADAPTER, NE_ID, TASK_INDEX, INDI_GRP, GRANULARITY)
            VALUES ('ksl8', 12, 'n123_g15_i100_t0', 7, 15);
        INSERT INTO PMS_KSL8_RES_INFO SELECT 12, 'n123_g15_i100_t0', MIB_INDEX, 0, 0, RES_ID FROM PMS_COLLECTION)");
    // The adapter starts while the rows still exist, and they are deleted behind its back. What it
    // remembers from its start must not keep it from writing the task and its ports to the new
    // device.
    restart();
    installation.run("DELETE FROM PMS_KSL8_RES_INFO; DELETE FROM PMS_BULK_DEV_TASK");
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 3)}, errors), rc::Ok);
    EXPECT_EQ(measured().size(), 3u);
    EXPECT_EQ(stored(), "3 1");
}

// A row that the device refuses to delete stays recorded, so a later request can still delete it.
TEST_F(K8, StoresWhatTheDeviceKeeps) {
    const CollectTaskPtr octets = task(7, 1, 3);
    {
        const ManagedDevice device(installation);
        ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    }
    {
        const ManagedDevice refusing(installation, "--refuse " + rowOf("P2"));
        // The call returns Ok although port 2 was refused: remove() reports single ports in errors
        // and goes on with the others.
        EXPECT_EQ(adapter->DeleteConfigOnDevice({octets}, errors), rc::Ok);
        ASSERT_EQ(errors.size(), 1u);
        EXPECT_EQ(errors.begin()->oCollectionIndex.strResID, "NE=12,PORT=2");
    }
    EXPECT_EQ(stored(), "1 1");
    EXPECT_EQ(installation.value("SELECT MIB_INDEX FROM PMS_KSL8_RES_INFO"), "2");
    // This device has no rows at all. Deleting port 2 from it counts as done, so its record and
    // the task can go too.
    const ManagedDevice device(installation);
    EXPECT_EQ(adapter->DeleteConfigOnDevice({octets}, errors), rc::Ok);
    EXPECT_EQ(stored(), "0 0");
}

// Each interface now has the index that the next one had before.
TEST_F(K8, FindsResourcesAfterMibIndexesHaveChanged) {
    const ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, 1, 3);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    store(*octets);
    EXPECT_EQ(
        updateResMibIndex({{"NE=12,PORT=1", "2", 6, 1}, {"NE=12,PORT=2", "3", 6, 1}, {"NE=12,PORT=3", "4", 6, 1}}),
        rc::Ok);
    // The request still has index 1 for port 1, whose stored index is now 2. The port must be
    // found by its id: the index no longer belongs to it.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 1)}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P2", "P3"}));
    restart();
    // Here the index in the request, 2, is the one that port 1 was given above. After the restart
    // the adapter must again choose port 2 by its id.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 2, 2)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{"P3"});
    // Port 4 comes with index 4, which port 3 was given above. Both must be kept as separate
    // resources.
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 4, 4)}, errors), rc::Ok);
    EXPECT_EQ(stored(), "2 1") << "the new one has an index that another one had before";
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 3, 4)}, errors), rc::Ok);
    EXPECT_EQ(taskNames() + stored(), "0 0");
}

// The process ends before the collection counts as suspended.
TEST_F(K8, ResumesAfterAnInterruptedSuspension) {
    // The suspension of port 1 deletes its row, but its collection still has status 1. After the
    // restart it therefore looks as if it were measured, and resuming it must write the row
    // nevertheless.
    const ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, 1, 2), one = task(7, 1, 1);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    store(*octets);
    ASSERT_EQ(adapter->updateCollectionStatus(false, {one}, errors), rc::Ok);
    restart();
    ASSERT_EQ(adapter->updateCollectionStatus(true, {one}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P1", "P2"}));
}

// The device keeps its rows because it is paused during the suspension, while the collections are
// stored as suspended. Deleting them later must still remove P1 and P2 from the device, but leave
// P3, which group 8 needs.
TEST_F(K8, DeletesCollectionsThatASilentDeviceDidNotSuspend) {
    ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, 1, 3), faults = task(8, 3, 4);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets, faults}, errors), rc::Ok);
    device.pause();
    // The result isn't checked, since the device can't answer here. What counts is the state that
    // this leaves behind.
    adapter->updateCollectionStatus(false, {octets}, errors);
    device.resume();
    store(*octets);
    store(*faults);
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 2 WHERE INDICATOR_GRP_ID = 7");
    restart();
    EXPECT_EQ(adapter->DeleteConfigOnDevice({octets}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P3", "P4"}));
    EXPECT_EQ(adapter->DeleteConfigOnDevice({faults}, errors), rc::Ok);
    EXPECT_EQ(taskNames() + stored(), "0 0");
}

// Two installations may have the same number; then they share the task.
TEST_F(K8, KeepsMeasurementsOfAnotherInstallation) {
    // Emptying the tables makes ports 1 to 3 look like those of another installation: they are in
    // the task on the device, but unknown here. Adding ports 3 and 4 must neither remove the first
    // two nor fail because port 3 exists.
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 3)}, errors), rc::Ok);
    installation.run("DELETE FROM PMS_BULK_DEV_TASK; DELETE FROM PMS_KSL8_RES_INFO");
    restart();
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 3, 4)}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P1", "P2", "P3", "P4"}));
}

// The device's older and newer collections are in tasks of different types, whatever its own type is at the start.
TEST_F(K8, ADeviceThatBecomesPacketTransportKeepsItsMeasurements) {
    // Devices of type 7000 now use a task whose name ends in t7, while type 100 uses t0. Both
    // types support group 7, so the same port could be in either task.
    installation.run(R"(
        UPDATE TDT_DEVICE_TYPE SET IS_QLT5400 = 1 WHERE DEV_TYPE_ID = 7000;
        UPDATE TDT_INDICATOR_GROUP SET TASK_TYPE = 7;
        DELETE FROM TDT_BULK_DEV_ATTR WHERE DEV_TYPE_ID = 7000;
        INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, INDICATOR_GRP_ID, HOST_OBJ_TYPE_ID, TRANSFER_INTERVAL)
            VALUES (7000, 7, 12, 15))");
    const ManagedDevice device(installation);
    // Changes the type in the inventory, drops the remembered record and restarts, so the adapter
    // knows the new type from its start.
    const auto become = [&](int type) {
        installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = " + std::to_string(type));
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
        restart();
    };
    const std::string other = "n123_g15_i100_t7";
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 2)}, errors), rc::Ok);
    // Stores all four ports, although 3 and 4 are only applied after the change of type. Ports 1
    // and 2 thus stay in the older task, and 3 and 4 go to the newer one.
    store(*task(7, 1, 4));
    become(7000);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 3, 4)}, errors), rc::Ok);
    EXPECT_TRUE(adapter->findLostTasks({task(7, 1, 4)}).empty()) << "otherwise it would measure them twice";
    restart();
    // The device has the newer type, but port 1 is in the older task, and must be deleted there.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 1)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{"P2"});
    become(100);
    // Now it is the other way round: the present type uses the older task, and port 3 is in the
    // one that ends in t7.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 3, 3)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{"P2"});
    EXPECT_EQ(measured(other), Names{"P4"});
    // Resuming writes port 4 to the task of the present type and deletes it from the other one.
    EXPECT_EQ(adapter->updateCollectionStatus(true, {task(7, 4, 4)}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P2", "P4"}));
    EXPECT_EQ(measured(other), Names{}) << "it would be measured twice";
    // The ports are gone from both tasks after this, so neither task may remain on the device or
    // in the table.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 2, 4)}, errors), rc::Ok);
    EXPECT_EQ(taskNames() + stored(), "0 0");
}

// Applying the ports again after a change of type moves them to the new type's task. The device
// refuses port 3 there, so it must stay in the old task, or it would no longer be measured.
TEST_F(K8, ADeviceWithAnotherTypeKeepsWhatItsNewTaskCannotMeasure) {
    installation.run("UPDATE TDT_DEVICE_TYPE SET IS_QLT5400 = 1 WHERE DEV_TYPE_ID = 7000");
    const std::string other = "n123_g15_i100_t6";
    const ManagedDevice device(installation, "--refuse " + rowOf("P3", other));
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 3)}, errors), rc::Ok);
    store(*task(7, 1, 3));
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 7000");
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    restart();
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 3)}, errors), rc::Failed);
    EXPECT_EQ(measured(other), (Names{"P1", "P2"}));
    // The two ports that the new task accepted are gone from the old one, so nothing is measured
    // twice.
    EXPECT_EQ(measured(), Names{"P3"});
}

// Once the type no longer supports group 8, the adapter can't name its rows on the device. Its
// collections must still be deletable.
TEST_F(K8, DeletesCollectionsThatADeviceWithAnotherTypeDoesNotSupport) {
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 2), task(8, 2, 3)}, errors), rc::Ok);
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 7000"); // only supports group 7
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(8, 2, 3)}, errors), rc::Ok);
    // Port 2 also belongs to group 7, so only port 3 leaves the table and 2 of 3 resources remain.
    // The row of port 3 stays on the device until the task is deleted.
    EXPECT_EQ(stored(), "2 1");
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 2)}, errors), rc::Ok);
    EXPECT_TRUE(errors.empty());
    EXPECT_EQ(taskNames() + stored(), "0 0");
    // This includes the row of port 3 that could not be named before.
    EXPECT_EQ(measured(), Names{});
}

// The new device has another type, so its task has another name, and it has no upload server yet.
// The adapter isn't restarted and still remembers the settings it gave to the old device, which
// must not keep it from sending them again.
TEST_F(K8, AReplacementOfAnotherTypeKnowsWhereToUpload) {
    installation.run("UPDATE TDT_DEVICE_TYPE SET IS_QLT5400 = 1 WHERE DEV_TYPE_ID = 7000");
    const auto octets = task(7, 1, 3);
    octets->oXFtpConfig = {.strBaseDir = installation.root / "ftp",
                           .strServerIP = "127.0.0.1",
                           .strUserName = "pm",
                           .varUpdateTime = refl::CDateTime::Now()};
    ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    device.reset();
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 7000");
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    EXPECT_EQ(taskNames(), "n123_g15_i100_t6 ");
    EXPECT_EQ(column(bulk_statistics::kServerAddress).size(), 1u);
}

// Repeats the main steps with SNMP version 3, resetting the device between them.
TEST_F(K8, SupportsSnmpV3) {
    ManagedV3Device device(installation);
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 41)}, errors), rc::Ok);
    EXPECT_EQ(stored(), "41 1");
    device.reset();
    // The device has lost its 41 ports through the reset. The request only names the 42nd, but all
    // 42 must be measured afterwards.
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 42, 42)}, errors), rc::Ok);
    EXPECT_EQ(measured().size(), 42u);
    device.reset();
    // The device has nothing left to delete after the second reset, and the tables must become
    // empty all the same.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(7, 1, 42)}, errors), rc::Ok);
    EXPECT_EQ(stored(), "0 0");
}

// A missing answer decides for the whole device: the 50 ports get the timeout without requests of
// their own, so the caller doesn't wait for each of them.
TEST_F(K8, WaitsForASilentDeviceOnce) {
    SnmpAgent agent;
    agent.put(Vb(Oid(bulk_statistics::zxBulkStatEnable.oid), std::int32_t(1)));
    ManagedDevice::manage(installation, agent.port());
    installation.run("UPDATE INV_SNMP_PARA SET SET_COMMUNITY = GET_COMMUNITY");
    const CollectTaskPtr octets = task(7, 1, 50);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    agent.beSilent(true);
    const std::size_t before = agent.requests().size();
    adapter->updateCollectionStatus(false, {octets}, errors);
    EXPECT_EQ(errors.size(), 50u);
    EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceTimeout);
    EXPECT_EQ(agent.requests().size() - before, 2u) << "one request and its repetition";
    // Nothing is known to be deleted, so the tables keep the ports and the task.
    EXPECT_EQ(stored(), "50 1");
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// The device answers the first read and then falls silent, so the request to delete port 1 remains
// without an answer. The device may or may not have carried it out.
TEST_F(K8, MeasuresAgainWhatADeviceMayHaveDeleted) {
    SnmpAgent agent;
    agent.put(Vb(Oid(bulk_statistics::zxBulkStatEnable.oid), std::int32_t(1)));
    ManagedDevice::manage(installation, agent.port());
    installation.run("UPDATE INV_SNMP_PARA SET SET_COMMUNITY = GET_COMMUNITY");
    const CollectTaskPtr octets = task(7, 1, 3), one = task(7, 1, 1);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Ok);
    agent.beforeReads([&] { agent.beSilent(true); }); // after this answer
    adapter->updateCollectionStatus(false, {one}, errors);
    ASSERT_EQ(errors.size(), 1u);
    // Without this, the next read would make the agent silent again.
    agent.beforeReads([] {});
    agent.beSilent(false);
    // remove() takes a port with a timeout out of the table but keeps its user. So port 1 counts
    // as lost, and the next period writes it again if it is still wanted.
    EXPECT_EQ(stored(), "2 1");
    const CollectTaskSet lost = adapter->findLostTasks({octets});
    ASSERT_EQ(lost.size(), 1u) << "the next period tries again";
    EXPECT_EQ((*lost.begin())->lstCollection.size(), 1u);
    // Port 1 is no longer in the table, but the adapter must still send the deletion. The agent
    // keeps the value it was sent, which shows that this has happened.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({one}, errors), rc::Ok);
    EXPECT_EQ(agent.at(Oid(rowOf("P1"))).get_printable_value(), std::to_string(kDestroy)) << "it may still exist";
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// If devices have lost a task, they accept resources for it as if it existed.
TEST_F(K8, LooksForItsTaskFirst) {
    bool hasTask = true;
    SnmpAgent agent;
    agent.put(Vb(Oid(bulk_statistics::zxBulkStatEnable.oid), std::int32_t(1)));
    // Creating a missing task works but is answered with 12, SNMP's inconsistentValue, like a
    // repeated request for a task that exists by then. Resources get the same status while the
    // task is missing, so sending them before the task would show up as a refusal.
    agent.onSet = [&](const Pdu& request) {
        const std::string oid = request.get_vb(0).get_printable_oid();
        if (oid.starts_with(bulk_statistics::kTaskState.oid)) // the answer is lost, so the request is repeated
            return std::exchange(hasTask, true) ? 0 : 12;
        return oid.starts_with(bulk_statistics::kResourceRowStatus.oid) && !hasTask ? 12 : 0;
    };
    ManagedDevice::manage(installation, agent.port());
    installation.run("UPDATE INV_SNMP_PARA SET SET_COMMUNITY = GET_COMMUNITY");
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 2)}, errors), rc::Ok);
    const Oid row(std::string(bulk_statistics::kTaskRowStatus) + '.' + CPMSCommonFunctions::EncodeAscii(kTask));
    // Makes the agent forget the task and port 1 by emptying their values. The adapter isn't told
    // and still remembers both.
    const auto loseTask = [&] {
        hasTask = false;
        agent.put(Vb(row));
        agent.put(Vb(Oid(rowOf("P1"))));
    };
    loseTask();
    // The request only names port 3. The adapter must notice that the task is missing, create it
    // and write port 1 again.
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 3, 3)}, errors), rc::Ok);
    EXPECT_TRUE(hasTask);
    EXPECT_TRUE(agent.at(Oid(rowOf("P1"))).has_value()) << "which it also had";

    loseTask();
    int reads = 0;
    // The first read is still answered normally; the second one starts the silence.
    agent.beforeReads([&] { agent.beSilent(++reads == 2); }); // while the task is created
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 3, 3)}, errors), rc::Failed);
    agent.beforeReads([] {});
    agent.beSilent(false);
    // Puts back the task's row, as if the device had created the task and only the answer had been
    // lost. The adapter must not conclude from the existing task that its ports are there too.
    agent.put(Vb(row, std::int32_t(kCreateAndGo)));
    EXPECT_EQ(adapter->findLostTasks({task(7, 1, 3)}).size(), 1u) << "it has the task, but nothing in it";
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// Some groups measure all resources of a device, with a single row that represents them.
TEST_F(K8, MeasuresAllResources) {
    // This entry makes group 8 one that measures everything. The adapter is restarted below to
    // take it into account.
    installation.run("INSERT INTO TDT_DEVICE_ENABLE_GROUP VALUES (100, '-1', 8, 0)");
    restart();
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(8, 1, 2)}, errors), rc::Ok);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(8, 3, 4)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{"*"});
    store(*task(8, 1, 4));
    restart();
    // The task has 4 resources and this request takes away 1, so the common row must stay for the
    // others. The next request takes the remaining 3, which is all there is, and the row is
    // deleted.
    EXPECT_EQ(adapter->updateCollectionStatus(false, {task(8, 1, 1)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{"*"});
    EXPECT_EQ(adapter->updateCollectionStatus(false, {task(8, 2, 4)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{});
    EXPECT_EQ(adapter->updateCollectionStatus(true, {task(8, 2, 4)}, errors), rc::Ok);
    // Port 1 is still suspended and the others are active again; deleting them together must leave
    // nothing.
    EXPECT_EQ(adapter->DeleteConfigOnDevice({task(8, 1, 4)}, errors), rc::Ok);
    EXPECT_EQ(taskNames() + stored(), "0 0");

    // Group 7 needs rows for its own ports in the same task, next to the common row of group 8.
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 2)}, errors), rc::Ok);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(8, 1, 4)}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"*", "P1", "P2"})) << "another group only measures some";
}

TEST_F(K8, UsesTheDevicesNamesForResources) {
    // a TWAMP session, an end point that its collection names, one that the database names, and one with a long name
    installation.run(R"(
        INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES
            (9, 7500, 'TWAMP'), (10, 7200, 'TP-OAM');
        INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, INDICATOR_GRP_ID, HOST_OBJ_TYPE_ID) VALUES (100, 9, 12), (100, 10, 12);
        INSERT INTO TDT_DEVICE_ENABLE_GROUP VALUES (100, '-1', 10, 3);
        INSERT INTO PMS_HOST_NAME VALUES ('NE=12,PORT=2', 12, 7200, -1, 'MEP 2');
        UPDATE INV_OBJECT SET ATTRIBUTES = '{"name": ")" +
                     std::string(130, 'x') + R"("}' WHERE RES_ID = 'NE=12,PORT=4')");
    restart();
    const ManagedDevice device(installation);
    // Collections are constant and may be shared by tasks, so the attribute is added to a copy.
    auto named = std::make_shared<_stPMCollectionInfo>(*collection(10, 1));
    named->lstExtAttr.push_back({"sourceTestID", "MEP 1"});
    auto endPoints = task(10, 2, 2);
    endPoints->lstCollection.push_back(named);
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(9, 5, 5), endPoints}, errors), rc::Ok);
    // The session has no name in the tables above. Its row is named by its number, 5, and a
    // priority.
    EXPECT_EQ(measured("n123_g15_i7500_t0"), Names{"TEST SESSION 5, PRIORITY 0"});
    // MEP 1 comes from the attribute of the collection and MEP 2 from PMS_HOST_NAME.
    EXPECT_EQ(measured("n123_g15_i7200_t0"), (Names{"MEP 1", "MEP 2"}));
    // The name of port 4 has 130 characters. Each takes one number of the row's OID, and an OID
    // can't have more than 128. Only this port fails; 3 and 5 are measured.
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 3, 5)}, errors), rc::Failed);
    EXPECT_EQ(measured(), (Names{"P3", "P5"}));
    ASSERT_EQ(errors.size(), 1u) << "its index would be too long";
    EXPECT_EQ(errors.begin()->oCollectionIndex.strResID, "NE=12,PORT=4");

    std::string resId;
    EXPECT_EQ(CKSL8DBInterface::getResIDFromHostObjNameDB(12, 6, "P3", resId), rc::Ok);
    EXPECT_EQ(resId, "NE=12,PORT=3");
    // Port 3 gets a new name and port 5 takes over the old one, P3.
    installation.run("UPDATE INV_OBJECT SET ATTRIBUTES = '{\"name\": \"GE3\"}' WHERE RES_ID = 'NE=12,PORT=3';"
                     "UPDATE INV_OBJECT SET ATTRIBUTES = '{\"name\": \"P3\"}' WHERE RES_ID = 'NE=12,PORT=5'");
    // Port 5 comes first, while the device's row P3 still belongs to port 3. Both names must be
    // right after the second call, so replacing a name must not delete the row that now belongs to
    // the other port.
    adapter->ApplyConfigOnDevice({task(7, 5, 5)}, errors);
    adapter->ApplyConfigOnDevice({task(7, 3, 3)}, errors);
    EXPECT_EQ(installation.value("SELECT HOST_NAME FROM PMS_HOST_NAME WHERE RES_ID = 'NE=12,PORT=3'"), "GE3");
    EXPECT_EQ(measured(), (Names{"GE3", "P3"}));

    installation.run("UPDATE INV_OBJECT SET ATTRIBUTES = '{\"name\": \"GE5\"}' WHERE RES_ID = 'NE=12,PORT=5'");
    store(*task(7, 3, 5));
    restart(); // this process is not notified of the change
    // The adapter compares the names again when it collects the data of a period, so the row of
    // port 5 is replaced without a request to change it.
    adapter->getPerfData({task(7, 3, 5)}, *CFWDataReportListener::getInstance());
    EXPECT_EQ(measured(), (Names{"GE3", "GE5"}));

    // The inventory replaces port 3 with port 6.
    installation.run("UPDATE INV_OBJECT SET ATTRIBUTES = '{\"name\": \"GE3\"}' WHERE RES_ID = 'NE=12,PORT=6'");
    // Ports 3 and 6 are both called GE3 now and share one row. Deleting port 3 must leave that row
    // because port 6 needs it; keepSharedRows takes it out of the list. Once port 6 is deleted
    // too, the row goes.
    adapter->ApplyConfigOnDevice({task(7, 6, 6)}, errors);
    adapter->DeleteConfigOnDevice({task(7, 3, 3)}, errors);
    EXPECT_EQ(measured(), (Names{"GE3", "GE5"}));
    adapter->DeleteConfigOnDevice({task(7, 6, 6)}, errors);
    EXPECT_EQ(measured(), Names{"GE5"});
}

// A renamed port needs a new row on the device. If this can't be created, the old one must stay
// and the change must be tried again later.
TEST_F(K8, RenamesLaterWhatTheDeviceRefused) {
    const ManagedDevice device(installation, "--refuse " + rowOf("GE1"));
    const CollectTaskPtr port = task(7, 1, 1);
    const auto rename = [&](const std::string& name) {
        installation.run("UPDATE INV_OBJECT SET ATTRIBUTES = '{\"name\": \"" + name +
                         "\"}' WHERE RES_ID = 'NE=12,PORT=1'");
    };
    const auto passPeriod = [&] { adapter->getPerfData({port}, *CFWDataReportListener::getInstance()); };
    ASSERT_EQ(adapter->ApplyConfigOnDevice({port}, errors), rc::Ok);
    passPeriod();
    rename("GE1");
    // The device refuses the row GE1. Port 1 is still measured under its old name, since deleting
    // P1 at this point would leave it without any row.
    adapter->ApplyConfigOnDevice({port}, errors);
    EXPECT_EQ(measured(), Names{"P1"});
    rename("GE2");
    // During this period the host names can't be read or stored. The renaming to GE2 must not be
    // forgotten, as the period after it has to complete it.
    installation.run("ALTER TABLE PMS_HOST_NAME RENAME COLUMN HOST_NAME TO AWAY");
    passPeriod();
    installation.run("ALTER TABLE PMS_HOST_NAME RENAME COLUMN AWAY TO HOST_NAME");
    passPeriod();
    EXPECT_EQ(measured(), Names{"GE2"});
}

// A port that has no name is measured under its id, but one whose name can't be determined at the
// moment must not be, as this would create a row that is wrong later.
TEST_F(K8, MeasuresNothingUnderAWrongName) {
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 101, 101)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{"NE=12,PORT=101"}) << "it has no name";
    // Now port 101 has a name. Applying it for group 8 also replaces the row that group 7 created
    // under the id, so the port isn't measured twice.
    installation.run("INSERT INTO INV_OBJECT SELECT 'FixedNetworkLTP', 'NE=12,PORT=101', 12, '{\"name\": \"P101\"}'");
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(8, 101, 101)}, errors), rc::Ok);
    EXPECT_EQ(measured(), Names{"P101"});

    // Without the table the lookup fails, which is different from finding no name. The port gets
    // an error and no row.
    installation.run("ALTER TABLE INV_OBJECT RENAME TO AWAY");
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 1)}, errors), rc::Failed) << "the name is unknown at the moment";
    installation.run("ALTER TABLE AWAY RENAME TO INV_OBJECT");
    EXPECT_EQ(measured(), Names{"P101"});
    errors.clear();
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 1)}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P1", "P101"}));

    const auto points = task(8, 2, 2); // they have names in another service, which doesn't respond
    // Collections are constant, so the main type is changed in a copy, which then replaces the
    // only collection of the task.
    auto point = std::make_shared<_stPMCollectionInfo>(*points->lstCollection.front());
    point->oPMRes.nMainType = 7200;
    points->lstCollection = {point};
    // Both tasks are in one request. The call fails because of the second, but the first must be
    // carried out.
    EXPECT_EQ(adapter->ApplyConfigOnDevice({task(7, 102, 102), points}, errors), rc::Failed);
    EXPECT_EQ(measured(), (Names{"NE=12,PORT=102", "P1", "P101"})) << "a port without a name is still measured";
}

// If groups of the same resource type measure different kinds of objects, each has its own task.
TEST_F(K8, GroupsOfDifferentObjectsHaveSeparateTasks) {
    // Group 8 now measures objects of type 13, while group 7 stays with 12. The adapter is
    // restarted to read this again.
    installation.run(
        "UPDATE TDT_BULK_DEV_ATTR SET HOST_OBJ_TYPE_ID = 13 WHERE DEV_TYPE_ID = 100 AND INDICATOR_GRP_ID = 8");
    restart();
    const ManagedDevice device(installation);
    ASSERT_EQ(adapter->ApplyConfigOnDevice({task(7, 1, 2), task(8, 1, 2)}, errors), rc::Ok);
    // The names contain the groups, i7 and i8, where a common task has the resource type, i100.
    EXPECT_EQ(taskNames(), "n123_g15_i7_t0 n123_g15_i8_t0 ");
    u32 type = 0;
    EXPECT_EQ(database->getMutiInsTypeResTypeByIndiGrpID(8, type), rc::Ok);
    // Both groups still have this resource type, so it would not be enough to tell their tasks
    // apart.
    EXPECT_EQ(type, 100u);
}

// A renamed column makes the statements that use it fail, which acts like an outage at a chosen
// point. The same command must work once the column is back.
TEST_F(K8, WorksAgainAfterAnOutageOfTheDatabase) {
    const ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, 1, 3), faults = task(8, 4, 4);
    installation.run("ALTER TABLE PMS_ID_VALUE RENAME COLUMN ID_VALUE TO AWAY");
    EXPECT_EQ(adapter->ApplyConfigOnDevice({octets}, errors), rc::Failed);
    EXPECT_EQ(taskNames(), "") << "its name needs the id of this system";
    installation.run("ALTER TABLE PMS_ID_VALUE RENAME COLUMN AWAY TO ID_VALUE");
    errors.clear();
    ASSERT_EQ(adapter->ApplyConfigOnDevice({octets, faults}, errors), rc::Ok);

    installation.run("ALTER TABLE PMS_KSL8_RES_INFO RENAME COLUMN RES_ID TO AWAY");
    // remove() changes the device and its memory before the table, so this call fails after the
    // rows of ports 1 to 3 are gone from the device. Their records remain.
    EXPECT_NE(adapter->updateCollectionStatus(false, {octets}, errors), rc::Ok);
    installation.run("ALTER TABLE PMS_KSL8_RES_INFO RENAME COLUMN AWAY TO RES_ID");
    // The repeated request finds nothing to delete on the device, but must still remove the
    // records left by the first one. Only port 4 of group 8 remains stored.
    EXPECT_EQ(adapter->updateCollectionStatus(false, {octets}, errors), rc::Ok);
    EXPECT_EQ(stored(), "1 1");
    // Resuming has to write all three ports again, so the adapter must not take them for measured
    // after the failure.
    EXPECT_EQ(adapter->updateCollectionStatus(true, {octets}, errors), rc::Ok);
    EXPECT_EQ(measured(), (Names{"P1", "P2", "P3", "P4"}));
    EXPECT_TRUE(errors.empty());
}
