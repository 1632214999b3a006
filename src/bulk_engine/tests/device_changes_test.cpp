// Devices and resources that change, and NEs that move between collectors.
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_device.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/tasks/CBulkRTPTask.h"
#include "bulk_engine/tasks/CConfigTask.h"
#include "bulk_engine/tasks/CFWInitTask.h"
#include "bulk_engine/tasks/CQDVSRollBackHandlerTask.h"
#include "collect_core/collections/collector_commands.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/updates.h"
#include "dbgate/testing/postgresql_server.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/q_nedeployment.h"
#include "messages/qinventorydctools.h"
#include "messages/qinventoryne.h"
#include "messages/qpmsreschange.h"
#include "messages/qpmsservercollector.h"
#include "messages/realtimeperformance.h"
#include "messages/topology.h"
#include "snmp/testing/agent.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/hand_over.h"

#include <future>
#include <thread>

namespace {

// Runs commands against an SQLite installation in the test's own thread, so a test can check the
// adapter, the memory and the tables as soon as give() returns.
class DeviceChanges : public BulkDevice {
protected:
    DeviceChanges() {
        // The base class has already built the installation and the agent exists before this body
        // runs, so its port can be written to the table here.
        installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()));
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12); // it may be cached from an earlier installation
    }

    // Encodes the request as it would arrive in a message and calls the handler of a fresh task
    // directly. The follow-ups are settled before it returns, because some effects of a command
    // come only with them.
    template <class Task> static void give(u32 command, const AsnType& request) {
        ZarvoCmdMSG message(command, {kBulkCollectorProcess, 0}, request.encoded());
        Task(nullptr, "task").ZarvoTaskCmdRecv(&message);
        FollowUps::fromInventory().settle();
    }
    // Writes rows without touching the memory, whereas enter() fills the memory without writing
    // rows. Rows stored under ZarvoGetProcId() belong to this process, those under the default
    // number to another collector.
    void store(const CollectionList& collections, u16 process = kBulkCollectorProcess) { // their rows
        CollectionList failed;
        EXPECT_EQ(insertCollectionInfo(process, 0, collections, failed), 0u);
    }
    // Takes the calls, so each is reported once. One deletion gives "DeleteConfigOnDevice " with a
    // space at the end, and no call gives an empty string.
    std::string calls() {
        std::string names;
        for (const auto& call : adapter().takeCalls()) names += call.operation + ' ';
        return names;
    }

    const SnmpAgent agent;
    CCollectTaskInfo& collections = *CCollectTaskInfo::getInstance();
};

} // namespace

// The report names ports 1 and 3. Port 1 has two collections in memory, port 2 must keep its
// index, and port 3 has only a row, so its change can be seen in the table alone.
TEST_F(DeviceChanges, ResourcesGetNewMibIndexes) {
    // collection() returns a pointer to a constant record, so a changed one has to be a copy.
    auto third = std::make_shared<_stPMCollectionInfo>(*collection(3));
    third->oPMRes.nSubType = 2; // as a collection of the SNMP collector, it would keep its index
    enter({collection(1), collection(2), collection(1, EnCollectionType::DataAndTca)});
    store({collection(1), collection(2), third}, ZarvoGetProcId());
    qPMSResChange::QAsnMibIndexChangedRpt report;
    auto& change = report.changedResMibIndexPairList.Append();
    change.resID.strFDN = "NE=12,PORT=1";
    change.resID.strMOC = "6";
    change.newMibIndex = "17";
    auto& other = report.changedResMibIndexPairList.Append();
    other.resID.strFDN = "NE=12,PORT=3";
    other.newMibIndex = "18";
    give<CConfigTask>(cmd::MibIndexesChanged, report);
    // A multiset keeps duplicates, which shows that both collections of port 1 got index 17 and
    // not just one of them.
    std::multiset<std::string> indexes;
    for (const CollectionPtr& each : collections.getCollectionsOfDevice(12)) indexes.insert(each->oPMRes.strMibIndex);
    EXPECT_EQ(indexes, (std::multiset<std::string>{"17", "17", "2"}));
    EXPECT_EQ(installation.value("SELECT MIB_INDEX FROM PMS_COLLECTION WHERE RES_ID = 'NE=12,PORT=1'"), "17");
    EXPECT_EQ(installation.value("SELECT MIB_INDEX FROM PMS_COLLECTION WHERE RES_ID = 'NE=12,PORT=3'"), "18");
}

