// The PM server's commands: their answers, and the state of the table, the device and the schedule afterwards.
#include "adapter_registry/CDeviceInfoMgr.h"
#include "bulk_device.h"
#include "bulk_engine/entry/CCollFWTaskMgr.h"
#include "bulk_engine/operations/CCreateBulkTaskStrategy.h"
#include "bulk_engine/operations/CDBCollectionMgmtInterface.h"
#include "bulk_engine/operations/CModifyBulkTaskStrategy.h"
#include "bulk_engine/operations/COperationHandlerTask.h"
#include "bulk_engine/operations/CRemoteCollectorHandler.h"
#include "bulk_engine/operations/due_devices.h"
#include "bulk_engine/scheduling/CScheduleTask.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/loading.h"
#include "collect_core/library.h"
#include "dbgate/testing/postgresql_server.h"
#include "device_info/polling/device_mgmt.h"
#include "messages/commands.h"
#include "messages/q_nedeployment.h"
#include "snmp/testing/agent.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task_creator.h"

#include <future>
#include <latch>

using namespace qPMSServerCollector;
using qPMSServerCollectorBase::QAsnCollectionConfig;

namespace {

// The fixture makes this pair the identity of the test process, and ask gives it as the sender of
// each request. MoveWithTheirNE combines the same process id with the handle 77 to get a second
// collector.
constexpr CProcID kCollector = {3012, 31};
// Maps the commands to the task class that handles them. The task manager named here is the one
// that the fixture creates with four threads.
const ZarvoTaskRow kRows[] = {{kOperationTaskMgr,
                               "COperationHandlerTask",
                               createTask<COperationHandlerTask>,
                               {cmd::CreateCollections, cmd::ModifyCollections, cmd::UpdateCollectionStatus,
                                cmd::DeleteCollections, cmd::DeleteForExport, cmd::GetLoad, cmd::SetCustomPeriod}}};

// Result codes are compared as hexadecimal text without a prefix, so 0 becomes "0" and a small
// code from the adapter, such as 5, stays "5". Eight digits and the terminator fit into the
// buffer.
std::string hex(u32 code) {
    char text[16];
    std::snprintf(text, sizeof text, "%X", code);
    return text;
}
std::string bytes(const AsnType& message) { return message.encoded(); }
// The id has to contain "PORT=". For "NE=12,PORT=3", the number starts five characters after the
// P, which gives 3.
int portOf(const std::string& resId) { return std::atoi(resId.c_str() + resId.find("PORT=") + 5); }

// Runs the real command handler inside the test process. ask encodes a request, sends it over a
// message bus and shortens the answer to text; the adapter records its calls instead of
// configuring devices. A test then compares up to four views: the answer, calls, rows for the
// table, and due for the schedule. calls empties the record, and due does so too and moves the
// clock by 15 minutes, so the order of these checks matters.
class Operations : public BulkDevice {
protected:
    explicit Operations(Database database = Database::Sqlite) : BulkDevice(database) {
        // The agent is static and serves all tests of the process, while each test has its own
        // installation. The port therefore has to be entered each time, and a test that silences
        // the agent must undo it.
        static SnmpAgent agent;
        device = &agent;
        installation.run("UPDATE INV_SNMP_PARA SET PORT = " + std::to_string(agent.port()));
        ZarvoAppMgr::Instance()->InitProcessEnv(kCollector.procId, kCollector.procHandle);
        g_usProcHandle = kCollector.procHandle;
        // WaitForNoDatabase counts on these four threads: it waits until four commands are inside
        // the adapter at the same time.
        ZarvoCreateGnlTaskmgrFromDesc({{kOperationTaskMgr, 4}});
        // The table has to be registered before the loop starts and requests can arrive.
        ZarvoTaskCreator::Instance()->registerTable(kRows);
        loop = std::thread(ZarvoRunEventLoop);
        // Until this is set, creations and deletions are answered with 39000B5C, as FailAsAWhole
        // shows.
        COperationHandlerTask::setInitStatus(true);
        adapter().answer = nullptr;
        EXPECT_EQ(updateTempateInfo(1), rc::Ok); // an earlier test may have changed it
    }
    ~Operations() override {
        // Many answers capture local variables of a test by reference. They must be gone before
        // threads that are still running call the adapter again.
        adapter().answer = nullptr;
        ZarvoAppMgr::Instance()->ExitThreads();
        // The loop must have ended before the manager it runs on is destroyed. Destroying a
        // std::thread that hasn't been joined would also end the process.
        loop.join();
        ZarvoAppMgr::Destroy();
    }
    // The store is a singleton and outlives the installation, so collections left in it would
    // appear in the next test.
    void TearDown() override {
        for (const u32 devId : store().getAllDeviceIds())
            store().removeCollections(store().getCollectionsOfDevice(devId));
    }

    void addDevices(u32 first, u32 last) { // like device 12, each with a collection
        QAsnCreateCollectionReq request = creation({});
        for (u32 devId = first; devId <= last; ++devId) {
            for (const char* const row : {"INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) SELECT "
                                          ":id, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR FROM INV_DEVICE",
                                          "INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY, SET_COMMUNITY) SELECT "
                                          ":id, VERSION, PORT, GET_COMMUNITY, SET_COMMUNITY FROM INV_SNMP_PARA",
                                          "INV_DEV_ACCESS (DEV_ID) SELECT :id FROM INV_DEV_ACCESS"}) {
                std::string sql = "INSERT INTO " + std::string(row) + " WHERE DEV_ID = 12";
                // Each text has one ":id", which is replaced by the new device number, while the
                // WHERE clause keeps selecting device 12 as the source. For 100, the last row
                // becomes "INSERT INTO INV_DEV_ACCESS (DEV_ID) SELECT 100 FROM INV_DEV_ACCESS
                // WHERE DEV_ID = 12".
                installation.run(sql.replace(sql.find(":id"), 3, std::to_string(devId)));
            }
            request.collectionList.push_back(ofDevice(devId));
        }
        EXPECT_EQ(ask(cmd::CreateCollections, request), "0");
    }

    static CCollectTaskInfo& store() { return *CCollectTaskInfo::getInstance(); }

    // "<result> <port>:<code> ..."
    std::string ask(u32 command, std::string body) {
        ZarvoCmdMSG request(command, kCollector, std::move(body)), answer;
        MessageBus server({0, 0}, nullptr);
        // A command that hangs makes the test fail with this text after 20 seconds instead of
        // blocking it for good.
        if (server.ask(request, answer, std::chrono::seconds(20)) != MessageBus::Outcome::answered) return "no answer";
        QAsnDeleteCollectionRsp response;
        QAsnCreateCollectionExRsp created;
        // Creations are answered with a message type of their own. The answers to the other
        // commands can all be read as the one for deletions.
        const bool isCreation = command == cmd::CreateCollections;
        if (!(isCreation ? AsnDecode(created, answer.body) : AsnDecode(response, answer.body))) return "unreadable";
        const qcommon::QAsnErrInfoReturn& told = isCreation ? created.response : response.response;
        // The entries follow in the order of the answer, which isn't sorted by port. "39000204 2:5
        // 1:0" means the overall result 39000204, the code 5 for port 2 and 0 for port 1.
        std::string text = hex(told.result.asUnsigned());
        if (told.errList)
            for (const auto& entry : *told.errList)
                text += ' ' + std::to_string(portOf(*entry.objName)) + ':' + hex(entry.errCode.asUnsigned());
        return text;
    }
    std::string ask(u32 command, const AsnType& request) { return ask(command, bytes(request)); }

