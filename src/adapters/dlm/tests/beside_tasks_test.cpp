// Other work of the adapter: requests for files, and the WiFi measurement of terminals.
#include "adapters/dlm/CBulkResCntUpdater.h"
#include "adapters/dlm/CONTWifiHandler.h"
#include "adapters/dlm/data_collection.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "dlm_fixture.h"
#include "messages/commands.h"
#include "messages/qpmsaccess.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "pm_common/clock.h"
#include "snmp/testing/agent.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/task.h"

using namespace bulk_file;

// A queue begins with the requests that have waited too long, which are logged.
TEST_F(Dlm, QueuesRequestsByKindOfFile) {
    // The time is a plain member, so the test can move it after the requests have been queued.
    struct Clock : CollectClock {
        refl::CDateTime now() const override { return time; }
        refl::CDateTime time{2026, 5, 4, 10, 20};
    } clock;
    // The replacement applies to the whole process and points to a local object, so it has to be
    // undone before the test ends.
    CollectClock::replace(&clock);
    installation.run("INSERT INTO TDT_INDICATOR_GRP_FILE_TYPE VALUES (9, 9), (18, 18)");
    // A request here carries just the three values that differ between the cases: device, group
    // and period in minutes.
    const auto due = [](u32 device, u32 group, u32 period) {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = device;
        task->ulIndiGroupID = group;
        task->ulGranularity = period;
        return task;
    };
    // The capture begins before the processor exists, so that none of its lines are missed.
    const LogCapture log;
    CAsyncRequestProcessor processor;
    // Seven requests give six log entries: the two of device 2, for groups 7 and 8, have the same
    // file type and appear once.
    dlm::CDLMDataCollection::processReqToDiffQueue(
        {due(1, 7, 15), due(2, 7, 15), due(2, 8, 60), due(3, 9, 15), due(4, 7, 360), due(5, 7, 360), due(6, 18, 360)},
        processor);
    // The clock jumps by more than fifteen hours before the thread starts, so the requests have
    // waited too long when they are first looked at. A single thread keeps the order of the log
    // predictable.
    clock.time = refl::CDateTime(2026, 5, 5, 2);
    processor.activate(1);
    std::string devices;
    // Each poll rebuilds the string from the whole log, otherwise lines would count twice. The
    // searched text has 17 characters, so the character taken is the first digit of the device's
    // id.
    eventually([&] {
        devices.clear();
        for (const LogLine& line : log.lines())
            if (const auto at = line.text.find("Pending Queue  = "); at != std::string::npos)
                devices += line.text[at + 17];
        return devices.size() >= 6;
    });
    CollectClock::replace(nullptr);
    EXPECT_EQ(devices, "213546");
    EXPECT_TRUE(log.has("coll time: 04/05/2026 10:45:00")) << "most files";
    EXPECT_TRUE(log.has("coll time: 05/05/2026 01:00:00")) << "XLIN files";
}