// Both commands must clear the memory, the adapter and the rows, even if the device itself can no
// longer be reached.
TEST_F(DeviceChanges, DeletingADeviceDeletesItsCollections) {
    adapter().answer = [](const std::string&, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
        // The call as a whole succeeds but names the collection as failed, so the deletion on the
        // device stays open. The last part of the test depends on this.
        errors.insert({(*tasks.begin())->lstCollection.front()->oCollectionIndex, rc::DeviceOffline});
        return u32{rc::Ok}; // it was switched off before
    };
    for (const u32 command : {cmd::DeviceDeleted, cmd::DeleteDevice}) {
        enter({collection(1)});
        store({collection(1)});
        store({collection(2)}, ZarvoGetProcId()); // could not be loaded
        AsnEmsIfDelDevReq notification;
        give<CConfigTask>(cmd::DeviceDeleted, AsnType(notification)); // without a device
        // A notification that names no device must not delete anything, so both rows are still
        // there.
        EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION"), "2");
        notification.iDevID = 12;
        AsnResHandsyncReq request;
        // The two commands carry the device number in different messages: this one in requestid,
        // the other in iDevID.
        request.requestid = 12;
        give<CConfigTask>(command, command == cmd::DeviceDeleted ? AsnType(notification) : AsnType(request));
        EXPECT_TRUE(collections.getCollectionsOfDevice(12).empty());
        // Only port 1 was in memory, so there is one call, although the rows of both ports are
        // deleted.
        EXPECT_EQ(calls(), "DeleteConfigOnDevice ");
        EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION"), "0");
    }
    adapter().answer = nullptr;

    CollectionErrorSet errors; // another device gets its number
    // The new collection is for port 2, but the first call must be the open deletion for port 1.
    // Otherwise the old tasks would stay beside the new ones.
    EXPECT_EQ(COperationHandlerTask::createCollection({collection(2)}, errors, false), rc::Ok);
    const auto first = adapter().takeCalls().front();
    EXPECT_EQ(first.operation, "DeleteConfigOnDevice") << "the adapter may still have the old tasks";
    EXPECT_EQ((*first.tasks.begin())->lstCollection.front()->oPMRes.strResID, "NE=12,PORT=1");
    // This collection came in through createCollection() and not through enter(), so TearDown()
    // does not know it.
    COperationHandlerTask::deleteCollectionsOf({12});
}

// The adapter task map is built while the device still exists. The deletion comes when the device
// can be found neither in the inventory nor in the cache, and it must still succeed without
// errors.
TEST_F(DeviceChanges, CollectionsCanBeDeletedAfterTheirDevice) {
    enter({collection(1)});
    store({collection(1)});
    CollectTaskSet tasks;
    collections.getCollectTasksByDevId(12, tasks);
    replaceFormerTasksWhenDue(makeAdapterTaskMap(tasks, ADAPTER_INTER_FACE_TYPE::Config)); // its type has changed
    installation.run("DELETE FROM INV_DEVICE");
    // Without this the cached record could answer for the deleted row, and the test would not show
    // the case it is meant for.
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    CollectionErrorSet errors;
    EXPECT_EQ(COperationHandlerTask::deleteMonitoringCollection({collection(1)}, errors), rc::Ok);
    EXPECT_TRUE(errors.empty());
}

