// Tasks on a device, with the real database.
#include "pw_fixture.h"

#include "adapters/pw/adapter.h"
#include "adapters/pw/history_files.h"
#include "files/testing/file_server.h"
#include "pm_common/settings.h"
#include "snmp/testing/agent.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

#include <fstream>
#include <thread>

using namespace pw;

namespace {
// Runs the adapter and its task manager against an SNMP agent and a real database. A test applies
// or deletes collections, disturbs something (a restart, a device reset, another PM mode, removed
// rows) and compares the returned code, the device's tables and the service's tables.
// getFilesFromDevice plays a cycle of the engine, which is also where lost or postponed tasks are
// created. The calls add to errors without emptying it, so a test clears it before it counts
// again. The constants are what onDevice() shows for the ordinary and the EVPN task: the name,
// with the period after g, and the resource type.
const std::string kOrdinary = "n127001_g15_y1731_0 22", kEVPN = "n127001_g15_i10000_y1731_0 29";
}

// A device has one task for ordinary groups and one for EVPN, whatever the number of collections.
// inTables() gives the number of tasks and of measured resources: losses with a and b make 1 2,
// then delays adds nothing for a, while evpn adds a task and a resource, which makes 2 3.
TEST_F(Pw, AllCollectionsShareATask) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a", "b"}), delays = task(8, {"a"}), evpn = task(9, {"a"});
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary);
    EXPECT_EQ(
        ManagedDevice::at(bulk_statistics::kTaskTransfer, CPMSCommonFunctions::EncodeAscii("n127001_g15_y1731_0")), "2")
        << "devices of this version upload every 30 minutes";
    EXPECT_EQ(inTables(), "1 2");
    ASSERT_EQ(adapter.ApplyConfigOnDevice({delays, evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary + ", " + kEVPN);
    EXPECT_EQ(inTables(), "2 3");

    // Only b loses its last group here, so the counts go from 2 3 to 2 2. The ordinary task has to
    // stay until delays, the last user of a, is deleted too.
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary + ", " + kEVPN) << "another group measures one of the resources";
    EXPECT_EQ(inTables(), "2 2");
    EXPECT_EQ(adapter.DeleteConfigOnDevice({delays}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kEVPN);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), "");
    EXPECT_EQ(inTables(), "0 0");
    EXPECT_TRUE(errors.empty());
}

// Two collections with different periods share one task, which must get the shorter period, or the
// collection with 15 would miss values. Both ways of creation are covered: by the command itself
// in mode 1, and by the later file request in mode 2.
TEST_F(Pw, TheShortestPeriodDecides) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    // This set orders the pointers by address, so the loop below gives 60 to the lower address and
    // 15 to the other. Where tasks are visited in that order, the longer period comes first, and
    // code that took the first one it found would fail.
    const std::set sorted{std::make_shared<stCollectionTask>(), std::make_shared<stCollectionTask>()};
    for (const int mode : {1, 2}) { // in mode 2, the task is only created when its files are requested
        CollectTaskSet wanted;
        for (u32 period = 60; const auto& one : sorted) {
            *one = *task(7, {std::to_string(period)});
            // The list holds shared pointers, so the collection is copied before its period is
            // changed. The exchange hands out 60 and leaves 15 for the next round. The resource
            // was named before that, so the two resources are "60" and "15".
            auto collection = std::make_shared<_stPMCollectionInfo>(*one->lstCollection.front());
            one->ulGranularity = collection->oCollectionIndex.ulGranularity = std::exchange(period, 15);
            one->lstCollection = {collection};
            wanted.insert(one);
        }
        setPMMode(mode);
        ASSERT_EQ(adapter.ApplyConfigOnDevice(wanted, errors), rc::Ok);
        setPMMode(1);
        // The request carries one of the two tasks. If that is the one with 60, the 15 in the
        // expected name can only come from the other collection known for the device.
        stFileInfo request{.lstCollectTask = {*wanted.begin()}};
        EXPECT_EQ(tasks->getFilesFromDevice(request), 2u) << "it has written no file yet";
        EXPECT_EQ(onDevice(), kOrdinary);
        ASSERT_EQ(adapter.DeleteConfigOnDevice(wanted, errors), rc::Ok);
    }
}