TEST_F(Dlm, MeasuresWifiAlongWithTheTasks) {
    std::mutex lock;
    std::string told;
    // Start and deletion use the same request type, so the sign is what tells them apart in the
    // record: '+' for a start, '-' for a deletion, followed by the main type. The callbacks and
    // the test share the string, so both take the lock.
    const auto agreeing = [&](char sign) {
        return answers<qPMSACCESS::QAsnStartDLMMeasureReq>([&, sign](const auto& request) {
            const std::lock_guard guard(lock);
            told += sign + std::to_string(request.resType.resMainType) + ' ';
            EXPECT_EQ(*request.lstNEID.begin(), 12);
            EXPECT_EQ(request.period, 15);
            return qPMSACCESS::QAsnStartDLMMeasureRsp();
        });
    };
    const StandIns manager({{30, cmd::StartDLMMeasure, agreeing('+')}, {30, cmd::DeleteDLMMeasure, agreeing('-')}});
    // Group 8 is enabled for the measurement, group 7 is not. The 5 in the expected strings is the
    // main type that this mapping gives.
    installation.run(
        "INSERT INTO TDT_DEVICE_ENABLE_GROUP VALUES (100, '-1', 8, 2);"
        "INSERT INTO TDT_RES_TYPE_MAP (PMS_RES_TYPE_ID, TDT_NAME, TDT_MAIN_TYPE_ID) VALUES (100, 'ACCESS', 5)");
    const ManagedDevice device(installation);
    const CollectTaskPtr octets = task(7, {collection(7, "1")}), wifi = task(8, {collection(8, "1")});
    enter({octets->lstCollection.front(), wifi->lstCollection.front()});
    // The adapter call is the argument, so it has finished before the lock is taken. The exchange
    // empties the record, and each expectation sees only the requests since the previous one.
    const auto after = [&](u32 code) {
        EXPECT_EQ(code, rc::Ok);
        const std::lock_guard guard(lock);
        return std::exchange(told, "");
    };
    EXPECT_EQ(after(adapter->handleAddMOsRequest({octets}, errors)), "");
    EXPECT_EQ(after(adapter->handleAddMOsRequest({wifi}, errors)), "+5 ");
    EXPECT_EQ(after(adapter->handleModifyRequest(octets)), "-5 +5 ") << "their row was created again";
    // Without this column the task can't be stored, while the device still accepts the change.
    installation.run("ALTER TABLE PMS_BULK_DEV_TASK RENAME COLUMN DEV_VERSION TO AWAY");
    auto fewer = std::make_shared<stCollectionTask>(*octets);
    fewer->vecIndicator.pop_back();
    EXPECT_NE(adapter->handleModifyRequest(fewer), rc::Ok);
    // The code passed here is a dummy; the call just fetches the record.
    EXPECT_EQ(after(rc::Ok), "-5 +5 ") << "even if this can't be stored";
    installation.run("ALTER TABLE PMS_BULK_DEV_TASK RENAME COLUMN AWAY TO DEV_VERSION");
    {
        // This agent reports existing rows but refuses every SET, so the old row can't be removed.
        SnmpAgent refusing; // to delete the row
        refusing.put(Vb(Oid(zxBulkFileTableNextIndex.oid), std::int32_t(9)));
        for (const char* row : {".1", ".2", ".3"})
            refusing.put(Vb(Oid(std::string(zxBulkFileRowStatus) + row), std::int32_t(1)));
        refusing.onSet = [](const Pdu&) { return 5; };
        ManagedDevice::manage(installation, refusing.port());
        EXPECT_GT(adapter->handleModifyRequest(octets), kOnlyWarns);
        EXPECT_EQ(after(rc::Ok), "-5 +5 ") << "the device still has it";
        // Requests with several variables count as creations. The first is refused and the second
        // accepted, so the new indicators fail and the old ones are restored, which yields a
        // warning instead of an error. Requests with one variable pass without being counted.
        int creations = 0;
        refusing.onSet = [&](const Pdu& request) { return request.get_vb_count() > 1 && ++creations == 1 ? 5 : 0; };
        EXPECT_EQ(adapter->handleModifyRequest(octets), kOnlyWarns) << "it only accepts the old indicators";
        EXPECT_EQ(after(rc::Ok), "-5 +5 ");
    }
    // The remaining steps need the cooperative device again, whose port is still open.
    ManagedDevice::manage(installation, device.port, ManagedDevice::kPatience);
    EXPECT_EQ(after(adapter->handleDelMOsRequest({wifi}, errors)), "-5 ");
    EXPECT_EQ(after(adapter->handleDelMOsRequest({octets}, errors)), "");
    ZarvoAppMgr::Destroy();
}

TEST_F(Dlm, AddsTerminalsAsResources) {
    using namespace dlm::CONTWifiHandler;
    const auto terminal = [](int id) {
        return structResInfo{
            .strResID = "NE=12,ONT=" + std::to_string(id), .ulDevID = 12, .ulResTypeID = 55, .nLogicId = id};
    };
    dao::CSqlSession session;
    // Terminal 71 is listed twice on purpose. The first removal leaves even the duplicate in
    // place, and the bulk insertion then reports SeveralRows.
    std::vector<structResInfo> terminals{terminal(70), terminal(71), terminal(71)};
    removeExistingResources(terminals, 55, 12);
    EXPECT_EQ(terminals.size(), 3u) << "there were none before";
    EXPECT_EQ(insertBulkONTWifiResource(terminals, session), rc::SeveralRows);
    EXPECT_EQ(insertOneByOneResource(terminal(70), session), rc::Ok);
    removeExistingResources(terminals, 55, 12);
    EXPECT_EQ(insertBulkONTWifiResource(terminals, session), rc::Ok);
    // Terminals 70 and 71 are stored once each, in spite of the duplicate and the repeated
    // insertions.
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_RESOURCE WHERE PMS_RES_TYPE_ID = 55"), "2");
}

TEST_F(Dlm, CountsResources) {
    installation.run("INSERT INTO PMS_BULK_RES_INFO VALUES (12, 7, 100, 0)");
    dlm::CBulkResCntUpdater counts;
    // Both messages concern the same device and group, so the later count has to win: 3, then 40.
    for (const u32 count : {3u, 40u}) counts.addMsgToQueue({12, 7, count});
    const auto stored = [&] { return installation.value("SELECT RES_COUNT FROM PMS_BULK_RES_INFO"); };
    // The update happens in the background, hence the polling. The check after it shows the actual
    // value if the time runs out.
    eventually([&] { return stored() == "40"; });
    EXPECT_EQ(stored(), "40");
}