// The adapter reports the device as offline for each call, yet the collection must be taken into
// memory. Only port 1 is expected there, because port 2 is run by the remote system.
TEST_F(DeviceChanges, SilentNEsAreAlsoMovedIn) {
    auto remote = std::make_shared<_stPMCollectionInfo>(*collection(2)); // run by the remote PM system
    remote->uMonitorStatus = EnCollectionStatus::QdvsMonitoring;
    store({collection(1), remote});
    adapter().answer = [](const std::string&, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
        errors.insert({(*tasks.begin())->lstCollection.front()->oCollectionIndex, rc::DeviceOffline});
        return u32{rc::DeviceOffline};
    };
    COperationHandlerTask::setInitStatus(true);
    const auto nes = std::make_shared<MigratedNEs>(MigratedNEs{12});
    // This message hands over an object within the process instead of an encoded request, so
    // give() cannot be used for it.
    ZarvoCmdMSG message(cmd::NEsMigratedIn, {kBulkCollectorProcess, 0}, HandOverTable::put(nes, typeid(MigratedNEs)));
    CFWInitTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    adapter().answer = nullptr;
    const CollectionList taken = collections.getCollectionsOfDevice(12);
    EXPECT_EQ(taken.size(), 1u);
    // The task loaded these itself, so they have to be removed here.
    collections.removeCollections(taken);
}

// Both collections must leave the memory, but only the row that is still under this process's
// number may be deleted. Deleting the other would take it from the collector that has it now.
TEST_F(DeviceChanges, NEsThatMigrateLeaveTheRowsOfTheirNewCollector) {
    enter({collection(1), collection(2)});
    store({collection(1)}, ZarvoGetProcId());
    store({collection(2)}); // already belongs to another collector
    COperationHandlerTask::setInitStatus(true);
    ZarvoCmdMSG message(cmd::NEsMigratedOut, {kBulkCollectorProcess, 0},
                        HandOverTable::put(std::make_shared<MigratedNEs>(1, 12), typeid(MigratedNEs)));
    CFWInitTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    EXPECT_TRUE(collections.getCollectionsOfDevice(12).empty());
    // The query joins the resources of all remaining rows, so a leftover row of port 1 would show
    // up here as well.
    EXPECT_EQ(installation.value("SELECT group_concat(RES_ID) FROM PMS_COLLECTION"), "NE=12,PORT=2");
}

// Only the collectors that had them in the meantime were notified of changes. They may get their collections later.
TEST_F(DeviceChanges, DevicesAreLoadedAgainWhenTheyMoveToThisCollector) {
    COperationHandlerTask::setInitStatus(true);
    // Reads the timeout through the device cache and gives 0 if the device cannot be loaded.
    const auto loadedTimeout = [] {
        DevicePtr device;
        return CDeviceInfoMgr::getInstance()->getDeviceInfo(12, device) == rc::Ok ? device->stSnmpPara.usTimeout : 0;
    };
    // The result does not matter. The call puts the record with the old timeout into the cache;
    // otherwise the check after the move would read the table for the first time and prove
    // nothing.
    loadedTimeout();
    installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 4");
    q_nedeployment::QAsnMoveNEReq move;
    move.neID = 12;
    move.dstProcID = kBulkCollectorProcess;
    give<CConfigTask>(cmd::MoveNEsIn, move);
    // No collection of the device has been stored, so the record must be renewed by the move
    // itself and not by loading collections.
    EXPECT_EQ(loadedTimeout(), 4);

    // The same check for the other way in which NEs arrive, with a new value so that the record
    // from the first move cannot pass for a fresh one.
    installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 5");
    ZarvoCmdMSG message(cmd::NEsMigratedIn, {kBulkCollectorProcess, 0},
                        HandOverTable::put(std::make_shared<MigratedNEs>(1, 12), typeid(MigratedNEs)));
    CFWInitTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    EXPECT_EQ(loadedTimeout(), 5);
}