    // "<operation> <port>,<port>" for each call
    std::string calls() {
        // "ApplyConfigOnDevice" is shortened to "Apply". "ModifyConfigOnDevice" has 20 characters,
        // and what follows them says what is modified, so it is kept, as in "Modify 6 1,2". Names
        // without "ConfigOnDevice", such as "getPerfData", stay whole.
        std::string text;
        for (const RecordingAdapter::Call& call : adapter().takeCalls())
            text += (text.empty() ? "" : "; ") + call.operation.substr(0, call.operation.find("ConfigOnDevice")) +
                    (call.operation.starts_with("Modify") ? call.operation.substr(20) : "") + ' ' + ports(call.tasks);
        return text;
    }
    static std::string ports(const CollectTaskSet& tasks) {
        // The set sorts the ports and drops repeated ones, so the text doesn't depend on the order
        // of tasks or on how collections are spread over them.
        std::set<int> numbers;
        for (const CollectTaskPtr& task : tasks)
            for (const CollectionPtr& one : task->lstCollection) numbers.insert(portOf(one->oCollectionIndex.strResID));
        std::string text;
        for (const int number : numbers) text += (text.empty() ? "" : ",") + std::to_string(number);
        return text;
    }
    std::string rows() { // "<port>:<status> ..."
        // In "NE=12,PORT=1", the port starts at the twelfth character. This holds for devices with
        // two digits, so tests with devices such as 100 don't use it. The inner SELECT sorts the
        // rows so that the text has a stable order.
        return installation.value(
            "SELECT group_concat(SUBSTR(RES_ID, 12) || ':' || MONITOR_STATUS, ' ') FROM (SELECT * FROM PMS_COLLECTION "
            "ORDER BY RES_ID)");
    }
    std::string due() { // the ports whose data the adapter has to get in the next period
        CScheduleTask& schedule = *CCollFWTaskMgr::getInstance()->getScheduleTask();
        // Calls of earlier commands are dropped, because everything recorded from here on is taken
        // for work of the next period.
        adapter().takeCalls();
        // The first call moves the time from 10:01 to 10:16, the second to 10:31. Calling it twice
        // therefore checks two periods in a row.
        clock.time = clock.now() + std::chrono::minutes(15);
        schedule.processCurrentTimer(clock.time);
        // Calls to the adapter may still be running after the timer has returned. Without waiting
        // for them, ports could be absent from the text.
        schedule.finishCalls();
        std::string text;
        for (const RecordingAdapter::Call& call : adapter().takeCalls()) text += ports(call.tasks);
        return text;
    }

    static QAsnCollectionConfig config(int port, int status = 1) {
        QAsnCollectionConfig config;
        auto& index = config.collectionIndex;
        index.resID.strFDN = "NE=12,PORT=" + std::to_string(port);
        index.indiGrpID = 7;
        index.period = 15;
        config.dataTemplateInfo.getOrCreate().templateID = 1;
        config.monitorStatus = status;
        auto& resource = config.perfResourceInfo;
        resource.neID = 12;
        resource.resID = resource.resName = index.resID.strFDN;
        resource.resType = {{}, 6, -1};
        resource.perfResStyle = 1;
        // Creation needs this attribute. FailAsAWhole clears the list to get a collection that
        // can't be read.
        resource.resExtAttrList.getOrCreate().push_back({{}, "MIB_INDEX", std::to_string(port)});
        return config;
    }
    // The port equals the device number, so the ports in an answer also tell which devices it is
    // about.
    static QAsnCollectionConfig ofDevice(u32 devId) {
        QAsnCollectionConfig one = config(int(devId));
        one.collectionIndex.resID.strFDN = "NE=" + std::to_string(devId) + ",PORT=" + std::to_string(devId);
        one.perfResourceInfo.resID = one.collectionIndex.resID.strFDN;
        one.perfResourceInfo.neID = int(devId);
        return one;
    }
    static QAsnCreateCollectionReq creation(std::initializer_list<int> ports) {
        QAsnCreateCollectionReq request;
        for (const int port : ports) request.collectionList.push_back(config(port));
        // The plan covers the time of the test clock in 2026, so a new collection is due at once.
        // An empty list of ports gives a request with just the plan, which change and addDevices
        // use.
        auto& plan = request.monitorPlan.getOrCreate();
        plan.collectionStartTime = "2020-01-01 00:00:00";
        plan.collectionEndTime = "2037-12-30 00:00:00";
        return request;
    }
    static QAsnDeleteCollectionReq deletion(std::initializer_list<int> ports) {
        QAsnDeleteCollectionReq request;
        for (const int port : ports) {
            request.collectionList.push_back(config(port));
            request.collectionList.back().collectionIndex.monitorInstID.getOrCreate() = 5; // it was not set at creation
        }
        return request;
    }
    // The tests use operation 2 to suspend and 1 to resume. With 7, an active collection stays as
    // it is and the adapter isn't called.
    static QAsnUpdateCollectionStateReq status(int operation, std::initializer_list<int> ports) {
        QAsnUpdateCollectionStateReq request;
        request.collectionOpType = operation;
        for (const int port : ports) request.collectionList.push_back(config(port).collectionIndex);
        return request;
    }
    // The tests use operation 0 to bring changed indicators of a template to the devices, 12 to
    // assign another template, 2 for a new schedule, and 3, which also resumes a suspended
    // collection.
    static QAsnModifyCollectionReq change(int operation, std::initializer_list<int> ports) {
        QAsnModifyCollectionReq request;
        request.operationList.push_back(operation);
        for (const int port : ports) request.modifyCollectionLst.push_back(config(port));
        request.monitorPlan.getOrCreate() = *creation({}).monitorPlan;
        return request;
    }
    // Makes the adapter reject an operation for one port.
    void refuse(std::string operation, int port, u32 code, u32 result = rc::Ok) {
        // The function is called long after refuse has returned, so it holds copies of the
        // parameters. The code is reported for the one collection, while result is what the whole
        // call returns; the two can differ.
        adapter().answer = [=](const std::string& called, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
            // An operation matches by its beginning, so "Apply" is enough. Calls of other
            // operations succeed.
            if (!called.starts_with(operation)) return u32{rc::Ok};
            for (const CollectTaskPtr& task : tasks)
                for (const CollectionPtr& one : task->lstCollection)
                    if (portOf(one->oCollectionIndex.strResID) == port) errors.insert({one->oCollectionIndex, code});
            return result;
        };
    }

    SnmpAgent* device;
    // One minute after a quarter of an hour. The time stands still until a test moves it.
    FixedClock clock{refl::CDateTime(2026, 5, 4, 10, 1)};
    std::thread loop;
};

} // namespace

TEST_F(Operations, FromCreationToDeletion) {
    // With this attribute, a deletion also removes a collection that has been handed to the remote
    // PM system, which is the state 11 in the table.
    QAsnDeleteCollectionReq exported = deletion({3});
    exported.collectionList.front().collectionIndex.extAttrList.getOrCreate().push_back(
        {{}, "IS_QDVS_INSTANCE", "TRUE"});
    // The same attribute in a creation stores a new collection with the state 11, as for port 4.
    // Port 2 is already collected here and keeps its state 1.
    QAsnCreateCollectionReq forOthers = creation({2, 4});
    for (QAsnCollectionConfig& config : forOthers.collectionList)
        config.collectionExtAttrList.getOrCreate().push_back({{}, "IS_QDVS_INSTANCE", "TRUE"});
    QAsnDeleteCollectionReq fourth = deletion({4});
    fourth.collectionList.front().collectionIndex.extAttrList.getOrCreate() =
        *exported.collectionList.front().collectionIndex.extAttrList;
    // Each step continues with what the step before has left, so one wrong step usually makes
    // later ones fail too. In the column for the rows, 1 is active, 2 is suspended and 11 is
    // exported; only active ones are due.
    const struct {
        u32 command;
        std::string request;
        // A status change is answered with 39000204 and one entry per collection even if it
        // succeeds, as in "39000204 1:0". Deleting 1 and the unknown 9 gives "2 9:0": the 2 stands
        // for a partial success, and 1 is gone.
        const char *answer, *calls, *rows, *due;
    } steps[] = {
        {cmd::CreateCollections, bytes(creation({1, 2, 3})), "0", "Apply 1,2,3", "1:1 2:1 3:1", "1,2,3"},
        {cmd::CreateCollections, bytes(creation({3})), "0", "Apply 3", "1:1 2:1 3:1", "1,2,3"}, // again
        // 2 is collected here too.
        {cmd::CreateCollections, bytes(forOthers), "0", "Apply 2,4", "1:1 2:1 3:1 4:11", "1,2,3"},
        {cmd::DeleteCollections, bytes(fourth), "0", "Delete 4", "1:1 2:1 3:1", "1,2,3"},
        {cmd::UpdateCollectionStatus, bytes(status(2, {1})), "39000204 1:0", "suspend 1", "1:2 2:1 3:1", "2,3"},
        {cmd::UpdateCollectionStatus, bytes(status(7, {2})), "39000204 2:0", "", "1:2 2:1 3:1", "2,3"},
        // Stays suspended.
        {cmd::CreateCollections, bytes(creation({1})), "0", "Apply 1; suspend 1", "1:2 2:1 3:1", "2,3"},
        {cmd::ModifyCollections, bytes(change(3, {1})), "0", "Modify 2 1; resume 1", "1:1 2:1 3:1", "1,2,3"},
        {cmd::DeleteForExport, bytes(deletion({3})), "0", "", "1:1 2:1 3:11", "1,2"},
        {cmd::UpdateCollectionStatus, bytes(status(2, {3})), "39000204 3:39000500", "", "1:1 2:1 3:11", "1,2"},
        {cmd::ModifyCollections, bytes(change(3, {2, 3})), "2 3:39000500", "Modify 2 2", "1:1 2:1 3:11", "1,2"},
        {cmd::CreateCollections, bytes(creation({3})), "0", "Delete 3; Apply 3; Apply 3", "1:1 2:1 3:1",
         "1,2,3"}, // undone
        {cmd::DeleteForExport, bytes(deletion({3})), "0", "", "1:1 2:1 3:11", "1,2"},
        {cmd::DeleteCollections, bytes(deletion({1, 9})), "2 9:0", "Delete 1", "2:1 3:11", "2"},
        {cmd::DeleteCollections, bytes(deletion({2})), "0", "Delete 2", "3:11", ""},
        {cmd::DeleteCollections, bytes(deletion({2})), "39000204 2:0", "", "3:11", ""},
        {cmd::DeleteCollections, bytes(deletion({})), "0", "", "3:11", ""},
        {cmd::DeleteCollections, bytes(exported), "0", "Delete 3", "", ""}, // back from the remote PM system
        {cmd::CreateCollections, "?", "39000002", "", "", ""},
        {cmd::DeleteCollections, "?", "39000002", "", "", ""},
    };
    for (const auto& step : steps) {
        EXPECT_EQ(ask(step.command, step.request), step.answer) << &step - steps;
        // This has to come before due, which drops the recorded calls and records its own.
        EXPECT_EQ(calls(), step.calls) << &step - steps;
        EXPECT_EQ(rows(), step.rows) << &step - steps;
        EXPECT_EQ(due(), step.due) << &step - steps;
    }
}