// The process may end between any two steps. The same command then completes the change.
TEST_F(Pw, WorksAgainAfterARestart) {
    const ManagedDevice device(installation);
    const CollectTaskPtr losses = task(7, {"a", "b"});
    const std::string row = CPMSCommonFunctions::EncodeAscii("n127001_g15_y1731_0");
    // Destroys a row on the device through a session of its own, so that the service's tables
    // don't learn of it.
    const auto removeRow = [&](const MibObject& column, const std::string& index) {
        int status = 0;
        PPSnmp session(status);
        CDevTable table(session, ManagedDevice::record());
        table.addToVBList(column, index, std::int32_t(kDestroy));
        EXPECT_EQ(table.write(), rc::Ok);
    };
    const auto removeTask = [&] { removeRow(bulk_statistics::kTaskRowStatus, row); };
    // The cases step backwards through a creation, whose order is: the task on the device, its
    // resource there, the row in PMS_BULK_DEV_TASK, the rows in PMS_PW_TASK_RES, and last the
    // collections' rows. An undo removes what the steps after its point have done. The second case
    // differs: the tables name a task that the device no longer has.
    const std::pair<const char*, std::function<void()>> ends[] = {
        {"before the collections' rows", [] {}},
        {"before the collections' rows, and another collector took the task away", removeTask},
        {"before the resources' rows", [&] { installation.run("DELETE FROM PMS_PW_TASK_RES"); }},
        {"before the task's row",
         [&] { installation.run("DELETE FROM PMS_PW_TASK_RES; DELETE FROM PMS_BULK_DEV_TASK"); }},
        {"before the device had its resources",
         [&] {
             installation.run("DELETE FROM PMS_PW_TASK_RES; DELETE FROM PMS_BULK_DEV_TASK");
             // The index continues the task's row with the type 22 and the object "*", written as
             // its length 1 and its character code 42.
             removeRow(bulk_statistics::kResourceRowStatus, row + ".22.1.42");
         }},
    };
    for (const auto& [when, undo] : ends) {
        SCOPED_TRACE(when);
        // The first call makes a complete task, the undo cuts it back, and the second call has to
        // fill the gap without failing on what is still there. A round starts with the result of
        // the one before, so from the second round on the first call also meets an existing task.
        ASSERT_EQ(tasks->createTaskOnDevice(*losses, false), rc::Ok);
        undo();
        restart();
        ASSERT_EQ(tasks->createTaskOnDevice(*losses, false), rc::Ok);
        EXPECT_EQ(onDevice(), kOrdinary);
        EXPECT_EQ(inTables(), "1 2");
    }
    // From here on the collections are in the database, where a restart can find them. Without
    // them, deleting a would look like the end of the last collection, and b would lose its task.
    store(losses);
    restart();
    ASSERT_EQ(tasks->deleteTaskOnDevice(*task(7, {"a"}), false), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary) << "the other collection still uses it";
    removeTask(); // and then the process ended
    restart();
    EXPECT_EQ(tasks->deleteTaskOnDevice(*losses, false), rc::Ok);
    EXPECT_EQ(inTables(), "0 0");
    restart();
    EXPECT_EQ(tasks->deleteTaskOnDevice(*losses, false), rc::Ok) << "it was already deleted";
}

TEST_F(Pw, ReportsWhatDevicesRefuse) {
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a", "b"});
    // Refuses the two steps of a creation in turn: first the task's row, then the resource's row.
    // Each round has a new agent. The failure must be reported for both a and b and leave nothing
    // in the tables, not even when the device had already accepted the task.
    for (const MibObject& refused : {bulk_statistics::kTaskRowStatus, bulk_statistics::kResourceRowStatus}) {
        const ManagedDevice device(installation, "--refuse " + std::string(refused));
        errors.clear();
        EXPECT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Failed);
        EXPECT_EQ(errors.size(), 2u);
        EXPECT_GT(errors.begin()->ulErrCode, 2u) << "which would be a warning";
        EXPECT_EQ(inTables(), "0 0");
    }
    ManagedDevice device(installation);
    EXPECT_EQ(adapter.findLostTasks({losses}).size(), 1u);
    // The creation itself succeeds, as findLostTasks confirms below. The result is 2 because
    // errors still holds the two entries of the last refused round.
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), 2u) << "with the errors from before";
    EXPECT_EQ(adapter.findLostTasks({losses}).size(), 0u);
    // While the device doesn't respond, the deletion fails and the tables keep their 1 2. The
    // repeated command needs these rows: without them the service would have no record of the task
    // that is still on the device.
    device.pause();
    errors.clear();
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Failed);
    EXPECT_EQ(errors.size(), 2u);
    EXPECT_EQ(errors.begin()->ulErrCode, rc::DeviceTimeout);
    EXPECT_EQ(inTables(), "1 2");
    device.resume();
    errors.clear();
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + inTables(), "0 0");
}