// The device changes from type 100 to type 101, which has its own protocol and collector type. Its
// collection must be regrouped under the new type, and the adapter of the old type must be told
// once to delete its tasks.
TEST_F(DeviceChanges, ANewDeviceTypeGetsItsOwnAdapter) {
    installation.run(R"(
        INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'Y.1731', 'Router');
        INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 1, 'V1');
        INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
            SELECT 101, INDICATOR_ID, 6, INDICATOR_GRP_ID, FORMULA FROM TDT_DEVICE_TYPE_INDICATOR
             WHERE DEV_TYPE_ID = 100;
        INSERT INTO TDT_BULK_DEV_ATTR (DEV_TYPE_ID, PROTOCOL_TYPE, COLLECTOR_TYPE) VALUES (101, 3, 6))");
    enter({collection(1)});
    // The inventory is changed before the notification is sent, so that a device record read while
    // it is handled already has type 101.
    installation.run("UPDATE INV_DEVICE SET DEV_TYPE_ID = 101");
    qinventoryne::QAsnNotefyUpdateDevTypeReq request;
    qinventoryne::QAsnNotefyUpdateDevTypeInfo& info = request.updateDevTypeInfoLst.emplace_back();
    info.neID = 12;
    info.typeID = 101;
    give<CConfigTask>(cmd::DeviceTypeChanged, request);
    CollectTaskSet tasks;
    collections.getCollectTasksByDevId(12, tasks);
    ASSERT_EQ(tasks.size(), 1u);
    EXPECT_EQ((*tasks.begin())->enCollectorType, EnCollectorType::Y1731);
    // Drops what the adapter was called for during the change, so that the loop sees only the
    // calls made by restoring.
    adapter().takeCalls();
    // The first round expects the deletion of the old tasks. The second expects no call, because
    // the deletion must not be repeated once it is done.
    for (const char* const expected : {"DeleteConfigOnDevice ", ""}) { // the adapter of its old type
        restoreOnDevices({collection(1)});
        EXPECT_EQ(calls(), expected);
    }
    // Later tests use the same device number with type 100, so the cached record of type 101 must
    // go.
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
}

TEST_F(DeviceChanges, UpdateTheDeviceRecord) {
    DevicePtr device;
    // Puts the record into the cache first. The later checks then show that the notifications have
    // changed or replaced it.
    ASSERT_EQ(CDeviceInfoMgr::getInstance()->getDeviceInfo(12, device), 0u);
    qinventorydctools::QAsnDevicePropertiesLst gateways;
    auto& properties = gateways.Append();
    properties.iDevID = 12;
    properties.iDevProtocol = 1;
    // Nothing in the tables has changed here, so the flag can only come from the notification.
    give<CConfigTask>(cmd::GatewayChanged, gateways);
    CDeviceInfoMgr::getInstance()->getDeviceInfo(12, device);
    EXPECT_TRUE(device->bIsProxyCollector);

    installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 4");
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt parameters;
    // The message carries just the number of the NE. The new timeout has to be read from the
    // table.
    parameters.neID = 12;
    give<CConfigTask>(cmd::SnmpParametersChanged, parameters);
    CDeviceInfoMgr::getInstance()->getDeviceInfo(12, device);
    EXPECT_EQ(device->stSnmpPara.usTimeout, 4);
}

// The inventory still has enough information about them to create their tasks.
TEST_F(DeviceChanges, DevicesWithoutSnmpParametersKeepTheirTasks) {
    // Type 101 gets a mapping to type 100 but no bulk attributes here, and the device loses its
    // SNMP row. Its collection must still be accepted into memory.
    installation.run(
        "INSERT INTO TDT_DEVICE_TYPE (DEV_TYPE_ID, DEV_TYPE_NAME, TDT_NAME) VALUES (101, 'Twin', 'Router');"
        "INSERT INTO TDT_DEVICE_VERSION (DEV_TYPE_ID, DEV_VERSION_ID, VERSION_NAME) VALUES (101, 1, 'V1');"
        "INSERT INTO TDT_DEVICE_TYPE_MAPPING (DEV_TYPE_ID, MAPPED_TYPE_ID) VALUES (101, 100);"
        "UPDATE INV_DEVICE SET DEV_TYPE_ID = 101; DELETE FROM INV_SNMP_PARA");
    enter({collection(1)});
    EXPECT_EQ(collections.getCollectionsOfDevice(12).size(), 1u);
}