// Whatever rejects a collection, the others continue, and the rejected one is restored.
TEST_F(Operations, ReportPartialFailures) {
    // The default statements change nothing, so the loop can run both for each case.
    struct Sql {
        const char *before = "SELECT 1", *after = "SELECT 1";
    };
    // SQLite computes the indexed expression for each row that is written. For a port ending in 2,
    // it is abs of the smallest 64-bit integer, which overflows and makes the INSERT fail. For
    // other rows, CASE gives NULL and abs accepts it. Renaming the table, as in the second entry,
    // makes each statement on it fail.
    const Sql noSecondRow = {"CREATE INDEX FULL ON PMS_COLLECTION (abs(CASE SUBSTR(RES_ID, -1) WHEN '2' THEN "
                             "-9223372036854775807 - 1 END))",
                             "DROP INDEX FULL"},
              away = {"ALTER TABLE PMS_COLLECTION RENAME TO AWAY", "ALTER TABLE AWAY RENAME TO PMS_COLLECTION"};
    // Here the last digit of the port and the state are joined. The index can be created while row
    // 2 is active, which gives '21'; the change to suspended gives '22' and fails.
    const Sql noSecondChange = {"CREATE INDEX FULL ON PMS_COLLECTION (abs(CASE SUBSTR(RES_ID, -1) || MONITOR_STATUS "
                                "WHEN '22' THEN -9223372036854775807 - 1 END))",
                                "DROP INDEX FULL"};
    const struct {
        const char* operation; // that the adapter rejects for port 2, with the code
        // For "suspend", the code 5 with the result 0 is reported as 5, but with the result 9 as
        // 9. The code 2 counts as a warning: the collection is suspended in spite of the result 9,
        // and a creation with the code 2 is kept and reported as "2:2".
        u32 code, result;
        Sql database;
        u32 command;
        std::string request;
        // If the table refuses a row, the device has already accepted the collection. The handler
        // then undoes its own call, which is why "Delete 2" follows a creation and "resume 2" a
        // suspension.
        const char *answer, *calls, *rows, *due;
    } cases[] = {
        {"Apply", 5, 0, {}, cmd::CreateCollections, bytes(creation({1, 2})), "39000204 2:5", "Apply 1,2", "1:1", "1"},
        {"Apply",
         2,
         1,
         {},
         cmd::CreateCollections,
         bytes(creation({1, 2})),
         "39000204 2:2",
         "Apply 1,2",
         "1:1 2:1",
         "1,2"},
        {"", 0, 0, noSecondRow, cmd::CreateCollections, bytes(creation({1, 2})), "39000204 2:39000225",
         "Apply 1,2; Delete 2", "1:1", "1"},
        {"Delete", 5, 0, {}, cmd::DeleteCollections, bytes(deletion({1, 2})), "2 2:5", "Delete 1,2", "2:1", "2"},
        {"Delete",
         5,
         0,
         {},
         cmd::DeleteCollections,
         bytes(deletion({2})),
         "39000217 2:5",
         "Delete 2",
         "1:1 2:1",
         "1,2"},
        {"", 0, 0, away, cmd::DeleteCollections, bytes(deletion({1, 2})), "1 1:39000003 2:39000003", "Delete 1,2",
         "1:1 2:1", "1,2"},
        {"", 0, 0, noSecondChange, cmd::UpdateCollectionStatus, bytes(status(2, {1, 2})), "39000204 2:39000108 1:0",
         "suspend 1,2; resume 2", "1:2 2:1", "2"},
        {"suspend",
         5,
         0,
         {},
         cmd::UpdateCollectionStatus,
         bytes(status(2, {1, 2})),
         "39000204 2:5 1:0",
         "suspend 1,2",
         "1:2 2:1",
         "2"},
        {"suspend",
         5,
         9,
         {},
         cmd::UpdateCollectionStatus,
         bytes(status(2, {1, 2})),
         "39000204 2:9 1:0",
         "suspend 1,2",
         "1:2 2:1",
         "2"},
        {"suspend",
         2,
         9,
         {},
         cmd::UpdateCollectionStatus,
         bytes(status(2, {1, 2})),
         "39000204 1:0 2:0",
         "suspend 1,2",
         "1:2 2:2",
         ""},
    };
    for (const auto& c : cases) {
        // Commands other than a creation need existing collections. The calls of this preparation
        // are then dropped from the record.
        if (c.command != cmd::CreateCollections) ask(cmd::CreateCollections, creation({1, 2}));
        calls();
        if (*c.operation) refuse(c.operation, 2, c.code, c.result);
        // The obstacle exists just while the command runs. It has to be removed before rows is
        // called, which needs the table under its own name.
        installation.run(c.database.before);
        EXPECT_EQ(ask(c.command, c.request), c.answer) << &c - cases;
        installation.run(c.database.after);
        EXPECT_EQ(calls(), c.calls) << &c - cases;
        EXPECT_EQ(rows(), c.rows) << &c - cases;
        // The adapter must accept calls again before the next period and the clean-up below, or
        // its refusals would change their results.
        adapter().answer = nullptr;
        EXPECT_EQ(due(), c.due) << &c - cases;
        // The cases are independent of each other, unlike the steps in FromCreationToDeletion, so
        // each one has to leave an empty table.
        ask(cmd::DeleteCollections, deletion({1, 2}));
        EXPECT_EQ(rows(), "");
    }
}

TEST_F(Operations, FailAsAWhole) {
    // Port 1 is complete, but the request is rejected as a whole because of port 2. The checks at
    // the end of the test show that port 1 was neither stored nor sent.
    QAsnCreateCollectionReq unreadable = creation({1, 2});
    unreadable.collectionList.back().perfResourceInfo.resExtAttrList->clear();
    EXPECT_EQ(ask(cmd::CreateCollections, unreadable), "39000204 2:0");
    // The collection that couldn't be read is still noted in a table of its own, where its state
    // is 8.
    EXPECT_EQ(installation.value("SELECT STATUS FROM PMS_ABNORMAL_INST_STATUS WHERE RES_ID LIKE '%=2'"), "8");
    EXPECT_EQ(ask(cmd::ModifyCollections, change(3, {1})), "39000003");

    installation.run("INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES "
                     "(5, 100, 0, 'Empty')");
    // Template 5 exists but has no indicators, so there is nothing to collect. The code appears as
    // the result and for the collection.
    QAsnCreateCollectionReq measuresNothing = creation({1});
    measuresNothing.collectionList.front().dataTemplateInfo->templateID = 5;
    EXPECT_EQ(ask(cmd::CreateCollections, measuresNothing), "39000B2C 1:39000B2C");

    installation.run("UPDATE PMS_ADAPTER SET DLL_NAME = 'pm_missing' WHERE DEV_TYPE_ID = 100");
    // Drops the adapters that are already loaded, so that the next command has to look up the
    // changed library name.
    CAdapterFactory::finalise();
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "39000003 1:39000003");
    installation.run("UPDATE PMS_ADAPTER SET DLL_NAME = 'pm_recording_adapter' WHERE DEV_TYPE_ID = 100");

    // All tests share this agent, so it has to answer again before this one ends.
    device->beSilent(true);
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "39000020 1:39000020");
    device->beSilent(false);
    // The commands are rejected before any collection is looked at, so the answers have no
    // entries. The constructor sets the status again for the next test.
    COperationHandlerTask::setInitStatus(false);
    for (const u32 command : {cmd::CreateCollections, cmd::DeleteCollections, cmd::DeleteForExport})
        EXPECT_EQ(ask(command, creation({1})), "39000B5C");
    EXPECT_EQ(rows(), "");
    EXPECT_EQ(calls(), "");
}