TEST_F(Pw, KeepsATaskOfUnknownType) {
    std::optional<ManagedDevice> device(std::in_place, installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr evpn = task(9, {"a"});
    ASSERT_EQ(adapter.ApplyConfigOnDevice({evpn}, errors), rc::Ok);
    // With this table away, nobody can tell whether group 9 is an EVPN group. Restoring the task
    // must work without that answer. The deletion must fail instead of guessing, since a wrong
    // guess would concern the ordinary task and leave this one behind.
    installation.run("ALTER TABLE TDT_INDICATOR_GROUP RENAME TO AWAY");
    device.reset();
    device.emplace(installation);
    stFileInfo request{.lstCollectTask = {evpn}};
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u) << "it has written no file yet";
    EXPECT_EQ(onDevice(), kEVPN) << "restored";
    EXPECT_EQ(adapter.DeleteConfigOnDevice({evpn}, errors), rc::Failed);
    EXPECT_EQ(errors.size(), 1u);
    installation.run("ALTER TABLE AWAY RENAME TO TDT_INDICATOR_GROUP");
    EXPECT_EQ(onDevice(), kEVPN);
    errors.clear();
    EXPECT_EQ(adapter.DeleteConfigOnDevice({evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), "");
}

TEST_F(Pw, LeavesNoTaskWhenFilesAreRequestedDuringADeletion) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a"}), evpn = task(9, {"a"});
    // Plays the engine, which goes on requesting files for a task while it is being deleted. The
    // thread is declared after losses and the adapter, so its destructor, which requests the stop
    // and joins, runs before they are gone. No file is written in this test, so any code but Ok
    // will do.
    const std::jthread cycles([&](const std::stop_token& stop) {
        for (stFileInfo request{.lstCollectTask = {losses}}; !stop.stop_requested();) {
            EXPECT_NE(tasks->getFilesFromDevice(request), rc::Ok);
            std::this_thread::sleep_for(std::chrono::milliseconds(1)); // so that commands get their turn
        }
    });
    const auto inTurn = [&](auto command) {
        // The turn is held for the whole command, so that a file request waits until both tasks
        // are handled.
        const DeviceTurn turn(12);
        EXPECT_EQ((adapter.*command)({losses, evpn}, errors), rc::Ok);
    };
    for (int i = 0; i < 5; ++i) {
        inTurn(&CPWDataCollectionAdapter::ApplyConfigOnDevice);
        inTurn(&CPWDataCollectionAdapter::DeleteConfigOnDevice);
        // The other thread sleeps 1 ms between its requests, so this leaves time for several of
        // them after the deletion. One that still relied on the deleted collections would create
        // the task again, and the next check would see it.
        std::this_thread::sleep_for(std::chrono::milliseconds(30));
        EXPECT_EQ(onDevice() + inTables(), "0 0");
    }
}

TEST_F(Pw, RestoresTheTaskAfterAReset) {
    std::optional<ManagedDevice> device(std::in_place, installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a"});
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    device.reset();
    device.emplace(installation);
    stFileInfo request{.lstCollectTask = {losses}};
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u) << "it has written no file yet";
    EXPECT_EQ(onDevice() + ' ' + inTables(), kOrdinary + " 1 1");

    device.reset();
    device.emplace(installation);
    // Differs from losses in its period alone, 5 instead of 15. The restored task must keep 15:
    // with the period of the request, the row would be named g15 and measure every 5.
    auto others = std::make_shared<stCollectionTask>(*losses);
    others->ulGranularity = 5;
    request.lstCollectTask = {others};
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u);
    const std::string row = CPMSCommonFunctions::EncodeAscii("n127001_g15_y1731_0");
    EXPECT_EQ(ManagedDevice::at(bulk_statistics::kTaskGranularity, row), "15") << "as its name says";
}

// The device's mode is unknown.
TEST_F(Pw, FindsItsTasksWithoutTheNeManager) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a"}), delays = task(8, {"b"});
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    // From here on the mode can't be read. Both commands must still work on the device: delays
    // joins the ordinary task, and deleting losses leaves it for b. If an unknown mode counted as
    // off, the last deletion would leave the task on the device.
    s_outside.reset();
    EXPECT_EQ(adapter.ApplyConfigOnDevice({delays}, errors), rc::Ok);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + ' ' + inTables(), kOrdinary + " 1 1");
    EXPECT_EQ(adapter.DeleteConfigOnDevice({delays}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + inTables(), "0 0");
    // The checks since the reset are EXPECTs, which don't end the test when they fail, so this
    // line is reached and the NE manager is back afterwards.
    s_outside.emplace();
}