namespace {

// Works with a PostgreSQL server that a test can stop and start. Commands run in other threads
// here, so that a test can end the outage while they are still waiting or being undone.
struct Outages : BulkDevice {
    Outages() : BulkDevice(Database::Postgresql) {
        installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()));
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    }
    ~Outages() override {
        // Settling comes first, because follow-ups may still call the adapter. Then the answer
        // must go, since the one set by beginIn() refers to members of this object.
        FollowUps::inDatabase().settle();
        adapter().answer = nullptr;
    }
    // These rows belong to this process and its handle, unlike those that the other fixture stores
    // by default.
    static void store(const CollectionList& collections) {
        CollectionList failed;
        EXPECT_EQ(insertCollectionInfo(ZarvoGetProcId(), g_usProcHandle, collections, failed), 0u);
    }
    void beginIn(const std::string& operation) { // of the adapter, which also needs the database
        adapter().answer = [=, this](const std::string& called, const CollectTaskSet&, CollectionErrorSet&) {
            // exchange() lets only the first matching call stop the server. When the operation is
            // called again after the outage, for example to undo something, the server keeps
            // running.
            if (called == operation && !hasBegun.exchange(true)) PostgresqlServer::instance().stop();
            // Calls fail as long as the database is away and succeed afterwards, so the same
            // answer serves the interrupted command and what follows it.
            return dao::IsAway() ? u32{rc::NoConnection} : u32{rc::Ok};
        };
    }
    // Runs a command in which the outage begins. It must end before the outage does. `next` runs before it is undone.
    u32 interrupt(const std::function<u32()>& command, const std::function<void()>& next = {}) {
        auto code = std::async(std::launch::async, command);
        // A timeout is only recorded as a failure. The function goes on to end the outage, so that
        // a command that waits for the database can finish and get() returns.
        EXPECT_EQ(code.wait_for(std::chrono::seconds(10)), std::future_status::ready) << "waits for the database";
        // Holding the turn of device 12 keeps the undoing back until this function returns, so
        // `next` can run in this thread before it.
        const DeviceTurn turn(12);
        // Drops the calls of the interrupted command, so that the test sees only those that come
        // after it.
        adapter().takeCalls();
        end();
        if (next) next();
        return code.get();
    }
    static void end() { // some time after they started
        std::this_thread::sleep_for(std::chrono::milliseconds(300));
        PostgresqlServer::instance().start();
    }

    const SnmpAgent agent;
    std::atomic<bool> hasBegun = false;
};

} // namespace

// The PM server repeats the request, because it gets no answer.
TEST_F(Outages, UndoAPeriodChangeThatTheyInterrupt) {
    enter({collection(1)});
    store({collection(1)});
    beginIn("DeleteConfigOnDevice");
    const std::list<StCustPeriodChange> change = {{15, 30, 2}};
    const auto changePeriod = [&] { return CModifyBulkTaskStrategy().modifyPeriodOnDevice(change); };
    // The change from 15 to 30 minutes starts with a deletion on the device, and this is where the
    // outage begins.
    EXPECT_EQ(interrupt(changePeriod), rc::NoConnection);
    // The undoing runs after interrupt() has returned, so the test has to poll. It is complete
    // when the last call taken puts the tasks back on the device.
    EXPECT_TRUE(eventually([&] {
        const auto calls = adapter().takeCalls();
        return !calls.empty() && calls.back().operation == "ApplyConfigOnDevice";
    }));
    // The repeated request must find the old state again, otherwise it would have nothing to
    // change from 15 to 30.
    EXPECT_EQ(changePeriod(), rc::Ok);
    // The collections now have period 30, so those noted by enter() no longer match. TearDown()
    // needs the current ones.
    entered = CCollectTaskInfo::getInstance()->getCollectionsOfDevice(12);
    ASSERT_EQ(entered.size(), 1u);
    EXPECT_EQ(entered.front()->oCollectionIndex.ulGranularity, 30u);
    EXPECT_EQ(installation.value("SELECT PERIOD_MINUTES FROM PMS_COLLECTION"), "30");
}

