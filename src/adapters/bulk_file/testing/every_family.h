/*
 * Runs the engine's commands for one family against a simulated device and checks that the device,
 * the registry in memory and the database table agree afterwards. The fixture keeps the current
 * Family object in a static pointer, which the registered adapter callbacks read at each call.
 * restart() replaces that object and loads the stored state again, as a new process would, while
 * lose() removes one part of the state without telling the others. Tests combine these two with
 * create() and remove() and compare the outcome through rows().
 */
#pragma once

#include "adapter_registry/CDevTable.h"
#include "adapter_registry/testing/recording_adapter.h"
#include "adapters/bulk_file/task_adapter.h"
#include "adapters/bulk_file/testing/family_installation.h"
#include "bulk_engine/operations/due_devices.h"
#include "collect_core/collections/loading.h"
#include "snmp/testing/agent.h"
#include "zarvo_taskmgr/task.h"

#include <future>

// Tests of the engine with each family, on a real device and with the real database. A family provides:
//
//   struct Dlm : PlugIn<dlm::kFamily> {
//       static constexpr EnCollectorType kCollectorType = EnCollectorType::Bulk;
// additional requirements of its devices, for the groups 7 and 8
//   };
//   INSTANTIATE_TYPED_TEST_SUITE_P(Dlm, EveryFamily, Dlm);
template <class Family> class EveryFamily : public FamilyInstallation<Family> {
protected:
    using FamilyInstallation<Family>::installation;
    using FamilyInstallation<Family>::at;

    explicit EveryFamily(Database database = Database::Sqlite) : FamilyInstallation<Family>(database) {
        ZarvoAppMgr::Instance()->InitProcessEnv(kBulkCollectorProcess);
        // The callback captures nothing and looks at the static pointer when it's called. So
        // restart() can exchange the object without registering the adapter again.
        for (const auto kind : {ADAPTER_INTER_FACE_TYPE::Config, ADAPTER_INTER_FACE_TYPE::Data})
            CAdapterFactory::getInstance()->registerAdapterInterface(
                {100, kind, Family::kCollectorType},
                [](ADAPTER_INTER_FACE_TYPE, void*) -> void* { return &started->interface; });
        restart();
    }
    // The engine's collections are cleared while the adapter still exists, and the adapter goes
    // before the process environment. The base class finalises the factory last.
    ~EveryFamily() override {
        this->end();
        started.reset();
        ZarvoAppMgr::Destroy();
    }

    void restart() { // loads the state from the tables
        this->end();
        started = std::make_unique<Family>();
        EXPECT_EQ(started->tasks.init(), rc::Ok);
        CollectionList stored;
        CollectionErrorSet errors;
        // The collections come from the database, not from the memory cleared above. The adapter's
        // tasks must be loaded before they are created again.
        getCollectionList(kBulkCollectorProcess, 0, stored);
        if (!stored.empty()) COperationHandlerTask::createCollection(stored, errors, true);
        EXPECT_TRUE(errors.empty());
    }

    using Rows = std::map<int, std::string>; // names
    Rows rows() {                            // on the device. The registry and the table must have the same ones
        Rows onDevice;
        // Only the rows 1 to 4 are read, so a test can't check more. An object that doesn't exist
        // reads as an empty name and is left out.
        for (int row = 1; row <= 4; ++row)
            if (const std::string name = at(bulk_file::zxBulkFileTaskName, row); !name.empty()) onDevice[row] = name;
        // A second object that has only seen the table. Comparing it separately shows whether the
        // registry or the table is wrong.
        Family stored;
        EXPECT_EQ(stored.tasks.init(), rc::Ok);
        EXPECT_EQ(rowsIn(started->tasks), onDevice) << "in the registry";
        EXPECT_EQ(rowsIn(stored.tasks), onDevice) << "in the table";
        return onDevice;
    }
    static Rows rowsIn(const bulk_file::CDevInfoMgmt& tasks) {
        std::map<int, taskInfo> known;
        tasks.getTsakIndexMap(12, known);
        Rows rows;
        for (const auto& [row, task] : known) rows[row] = task.strTaskName;
        return rows;
    }
    enum Part { Row, Table, Collections }; // which of these a command changes
    // The row number matters for Row alone; Table and Collections lose all their entries. For
    // Table, the tasks to delete are taken from the registry, which itself keeps them.
    void lose(Part part, int row = 1) {
        int status = 0;
        PPSnmp session(status);
        if (part == Collections)
            installation.run("DELETE FROM PMS_COLLECTION");
        else if (part == Row)
            EXPECT_EQ(
                CDevTable(session, ManagedDevice::record()).updateStatus(bulk_file::zxBulkFileRowStatus, row, kDestroy),
                rc::Ok);
        else
            for (const bulk_file::TaskPtr& task : started->tasks.getAllTaskInfo())
                EXPECT_EQ(started->tasks.table().deleteTaskInfo(*task), rc::Ok);
    }

    static CollectionPtr otherType(int port, u32 period = 30) { // has its own row
        _stPMCollectionInfo record = *FamilyInstallation<Family>::collection(7, port);
        // Subtype and period are both part of a task's key. Here they are 2 and by default 30,
        // instead of the 1 and 15 of collection().
        record.oPMRes.nSubType = 2;
        record.oCollectionIndex.ulGranularity = period;
        return std::make_shared<const _stPMCollectionInfo>(std::move(record));
    }

    inline static std::unique_ptr<Family> started;
    // The numbers in the name match device 12, period 15 and group 7 of collection(7), which is
    // the first user of the row in these tests.
    const Rows none, one{{1, "D12_G15_I7"}};
};
TYPED_TEST_SUITE_P(EveryFamily);