TEST_F(Pw, ReachesDevicesBehindNeManagers) {
    // Devices of type 7000 get their SNMP requests through the NE manager. Creation, restoring
    // after a reset and deletion must give the same results that way. The type is set back at the
    // end, which a failed check doesn't prevent, as the test uses EXPECT throughout.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 7000");
    std::optional<ManagedDevice> device(std::in_place, installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a", "b"}), evpn = task(9, {"a"});
    EXPECT_EQ(adapter.ApplyConfigOnDevice({losses, evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary + ", " + kEVPN);
    device.reset();
    device.emplace(installation);
    stFileInfo request{.lstCollectTask = {losses, evpn}};
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u) << "it has written no file yet";
    EXPECT_EQ(onDevice(), kOrdinary + ", " + kEVPN);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses, evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + inTables(), "0 0");
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 100");
}

// The device has another engine after that.
TEST_F(Pw, ReachesAnSnmpV3DeviceAfterAReset) {
    // Here reset() belongs to the device itself, as there is no std::optional around it. SNMPv3
    // keys are bound to the engine ID, so the service has to learn the new engine after a reset. A
    // file request, a deletion and a creation each come first after one of the resets, so that
    // none can profit from another.
    ManagedV3Device device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const CollectTaskPtr losses = task(7, {"a"});
    stFileInfo request{.lstCollectTask = {losses}};
    EXPECT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    device.reset();
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u) << "it has written no file yet";
    EXPECT_EQ(onDevice(), kOrdinary);
    device.reset();
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Ok);
    device.reset();
    EXPECT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), kOrdinary);
    installation.run("UPDATE INV_SNMP_PARA SET VERSION = 1");
}

// A deletion may end between the task's resources and the task.
TEST_F(Pw, CompletesATaskThatMeasuresNothing) {
    const ManagedDevice device(installation, "--period 1");
    const CollectTaskPtr losses = task(7, {"a"});
    ASSERT_EQ(CPWDataCollectionAdapter(*tasks).ApplyConfigOnDevice({losses}, errors), rc::Ok);
    stFileInfo request{.lstCollectTask = {losses}};
    eventually([&] { return tasks->getFilesFromDevice(request) != 2u; }); // it has written a file
    int status = 0;
    PPSnmp session(status);
    CDevTable table(session, ManagedDevice::record());
    table.addToVBList(bulk_statistics::kResourceRowStatus,
                      CPMSCommonFunctions::EncodeAscii("n127001_g15_y1731_0") + ".22.1.42", std::int32_t(kDestroy));
    EXPECT_EQ(table.write(), rc::Ok);
    // The older file still exists, so the result isn't 2 although the resource is gone. The
    // request must add the resource again all the same. If it were content with finding a file,
    // the task would go on measuring nothing.
    EXPECT_NE(tasks->getFilesFromDevice(request), 2u) << "it has files";
    EXPECT_EQ(onDevice(), kOrdinary);
}

TEST_F(Pw, WaitsForASilentDeviceOnce) {
    const ManagedDevice device(installation, "--silent");
    // Without retries, a wait ends after a single timeout.
    installation.run("UPDATE INV_SNMP_PARA SET RETRIES = 0");
    const LogCapture log;
    EXPECT_EQ(CPWDataCollectionAdapter(*tasks).ApplyConfigOnDevice({task(7, {"a"}), task(9, {"b"})}, errors),
              rc::Failed);
    EXPECT_EQ(errors.size(), 2u);
    for (const auto& error : errors) EXPECT_EQ(error.ulErrCode, rc::DeviceTimeout);
    // Exactly one of the names may be in the log: after the first timeout the device counts as
    // silent, and the other task isn't tried, though its collection gets the same error. Comparing
    // the two answers leaves open which task comes first, as that depends on the order of the set.
    EXPECT_NE(log.has("TASK_NAME = n127001_g15_y1731_0"), log.has("TASK_NAME = n127001_g15_i10000_y1731_0"));
}