// Including what the remote PM system collects.
TEST_F(Outages, UndoNothingThatLaterCommandsHaveDone) {
    auto exported = std::make_shared<_stPMCollectionInfo>(*collection(2));
    exported->uMonitorStatus = EnCollectionStatus::QdvsMonitoring;
    enter({collection(1)});
    store({collection(1), exported});
    beginIn("DeleteConfigOnDevice");
    const auto changePeriod = [] { return CModifyBulkTaskStrategy().modifyPeriodOnDevice({{15, 30, 2}}); };
    // The second change succeeds before the first can be undone. If the undoing then went ahead,
    // it would bring back tasks with period 15.
    EXPECT_EQ(interrupt(changePeriod, [&] { EXPECT_EQ(changePeriod(), rc::Ok); }), rc::NoConnection);
    // Waits until the undoing has had its chance; without this the checks could pass too early.
    FollowUps::inDatabase().settle();
    entered = CCollectTaskInfo::getInstance()->getCollectionsOfDevice(12);
    EXPECT_EQ(entered.size(), 1u);

    // Replays the recorded calls in order to find out what the device has in the end: a deletion
    // removes a task and an application adds it. A wrongly undone change would leave an entry with
    // period 15.
    std::set<std::pair<std::string, u32>> onDevice;
    for (const auto& call : adapter().takeCalls())
        for (const CollectTaskPtr& task : call.tasks)
            for (const CollectionPtr& one : task->lstCollection) {
                const std::pair key(one->oPMRes.strResID, one->oCollectionIndex.ulGranularity);
                if (call.operation == "DeleteConfigOnDevice") onDevice.erase(key);
                if (call.operation == "ApplyConfigOnDevice") onDevice.insert(key);
            }
    // Port 2 is expected here although the memory holds only port 1, because the tasks of the
    // remote system change their period too.
    EXPECT_EQ(onDevice, (std::set<std::pair<std::string, u32>>{{"NE=12,PORT=1", 30}, {"NE=12,PORT=2", 30}}));
}

TEST_F(Outages, UndoACreationThatTheyInterrupt) {
    // The outage begins when the adapter has been asked to apply the task but the creation has not
    // finished.
    beginIn("ApplyConfigOnDevice");
    CollectionErrorSet errors;
    EXPECT_NE(interrupt([&] { return CCreateBulkTaskStrategy().createInstance({collection(1)}, errors, false); }),
              rc::Ok);
    EXPECT_EQ(errors.size(), 1u);
    EXPECT_TRUE(CCollectTaskInfo::getInstance()->getCollectionsOfDevice(12).empty());
    // The device may have got the task although the creation failed, so a deletion must follow
    // once the database is back.
    EXPECT_TRUE(eventually([&] {
        const auto calls = adapter().takeCalls();
        return !calls.empty() && calls.back().operation == "DeleteConfigOnDevice";
    }));
}

TEST_F(Outages, RejectCommandsAtOnce) {
    enter({collection(1)});
    // The outage begins before the commands, so they must fail without calling the adapter, which
    // the last check confirms.
    PostgresqlServer::instance().stop();
    CollectionErrorSet created, deleted;
    EXPECT_EQ(COperationHandlerTask::createCollection({collection(2)}, created, false), rc::NoConnection);
    EXPECT_EQ(COperationHandlerTask::deleteMonitoringCollection({collection(1), collection(3)}, deleted), 1u);

    COperationHandlerTask::setInitStatus(true);
    // Takes the turn of the device as a command under way would. The next command must give up
    // because of the outage instead of queuing for the turn. The pointer allows the turn to be
    // released before the test ends.
    auto interrupted = std::make_unique<DeviceTurn>(12);
    auto command = std::async(std::launch::async, [] {
        qPMSServerCollector::QAsnDeleteCollectionReq request;
        auto& index = request.collectionList.Append().collectionIndex;
        index.resID.strFDN = "NE=12,PORT=1";
        index.indiGrpID = 7;
        index.period = 15;
        ZarvoCmdMSG message(cmd::DeleteCollections, {kBulkCollectorProcess, 0}, AsnType(request).encoded());
        COperationHandlerTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    });
    EXPECT_EQ(command.wait_for(std::chrono::seconds(10)), std::future_status::ready) << "it waits for another one";
    // Released here in any case, so that a command that did wait for the turn can end.
    interrupted.reset();
    // Without a cached record the start of the real-time task needs the database, which is still
    // away.
    CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
    CollectionErrorSet started;
    CCreateBulkTaskStrategy().createRTPInstance({collection(2)}, started);
    // Starts the server before the first assertion that can leave the test, so that a failure does
    // not leave it stopped.
    end();
    ASSERT_EQ(started.size(), 1u);
    EXPECT_EQ(started.begin()->ulErrCode, rc::NoConnection);
    EXPECT_EQ(deleted.size(), 2u) << "the second may be the remote PM system's";
    for (const _StCollectionError& error : deleted) EXPECT_EQ(error.ulErrCode, rc::NoConnection);
    EXPECT_TRUE(adapter().takeCalls().empty());
}