// The second command finds the result of the first, whichever runs first.
TEST_F(Operations, OnOneCollectionRunOneAfterAnother) {
    std::atomic<int> inside = 0, together = 0;
    adapter().answer = [&](const std::string& called, const CollectTaskSet&, CollectionErrorSet&) {
        if (called != "getPerfData" && ++inside > 1) ++together;
        // Makes each call long enough for another command to get in between if the commands
        // weren't run one after another.
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
        --inside;
        return u32{rc::Ok};
    };
    for (int round = 0; round < 5; ++round) {
        std::list<std::future<std::string>> answers;
        // Two creations and two deletions of the same collections compete. The deletions list the
        // ports in the opposite order, so the result can't rest on both commands going through
        // them alike.
        for (const bool creates : {true, false, true, false})
            answers.push_back(std::async(std::launch::async, [=, this] {
                return creates ? ask(cmd::CreateCollections, creation({1, 2}))
                               : ask(cmd::DeleteCollections, deletion({2, 1}));
            }));
        for (auto& answer : answers) answer.get();
        const std::string stored = rows();
        // Either command may be the last, so both rows or none are correct. A single row would
        // mean that two commands had mixed. The store must agree with the table.
        EXPECT_TRUE(stored == "" || stored == "1:1 2:1") << stored;
        EXPECT_EQ(store().getCollectionsOfDevice(12).size(), stored.empty() ? 0u : 2u);
    }
    EXPECT_EQ(together, 0);
}

// The creation is waiting for another command.
TEST_F(Operations, DeleteCollectionsThatDontExistYet) {
    std::future<std::string> created, deleted;
    const auto start = [&](u32 command, const AsnType& request) {
        // The request is encoded while the capture is made, because the temporary that the caller
        // passes is gone by the time the thread runs.
        auto answer = std::async(std::launch::async, [=, this, body = bytes(request)] { return ask(command, body); });
        // Gives the command time to get in line for the device before the next one is sent. The
        // expected order depends on it.
        std::this_thread::sleep_for(std::chrono::milliseconds(200));
        return answer;
    };
    {
        // Holds the turn of device 12 until the end of the block, so both commands have to wait
        // for it.
        const DeviceTurn otherCommand(12);
        created = start(cmd::CreateCollections, creation({1}));
        deleted = start(cmd::DeleteCollections, deletion({1}));
    }
    EXPECT_EQ(created.get(), "0");
    // Had the deletion looked for the collection before its turn, it would have found nothing and
    // answered "39000204 1:0".
    EXPECT_EQ(deleted.get(), "0");
    EXPECT_EQ(rows(), "");
}

// Keys, templates and states match the commands for each type, and each collection can be deleted by its key.
TEST_F(Operations, SurviveARestart) {
    installation.run(R"(
        INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES (2, 100, 1, 'T');
        INSERT INTO PMS_TEMPLATE_THRESHOLD (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID, SEQUENCE,
            TRIGGER_VALUE, CLEAR_VALUE, ALARM_LEVEL) VALUES (2, 100, 7, 1001, 1, 80, 70, 1))");
    // Three collections of the same port, group and, at first, period. They differ in their type,
    // 0, 1 or 2, which must therefore be part of the key.
    QAsnCreateCollectionReq request = creation({1, 1, 1});
    int type = 0;
    for (QAsnCollectionConfig& config : request.collectionList) {
        config.collectionIndex.collectionType = type;
        if (type == 2) config.collectionIndex.period = -1; // is accepted
        // The comparison uses the type before it is increased. Types 0 and 2 keep the data
        // template; type 1 gets the threshold template 2 instead.
        if (type++ != 1) continue;
        config.dataTemplateInfo.reset();
        config.tcaTemplateInfo.getOrCreate().templateID = 2;
    }
    EXPECT_EQ(ask(cmd::CreateCollections, request), "0");
    EXPECT_EQ(ask(cmd::UpdateCollectionStatus, status(2, {1})), "39000204 1:0");
    // Lists type, template and state of each collection in the store. After the suspension of type
    // 0, "0 1 2" is type 0 with template 1, suspended.
    const auto held = [&] {
        std::set<std::string> texts;
        for (const CollectionPtr& one : store().getCollectionsOfDevice(12))
            texts.insert(std::to_string(int(one->oCollectionIndex.enColType)) + ' ' +
                         std::to_string(one->templateId()) + ' ' + std::to_string(int(one->uMonitorStatus)));
        return texts;
    };
    const std::set<std::string> before = held();
    EXPECT_EQ(before, (std::set<std::string>{"0 1 2", "1 2 1", "2 1 1"}));

    store().removeCollections(store().getCollectionsOfDevice(12)); // forget them, as after a restart
    // Reads the rows of this collector back and passes them to the same function that handles
    // creations. With true as the last argument, the store is filled without any call to the
    // adapter, and the suspended collection stays suspended.
    CollectionList stored;
    CollectionErrorSet errors;
    EXPECT_EQ(getCollectionList(kCollector.procId, kCollector.procHandle, stored), rc::Ok);
    calls();
    EXPECT_EQ(COperationHandlerTask::createCollection(stored, errors, true), rc::Ok);
    EXPECT_EQ(calls(), "") << "the devices have them";
    EXPECT_EQ(held(), before);

    // The deletion uses the keys as they were sent, including the period -1 for type 2. They must
    // still match what was loaded from the table.
    QAsnDeleteCollectionReq all;
    for (const QAsnCollectionConfig& config : request.collectionList) all.collectionList.push_back(config);
    EXPECT_EQ(ask(cmd::DeleteCollections, all), "0");
    EXPECT_EQ(rows(), "");
}