TYPED_TEST_P(EveryFamily, SharesARow) {
    const ManagedDevice device(this->installation);
    const CollectionPtr octets = this->collection(7), errors = this->collection(8), other = this->collection(8, 2);
    EXPECT_EQ(this->create({octets}), 0u);
    EXPECT_EQ(this->rows(), this->one);
    EXPECT_EQ(this->at(bulk_file::zxBulkFileTaskStatus, 1), "2") << "running";
    // Another group and another port, but the same period and type, so no second row may appear.
    EXPECT_EQ(this->create({errors, other}), 0u);
    EXPECT_EQ(this->rows(), this->one);
    this->restart();

    CollectionErrorSet refused;
    CollectTaskSet tasks;
    CCollectTaskInfo::getInstance()->getCollectTask({octets, errors, other}, tasks);
    // Stopping must not reach the device either: its status has to remain 2 for both values.
    for (const bool isActive : {false, true}) {
        EXPECT_EQ(this->started->interface.updateCollectionStatus(isActive, tasks, refused), rc::Ok);
        EXPECT_EQ(this->at(bulk_file::zxBulkFileTaskStatus, 1), "2") << "the device continues";
    }
    // Two of the three users leave, so the row stays. After the restart, the last user is known
    // from the database only, and its removal must still delete the row.
    EXPECT_EQ(this->remove({octets, errors}), 0u);
    EXPECT_EQ(this->rows(), this->one);
    this->restart();
    EXPECT_EQ(this->remove({other}), 0u);
    EXPECT_EQ(this->rows(), this->none);
}

TYPED_TEST_P(EveryFamily, ReportsWhatADeviceRefuses) {
    const CollectionList wanted = {this->collection(7), this->collection(7, 2)};
    for (const std::string& fault :
         {"--refuse " + std::string(bulk_file::zxBulkFileRowStatus), std::string("--rows 0")}) {
        // A new device for each fault, so its tables are empty again. Both collections need the
        // same row, yet each of them must be reported, hence 2.
        const ManagedDevice device(this->installation, fault);
        EXPECT_EQ(this->create(wanted), 2u) << fault;
        EXPECT_EQ(this->rows(), this->none) << fault;
    }
    ManagedDevice device(this->installation);
    // Pausing also reduces the retries from 30 to 1, so the command fails soon.
    device.pause();
    EXPECT_EQ(this->create(wanted), 2u) << "silent";
    device.resume();
    EXPECT_EQ(this->rows(), this->none);
    EXPECT_EQ(this->create(wanted), 0u);
    EXPECT_EQ(this->rows(), this->one);

    CollectionErrorSet refused;
    CCreateBulkTaskStrategy().createRTPInstance(wanted, refused);
    EXPECT_EQ(refused.size(), 2u) << "real time";

    // The two collections have the periods 30 and 60 and therefore need two tasks. With one retry,
    // a single request is sent 1 + 1 = 2 times. A count of 2 for both tasks shows that the second
    // one didn't ask the silent device again.
    SnmpAgent silent;
    silent.beSilent(true);
    ManagedDevice::manage(this->installation, silent.port());
    EXPECT_EQ(this->create({this->otherType(1), this->otherType(2, 60)}), 2u);
    EXPECT_EQ(silent.requests().size(), 2u) << "one request and its repetition";
}