// The device gets the first task again when it is due, and that of the remote PM system after the outage.
TEST_F(Outages, KeepCollectionsWhoseDeletionTheyInterrupt) {
    // Port 2 belongs to the remote system: it has a row, but it is not entered in memory.
    auto exported = std::make_shared<_stPMCollectionInfo>(*collection(2));
    exported->uMonitorStatus = EnCollectionStatus::QdvsMonitoring;
    exported->usQDVSInstance = 1;
    const CollectionList both = {collection(1), exported};
    enter({collection(1)});
    store(both);
    // The adapter gets the deletion before the rows are gone, so the device has to be brought back
    // in line with the rows that remain.
    beginIn("DeleteConfigOnDevice");
    CollectionErrorSet errors;
    EXPECT_NE(interrupt([&] { return COperationHandlerTask::deleteMonitoringCollection(both, errors); }), rc::Ok);
    FollowUps::inDatabase().settle();
    const auto calls = adapter().takeCalls();
    ASSERT_FALSE(calls.empty());
    EXPECT_EQ(calls.back().operation, "ApplyConfigOnDevice");
    // The last call restores port 2, which shows that the follow-up also covers collections that
    // are not in this collector's memory.
    EXPECT_EQ((*calls.back().tasks.begin())->lstCollection.front()->oPMRes.strResID, "NE=12,PORT=2");
    // Port 1 is kept in memory, and port 2 must not be added to it by the restoring.
    EXPECT_EQ(CCollectTaskInfo::getInstance()->getCollectionsOfDevice(12).size(), 1u);
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION"), "2");
}

// The outage may have kept their former collector from updating the adapter's tables.
TEST_F(Outages, LetArrivingNEsReplaceTheirTasks) {
    store({collection(1)});
    PostgresqlServer::instance().stop();
    // Handled in another thread, because the command has to get through the outage, which this
    // thread ends.
    auto arrival = std::async(std::launch::async, [] {
        q_nedeployment::QAsnMoveNEReq move;
        move.neID = 12;
        move.dstProcID = ZarvoGetProcId();
        ZarvoCmdMSG message(cmd::MoveNEsIn, {kBulkCollectorProcess, 0}, AsnType(move).encoded());
        CConfigTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    });
    end();
    // Waits for the command to finish; only then are the memory and the recorded calls complete.
    arrival.get();
    entered = CCollectTaskInfo::getInstance()->getCollectionsOfDevice(12);
    const auto calls = adapter().takeCalls();
    // Exactly one deletion and then one application: the tasks are replaced and not just added,
    // and in this order, since a later deletion would remove the new ones.
    ASSERT_EQ(calls.size(), 2u);
    EXPECT_EQ(calls.front().operation, "DeleteConfigOnDevice");
    EXPECT_EQ(calls.back().operation, "ApplyConfigOnDevice");
}

TEST_F(Outages, DelayNewSnmpParameters) {
    DevicePtr device;
    // Caches the record with the old timeout, so that the last check cannot succeed just by
    // loading the device for the first time.
    ASSERT_EQ(CDeviceInfoMgr::getInstance()->getDeviceInfo(12, device), 0u);
    installation.run("UPDATE INV_SNMP_PARA SET TIMEOUT = 4");
    PostgresqlServer::instance().stop();
    // The thread joins when the test ends, at the latest, so it cannot outlive the fixture.
    std::jthread told([] {
        Pms_Server_Collector::AsnNESnmpParamUpdateRpt parameters;
        parameters.neID = 12;
        ZarvoCmdMSG message(cmd::SnmpParametersChanged, {kBulkCollectorProcess, 0}, AsnType(parameters).encoded());
        CConfigTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    });
    end();
    // The record may be renewed some time after the server is back, so it is fetched again at each
    // attempt.
    EXPECT_TRUE(eventually([&] {
        CDeviceInfoMgr::getInstance()->getDeviceInfo(12, device);
        return device->stSnmpPara.usTimeout == 4;
    }));
}