// Indicators added to a template, another template, and new thresholds: what a device receives, and what is kept.
TEST_F(Operations, ApplyTemplateChanges) {
    // Template 2 measures less than template 1. Template 3 has an indicator of group 8 alone, so
    // nothing of it applies to the collections of group 7.
    installation.run(R"(
        INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
            (2, 100, 0, 'Received'), (3, 100, 0, 'Of another group');
        INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
            (2, 100, 7, 1001), (3, 100, 8, 1))");
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
    calls();
    // Shows what the store holds for one port: its template, then the indicators of its task, as
    // in "1: 1001 1002". The two can change separately, since a template may get other indicators
    // while its number stays the same.
    const auto indicators = [](int port) {
        CollectTaskSet tasks;
        CollectionPtr known;
        structCollectionIndex index{
            .strResID = "NE=12,PORT=" + std::to_string(port), .ulGranularity = 15, .ulIndiGroupID = 7};
        EXPECT_EQ(store().getCollectionByIndex(index, known), rc::Ok);
        store().getCollectTask({known}, tasks);
        std::string text = std::to_string(known->uTmplID) + ":";
        for (const CollectTaskPtr& task : tasks)
            for (const IndicatorPtr& one : task->vecIndicator) text += ' ' + std::to_string(one->ulIndicatorID);
        return text;
    };
    const auto withTemplate = [](int operation, int port, int tmplId) {
        QAsnModifyCollectionReq request = change(operation, {port});
        request.dataTemplateInfo.getOrCreate().templateID = tmplId;
        return request;
    };
    // The statement of each step runs before its command. The command names one port, but changed
    // indicators reach both collections with this template. "Modify 5" adds indicators and "Modify
    // 6" removes them; if nothing differs, no call is made.
    const struct {
        const char* sql;
        // Operation 12 affects just the named port. Template 2 replaces template 1 by deleting and
        // applying it again. Template 3 is rejected with 1 before any call, and port 1 keeps
        // template 2.
        int operation, port, tmplId;
        const char *answer, *calls, *first, *second;
    } steps[] = {
        {"DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 1 AND INDICATOR_ID = 1002", 0, 1, 1, "0",
         "Modify 6 1,2", "1: 1001", "1: 1001"},
        {"INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES "
         "(1, 100, 7, 1002)",
         0, 2, 1, "0", "Modify 5 1,2", "1: 1001 1002", "1: 1001 1002"},
        {"SELECT 1", 0, 2, 1, "0", "", "1: 1001 1002", "1: 1001 1002"},
        {"DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 1", 0, 1, 1, "0", "Modify 6 1,2", "1:", "1:"},
        {"INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES "
         "(1, 100, 7, 1001), (1, 100, 7, 1002)",
         0, 1, 1, "0", "Modify 5 1,2", "1: 1001 1002", "1: 1001 1002"},
        {"SELECT 1", 12, 1, 2, "0", "Delete 1; Apply 1", "2: 1001", "1: 1001 1002"},
        {"SELECT 1", 12, 1, 3, "1", "", "2: 1001", "1: 1001 1002"},
    };
    for (const auto& step : steps) {
        installation.run(step.sql);
        EXPECT_EQ(ask(cmd::ModifyCollections, withTemplate(step.operation, step.port, step.tmplId)), step.answer)
            << &step - steps;
        EXPECT_EQ(calls(), step.calls) << &step - steps;
        EXPECT_EQ(indicators(1), step.first) << &step - steps;
        EXPECT_EQ(indicators(2), step.second) << &step - steps;
    }
    EXPECT_EQ(installation.value("SELECT MONITOR_TMPL_ID FROM PMS_COLLECTION WHERE RES_ID LIKE '%=1'"), "2");
    EXPECT_EQ(due(), "1,2");

    calls();
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "0") << "with the first template again";
    // The first two calls replace template 2 by template 1. The last one is the "Apply" that any
    // repeated creation causes.
    EXPECT_EQ(calls(), "Delete 1; Apply 1; Apply 1");
    EXPECT_EQ(indicators(1), "1: 1001 1002");
    EXPECT_EQ(installation.value("SELECT MONITOR_TMPL_ID FROM PMS_COLLECTION WHERE RES_ID LIKE '%=1'"), "1");

    // Brings both collections to a state without indicators, so that the indicator inserted later
    // is a difference that the silent device can't receive yet.
    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 1");
    EXPECT_EQ(ask(cmd::ModifyCollections, withTemplate(0, 2, 1)), "0");
    device->beSilent(true);
    installation.run("INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, "
                     "INDICATOR_ID) VALUES (1, 100, 7, 1001)");
    QAsnModifyCollectionReq request = withTemplate(0, 2, 1);
    request.modifyCollectionLst.push_back(change(0, {9}).modifyCollectionLst.front()); // unknown
    // The silent device gives the same code for port 2 and for the unknown port 9. The store must
    // keep the old, empty set, or the next comparison would find nothing left to send.
    EXPECT_EQ(ask(cmd::ModifyCollections, request), "0 9:39000020 2:39000020");
    EXPECT_EQ(indicators(2), "1:");
    device->beSilent(false);
    CPMSnmpDeviceMgmt::getInstance()->removeDevPollingStatus(12); // it is polled before each period
    // Called for its effect: the period polls the device, which answers again, and then the
    // indicator is added without another command.
    due();
    EXPECT_EQ(indicators(2), "1: 1001") << "once the device answers";
}

TEST_F(Operations, ReportWhatTheDeviceSupportsNow) {
    // Indicator 1003 is defined for the version V2 alone, while template 9 asks for 1001 and 1003.
    // A device with V1 can therefore deliver just one of the two.
    installation.run(R"(
        INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME) VALUES
            (1003, 7, 'of new software', 'I1003');
        INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA,
                                               OS_VERSION)
            SELECT 100, 1003, PROTOCOL, 7, FORMULA, 'V2' FROM TDT_DEVICE_TYPE_INDICATOR
             WHERE INDICATOR_ID = 1002 LIMIT 1;
        INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
            (9, 100, 0, 'All');
        INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
            (9, 100, 7, 1001), (9, 100, 7, 1003))");
    // The version is changed in the table, and the device information held in memory is dropped so
    // that the command reads it again.
    const auto create = [&](int port, const std::string& version) {
        installation.run("UPDATE INV_DEVICE SET DETAIL_VERSION = '" + version + "' WHERE DEV_ID = 12");
        CDeviceInfoMgr::getInstance()->deleteDeviceInfo(12);
        QAsnCreateCollectionReq request = creation({port});
        request.collectionList.front().dataTemplateInfo->templateID = 9;
        return ask(cmd::CreateCollections, request);
    };
    // The code 2 is the warning for a partly supported template. The second round shows that it is
    // reported again for a collection that already exists.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(create(1, "V1"), "39000204 1:2") << "a part of them";
    EXPECT_EQ(create(2, "V2"), "0");
    // The collection was created in part under V1. After the change to V2, the same request must
    // not repeat the old warning.
    EXPECT_EQ(create(1, "V2"), "0");
}

// Whatever rejects a template, the store, the row and the device have the same one. Otherwise the next command for it
// would find a difference.
TEST_F(Operations, KeepTheOldTemplateIfTheNewOneIsRejected) {
    installation.run(R"(
        INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
            (2, 100, 0, 'Received'), (3, 100, 0, 'Not delivered');
        INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
            (2, 100, 7, 1001), (3, 100, 7, 1003))");
    // Not an operation code: it marks the cases that send a creation with the new template instead
    // of a modification.
    constexpr int created = -1;
    // The index refuses template 2 for port 2, which gives '22'. Rows with template 1 give '21'
    // and are accepted, so the index can be created while the collections exist.
    const char* const full = "CREATE INDEX FULL ON PMS_COLLECTION (abs(CASE SUBSTR(RES_ID, -1) || MONITOR_TMPL_ID WHEN "
                             "'22' THEN -9223372036854775807 - 1 END))";
    // In the first case, both ports get template 2 on the device, then the row of port 2 is
    // refused. "Delete 2; Apply 2" puts its old template back, while port 1 keeps the new one. In
    // the cases with a creation, the accepted port 1 is applied once more at the end.
    const struct {
        const char *refusing, *database; // the adapter, for port 2, or the table
        int operation, tmplId;
        const char *answer, *calls, *templates;
    } cases[] = {
        {"", full, 12, 2, "2 2:39000103", "Delete 1,2; Apply 1,2; Delete 2; Apply 2", "1:2 2:1"},
        {"Apply", "", 12, 2, "2 2:5", "Delete 1,2; Apply 1,2; Delete 2; Apply 2", "1:2 2:1"},
        {"", full, created, 2, "39000204 2:39000108", "Delete 1,2; Apply 1,2; Delete 2; Apply 2; Apply 1", "1:2 2:1"},
        {"Apply", "", created, 2, "39000204 2:5", "Delete 1,2; Apply 1,2; Delete 2; Apply 2; Apply 1", "1:2 2:1"},
        {"", "", created, 3, "39000B2C 1:39000B2C 2:39000B2C", "", "1:1 2:1"},
        {"Modify", "DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 1 AND INDICATOR_ID = 1002", 0, 1,
         "1 1:39000003 2:39000003", "Modify 6 1,2", "1:1 2:1"},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
        calls();
        // For operation 0, the whole call fails with 5. In the other cases, the call succeeds and
        // just port 2 has an error.
        if (*c.refusing) refuse(c.refusing, 2, 5, c.operation == 0 ? 5 : 0);
        if (*c.database) installation.run(c.database);
        QAsnModifyCollectionReq request = change(c.operation, {1, 2});
        request.dataTemplateInfo.getOrCreate().templateID = c.tmplId;
        QAsnCreateCollectionReq creation_ = creation({1, 2});
        for (auto& config : creation_.collectionList) config.dataTemplateInfo->templateID = c.tmplId;
        EXPECT_EQ(c.operation == created ? ask(cmd::CreateCollections, creation_)
                                         : ask(cmd::ModifyCollections, request),
                  c.answer)
            << &c - cases;
        // The last case has no index but a DELETE on the template, hence IF EXISTS. That DELETE
        // isn't undone, so the case has to stay the last.
        if (*c.database) installation.run("DROP INDEX IF EXISTS FULL");
        adapter().answer = nullptr;
        EXPECT_EQ(calls(), c.calls) << &c - cases;
        EXPECT_EQ(installation.value("SELECT group_concat(SUBSTR(RES_ID, 12) || ':' || MONITOR_TMPL_ID, ' ') FROM "
                                     "(SELECT * FROM PMS_COLLECTION ORDER BY RES_ID)"),
                  c.templates);
        // Builds the same text from the store as the query above does from the table. The set
        // sorts it, and both are compared with one expected value.
        std::set<std::string> held;
        for (const CollectionPtr& one : store().getCollectionsOfDevice(12))
            held.insert(std::to_string(portOf(one->oCollectionIndex.strResID)) + ':' + std::to_string(one->uTmplID));
        std::string text;
        for (const std::string& one : held) text += (text.empty() ? "" : " ") + one;
        EXPECT_EQ(text, c.templates);
        ask(cmd::DeleteCollections, deletion({1, 2}));
    }
}