// Other tasks come first, and an older one of this service is replaced.
TEST_F(Pw, FindsItsTaskOnTheDevice) {
    const ManagedDevice device(installation);
    struct Table : bulk_statistics::StatisticsTable {
        using StatisticsTable::StatisticsTable;
        // Builds a task as another system would. The task's row is sent and confirmed before the
        // resource's row, which refers to it by name.
        void make(const std::string& name, u32 type, const std::string& object) {
            addTask(name, 15, 4);
            Pdu sent;
            EXPECT_EQ(send(sent), 0);
            addResource(name, type, object, kCreateAndGo);
            EXPECT_EQ(send(sent), 0);
        }
    };
    int status = 0;
    PPSnmp session(status);
    Table(session, ManagedDevice::record()).make("a", 12, "port 1");
    const std::string ofK8 = "n1_g15_i1_t3";
    Table(session, ManagedDevice::record()).make(ofK8, 22, "*");
    Table(session, ManagedDevice::record()).make("of earlier days", 22, "*");

    // The task "a" has another type, and the one in ofK8 is passed over although its type and
    // object fit, so the name matters too. "of earlier days" is adopted: nothing is created for
    // the collection, and the deletion empties the tables but leaves the device as it was.
    restart(true); // existing tasks of devices are used
    ASSERT_EQ(tasks->createTaskOnDevice(*task(7, {"a"}), false), rc::Ok);
    EXPECT_EQ(onDevice(), "a, " + ofK8 + " 22, of earlier days 22");
    EXPECT_EQ(tasks->getDeviceTaskName({12, false}), "of earlier days");
    ASSERT_EQ(tasks->deleteTaskOnDevice(*task(7, {"a"}), false), rc::Ok);
    EXPECT_EQ(onDevice() + ' ' + inTables(), "a, " + ofK8 + " 22, of earlier days 22 0 0");

    // Now both kinds use tasks that were found on the device. After the restart, the false in the
    // key must still lead to the ordinary one, so the two have to be stored apart.
    Table(session, ManagedDevice::record()).make("of EVPN", 29, "*");
    ASSERT_EQ(tasks->createTaskOnDevice(*task(9, {"a"}), true), rc::Ok);
    ASSERT_EQ(tasks->createTaskOnDevice(*task(7, {"a"}), false), rc::Ok);
    restart(true);
    EXPECT_EQ(tasks->getDeviceTaskName({12, false}), "of earlier days");

    // Without the argument, the adopted task is replaced by one with the service's own name, while
    // the other three stay. The expected order follows the lengths of the names: 1, 7, 12 and 19
    // characters.
    restart();
    ASSERT_EQ(tasks->createTaskOnDevice(*task(7, {"a"}), false), rc::Ok);
    EXPECT_EQ(onDevice(), "a, of EVPN 29, " + ofK8 + " 22, " + kOrdinary);
}

TEST_F(Pw, StopsReadingAnEndlessTable) {
    SnmpAgent agent;
    // None of these names is accepted, so the search goes on from row to row. The explicit length
    // 6 keeps the zero byte at the end of the name.
    for (int row = 1; row <= 3000; ++row)
        agent.put(Vb(Oid(std::string(bulk_statistics::kTaskName) + '.' + std::to_string(row)), OctetStr("n1_t0\0", 6)));
    ManagedDevice::manage(installation, agent.port());
    int status = 0;
    PPSnmp session(status);
    EXPECT_EQ(CPWDevTaskMgmt(session, ManagedDevice::record()).getY1731TaskNameFrmDev(false), "");
    // Reading to the end would take about 3000 requests at one row each. Fewer than 2000 show that
    // the search gave up before.
    EXPECT_LT(agent.requests().size(), 2000u);
    // The agent was registered with the static manage() and not by a ManagedDevice object, so the
    // test removes the device itself.
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

// The mode is changed by another system, or the NE manager didn't respond when the collections were created.
TEST_F(Pw, CreatesTasksForDevicesThatEnterPMModeLater) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    setPMMode(2);
    const CollectTaskPtr losses = task(7, {"a"}), delays = task(8, {"b"});
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses, delays}, errors), rc::Ok);
    ASSERT_EQ(onDevice(), "");
    setPMMode(1);
    stFileInfo request{.lstCollectTask = {losses}};
    // The request names losses alone, but the counts 1 2 include b of delays. The task is created
    // for all collections registered for the device in mode 2, not just for the requested ones.
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u) << "it has written no file yet";
    EXPECT_EQ(onDevice() + ' ' + inTables(), kOrdinary + " 1 2");
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses, delays}, errors), rc::Ok);
    // The same request still carries losses after the deletion. What it contains must not be
    // enough to create a task; the collections must be registered.
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u);
    EXPECT_EQ(onDevice() + inTables(), "0 0");

    // The task has the current period of its collections.
    setPMMode(2);
    // Registers the period 15 and withdraws it again, so that a remembered old period would show
    // in the name of the task created below.
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Ok);
    auto longer = std::make_shared<stCollectionTask>(*losses);
    // The collection is shared with losses, which must keep its 15 for the request, so a copy gets
    // the 30.
    auto collection = std::make_shared<_stPMCollectionInfo>(*losses->lstCollection.front());
    longer->ulGranularity = collection->oCollectionIndex.ulGranularity = 30;
    longer->lstCollection = {collection};
    ASSERT_EQ(adapter.ApplyConfigOnDevice({longer}, errors), rc::Ok);
    setPMMode(1);
    // The request still says 15, while the registered collection has 30. The name with g30 shows
    // which of them counts.
    EXPECT_EQ(tasks->getFilesFromDevice(request), 2u);
    EXPECT_EQ(onDevice(), "n127001_g30_y1731_0 22");
}