// Sends a message that breaks off to each command in the table, so a command added there is
// covered without changing the test.
TEST_F(DeviceChanges, TruncatedMessagesChangeNothing) {
    enter({collection(1)});
    const LogCapture log(4);
    for (const auto& handler : CConfigTask::commands()) {
        ZarvoCmdMSG message(handler.command, {kBulkCollectorProcess, 0}, "\x30\x82\xff");
        CConfigTask(nullptr, "task").ZarvoTaskCmdRecv(&message);
    }
    // Shows that decoding was tried and failed. Without it the test would also pass if the
    // messages were never looked at.
    EXPECT_TRUE(log.has("Decode Failed"));
    EXPECT_EQ(collections.getCollectionsOfDevice(12).size(), 1u);
    EXPECT_EQ(calls(), "");
}

// A suspended collection must come back as suspended. If it came back as a running one, it would
// start collecting again.
TEST_F(DeviceChanges, CollectionsReturnFromTheRemoteSystem) {
    auto exported = std::make_shared<_stPMCollectionInfo>(*collection(1));
    exported->uMonitorStatus = EnCollectionStatus::QdvsSuspended;
    store({exported});
    Pms_Server_Collector::AsnRollbackCollectorReq request;
    request.neIDList.push_back(12);
    give<CQDVSRollBackHandlerTask>(cmd::RollBackRemote, request);
    const CollectionList back = collections.getCollectionsOfDevice(12);
    ASSERT_EQ(back.size(), 1u);
    EXPECT_EQ(back.front()->uMonitorStatus, EnCollectionStatus::Suspended);
    // The row must have the new status as well, not only the record in memory.
    EXPECT_EQ(installation.value("SELECT MONITOR_STATUS FROM PMS_COLLECTION"), "2");
    // Loaded by the command and not by enter(), so it is removed here.
    collections.removeCollections(back);
}

// Two sessions with two NEs each make four entries. The unknown NE 99 must be left out without
// stopping the rest, and both sessions of device 12 must reach the adapter in a single call.
TEST_F(DeviceChanges, RealTimeTasksEndWithTheirSession) {
    RealTimePerformance::AsnUpdateRTPStatusReqLst request;
    for (const int session : {4, 5}) {
        auto& ended = request.Append();
        ended.requestID = session;
        ended.lstProcInfo.Append().neID = 12;
        ended.lstProcInfo.Append().neID = 99; // unknown
    }
    give<CBulkRTPTask>(cmd::StopBulkRTP, request);
    const auto ended = adapter().takeCalls();
    ASSERT_EQ(ended.size(), 1u);
    std::set<std::string> sessions;
    for (const CollectTaskPtr& task : ended[0].tasks)
        for (const _stExtAttr& attribute : task->lstCollection.front()->lstExtAttr)
            sessions.insert(attribute.strKey + attribute.strValue);
    EXPECT_EQ(sessions, (std::set<std::string>{"CLIENT_SESSION_ID4", "CLIENT_SESSION_ID5"}));

    // The second part lets the adapter report success while it names a failed collection. The
    // command must look at the errors and log them instead of relying on the code.
    adapter().answer = [](const std::string&, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
        errors.insert({(*tasks.begin())->lstCollection.front()->oCollectionIndex, rc::DeviceOffline});
        // Checked inside the call, because only there can the test see that the command holds a
        // device's turn while the adapter works.
        EXPECT_TRUE(DeviceTurn::isTaken());
        return u32{rc::Ok}; // the errors show which devices failed
    };
    const LogCapture log;
    give<CBulkRTPTask>(cmd::StopBulkRTP, request);
    EXPECT_TRUE(log.has("Failed to delete RTP task"));
    adapter().answer = nullptr;
}