TEST_F(Operations, ApplyANewCustomPeriod) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
    calls();
    // Each entry has the old period, the new one and its type. No collection has a period of 5
    // minutes, so the first entry changes nothing in the table; the second moves both from 15 to
    // 30.
    const std::list<StCustPeriodChange> changes = {{5, 6, 1}, {15, 30, 2}};
    EXPECT_EQ(CModifyBulkTaskStrategy().modifyPeriodOnDevice(changes), rc::Ok);
    EXPECT_EQ(calls(), "Modify 10 1,2; Delete 1,2; Apply 1,2");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE PERIOD_MINUTES = 30"), "2");
    for (const CollectionPtr& one : store().getCollectionsOfDevice(12)) {
        EXPECT_EQ(one->oCollectionIndex.ulGranularity, 30u);
        EXPECT_EQ(one->oCollectionIndex.nGranularityType, 2);
    }
    // A new period of 0 minutes is refused.
    EXPECT_EQ(CModifyBulkTaskStrategy().modifyPeriodOnDevice({{30, 0, 2}}), rc::Failed);
    // With 30 minutes, the run at 10:16 has nothing to get, while the run at 10:31 does. With the
    // old period, both would have had data.
    EXPECT_EQ(due(), "") << "10:16";
    EXPECT_EQ(due(), "1,2");
}

// The PM server may send a request for each resource.
TEST_F(Operations, AreDueWhenTheirChangedScheduleSays) {
    installation.run("INSERT INTO PMS_SCHEDULE (SCHEDULE_ID, SCHEDULE_TYPE, DAY_STRING) VALUES (50, 1, '7')");
    QAsnCreateCollectionReq request = creation({1, 2});
    request.monitorPlan->schedulePolicyID = AsnTinyInt(50);
    EXPECT_EQ(ask(cmd::CreateCollections, request), "0");
    EXPECT_EQ(due(), "") << "it is Monday";
    for (const int port : {1, 2}) {
        // One request per port, both with the same schedule 50 and the same plan. Port 2 must
        // become due as well, although the first request has already brought that plan.
        QAsnModifyCollectionReq everyDay = change(2, {port});
        auto& plan = *everyDay.monitorPlan;
        plan.schedulePolicyID = AsnTinyInt(50);
        plan.repeatPeriod = AsnTinyInt(0);
        plan.dateSegmentList.getOrCreate();
        // The list has three segments, but just the first is filled. The two empty ones and the
        // empty list of dates must not keep the collections from being due.
        for (int i = 0; i < 3; ++i) plan.timeSegmentList.getOrCreate().Append();
        plan.timeSegmentList->front() = {{}, "00:00", "23:59"};
        EXPECT_EQ(ask(cmd::ModifyCollections, everyDay), "0");
    }
    EXPECT_EQ(due(), "1,2");
}

TEST_F(Operations, ApplyTwoCustomPeriodsToOneResource) {
    QAsnCreateCollectionReq request = creation({1, 1});
    request.collectionList.back().collectionIndex.period = 30;
    EXPECT_EQ(ask(cmd::CreateCollections, request), "0");
    // The new period of the first change is the old one of the second. If the changes were applied
    // one after the other, the collection with 15 minutes would go to 30 and then on to 60. Each
    // must move once, which leaves 30 and 60.
    EXPECT_EQ(CModifyBulkTaskStrategy().modifyPeriodOnDevice({{15, 30, 1}, {30, 60, 2}}), rc::Ok);
    EXPECT_EQ(installation.value("SELECT MIN(PERIOD_MINUTES) || ' ' || MAX(PERIOD_MINUTES) FROM PMS_COLLECTION"),
              "30 60");
}

// The rows move first. If they can't, or the other collector isn't running, nothing else changes.
TEST_F(Operations, MoveWithTheirNE) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
    calls();
    q_nedeployment::QAsnMoveNEReq move;
    move.neID = 12;
    move.dstProcID = kCollector.procId;
    move.dstProcHandle = 77;
    const ZarvoCmdMSG out(cmd::MoveNEsOut, kCollector, bytes(move));
    CRemoteCollectorHandler& mover = *CRemoteCollectorHandler::getInstance();
    // Nothing listens under the handle 77 yet, so the message can't be delivered.
    EXPECT_EQ(mover.handleMoveOutNEForRemote(out), rc::SendFailed);
    // Stands for the other collector. It ignores what it receives, but its address can now be
    // reached until the end of the test.
    MessageBus destination({kCollector.procId, 77}, [](ZarvoCmdMSG) {});
    installation.run("ALTER TABLE PMS_COLLECTION RENAME TO AWAY");
    EXPECT_EQ(mover.handleMoveOutNEForRemote(out), rc::QueryFailed);
    installation.run("ALTER TABLE AWAY RENAME TO PMS_COLLECTION");
    // Covers both failed attempts: the device must not lose collections that this collector still
    // has to serve.
    EXPECT_EQ(calls(), "");
    EXPECT_EQ(mover.handleMoveOutNEForRemote(out), rc::Ok);
    EXPECT_EQ(calls(), "Delete 1,2");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE PROC_HANDLE = 77"), "2");
    EXPECT_EQ(due(), "");

    // Collections that are created here before the NE arrives keep their settings, also in the table.
    QAsnCreateCollectionReq early = creation({1});
    // Port 1 gets template 2 here, while its row with the other collector still has template 1.
    // The row must show 2 after the move back.
    early.collectionList.front().dataTemplateInfo->templateID = 2;
    EXPECT_EQ(ask(cmd::CreateCollections, early), "0");
    EXPECT_EQ(calls(), "Apply 1");

    // The device refuses port 2 on arrival, but its row belongs to this collector again. It
    // therefore stays in the store and is due in the next period.
    refuse("Apply", 2, 5);
    mover.handleMoveInNEForRemote(ZarvoCmdMSG(cmd::MoveNEsIn, kCollector, bytes(move)));
    EXPECT_EQ(calls(), "Apply 1,2");
    adapter().answer = nullptr;
    EXPECT_EQ(installation.value("SELECT MONITOR_TMPL_ID FROM PMS_COLLECTION WHERE RES_ID LIKE '%=1'"), "2");
    EXPECT_TRUE(due().ends_with("2")) << "this collector has the rows";

    // The move succeeds even if the device doesn't answer the deletion of port 1, so this deletion
    // is still open.
    refuse("Delete", 1, rc::DeviceTimeout);
    EXPECT_EQ(mover.handleMoveOutNEForRemote(out), rc::Ok);
    adapter().answer = nullptr;
    installation.run("DELETE FROM PMS_COLLECTION WHERE RES_ID LIKE '%=1'"); // by the other collector
    mover.handleMoveInNEForRemote(ZarvoCmdMSG(cmd::MoveNEsIn, kCollector, bytes(move)));
    // The row of port 1 is gone, so the port can't come from the table. It is in the text because
    // due joins the ports of all calls in the period, including a repeated deletion.
    EXPECT_NE(due().find("1"), std::string::npos) << "the adapter must forget it";
}

TEST_F(Operations, WaitForNoOtherDevice) {
    addDevices(100, 101);
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "0");
    std::promise<void> begun, answered;
    // std::function copies what it holds, so the future is shared and the flag is kept behind a
    // shared pointer; a std::promise future and an atomic can't be copied.
    adapter().answer = [&, end = answered.get_future().share(), isFirst = std::make_shared<std::atomic<bool>>(true)](
                           const std::string&, const CollectTaskSet& tasks, CollectionErrorSet&) {
        if ((*tasks.begin())->ulDevID != 100) return u32{rc::Ok};
        // A promise may be set once, and a second call would throw. The exchange lets exactly one
        // call do it.
        if (isFirst->exchange(false)) begun.set_value();
        end.wait();
        return u32{rc::Ok};
    };
    QAsnDeleteCollectionReq slow;
    for (const u32 devId : {100, 101}) slow.collectionList.push_back(ofDevice(devId));
    auto first = std::async(std::launch::async, [&] { return ask(cmd::DeleteCollections, slow); });
    begun.get_future().wait();
    // Device 100 is held inside the adapter at this point. Commands for device 12 must be answered
    // nevertheless.
    EXPECT_EQ(ask(cmd::UpdateCollectionStatus, status(2, {1})), "39000204 1:0");
    EXPECT_EQ(ask(cmd::UpdateCollectionStatus, status(1, {1})), "39000204 1:0");
    // The timer is called directly instead of through due, because finishCalls can't be used
    // before the adapter has been released. It follows at the end.
    for (int period = 0; period < 2; ++period) {
        calls();
        clock.time = clock.now() + std::chrono::minutes(15);
        CCollFWTaskMgr::getInstance()->getScheduleTask()->processCurrentTimer(clock.time);
        EXPECT_TRUE(eventually([&] { return calls().find("getPerfData 1") != std::string::npos; })) << period;
    }
    answered.set_value();
    EXPECT_EQ(first.get(), "0");
    CCollFWTaskMgr::getInstance()->getScheduleTask()->finishCalls();
}