TEST_F(Pw, SwitchesThePMModeOnForEvpn) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const auto mode = [&] { return installation.value("SELECT PM_MODE FROM INV_DEVICE"); };
    const CollectTaskPtr losses = task(7, {"a"}), evpn = task(9, {"a", "b"});
    setPMMode(2);
    EXPECT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + mode(), "2") << "its files are fetched";
    // EVPN needs the PM mode, so new collections of that kind change it from 2 to 1. From then on
    // the ordinary collections need a task on the device too, so this command also creates the one
    // that was left out for losses.
    EXPECT_EQ(adapter.ApplyConfigOnDevice({evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + ' ' + mode(), kOrdinary + ", " + kEVPN + " 1") << "now it uploads them";

    setPMMode(2); // done by another system
    // These collections are known already, so the mode that the other system has chosen is left
    // alone, and the result is the warning 2.
    EXPECT_EQ(adapter.ApplyConfigOnDevice({evpn}, errors), 2u);
    EXPECT_EQ(errors.begin()->ulErrCode, rc::EvpnNotInNewMode) << "as the error of the first collection";
    errors.clear();
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses, evpn}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + ' ' + inTables(), kOrdinary + ", " + kEVPN + " 0 0") << "the device isn't changed";
    setPMMode(1);
    EXPECT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice() + ' ' + inTables(), kOrdinary + ", " + kEVPN + " 1 1") << "it uses its old task again";
    setPMMode(2);
    // The deletion above also removed evpn from the tables, so it is new again here. That is the
    // difference from the call that got the warning.
    EXPECT_EQ(adapter.ApplyConfigOnDevice({evpn}, errors), rc::Ok) << "a new collection switches the mode on again";
    EXPECT_EQ(mode(), "1");
    EXPECT_EQ(adapter.DeleteConfigOnDevice({evpn}, errors), rc::Ok);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses}, errors), rc::Ok);
    EXPECT_EQ(onDevice(), "");
}

TEST_F(Pw, RegistersItsCollections) {
    // Looks a resource up in the register, where group 0 stands for any group. The returned
    // collection is checked as well, so an entry found under a wrong resource or group doesn't
    // pass.
    const auto isOn = [](const char* resource, u32 group) {
        CollectTaskPtr task;
        CollectionPtr collection;
        return CPWOAMTaskMgr::getCollectTaskByResource(12, resource, group, task, collection) == rc::Ok &&
               collection->oPMRes.strResID == resource && (group == 0 || task->ulIndiGroupID == group);
    };
    // The task has no collections, so this asks about the device alone: it is known if it isn't
    // moved to the second set.
    const auto isKnown = [&] {
        CollectTaskSet known{task(0, {})}, unknown;
        CPWOAMTaskMgr::separateUnknownCollectTasks(known, unknown);
        return unknown.empty();
    };
    EXPECT_FALSE(isKnown());
    installation.run("INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME) VALUES "
                     "(10, 100, 'of another adapter')");
    store(task(10, {"c"}));
    restart();
    EXPECT_FALSE(isKnown() || isOn("c", 0));
    store(task(7, {"a", "b"}));
    restart();
    EXPECT_TRUE(isKnown() && isOn("a", 7) && isOn("b", 0));
    EXPECT_FALSE(isOn("a", 8) || isOn("c", 0));

    // The resource c isn't registered, and naming it does no harm. The group's task remains
    // because of b, and it is found even when asked for with a, which is no longer in it.
    CPWOAMTaskMgr::deleteCollectionTask(*task(7, {"a", "c"}));
    EXPECT_FALSE(isOn("a", 7));
    EXPECT_TRUE(isOn("b", 7) && isKnown() && CPWOAMTaskMgr::GetCollectionTask(*task(7, {"a"})));
    CPWOAMTaskMgr::addCollectionTask(*task(7, {"a"}));
    EXPECT_TRUE(isOn("a", 7));

    // Has the same device, group and resource as the registered collection and differs in its
    // type. Deleting or forgetting the thresholds must not take the collection of the data with
    // them.
    const CollectTaskPtr thresholds = task(7, {"a"}, 1731, EnCollectionType::Tca);
    CPWOAMTaskMgr::addCollectionTask(*thresholds);
    CPWOAMTaskMgr::deleteCollectionTask(*thresholds);
    EXPECT_TRUE(isOn("a", 7));
    CPWOAMTaskMgr::forgetCollectionTask(*thresholds);
    EXPECT_TRUE(isOn("a", 7)) << "its data is still collected";
}