TYPED_TEST_P(EveryFamily, DoesNotWaitForSilentDevices) {
    constexpr u32 first = 1000, count = 200;
    SnmpAgent others("0.0.0.0"), silent("127.0.1.1");
    silent.beSilent(true);
    for (SnmpAgent* agent : {&others, &silent}) {
        agent->put(Vb(Oid(bulk_file::zxBulkFileTableNextIndex.oid), std::int32_t(1)));
        agent->put(Vb(Oid(bulk_file::zxBulkFileTableTaskCount.oid), std::int32_t(0)));
    }
    // Gives the 200 numbers from 1000 to 1199, which must agree with first and count. The text
    // ends in an open SELECT that each insert below continues with its own columns.
    const std::string numbers =
        "WITH RECURSIVE number(n) AS (SELECT 1000 UNION ALL SELECT n + 1 FROM number WHERE n < 1199) SELECT n";
    this->installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) " +
                           numbers +
                           ", 100, 1, 'NE', '127.0.1.' || (n - 999) FROM number;"
                           "INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, TIMEOUT, RETRIES, PORT) " +
                           numbers + ", 1, 1, 60, CASE n WHEN 1000 THEN " + std::to_string(silent.port()) + " ELSE " +
                           std::to_string(others.port()) +
                           " END FROM number;"
                           "INSERT INTO INV_DEV_ACCESS (DEV_ID) " +
                           numbers + " FROM number");
    CollectionList wanted;
    for (u32 devId = first; devId < first + count; ++devId) wanted.push_back(this->collection(7, 1, devId));
    // The command blocks until the silent device has answered, so it needs a thread of its own.
    std::future<std::size_t> failed = std::async(std::launch::async, [&] { return this->create(wanted); });
    const auto isWaiting = [&] {
        return failed.wait_for(std::chrono::milliseconds(10)) == std::future_status::timeout;
    };
    // Ends when the other 199 devices have their tasks. It also ends if the command returns early,
    // so that the test fails below instead of hanging. Each check waits up to 10 ms, which keeps
    // the loop from spinning.
    while (this->started->tasks.getAllTaskInfo().size() < count - 1 && isWaiting()) {
    }
    EXPECT_TRUE(isWaiting()) << "only for the silent one";
    silent.beSilent(false);
    EXPECT_EQ(failed.get(), 0u);
}

TYPED_TEST_P(EveryFamily, RestoresLostRows) {
    const ManagedDevice device(this->installation);
    const CollectionPtr octets = this->collection(7), other = this->collection(7, 2), errors = this->collection(8);
    EXPECT_EQ(this->create({octets}), 0u);
    this->lose(this->Row);
    restoreOnDevices({octets});
    EXPECT_EQ(this->rows(), this->one) << "in the next period";
    // One has another port and one another group. Both belong to the lost row, and creating either
    // must bring it back.
    for (const CollectionPtr& further : {other, errors}) {
        this->lose(this->Row);
        EXPECT_EQ(this->create({further}), 0u);
        EXPECT_EQ(this->rows(), this->one);
        EXPECT_EQ(this->at(bulk_file::zxBulkFileTaskStatus, 1), "2") << "running";
    }
    const CollectionPtr lines = this->otherType(1);
    EXPECT_EQ(this->create({lines}), 0u);
    const auto both = this->rows();
    EXPECT_EQ(both.size(), 2u);
    // The rows are recreated in reverse order, but each must get its former number. A row that
    // simply took the next free number would swap the two.
    for (const int row : {1, 2}) this->lose(this->Row, row);
    EXPECT_EQ(this->create({this->otherType(2)}), 0u) << "the second row first";
    EXPECT_EQ(this->create({this->collection(7, 3)}), 0u);
    EXPECT_EQ(this->rows(), both);

    this->restart();
    // Only the users that were added last are removed. The earlier ones must have survived the
    // loss of the rows and the restart.
    EXPECT_EQ(this->remove({this->collection(7, 3), this->otherType(2)}), 0u);
    EXPECT_EQ(this->rows(), both) << "for their earlier users";
    EXPECT_EQ(this->remove({octets, other, errors, lines}), 0u);
    EXPECT_EQ(this->rows(), this->none);
}