TEST_F(Operations, UseSeveralThreadsWhileManyDevicesAreSilent) {
    addDevices(100, 149);
    addDevices(200, 209);
    std::promise<void> begun, answered;
    std::atomic<int> inside = 0;
    std::atomic<bool> hasBegun = false, together = false;
    adapter().answer = [&, end = answered.get_future().share()](const std::string&, const CollectTaskSet& tasks,
                                                                CollectionErrorSet&) {
        // Devices below 200 are held until answered is set and play the silent ones. The ten from
        // 200 on just take 50 milliseconds, long enough for two of their calls to overlap.
        if ((*tasks.begin())->ulDevID < 200) {
            if (!hasBegun.exchange(true)) begun.set_value();
            end.wait();
        } else {
            if (++inside > 1) together = true;
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
            --inside;
        }
        return u32{rc::Ok};
    };
    QAsnDeleteCollectionReq ofSilent, ofOthers;
    for (u32 devId = 100; devId <= 149; ++devId) ofSilent.collectionList.push_back(ofDevice(devId));
    for (u32 devId = 200; devId <= 209; ++devId) ofOthers.collectionList.push_back(ofDevice(devId));
    auto first = std::async(std::launch::async, [&] { return ask(cmd::DeleteCollections, ofSilent); });
    begun.get_future().wait();
    std::this_thread::sleep_for(std::chrono::milliseconds(100)); // until it has all its threads
    // Fifty devices are waiting at this moment, and still the second command has to get threads.
    // The next check shows that it got more than one.
    EXPECT_EQ(ask(cmd::DeleteCollections, ofOthers), "0");
    EXPECT_TRUE(together);
    answered.set_value();
    EXPECT_EQ(first.get(), "0");
}

namespace {

// The same fixture on a database server that a test can stop and start.
struct OperationsOnPostgresql : Operations {
    OperationsOnPostgresql() : Operations(Database::Postgresql) {}
};

} // namespace

// An outage begins while all threads for commands change templates. Afterwards, the device, the table and the answer
// have the same template.
TEST_F(OperationsOnPostgresql, WaitForNoDatabase) {
    // Twelve devices and as many commands, for four threads: four commands are under way when the
    // outage begins, and the others start during it.
    constexpr u32 first = 100, last = 111, threads = 4;
    installation.run("INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES "
                     "(2, 100, 0, 'Received'); INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, "
                     "INDICATOR_GRP_ID, INDICATOR_ID) VALUES (2, 100, 7, 1001)");
    std::mutex lock;
    // What the devices would hold, kept up by the adapter: "Apply" inserts a template and "Delete"
    // erases it. A set shows if a device has both the old and the new one.
    std::map<u32, std::set<u32>> onDevices; // templates
    std::latch underWay(threads);
    std::atomic<bool> isChanging = false;
    adapter().answer = [&](const std::string& called, const CollectTaskSet& tasks, CollectionErrorSet& errors) {
        // The first four deletions wait here for each other, so the outage catches each thread
        // between removing the old template and applying the new one. Later calls pass, because
        // the latch is open.
        if (isChanging && called.starts_with("Delete") && !underWay.try_wait()) {
            underWay.arrive_and_wait();
            const std::lock_guard guard(lock);
            // All four get here one after another; the check makes the first of them stop the
            // server and the others leave it alone.
            if (!dao::IsAway()) PostgresqlServer::instance().stop();
        }
        // Read once, so that the errors, the recorded templates and the returned code agree even
        // if the connection changes during the call.
        const bool isAway = dao::IsAway(); // adapters need it
        const std::lock_guard guard(lock);
        for (const CollectTaskPtr& task : tasks) {
            const CollectionPtr& collection = task->lstCollection.front();
            if (isAway)
                errors.insert({collection->oCollectionIndex, rc::NoConnection});
            else if (called.starts_with("Apply"))
                onDevices[task->ulDevID].insert(collection->uTmplID);
            else if (called.starts_with("Delete"))
                onDevices[task->ulDevID].erase(collection->uTmplID);
        }
        return isAway ? u32{rc::NoConnection} : u32{rc::Ok};
    };
    addDevices(first, last);
    // Set after the devices have been created, so that the calls for their creation can't begin
    // the outage.
    isChanging = true;
    std::map<u32, std::future<std::string>> answers;
    for (u32 devId = first; devId <= last; ++devId)
        answers[devId] = std::async(std::launch::async, [=, this] {
            QAsnModifyCollectionReq request = change(12, {});
            request.modifyCollectionLst.push_back(ofDevice(devId));
            request.dataTemplateInfo.getOrCreate().templateID = 2;
            return ask(cmd::ModifyCollections, request);
        });
    underWay.wait();
    // A command that arrives during the outage gets an error instead of waiting for the database.
    EXPECT_EQ(ask(cmd::DeleteCollections, deletion({1})), hex(rc::NoConnection));
    std::map<u32, std::string> expected;
    for (auto& [devId, answer] : answers) {
        const std::string text = answer.get();
        EXPECT_NE(text, "no answer");
        // The answer decides what is expected: after "0", the new template 2 must be everywhere,
        // and after any error the old template 1.
        expected[devId] = text == "0" ? "2" : "1";
    }
    {
        const std::lock_guard guard(lock);
        PostgresqlServer::instance().start();
    }
    for (const auto& [devId, tmplId] : expected) {
        EXPECT_EQ(
            installation.value("SELECT MONITOR_TMPL_ID FROM PMS_COLLECTION WHERE NE_ID = " + std::to_string(devId)),
            tmplId);
        // A device may be corrected after the answer, so the check is repeated for a while. The
        // sets must be equal, so the other template has to be gone too.
        EXPECT_TRUE(eventually([&, devId = devId] {
            const std::lock_guard guard(lock);
            return onDevices[devId] == std::set{u32(std::stoi(expected[devId]))};
        })) << devId;
    }
    // Follow-ups can still call the adapter, whose answer refers to local variables of this test.
    // They have to be done before the answer is removed.
    FollowUps::inDatabase().settle();
    adapter().answer = nullptr;
}

TEST_F(Operations, WaitForATemplateChange) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "0");
    QAsnModifyCollectionReq request = change(0, {1});
    request.dataTemplateInfo.getOrCreate().templateID = 1;
    calls();
    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 1 AND INDICATOR_ID = 1002");
    std::promise<void> isChanging;
    auto created = std::async(std::launch::async, [&, begin = isChanging.get_future()] {
        // The time limit lets the test end if the adapter isn't called with a modification and the
        // promise stays unset.
        begin.wait_for(std::chrono::seconds(20));
        return ask(cmd::CreateCollections, creation({2}));
    });
    adapter().answer = [&](const std::string& called, const CollectTaskSet&, CollectionErrorSet&) {
        if (called.starts_with("Modify")) {
            isChanging.set_value();
            // The creation has been released and gets 100 milliseconds to overtake the change,
            // which it must not do. The recorded order at the end shows that it waited.
            std::this_thread::sleep_for(std::chrono::milliseconds(100));
        }
        return u32{rc::Ok};
    };
    EXPECT_EQ(ask(cmd::ModifyCollections, request), "0");
    EXPECT_EQ(created.get(), "0");
    adapter().answer = nullptr;
    EXPECT_EQ(calls(), "Modify 6 1; Apply 2");
}