TEST_F(Pw, StoresNamesOfResources) {
    const auto name = [&] { return installation.value("SELECT HOST_NAME FROM PMS_HOST_NAME WHERE RES_ID = 'a'"); };
    EXPECT_EQ(CPWDBInterface::insertHostNameInfo({{"a", 12, 1731, 1, "ge0"}, {"b", 12, 1731, 1, "ge1"}}), rc::Ok);
    EXPECT_EQ(name(), "ge0");
    EXPECT_EQ(CPWDBInterface::insertHostNameInfo({{"a", 12, 1731, 1, "ge2"}}), rc::Ok);
    EXPECT_EQ(name(), "ge2");

    // The initial text shows that an unknown number leaves the argument as it was, instead of
    // emptying it.
    std::string priority = "none";
    const CPWDBInterface database;
    database.getResourceDescription(1, priority);
    EXPECT_EQ(priority, "none");
    database.getResourceDescription(17310, priority);
    EXPECT_EQ(priority, "7");
}

TEST_F(Pw, MakesDevicesUploadTheirNewestFile) {
    const std::filesystem::path home = installation.root / "ftp", uploads = home / "Bulk_Stat/Y1731/12";
    const FileServer ftp("ftp", installation.root / "ftpd", home);
    const std::string options = "--period 1 --ports " + std::to_string(ftp.port) + ",1";
    std::optional<ManagedDevice> device(std::in_place, installation, options);
    auto losses = std::make_shared<stCollectionTask>(*task(7, {"a"}));
    // A reference into the task that ask() sends, so a change made here is part of the next
    // request.
    _StxFtpConfigInfo& account = losses->oXFtpConfig;
    account = {.strBaseDir = home / "", .strServerIP = ftp.host, .strUserName = ftp.user};
    account.varUpdateTime = refl::CDateTime(2026, 1, 1);
    ZARVOAESCipher::encryptEx(ftp.password, account.strPassword);
    const auto ask = [&](std::string& file) {
        stFileInfo request{.lstCollectTask = {losses}};
        const u32 code = tasks->getFilesFromDevice(request);
        file = request.strFilePath;
        return code;
    };
    std::string file;
    EXPECT_EQ(ask(file), 2u) << "no task";
    ASSERT_EQ(tasks->createTaskOnDevice(*losses, false), rc::Ok);
    eventually([&] { return ask(file) == rc::Ok; });
    EXPECT_TRUE(file.starts_with("A_")) << file;
    eventually([&] { return !std::filesystem::is_empty(uploads); });
    EXPECT_FALSE(std::filesystem::is_empty(uploads));

    // The account is only sent to the device again after it has changed.
    const auto toldUser = [&] {
        int status = 0;
        PPSnmp session(status);
        Pdu pdu;
        pdu += Vb(Oid(std::string(bulk_statistics::kServerUser) + '.' +
                      CPMSCommonFunctions::EncodeAscii("PMS_Y1731_127001")));
        session.get(pdu, *ManagedDevice::record()->pTarget);
        return pdu.get_vb(0).get_printable_value();
    };
    // The name changes but the update time doesn't, so the device keeps the old user. One second
    // more in the update time is then enough to have the account sent.
    account.strUserName = "other";
    EXPECT_EQ(ask(file), rc::Ok);
    EXPECT_EQ(toldUser(), ftp.user);
    account.varUpdateTime += std::chrono::seconds(1);
    EXPECT_EQ(ask(file), rc::Ok);
    EXPECT_EQ(toldUser(), "other");
    device.reset(); // it loses the account and its task
    device.emplace(installation, options);
    eventually([&] { return ask(file) == rc::Ok; });
    EXPECT_EQ(toldUser(), "other");
    // The device loses its account while the service has no task on it, so no file request can
    // notice the reset. The next creation must not assume that the device still has what it was
    // told before.
    ASSERT_EQ(tasks->deleteTaskOnDevice(*losses, false), rc::Ok);
    device.reset(); // while it measures nothing
    device.emplace(installation, options);
    ASSERT_EQ(tasks->createTaskOnDevice(*losses, false), rc::Ok);
    eventually([&] { return ask(file) == rc::Ok; });
    EXPECT_EQ(toldUser(), "other");

    // The file is dated 100 days back (2400 hours). A request must not clear it away because of
    // its age.
    std::ofstream(uploads / "old") << "a file that has not been read yet";
    std::filesystem::last_write_time(uploads / "old",
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(2400));
    EXPECT_EQ(ask(file), rc::Ok);
    EXPECT_TRUE(std::filesystem::exists(uploads / "old"));

    // The clock was set back, and then the account was changed.
    account.strUserName = "later";
    // The update time is now earlier than the one last sent. It has to be compared for being
    // different; a check for a later time would leave the device with the user "other".
    account.varUpdateTime -= std::chrono::hours(1);
    EXPECT_EQ(ask(file), rc::Ok);
    EXPECT_EQ(toldUser(), "later");

    // The update time stays the same here, so the protocol must be compared on its own.
    account.nProtocolType = 3; // the device's new version uses another one
    EXPECT_EQ(ask(file), rc::Ok);
    EXPECT_EQ(ManagedDevice::at(bulk_statistics::kServerProtocol, CPMSCommonFunctions::EncodeAscii("PMS_Y1731_127001")),
              "3");

    // The server has another address. The old one is deleted on the device, with its password.
    restart();
    account.strServerIP = "127.0.0.2";
    EXPECT_EQ(ask(file), rc::Ok);
    const auto address = [](const char* row) {
        return ManagedDevice::at(bulk_statistics::kServerAddress, CPMSCommonFunctions::EncodeAscii(row));
    };
    EXPECT_EQ(address("PMS_Y1731_127001"), "");
    EXPECT_EQ(address("PMS_Y1731_127002"), "127.0.0.2");
    // The password can't be decrypted, so the request must fail. The later update time makes the
    // service send the account again; otherwise it wouldn't need the password.
    account.strPassword = "not encrypted";
    account.varUpdateTime += std::chrono::seconds(1);
    EXPECT_NE(ask(file), rc::Ok);
}