// The process may end between the changes of device, table and collection. Repeating the command must then lead to a
// consistent state.
TYPED_TEST_P(EveryFamily, CompletesCommandsAfterACrash) {
    using Parts = std::vector<typename TestFixture::Part>;
    const ManagedDevice device(this->installation);
    const CollectionList wanted = {this->collection(7), this->collection(7, 2)};
    // A new collection reaches the device first, then the table, and is stored last. So the
    // process can end with only the collection absent, or with the table entry absent too.
    for (const Parts& notYet : {Parts{this->Collections}, {this->Collections, this->Table}}) {
        EXPECT_EQ(this->create(wanted), 0u);
        for (const auto part : notYet) this->lose(part);
        this->restart();
        EXPECT_EQ(this->create(wanted), 0u);
        EXPECT_EQ(this->rows(), this->one) << "created, " << notYet.size();
        EXPECT_EQ(this->remove(wanted), 0u);
        EXPECT_EQ(this->rows(), this->none);
    }
    // Deletion also begins at the device, so the row is lost first and then the table entry, while
    // the collection is still stored.
    for (const Parts& already : {Parts{this->Row}, {this->Row, this->Table}}) {
        EXPECT_EQ(this->create(wanted), 0u);
        for (const auto part : already) this->lose(part);
        this->restart();
        EXPECT_EQ(this->remove(wanted), 0u);
        EXPECT_EQ(this->rows(), this->none) << "deleted, " << already.size();
    }
}

TYPED_TEST_P(EveryFamily, TakesDevicesOver) {
    const ManagedDevice device(this->installation);
    const CollectionList wanted = {this->collection(7)};
    EXPECT_EQ(this->create(wanted), 0u);
    this->installation.run("UPDATE PMS_COLLECTION SET PROC_HANDLE = 1"); // it belonged to another collector
    this->restart();
    // No restart follows, so the registry keeps what it loaded although device and tables are
    // empty. Creating must write the row again instead of relying on the registry.
    for (const auto part : {this->Row, this->Table, this->Collections}) this->lose(part);
    EXPECT_EQ(this->create(wanted), 0u);
    EXPECT_EQ(this->rows(), this->one);
}

// Devices may reject a second row for the same resources. It must not replace the first.
TYPED_TEST_P(EveryFamily, KeepsRowsOfTheDevicesOtherAdapter) {
    constexpr bool isBulk = TypeParam::kCollectorType == EnCollectorType::Bulk;
    const ManagedDevice device(this->installation);
    int status = 0;
    PPSnmp session(status);
    CDevTable table(session, ManagedDevice::record());
    // Main type 6 and subtype 1 are those of collection(7), so this row covers the same resources
    // as the one created below.
    table.addToVBList(bulk_file::zxBulkFileTaskName, "1", OctetStr("other"));
    table.addToVBList(bulk_file::zxBulkFileResMainType, "1", std::int32_t(6));
    table.addToVBList(bulk_file::zxBulkFileResSubType, "1", std::int32_t(1));
    table.addToVBList(bulk_file::zxBulkFileRowStatus, "1", std::int32_t(kCreateAndGo));
    EXPECT_EQ(table.write(), rc::Ok);
    // The adapter of the other collector type claims row 1 as its own. It's static because the
    // factory gets a pointer that must outlive the call.
    CAdapterFactory::getInstance()->registerAdapterInterface(
        {100, ADAPTER_INTER_FACE_TYPE::Config, isBulk ? EnCollectorType::Y1731 : EnCollectorType::Bulk},
        [](ADAPTER_INTER_FACE_TYPE, void*) -> void* {
            static RecordingAdapter other;
            other.rows = {{1, {"other"}}};
            return &other;
        });
    // The number of failures isn't checked, since a device may accept or reject the second row.
    // Only the first row has to stay.
    this->create({this->collection(7)});
    EXPECT_EQ(this->at(bulk_file::zxBulkFileTaskName, 1), "other");
}

// googletest reports an error if a test of the suite isn't listed here.
REGISTER_TYPED_TEST_SUITE_P(EveryFamily, KeepsRowsOfTheDevicesOtherAdapter, SharesARow, ReportsWhatADeviceRefuses,
                            DoesNotWaitForSilentDevices, RestoresLostRows, CompletesCommandsAfterACrash,
                            TakesDevicesOver);