// Another collection, which already has the new template, must not hide that the device still has the old one.
TEST_F(Operations, RepeatATemplateChangeThatFailed) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "0");
    QAsnModifyCollectionReq request = change(0, {1});
    request.dataTemplateInfo.getOrCreate().templateID = 1;
    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 1 AND INDICATOR_ID = 1002");
    refuse("Modify", 1, 5, 5);
    // The device refuses to drop indicator 1002. The collection created next for port 2 uses the
    // template without it.
    EXPECT_EQ(ask(cmd::ModifyCollections, request), "1 1:39000003");
    adapter().answer = nullptr;
    EXPECT_EQ(ask(cmd::CreateCollections, creation({2})), "0");
    calls();
    // Repeats what is still open. Both ports share the task, so the call names both although just
    // port 1 was refused.
    restoreOnDevices(store().getCollectionsOfDevice(12));
    EXPECT_EQ(calls(), "Modify 5 1,2");

    // Template 1 now has 1002 instead of 1001, so the devices need an addition and a removal. This
    // is why "Modify 5" and "Modify 6" appear as pairs below.
    installation.run("UPDATE PMS_TEMPLATE_INDICATOR SET INDICATOR_ID = 1002 WHERE MONITOR_TMPL_ID = 1");
    refuse("Modify", 1, rc::DeviceTimeout, rc::DeviceTimeout);
    EXPECT_NE(ask(cmd::ModifyCollections, request), "0");
    // The adapter reports that it has lost its tasks. In the three rounds that follow, they are
    // applied again once and not in each round.
    adapter().hasLostTasks = true;
    calls();
    for (const u32 code : {5u, kOnlyWarns, 5u}) { // at first, the device is starting
        refuse("Modify", 1, code, code);
        restoreOnDevices(store().getCollectionsOfDevice(12));
    }
    EXPECT_EQ(calls(), "Apply 1,2; Modify 5 1,2; Modify 6 1,2; Modify 5 1,2; Modify 6 1,2");

    installation.run("DELETE FROM PMS_TEMPLATE_INDICATOR WHERE MONITOR_TMPL_ID = 1");
    request.modifyCollectionLst.push_back(config(2));
    // After a timeout, it is unknown whether the device has made the change, so it has to be
    // repeated for both collections.
    refuse("Modify", 1, rc::DeviceTimeout, rc::DeviceTimeout);
    EXPECT_NE(ask(cmd::ModifyCollections, request), "0");
    adapter().answer = nullptr;
    // The error was reported for port 1. Deleting this port must not also discard the repetition
    // that port 2 still needs.
    EXPECT_EQ(ask(cmd::DeleteCollections, deletion({1})), "0");
    calls();
    restoreOnDevices(store().getCollectionsOfDevice(12));
    EXPECT_EQ(calls(), "Modify 6 2") << "the device responds again";
}

TEST_F(Operations, ExportAllCollectionsOrNone) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
    // Port 2 with the state 11 gives '211' and is refused, while port 1 gives '111' and could be
    // marked. It must not be, because the export succeeds for all or for none.
    installation.run("CREATE INDEX FULL ON PMS_COLLECTION (abs(CASE SUBSTR(RES_ID, -1) || MONITOR_STATUS WHEN '211' "
                     "THEN -9223372036854775807 - 1 END))");
    EXPECT_NE(ask(cmd::DeleteForExport, deletion({1, 2})), "0");
    EXPECT_EQ(rows(), "1:1 2:1");
    EXPECT_EQ(due(), "1,2");
}

TEST_F(Operations, LeaveCollectionsToTheRemoteSystemIfTheyAreRefusedHere) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "0");
    EXPECT_EQ(ask(cmd::DeleteForExport, deletion({1})), "0");
    calls();
    refuse("Apply", 1, 5);
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1})), "5 1:5");
    // The first pair of calls tries to take the collection back from the remote system. After the
    // refusal, the second pair follows, and the row keeps the state 11, so it isn't due here.
    EXPECT_EQ(calls(), "Delete 1; Apply 1; Delete 1; Apply 1");
    EXPECT_EQ(rows(), "1:11");
    EXPECT_EQ(due(), "");
}

// An outage has interrupted the export of the first one, so that its row will be changed back later.
TEST_F(Operations, KeepCollectionsWhoseRowsAreMarkedAsExported) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
    // Changes the table behind the back of the store, which still has port 1 as active.
    installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 11 WHERE RES_ID LIKE '%=1'");
    installation.run("CREATE INDEX FULL ON PMS_COLLECTION (abs(CASE SUBSTR(RES_ID, -1) WHEN '3' THEN "
                     "-9223372036854775807 - 1 END))");
    // The row of port 3 is refused. Handling this failure must not make the store adopt the state
    // 11 from the table and stop collecting port 1.
    EXPECT_EQ(ask(cmd::CreateCollections, creation({3})), "39000225 3:39000225");
    EXPECT_EQ(due(), "1,2");
}

TEST_F(Operations, SendNewUploadSettings) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
    calls();
    CCreateBulkTaskStrategy strategy;
    EXPECT_EQ(strategy.handleUpdateXFtpParam({12}), rc::Ok);
    EXPECT_EQ(calls(), "") << "they are the same";
    std::list<FTPAccountInfo> accounts;
    ASSERT_EQ(FTPAccountIF::GetFTPAccountInfoByAppName("PM", accounts), 0);
    accounts.front().sftpPassword = "new";
    ASSERT_EQ(FTPAccountIF::SetFTPAccountInfo("PM", accounts.front()), 0);
    CxFTPConfigInfo::fetchXFTPConfig();
    // No collection has the port 0, so no single error is reported and just the whole call fails
    // with 5.
    refuse("Modify", 0, 0, 5);
    for (const char* expected : {"Modify 0 1,2", "Modify 0 1,2", ""}) { // rejected, done, nothing left to do
        EXPECT_EQ(strategy.handleUpdateXFtpParam({12}), rc::Ok);
        EXPECT_EQ(calls(), expected);
        // The refusal holds for the first round. The second sends the settings again because they
        // weren't accepted, and the third has nothing to send. Each round returns Ok, also the
        // refused one.
        adapter().answer = nullptr;
    }
}

// Names of uploaded files contain no type, and some contain no template.
TEST_F(Operations, TasksAreFoundByIncompleteKeys) {
    enter({collection(1, EnCollectionType::DataAndTca), collection(2, EnCollectionType::DataAndTca)});
    // A key has the device, group, period, type and template. Template 0 matches any, and the type
    // for data also finds a task for data and thresholds. The type for thresholds alone doesn't,
    // nor does any other difference.
    for (const auto& [key, found] : {std::pair{StTaskKey{12, 7, 15, EnCollectionType::Data, 1}, true},
                                     {StTaskKey{12, 7, 15, EnCollectionType::Data, 0}, true},
                                     {StTaskKey{12, 7, 15, EnCollectionType::DataAndTca, 0}, true},
                                     {StTaskKey{12, 7, 15, EnCollectionType::Data, 2}, false},
                                     {StTaskKey{12, 7, 15, EnCollectionType::Tca, 0}, false},
                                     {StTaskKey{12, 7, 30, EnCollectionType::Data, 0}, false},
                                     {StTaskKey{12, 6, 15, EnCollectionType::Data, 0}, false},
                                     {StTaskKey{13, 7, 15, EnCollectionType::Data, 0}, false}}) {
        // The task stays empty if nothing is found, so its ports are listed just for a found one.
        CollectTaskPtr task;
        EXPECT_EQ(store().getCollectTaskByKey(key, task), found);
        EXPECT_EQ(task ? ports({task}) : "", found ? "1,2" : "");
    }
}

TEST_F(Operations, NotifyOtherSystemsThroughTables) {
    EXPECT_EQ(ask(cmd::CreateCollections, creation({1, 2})), "0");
    // Adds a third collection on a second device directly to the table. The store doesn't know it,
    // so the numbers 3 and 2 below have to come from the table.
    installation.run("INSERT INTO PMS_COLLECTION (RES_ID, INDICATOR_GRP_ID, PERIOD_MINUTES, COLLECTION_TYPE, NE_ID, "
                     "MONITOR_TMPL_ID, SCHEDULE_ID, MONITOR_STATUS, START_TIME, END_TIME, PROC_ID, PROC_HANDLE) SELECT "
                     "'NE=13', 7, 15, 0, 13, 1, 0, 1, START_TIME, END_TIME, PROC_ID, PROC_HANDLE FROM PMS_COLLECTION "
                     "LIMIT 1");
    qVIVArevevaduLoad::QAsnCollectionInfoRsp load;
    // The handle 188 differs from the 31 in the rows, which are counted all the same.
    EXPECT_EQ(CDBCollectionMgmtInterface::getDBCollectionInfo({kCollector.procId, 188}, load), rc::Ok);
    EXPECT_EQ(load.numberOfCollection, 3);
    EXPECT_EQ(load.numberOfDevice, 2);

    // Each call raises the version by one. The operation type is 1 for the first entry of the NE
    // and 5 for the later ones.
    for (const char* version : {"1 1", "2 5", "3 5"}) { // a new NE, then its changes
        EXPECT_EQ(CDBCollectionMgmtInterface::addNeUpdateToDbToNotifyQorvane(12), rc::Ok);
        EXPECT_EQ(installation.value("SELECT VERSION_NUMBER || ' ' || OPERATION_TYPE FROM PMS_SYNCHVERSIONINFO"),
                  version);
    }
}