TEST_F(Pw, SwitchesTheMegsOfCollections) {
    const ManagedDevice device(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    std::filesystem::create_directory_symlink(PM_BINARY_DIR "/rtsp", installation.root / "rtsp");
    CResourceFileManager::getInstance()->addResourceFile(installation.root / "etc/zarvo.cfg");
    installation.run(R"(INSERT INTO INV_OBJECT VALUES ('MEG', 'NE=12,MEG=1', 12, '{"name": "ab"}'))");
    // Reads the switch of the MEG "ab" from the device. The OID ends with the name's length 2 and
    // its character codes 97 and 98; the value is 1 for on and 2 for off.
    const auto isOn = [&] {
        int status = 0;
        PPSnmp session(status);
        Pdu pdu;
        pdu += Vb(Oid("1.3.6.1.4.1.32473.5.25.235.1.1.1.1.11.2.97.98"));
        session.get(pdu, *ManagedDevice::record()->pTarget);
        return pdu.get_vb(0).get_printable_value();
    };
    // Both groups measure the same MEG. The second resource of losses has no row in INV_OBJECT,
    // which must not make the command fail.
    const CollectTaskPtr losses = task(7, {"NE=12,MEG=1", "NE=12,MEG=unknown"}, 20),
                         delays = task(8, {"NE=12,MEG=1"}, 20);
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses, delays}, errors), rc::Ok);
    EXPECT_EQ(isOn(), "1");
    EXPECT_EQ(adapter.updateCollectionStatus(false, {losses}, errors), rc::Ok);
    EXPECT_EQ(isOn(), "1") << "another group measures it";
    EXPECT_EQ(adapter.updateCollectionStatus(false, {delays}, errors), rc::Ok);
    EXPECT_EQ(isOn(), "2");
    EXPECT_EQ(adapter.updateCollectionStatus(true, {delays}, errors), rc::Ok);
    EXPECT_EQ(isOn(), "1");
    store(losses);
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 11"); // now it belongs to the remote PM system
    // The switch must stay on when the last collection here is deleted, because the stored one
    // with status 11 still needs the MEG. Once that row is gone, the same deletion turns it off.
    EXPECT_EQ(adapter.DeleteForExport({losses}, errors), rc::Ok);
    EXPECT_EQ(adapter.DeleteConfigOnDevice({delays}, errors), rc::Ok);
    EXPECT_EQ(isOn(), "1");
    installation.run("DELETE FROM PMS_COLLECTION");
    EXPECT_EQ(adapter.DeleteConfigOnDevice({losses, delays}, errors), rc::Ok);
    EXPECT_EQ(isOn(), "2");
}

TEST(MegSwitch, IsFoundByTheMegsName) {
    // The name lies between "MEGID=" and the next slash or the end of the text, and its length and
    // character codes are added to the OID: ab gives .2.97.98. Without a name the result is empty
    // and not the bare OID, which would address no MEG.
    for (const auto& [text, oid] : {std::pair("x/MEGID=ab/INDEX=3", "1.2.2.97.98"),
                                    {"/MEGID=ab", "1.2.2.97.98"},
                                    {"/MEGID=/INDEX=3", ""},
                                    {"/INDEX=3", ""},
                                    {"", ""}})
        EXPECT_EQ(getCompleteOID("1.2", text), oid) << text;
}
