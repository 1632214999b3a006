// Commands of the PM server: their answers, the stored rows, and the schedule afterwards.
#include "collect_core/collections/follow_ups.h"
#include "collect_core/collections/updates.h"
#include "collect_core/library.h"
#include "collect_core/templates/trends.h"
#include "collection_requests.h"
#include "common/constants.h"
#include "common/result_codes.h"
#include "device_info/lookups.h"
#include "device_info/polling/device_mgmt.h"
#include "http_forwarder/http_forwarder.h"
#include "messages/asncommon.h"
#include "messages/commands.h"
#include "messages/pms_server_collector.h"
#include "messages/qpmsreschange.h"
#include "messages/topology.h"
#include "messages/trendstatus.h"
#include "pm_common/inventory.h"
#include "pm_common/settings.h"
#include "running_collector.h"
#include "seed_device.h"
#include "snmp_collector/collection_tasks/CSnmpCollectTaskCommon.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/schedule/CSnmpCollectionLoader.h"
#include "tracelog/log_capture.h"

#include <future>
#include <gmock/gmock.h>
#include <optional>
#include <ranges>

using namespace requests;
using enum EnCollectionStatus;

namespace {

// Both ids are rows of kConfiguration. Group 9 has GRP_TYPE 2. Group 10 has a PERIOD_LIST of
// '15,30', so a collection with period 15 involves the NE manager and one with period 60 does not.
constexpr u32 kSlaGroup = 9, kPeriodGroup = 10;

// Besides the device of the seed data: 13 like it, 14 without SNMP parameters, 15 offline.
const char* const kConfiguration = R"(
    INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) VALUES
        (13, 100, 1, 'NE-13', '127.0.0.1'), (14, 100, 1, 'NE-14', '127.0.0.1'), (15, 100, 1, 'NE-15', '127.0.0.1');
    INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY)
        SELECT DEV_ID + 1, VERSION, PORT, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12;
    INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY)
        SELECT DEV_ID + 3, VERSION, PORT, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12;
    INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (13), (14), (15);
    INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME, GRP_TYPE) VALUES
        (8, 100, 'not for this device type', 0), (9, 100, 'SLA test', 2),
        (10, 100, 'the device has its period too', 0);
    INSERT INTO TDT_NE_MGR_INDI_GROUP (DEV_TYPE_ID, INDICATOR_GRP_ID, NE_INDICATOR_GRP_ID, PERIOD_LIST) VALUES
        (100, 10, 710, '15,30');
    INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, UNIT, FORMULA, VALUE_TYPE, DECIMALS,
                               COLUMN_NAME) VALUES
        (1003, 7, 'not for this device type', '', '1.3.6.1.2.1.2.2.1.11.<INDEX>@', 2, 3, 'I1003'),
        (1004, 8, 'not for this device type', '', '1.3.6.1.2.1.2.2.1.11.<INDEX>@', 2, 3, 'I1004'),
        (1005, 9, 'Delay', 'ms', '1.3.6.1.2.1.2.2.1.17.<INDEX>@A', 2, 3, 'I1005'),
        (1006, 10, 'Errors', '', '1.3.6.1.2.1.2.2.1.17.<INDEX>@A', 2, 3, 'I1006');
    INSERT INTO TDT_DEVICE_TYPE_INDICATOR (DEV_TYPE_ID, INDICATOR_ID, PROTOCOL, INDICATOR_GRP_ID, FORMULA)
        SELECT 100, INDICATOR_ID, 1, INDICATOR_GRP_ID, FORMULA FROM TDT_INDICATOR WHERE INDICATOR_ID IN (1005, 1006);
    INSERT INTO TDT_MIB_OID (OID) VALUES ('1.3.6.1.2.1.2.2.1.17.<INDEX>@A');
    INSERT INTO PMS_MONITOR_TEMPLATE (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, TMPL_TYPE, TMPL_NAME) VALUES
        (2, 100, 0, 'received only'), (3, 100, 0, 'more than the device has'), (4, 100, 0, 'SLA'),
        (5, 100, 0, 'nothing that the device has');
    INSERT INTO PMS_TEMPLATE_INDICATOR (MONITOR_TMPL_ID, PMS_RES_TYPE_ID, INDICATOR_GRP_ID, INDICATOR_ID) VALUES
        (2, 100, 7, 1001), (5, 100, 7, 1003), (3, 100, 7, 1001), (3, 100, 7, 1003), (3, 100, 8, 1004), (4, 100, 9, 1005), (2, 100, 10, 1006);
    INSERT INTO TDT_RES_ENABLE_FORMULA (MAIN_TYPE_ID, SUB_TYPE_ID, DEV_TYPE_ID, FORMULA) VALUES
        (8, -1, 100, '1.3.6.1.2.1.2.2.1.7.<INDEX>');
)";

// All tests of this fixture use the one collector from RunningCollector::instance(), with its
// database, registry and caches. What a test leaves there is seen by the next one, so each test
// restores settings, devices and services that others rely on, and removes its collections.
class Commands : public testing::Test {
protected:
    Commands() {
        // The static makes the lambda run for the first fixture of the process only; a second run
        // would insert the same devices and templates again. It may use the member collector
        // because default member initializers run before the constructor body.
        static const bool isConfigured = [this] {
            collector.installation.run(kConfiguration);
            // Offline is a polling status in memory and not a column in kConfiguration, so it has
            // to be set through the device management after the rows exist.
            CPMSnmpDeviceMgmt::getInstance()->addDevPollingStatus(15, DEV_POLL_STATUS_OFFLINE);
            return true;
        }();
        EXPECT_TRUE(isConfigured);
    }
    // GoogleTest destroys the fixture after the test body, so this check sees what the whole test
    // left behind. Entries for the operator are deleted without a check, but a remaining
    // collection is reported here, in the test that caused it, and not as a puzzling failure of a
    // later one.
    ~Commands() override {
        collector.installation.run("DELETE FROM PMS_ABNORMAL_INST_STATUS");
        EXPECT_EQ(rows("1 = 1"), "0") << "each test must delete its collections";
    }

    RunningCollector& collector = RunningCollector::instance();

    // The count comes back as text, hence comparisons with "0" or "2". The condition is pasted
    // into the statement as it stands, and "1 = 1" counts the whole table.
    std::string rows(const std::string& condition) const {
        return collector.installation.value("SELECT COUNT(*) FROM PMS_COLLECTION WHERE " + condition);
    }
    // The column may be any SQL expression, for example two columns joined with ||. Tests expect
    // an empty string when the port has no row. Only RES_ID selects the row, so the result is
    // unambiguous only while the port has a single collection.
    std::string row(int number, const std::string& column) const {
        return collector.installation.value("SELECT " + column + " FROM PMS_COLLECTION WHERE RES_ID = '" +
                                            port(number) + "'");
    }

    // The collection in the registry; empty: there is none.
    static std::optional<_stPMCollectionInfo> scheduled(const QAsnCollectionIndex& index) {
        _stPMCollectionInfo wanted, found;
        // Only resource, period and group form the key. The collection type and the monitor
        // instance are left out, so the index of a threshold collection finds the same entry as
        // that of a data collection with the same three values.
        wanted.oCollectionIndex = {.strResID = index.resID.strFDN,
                                   .ulGranularity = index.period.asUnsigned(),
                                   .ulIndiGroupID = index.indiGrpID.asUnsigned()};
        const u32 code = CMonitoringCollTaskMgr::getInstance().getCollectionInfo(wanted, found);
        return code == rc::Ok ? std::optional(found) : std::nullopt;
    }
    static bool isScheduled(int number) { return scheduled(indexOf(number)).has_value(); }
    // A missing entry is reported as NoTask, so a condition given to eventually() can be evaluated
    // before the collection is registered, without reading an empty optional.
    static EnCollectionStatus status(int number) {
        const auto known = scheduled(indexOf(number));
        return known ? known->uMonitorStatus : NoTask;
    }

    // The answer can arrive before the registry has changed, so the helper waits for each
    // collection to appear. Tests that call it can then read the registry at once. It suits only
    // creations that succeed completely, since it expects result 0.
    void create(std::initializer_list<int> numbers) {
        QAsnCreateCollectionReq request = creation({});
        for (const int number : numbers) request.collectionList.push_back(collection(number));
        EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, request).response.result, 0);
        for (const int number : numbers) EXPECT_TRUE(eventually([=] { return isScheduled(number); }));
    }
    // It takes whole configurations because group, type and attributes may differ from those of
    // collection(). Like create(), it waits for the registry, so that a following creation with
    // the same key doesn't meet the old entry.
    void remove(std::initializer_list<QAsnCollectionConfig> configs) {
        EXPECT_EQ(collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion(configs)).response.result, 0);
        for (const QAsnCollectionConfig& config : configs)
            EXPECT_TRUE(eventually([&] { return !scheduled(config.collectionIndex); }));
    }

    // An answer without an error list and one with an empty list both give an empty vector.
    // Otherwise the order of the entries is kept, and the ElementsAre checks depend on it.
    static std::vector<u32> codes(const qcommon::QAsnErrInfoReturn& response) {
        std::vector<u32> codes;
        if (response.errList)
            for (const auto& entry : *response.errList) codes.push_back(entry.errCode.asUnsigned());
        return codes;
    }
};

// Sets and clears periods on its devices, with results that the test chooses.
class NeManager {
public:
    // Requests with other codes are answered too, but they are neither recorded nor given one of
    // the chosen results.
    enum Command : u32 { Set = 0xB00C58, Clear = 0xB00C57 };

    // The first exchange installs the results and drops commands recorded earlier; the second
    // returns what was recorded meanwhile and discards unused results. With {5, 6}, the first
    // command is answered with 5 and the second with 6. The action must wait for its own answer,
    // as ask() does, or commands that arrive later would be missed.
    std::vector<u32> commandsFor(std::list<u32> results, const std::function<void()>& happens) {
        // Results and commands are exchanged under one lock, so a request is counted entirely
        // before or entirely after the exchange. std::exchange hands back the old commands and
        // leaves an empty vector.
        const auto replace = [this](std::list<u32> next) {
            const std::lock_guard lock(m_lock);
            m_results = std::move(next);
            return std::exchange(m_commands, {});
        };
        replace(std::move(results));
        happens();
        return replace({});
    }

private:
    // The message bus calls this while a test may be in commandsFor(), so the lock guards both
    // lists. Once the chosen results are used up, the response keeps its default result; the tests
    // rely on that for commands whose outcome doesn't matter to them.
    void answer(const ZarvoCmdMSG& request) {
        const std::lock_guard lock(m_lock);
        const u32 command = request.header.cmdCode;
        QAsnPMSSetPeriodRsp response;
        if (command == Set || command == Clear) { // the collector may also be requesting the accounts of its devices
            m_commands.push_back(command);
            if (!m_results.empty()) {
                response.result = m_results.front();
                m_results.pop_front();
            }
        }
        m_bus.send(request.answer(AsnType(response).encoded(), 1));
    }

    std::mutex m_lock;
    std::list<u32> m_results;
    std::vector<u32> m_commands;
    // It is declared last on purpose: members are constructed in order of declaration and
    // destroyed in reverse. The handler uses the lock and both lists, so they must exist before
    // the first request arrives and until the bus is gone.
    MessageBus m_bus{{126, 0}, [this](const ZarvoCmdMSG& request) { answer(request); }};
};

using testing::ElementsAre;
using testing::IsEmpty;

} // namespace

TEST_F(Commands, CreateReportsTheResultOfEachCollection) {
    // The defaults describe a creation that is turned down: result 1, nothing stored, nothing
    // scheduled, nothing finished. A case that names only its error therefore expects all of these
    // as well.
    struct Case {
        const char* what;
        // A plain function pointer is enough because the lambdas capture nothing. Each one spoils
        // a fresh collection(101), so the cases don't build on one another.
        void (*change)(QAsnCollectionConfig&);
        u32 error = rc::Ok;
        const char* abnormal = ""; // kind of the entry for the operator
        const char* stored = "";   // status
        bool isScheduled = false;
        int result = 1, finished = 0;
    };
    using Config = QAsnCollectionConfig;
    // Result and error code are independent. The device that cannot be asked gives result 1 with
    // no code, and its row is kept. The template with surplus indicators gives result 0 and still
    // reports code 2, with an entry for the operator.
    const Case cases[] = {
        {"as it should be", [](Config&) {}, rc::Ok, "", "1", true, 0, 1},
        {"no period", [](Config& c) { c.collectionIndex.period = 0; }, rc::Failed},
        {"no template", [](Config& c) { c.dataTemplateInfo.reset(); }, rc::Failed},
        {"unknown group", [](Config& c) { c.collectionIndex.indiGrpID = 99; }, 0x39000313},
        {"no parameters", [](Config& c) { c.perfResourceInfo.resExtAttrList.reset(); }, rc::NoExtAttributes},
        {"empty MIB index", [](Config& c) { c.perfResourceInfo.resExtAttrList->front().paramValue = ""; },
         rc::EmptyMibIndex, "8"},
        {"group that the device lacks",
         [](Config& c) {
             // Template 3 has indicator 1004 in group 8, but kConfiguration doesn't assign 1004 to
             // the device type, so nothing of this group is left to collect. In the next case the
             // same template is used with group 7, where only 1003 is surplus, and the collection
             // runs.
             c.dataTemplateInfo->templateID = 3;
             c.collectionIndex.indiGrpID = 8;
         },
         rc::IndicatorNotSupported, "0"},
        {"template with more than the device has", [](Config& c) { c.dataTemplateInfo->templateID = 3; }, 2, "0", "1",
         true, 0, 1},
        {"unknown device", [](Config& c) { c.perfResourceInfo.neID = 99; },
         isRemoteCollector() ? rc::NoDeviceProperty : rc::Ok, "16",
         isRemoteCollector() ? "" : "1"}, // an NE manager that isn't running may have it
        {"device that cannot be asked", [](Config& c) { c.perfResourceInfo.neID = 14; }, rc::Ok, "16", "1"},
        {"device that is offline", [](Config& c) { c.perfResourceInfo.neID = 15; }, rc::Ok, "", "1", true, 0, 1},
        {"for the remote PM system", [](Config& c) { c.monitorStatus = 13; }, rc::Ok, "", "13", false, 0, 0},
    };
    for (const Case& test : cases) {
        SCOPED_TRACE(test.what);
        QAsnCollectionConfig config = collection(101);
        test.change(config);
        const auto answer = collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({config}));
        EXPECT_EQ(answer.response.result, test.result);
        // A refused collection is still counted as processed; only finishedCount tells whether it
        // runs.
        EXPECT_EQ(answer.precessState.collectionCount, 1);
        EXPECT_EQ(answer.precessState.finishedCount, test.finished);
        EXPECT_EQ(codes(answer.response), test.error == rc::Ok ? std::vector<u32>{} : std::vector{test.error});
        EXPECT_EQ(row(101, "MONITOR_STATUS"), test.stored);
        // The query has no condition, so it is meaningful only while the table holds at most one
        // entry. That is why the table is emptied after each case.
        EXPECT_EQ(collector.installation.value("SELECT STATUS FROM PMS_ABNORMAL_INST_STATUS"), test.abnormal);
        EXPECT_TRUE(eventually([&] { return isScheduled(101) == test.isScheduled; }));

        // This runs for cases that stored nothing too, and it expects result 0: deleting a
        // collection that doesn't exist is a success. Without it, the next case would find the row
        // of port 101 already there.
        remove({collection(101)});
        collector.installation.run("DELETE FROM PMS_ABNORMAL_INST_STATUS");
    }
}

TEST_F(Commands, ALaterCreationReplacesAnEarlierOne) {
    QAsnCollectionConfig early = collection(101);
    // Device 14 gives a row without a schedule entry. The creation that follows has the same key
    // but device 12 and template 1, so it must overwrite both columns of that row and not add a
    // second one.
    early.perfResourceInfo.neID = 14; // has no SNMP parameters yet, so the row is kept
    early.dataTemplateInfo->templateID = 2;
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({early})).response.result, 1);
    EXPECT_EQ(row(101, "MONITOR_TMPL_ID"), "2");
    create({101});
    EXPECT_EQ(row(101, "MONITOR_TMPL_ID || ' ' || NE_ID"), "1 12") << "so the next start loads it";

    QAsnCollectionConfig other = collection(101);
    other.perfResourceInfo.resExtAttrList->front().paramValue = "99"; // the interface has got another index since
    for (const auto& [tmplId, result] :
         {std::pair{2, 0}, std::pair{5, 1}}) { // the device supports nothing in the second template
        // Template 2 contains indicator 1001 and is accepted. Template 5 contains only 1003, which
        // the device lacks, so it is refused. After the refusal, row and registry must both still
        // name template 2: a failed replacement leaves the earlier collection running.
        other.dataTemplateInfo->templateID = tmplId;
        EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({other})).response.result, result);
        EXPECT_EQ(row(101, "MONITOR_TMPL_ID"), "2");
        EXPECT_EQ(scheduled(indexOf(101))->uTmplID, 2u);
    }

    // An index on an expression that fails for the changed row, as if the database were stopped before this change.
    collector.installation.run("UPDATE PMS_COLLECTION SET RES_NAME = 'earlier'; CREATE INDEX FAILS ON PMS_COLLECTION "
                               "(json(iif(MONITOR_TMPL_ID = 1 AND RES_NAME = 'earlier', 'invalid', '0')))");
    // Template 1 together with the name 'earlier' makes the index expression evaluate
    // json('invalid'), which SQLite rejects, so the row can't be written. The registry must then
    // keep template 2, or it would differ from what the next start loads.
    other.dataTemplateInfo->templateID = 1;
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({other})).response.result, 1);
    EXPECT_EQ(scheduled(indexOf(101))->uTmplID, 2u);
    // The index belongs to the shared database and would otherwise reject rows of later tests.
    collector.installation.run("DROP INDEX FAILS");
    remove({collection(101)});
    collector.installation.run("DELETE FROM PMS_ABNORMAL_INST_STATUS");
}

TEST_F(Commands, ReachADeviceAfterItsAddressIsCorrected) {
    collector.installation.run("UPDATE INV_DEVICE SET IP_ADDR = 'unknown' WHERE DEV_ID = 13");
    // The address was changed directly in the table, so the cached device information still has
    // the old one. Dropping it forces the creation to read 'unknown'.
    CSnmpDeviceInfo::getInstance().deleteDeviceInfo(13);
    const QAsnCollectionConfig config = collection(101, true, 13);
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({config})).response.result, 1);
    collector.installation.run("UPDATE INV_DEVICE SET IP_ADDR = '127.0.0.1' WHERE DEV_ID = 13");
    // This time nothing is dropped from the cache and no notification is sent. The creation
    // succeeds only if the failed attempt didn't leave the bad address behind for good.
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({config})).response.result, 0);
    remove({config});
}

TEST_F(Commands, ResourcesAreEnabledOnTheirDevice) {
    // This is the formula in TDT_RES_ENABLE_FORMULA with <INDEX> replaced by 101. The column is
    // ifAdminStatus of the interface table, where 2 means down and 1 means up, so the agent starts
    // with a disabled port.
    const Oid state("1.3.6.1.2.1.2.2.1.7.101");
    collector.agent.put(Vb(state, 2));
    QAsnCollectionConfig config = collection(101);
    // Main type 8 and sub type -1 match the row of the formula table. With the type that
    // collection() sets, that row would not be chosen.
    config.perfResourceInfo.resType = {{}, 8, -1};
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({config})).response.result, 0);
    EXPECT_TRUE(eventually([&] { return collector.agent.at(state).get_printable_value() == "1"; }));
    remove({config});
}

TEST_F(Commands, StatusChanges) {
    create({101, 102});
    struct Case {
        int type;
        const char* stored;
        EnCollectionStatus status;
    };
    // It differs from the index of port 101 only in its type. It must be reported as unknown
    // although a data collection exists with the same resource, period and group.
    QAsnCollectionIndex thresholds = indexOf(101); // there are none
    thresholds.collectionType = 1;
    // Stored and scheduled states are listed separately because they can differ: operation 0
    // stores status 1, while the registry shows NotStarted. It comes after operation 3, so it also
    // shows that an ended collection can be started again.
    for (const auto& [type, stored, expected] :
         {Case{2, "2", Suspended}, Case{1, "1", Monitoring}, Case{3, "3", Ended}, Case{0, "1", NotStarted}}) {
        SCOPED_TRACE(type);
        // One index of three is valid. The result is therefore 2, with one code for each of the
        // other two, and the valid collection is changed all the same.
        const auto answer = collector.server.ask<QAsnUpdateCollectionStateRsp>(
            kStatus, statusChange(type, {indexOf(101), indexOf(103), thresholds}));
        EXPECT_EQ(answer.response.result, 2) << "some";
        EXPECT_THAT(codes(answer.response), ElementsAre(u32{rc::UnknownCollection}, u32{rc::UnknownCollection}));
        EXPECT_EQ(row(101, "MONITOR_STATUS"), stored);
        EXPECT_TRUE(eventually([&] { return status(101) == expected; }));
        // Port 102 is in none of the requests; its status shows that a change stays with the
        // collections named.
        EXPECT_EQ(status(102), Monitoring);
    }
    const auto answer = collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(4, {indexOf(101)}));
    EXPECT_EQ(answer.response.result, 1);
    EXPECT_THAT(codes(answer.response), ElementsAre(u32{rc::UnknownOperation}));
    remove({collection(101), collection(102)});
}

TEST_F(Commands, Modifications) {
    create({101, 102});
    collector.installation.run("INSERT INTO PMS_SCHEDULE (SCHEDULE_ID, SCHEDULE_TYPE) VALUES (50, 0)");
    // Each request names port 101 and port 103, of which only 101 exists, so the answers show how
    // an operation treats unknown collections. The plan and the template are always filled in, and
    // the callback then alters or removes what its case needs.
    const auto modify = [&](std::initializer_list<int> operations, auto change) {
        QAsnModifyCollectionReq request;
        for (const int operation : operations) request.operationList.push_back(operation);
        for (const int number : {101, 103}) { // the second one doesn't exist
            request.modifyCollectionLst.push_back(collection(number));
            request.modifyCollectionLst.back().perfResourceInfo.resName = "new name";
        }
        // The assignment yields the plan inside the request, so the reference changes that plan
        // and not a copy of always().
        auto& plan = request.monitorPlan.getOrCreate() = always();
        plan.collectionEndTime = "2036-06-01 00:00:00";
        plan.schedulePolicyID = AsnTinyInt(50);
        plan.repeatPeriod = AsnTinyInt(1);
        plan.dateSegmentList.getOrCreate().push_back(3);
        for (int i = 0; i < 3; ++i) plan.timeSegmentList.getOrCreate().Append();
        request.dataTemplateInfo.getOrCreate().templateID = 1;
        // This comes last so that a callback can override everything above, including resetting
        // the whole plan.
        change(request);
        return collector.server.ask<QAsnModifyCollectionRsp>(kModify, request).response;
    };
    const auto asItIs = [](auto&) {};

    // Operation 5 reports the unknown port 103, which makes the result 2. The plan operation that
    // follows answers 0 without any code for the same pair, so a missing collection counts as an
    // error only for some operations.
    auto answer = modify({5}, asItIs); // resources
    EXPECT_EQ(answer.result, 2);
    EXPECT_THAT(codes(answer), ElementsAre(u32{rc::NotRegistered}));
    EXPECT_EQ(row(101, "RES_NAME"), "new name");
    EXPECT_EQ(scheduled(indexOf(101))->oPMRes.strResName, "new name");

    // The monitor plan is modified, deleted, or replaced by another one.
    answer = modify({2}, asItIs);
    EXPECT_EQ(answer.result, 0);
    EXPECT_THAT(codes(answer), IsEmpty());
    EXPECT_EQ(row(101, "SCHEDULE_ID || ' ' || substr(END_TIME, 1, 10)"), "50 2036-06-01");
    EXPECT_TRUE(eventually([] { return scheduled(indexOf(101))->uScheduleID == 50; }));
    // The test inserted plan 50 only. Operation 2 refers to a stored plan, so 51 is unknown, and
    // the code is reported once for each collection of the request.
    answer = modify({2}, [](auto& request) { request.monitorPlan->schedulePolicyID = AsnTinyInt(51); });
    EXPECT_EQ(answer.result, 1);
    EXPECT_THAT(codes(answer), ElementsAre(u32{rc::UnknownPlan}, u32{rc::UnknownPlan}));
    // One of the three time segments is taken away, and operation 4 refuses the plan. With all
    // three it accepts plan 52, although the test never inserted 52 into PMS_SCHEDULE.
    answer = modify({4}, [](auto& request) { request.monitorPlan->timeSegmentList->pop_back(); });
    EXPECT_EQ(answer.result, 1);
    EXPECT_THAT(codes(answer), ElementsAre(u32{rc::PlanNotCached}, u32{rc::PlanNotCached}));
    EXPECT_EQ(modify({4}, [](auto& request) { request.monitorPlan->schedulePolicyID = AsnTinyInt(52); }).result, 0);
    EXPECT_EQ(row(101, "SCHEDULE_ID"), "52");
    EXPECT_TRUE(eventually([] { return scheduled(indexOf(101))->uScheduleID == 52; }));
    answer = modify({3, 1}, [](auto& request) { request.monitorPlan.reset(); });
    EXPECT_EQ(answer.result, 1);
    EXPECT_EQ(codes(answer).size(), 2u);
    EXPECT_EQ(modify({12}, asItIs).result, 1) << "there is no new template";
    // Operation 12 fails here as in the request before, and its codes are in the answer. Operation
    // 2 succeeds after it, so the result is 0: result and codes have to be checked separately.
    answer = modify({12, 2}, asItIs);
    EXPECT_EQ(answer.result, 0) << "only the last operation determines it";
    EXPECT_THAT(codes(answer), ElementsAre(u32{rc::MissingRecord}, u32{rc::MissingRecord}));

    // Another template has other indicators.
    answer = modify({12}, [](auto& request) {
        // The data template in the request has id 1, which the collection already uses. The id
        // that reaches row and registry is 2, from the TCA template, so for operation 12 the pair
        // carries the present and the new template.
        request.dataTemplateInfo->indiGroupList.Append().indiGroupID = 7;
        request.tcaTemplateInfo.getOrCreate().templateID = 2;
    });
    EXPECT_EQ(answer.result, 2);
    EXPECT_THAT(codes(answer), ElementsAre(u32{rc::NotRegistered}));
    EXPECT_EQ(scheduled(indexOf(101))->uTmplID, 2u);
    EXPECT_EQ(row(101, "MONITOR_TMPL_ID"), "2") << "so the next start loads it";
    // The agent keeps all requests since it was started. Skipping those received so far leaves
    // only the passes after the change.
    const std::size_t formerly = collector.agent.requests().size(); // a late pass may have asked for the old ones
    const auto isAsked = [&](const char* column) {
        return std::ranges::any_of(collector.agent.requests() | std::views::drop(formerly), [&](const Pdu& request) {
            return std::ranges::any_of(request, [&](const Vb& binding) {
                // The index at the end restricts the search to port 101. Port 102 keeps its
                // template and may still be asked for the other column.
                return binding.get_printable_oid() == std::string("1.3.6.1.2.1.2.2.1.") + column + ".101";
            });
        });
    };
    collector.clock.moveTo(15, 1);
    EXPECT_TRUE(eventually([&] { return isAsked("10"); }));
    // This is meaningful only after the wait for column 10, which proves that a pass with the new
    // template has reached the agent.
    EXPECT_FALSE(isAsked("16"));
    remove({collection(101), collection(102)});
}

TEST_F(Commands, DeletionsCanPartlyFail) {
    QAsnCollectionConfig virtualRouter = collection(101);
    // The VS_ID attribute makes the creation add a row to PMS_LSVS_PARAM. That row belongs to this
    // collection, so it must disappear with it, even when the same deletion request partly fails.
    virtualRouter.perfResourceInfo.resExtAttrList->push_back({{}, "VS_ID", "5"});
    const auto created =
        collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({virtualRouter, collection(102)}));
    EXPECT_EQ(created.response.result, 0);
    EXPECT_TRUE(eventually([] { return isScheduled(101) && isScheduled(102); }));
    const char* const contexts = "SELECT COUNT(*) FROM PMS_LSVS_PARAM WHERE NE_ID = 12";
    EXPECT_EQ(collector.installation.value(contexts), "1");

    QAsnCollectionConfig unknown = collection(102);
    // Group 99 turns the key into one that isn't registered. Port 102 itself must survive, which
    // shows that deletions go by the full key and not by the resource alone.
    unknown.collectionIndex.indiGrpID = 99;
    auto answer = collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({collection(101), unknown})).response;
    // The result is 1 although port 101 is deleted. Unlike the answer to a status change, it
    // doesn't tell a partial failure from a complete one.
    EXPECT_EQ(answer.result, 1);
    EXPECT_THAT(codes(answer), ElementsAre(u32{rc::Failed}));
    EXPECT_TRUE(eventually([] { return !isScheduled(101); }));
    EXPECT_TRUE(isScheduled(102));
    EXPECT_EQ(rows("1 = 1"), "1");
    EXPECT_EQ(collector.installation.value(contexts), "0");
    // A deletion that names no collection is answered as a failure and not as a success with
    // nothing to do.
    EXPECT_EQ(collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({})).response.result, 1);
    remove({collection(102)});
}

TEST_F(Commands, OnlyRowsThatTheDatabaseRejectsFail) {
    // The database rejects the status "ended" for port 102.
    collector.installation.run("CREATE INDEX refuse ON PMS_COLLECTION (json(CASE WHEN RES_ID = '" + port(102) +
                               "' AND MONITOR_STATUS = 3 THEN 'no JSON' ELSE '1' END))");
    // With status 3 the index expression becomes json('no JSON'), which fails. With other values
    // it is json('1'), so the same port can be stored later with its usual status.
    QAsnCollectionConfig ended = collection(102);
    ended.monitorStatus = 3;
    const auto created =
        collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(101), ended, collection(103)}));
    // Three rows are sent together and the middle one is rejected. The others must be kept: two
    // are finished, two are stored, and one code explains the third.
    EXPECT_EQ(created.response.result, 2);
    EXPECT_EQ(created.precessState.finishedCount, 2);
    EXPECT_THAT(codes(created.response), ElementsAre(u32{rc::RowsNotStored}));
    EXPECT_EQ(rows("1 = 1"), "2");
    EXPECT_TRUE(eventually([] { return isScheduled(101) && isScheduled(103); }));
    EXPECT_FALSE(isScheduled(102));

    create({102});
    const auto changed =
        collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(3, {indexOf(101), indexOf(102)}));
    EXPECT_EQ(changed.response.result, 2);
    EXPECT_THAT(codes(changed.response), ElementsAre(u32{rc::QueryFailed}));
    EXPECT_TRUE(eventually([] { return status(101) == Ended; }));
    // The row of port 102 couldn't be changed to status 3, so its entry in the registry must stay
    // Monitoring. Otherwise schedule and database would disagree until the next start.
    EXPECT_EQ(status(102), Monitoring);
    collector.installation.run("DROP INDEX refuse");
    remove({collection(101), collection(102), collection(103)});
}

TEST_F(Commands, AreRefusedWhileTheStoredCollectionsAreLoaded) {
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    // Clearing this flag puts the collector into the state it has during a start, before the
    // stored collections are in the registry. The registry is shared, so the flag must be set
    // again at the end.
    registry.setInitialized(false);
    for (const u32 command :
         {kCreate, kTest, kModify, kStatus, kDelete, kExport, kUpgradeBegins, kUpgradeRollback, kUpgradeEnds}) {
        const auto answer = collector.server.ask<QAsnDeleteCollectionRsp>(command, deletion({}))
                                .response; // all responses begin like this
        EXPECT_EQ(answer.result.asUnsigned(), rc::NotInitialised) << command;
        // The codes from kUpgradeRollback to kUpgradeEnds are treated as one range. Those commands
        // and kCreate answer with the result alone; the others add one entry to the error list.
        const bool hasEntry = command < kUpgradeRollback || command > kUpgradeEnds;
        EXPECT_EQ(codes(answer).size(), hasEntry && command != kCreate ? 1u : 0u) << command;
    }
    registry.setInitialized(true);
}

TEST_F(Commands, NotificationsWaitForTheStoredCollections) {
    create({101});
    auto& registry = CMonitoringCollTaskMgr::getInstance();
    registry.setInitialized(false);
    AsnEmsIfDelDevReq removed;
    removed.iDevID = 12;
    collector.server.tell(cmd::DeviceDeleted, removed);
    // A notification has no answer to wait for. The pause gives the collector time to act on it
    // too early, which the next check would reveal.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    EXPECT_TRUE(isScheduled(101));
    registry.setInitialized(true);
    // The notification isn't sent again, so the collector must have kept it and carried it out
    // once the collections were loaded. It deletes the collections of device 12, which is why this
    // test calls no remove().
    EXPECT_TRUE(eventually([] { return !isScheduled(101); }));
    EXPECT_TRUE(eventually([&] { return rows("1 = 1") == "0"; }));
}

// The database stores them in UTF-8, so they are loaded in UTF-8 after a restart.
TEST_F(Commands, FindResourcesWithLatin1InTheirIds) {
    QAsnCollectionConfig config = collection(101);
    // The byte 0xFC is ü in Latin-1. The escape ends there because n is not a hexadecimal digit.
    config.collectionIndex.resID.strFDN = config.perfResourceInfo.resID = "NE=12,PORT=M\xfcnchen";
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({config})).response.result, 0);
    QAsnCollectionIndex stored = config.collectionIndex;
    // Here the compiler writes ü as the two bytes C3 BC, given a UTF-8 execution character set.
    // The entry must be found under this spelling although the command used the other one.
    stored.resID.strFDN = "NE=12,PORT=M\u00fcnchen";
    EXPECT_TRUE(eventually([&] { return scheduled(stored).has_value(); }));
    // The deletion is sent in Latin-1 as well. That it reaches the converted row is confirmed by
    // the row count in the destructor of the fixture.
    remove({config});
}

TEST_F(Commands, ManyDevicesNeedOneInventoryQuery) {
    // Information in the cache would make the query unnecessary, and the count would stay at zero.
    for (const u32 devId : {12, 13}) CSnmpDeviceInfo::getInstance().deleteDeviceInfo(devId);
    static std::atomic<int> questions = 0;
    NETP::SetLocalService([](const auto& method, const auto& path, const auto& body) {
        const std::string asked = path + body.toStyledString();
        // Only a query that names both devices counts. If the collector asked for 12 and 13 one
        // after the other, the count would remain 0 and the test would fail.
        questions +=
            path.find("devsnmpparams") != path.npos && asked.find("12") != asked.npos && asked.find("13") != asked.npos;
        return inventory::answer(method, path, body);
    });
    // Depending on the kind of collector, the question goes to the local service or to the PM
    // server, so both places count. Returning false refuses nothing.
    collector.server.refuseDevices([](const auto& devIds) {
        questions += devIds.contains(12) && devIds.contains(13);
        return false;
    });
    const auto both = {collection(101), collection(101, true, 13)};
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation(both)).response.result, 0);
    EXPECT_EQ(questions, 1);
    qcommon::QAsnNEIDList devices;
    for (const int devId : {12, 13}) devices.push_back(devId);
    for (const u32 command : {0x7F9D, 0x7F9C}) { // move to another collector, and back
        EXPECT_EQ(collector.server.ask<qcommon::QAsnErrInfoReturn>(command, devices).result, 0);
        // 0x7F9D must take the collections out of the registry and 0x7F9C must bring them back.
        // Waiting within the loop keeps the second command from overtaking the first.
        EXPECT_TRUE(eventually([=] { return scheduled(indexOf(101, 13)).has_value() == (command == 0x7F9C); }));
    }
    // The return needs the device information again, and again one query for both devices has to
    // do.
    EXPECT_EQ(questions, 2);
    NETP::SetLocalService(inventory::answer);
    collector.server.refuseDevices({});
    remove(both);
}

TEST_F(Commands, SwitchTrendsOnAndOff) {
    const StActiveTrendStatusSetItem trend{port(101), 7, 15};
    // The order matters: operation 2 switches the trend on, and operation 1 must then find it
    // active. It also leaves the shared set without this trend.
    for (const int operation : {2, 1}) {
        TrendStatus::AsnUpdateTrendStatusStateReq request;
        request.trendStatusOperation = operation;
        request.oAsnUpdateTrendStatusStateItem.push_back({{}, trend.resID, 7, 15});
        const auto answer =
            collector.server.ask<TrendStatus::AsnUpdateTrendStatusStateRsp>(cmd::UpdateTrendStatus, request);
        EXPECT_EQ(answer.errorResponse, 0);
        EXPECT_EQ(CActiveTrendStatusSet::getInstance().isTrendStatusActive(trend), operation == 2);
    }
}

// The collector repeats the queries that failed.
TEST_F(Commands, TheInventoryIsBrieflyUnavailable) {
    for (const std::string id : {"16", "17"})
        collector.installation.run("INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR) "
                                   "VALUES (" +
                                   id + ", 100, 1, 'NE', '127.0.0.1'); INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES (" +
                                   id + "); INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, PORT, GET_COMMUNITY) SELECT " +
                                   id + ", VERSION, PORT, GET_COMMUNITY FROM INV_SNMP_PARA WHERE DEV_ID = 12");
    create({101});
    DevicePtr device;
    auto& devices = CSnmpDeviceInfo::getInstance();
    // The port is remembered so that the changed value can be recognised later. The local name
    // hides requests::port, hence the qualified call further down.
    ASSERT_EQ(devices.getDevInfoByDevID(12, device), rc::Ok);
    const int port = device->stSnmpPara.iPortNum;

    static std::atomic<int> questions = 0; // about device 17
    // The service fails in three ways: 404 for device 16, 200 with a body that isn't inventory
    // data for device 17, and 401 for the rest. The second must count as a failure too, although
    // its status says success.
    NETP::SetLocalService([](const auto&, const auto&, const auto& body) {
        const std::string asked = body.toStyledString();
        const bool about16 = asked.find("16") != std::string::npos, about17 = asked.find("17") != std::string::npos;
        questions += about17;
        return std::pair(about16 ? 404 : about17 ? 200 : 401, Json::Value("login page"));
    });
    collector.server.refuseDevices([](const auto& devIds) {
        questions += devIds.contains(17);
        return true;
    });
    _stPMCollectionInfo stored{.varEndTime = MAX_VARDBDATE};
    stored.oCollectionIndex = {
        .strResID = requests::port(101, 16), .ulGranularity = 15, .ulIndiGroupID = 7, .uNeID = 16};
    stored.oPMRes = {.strResID = stored.oCollectionIndex.strResID, .strMibIndex = "101", .uNeID = 16, .nMainType = 6};
    stored.uTmplID = 1;
    stored.uMonitorStatus = Monitoring;
    CollectionList failed;
    const CollectionList rows{std::make_shared<_stPMCollectionInfo>(stored)};
    // The row is written directly, not by a command, so that the loader finds a stored collection
    // whose device it can't look up at this moment.
    EXPECT_EQ(CDBConfigReaderInterface::insertCollectionInfo(kSnmpCollectorProcess, g_nSnmpColProcHandle, rows, failed),
              rc::Ok);
    CSnmpCollectionLoader::createPersistentCollection(rows); // as during a start
    const auto two = {collection(102, true, 17), collection(103, true, 17)};
    EXPECT_NE(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation(two)).response.result, 0);
    // Both new collections are on device 17 and arrive in one request. The exact count limits how
    // often the collector asks while the inventory fails, so a change to the repetition must be
    // reflected here.
    EXPECT_EQ(questions, 2);
    EXPECT_FALSE(scheduled(indexOf(101, 16)));
    EXPECT_FALSE(scheduled(indexOf(102, 17)));
    collector.installation.run("UPDATE INV_SNMP_PARA SET PORT = PORT + 1 WHERE DEV_ID = 12");
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt changed;
    changed.neID = 12;
    collector.server.tell(cmd::SnmpParametersChanged, changed);
    // The notification has to be processed while the inventory still fails. If the service were
    // restored sooner, the first query would succeed and nothing would have to be repeated.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));

    NETP::SetLocalService(inventory::answer);
    collector.server.refuseDevices({});
    // No second notification is sent, so the new port can only come from a repeated query.
    EXPECT_TRUE(eventually(
        [&] { return devices.getDevInfoByDevID(12, device) == rc::Ok && device->stSnmpPara.iPortNum == port + 1; }));
    // This moves the clock to the next multiple of five minutes. At minute 7, 7 / 5 * 5 is 5, and
    // adding 5 gives 10. The collections that couldn't be scheduled during the failure are
    // expected after that.
    collector.clock.moveTo(collector.clock.now().As_tm().tm_min / 5 * 5 + 5, 1);
    EXPECT_TRUE(eventually([] { return scheduled(indexOf(101, 16)).has_value(); }));
    EXPECT_TRUE(eventually([] { return scheduled(indexOf(102, 17)).has_value(); }));
    // Other tests poll device 12 as well, so its port is put back and the collector is told.
    collector.installation.run("UPDATE INV_SNMP_PARA SET PORT = PORT - 1 WHERE DEV_ID = 12");
    collector.server.tell(cmd::SnmpParametersChanged, changed);
    remove({collection(101), collection(101, true, 16)});
    remove(two);
}

TEST_F(Commands, AFailedInventoryQueryDoesNotDelayOtherDevices) {
    if (isRemoteCollector()) GTEST_SKIP() << "the PM server has no errors of single devices";
    auto& devices = CSnmpDeviceInfo::getInstance();
    DevicePtr device;
    for (const u32 devId : {12, 13}) ASSERT_EQ(devices.getDevInfoByDevID(devId, device), rc::Ok);
    // It is static so that the lambda can use it without a capture, and atomic because the test
    // changes it while the collector may be asking.
    static std::atomic<int> status = 0; // of the answers about device 13
    NETP::SetLocalService([](const auto& method, const auto& path, const auto& body) {
        // The search covers path and body, so a query that names device 13 together with others
        // fails as a whole. Device 12 can be read only if it is asked about separately.
        const bool isSick = (path + body.toStyledString()).find("13") != std::string::npos;
        return isSick ? std::pair(int{status}, Json::Value()) : inventory::answer(method, path, body);
    });
    Pms_Server_Collector::AsnNESnmpParamUpdateRpt changed;
    // Each round changes the port of device 12, so an old value can't satisfy the wait. The
    // changes +1, +1 and -2 add up to zero, which leaves the original port for other tests.
    for (const auto& [refusal, added] : {std::pair(500, 1), {403, 1}, {204, -2}}) {
        SCOPED_TRACE(refusal);
        status = refusal;
        collector.installation.run("UPDATE INV_SNMP_PARA SET PORT = PORT + " + std::to_string(added) +
                                   " WHERE DEV_ID = 12");
        const std::string port = collector.installation.value("SELECT PORT FROM INV_SNMP_PARA WHERE DEV_ID = 12");
        // The failing device comes first on purpose: the notification about device 12 must get
        // through although the one before it runs into an error.
        for (const int devId : {13, 12}) {
            changed.neID = devId;
            collector.server.tell(cmd::SnmpParametersChanged, changed);
        }
        EXPECT_TRUE(eventually([&] {
            return devices.getDevInfoByDevID(12, device) == rc::Ok &&
                   std::to_string(device->stSnmpPara.iPortNum) == port;
        }));
    }
    NETP::SetLocalService(inventory::answer);
}

TEST_F(Commands, AnotherHostCanOnlySendThosePermitted) {
    create({101});
    const LogCapture log;
    qcommon::QAsnNEIDList devices;
    devices.push_back(12);
    AsnEmsIfDelDevReq device;
    device.iDevID = 12;
    // All of these are built like valid requests, so the sender is the only reason to refuse them.
    // Carried out, they would delete or export the collection of port 101.
    for (const u32 command : {kDelete, kExport, kUpgradeEnds})
        collector.otherHost.send(command, AsnType(deletion({collection(101)})).encoded());
    collector.otherHost.send(kCreate, AsnType(creation({collection(102)})).encoded());
    collector.otherHost.send(0x7F9D, AsnType(devices).encoded());
    collector.otherHost.send(0xD338, AsnType(devices).encoded());
    collector.otherHost.send(13, AsnType(device).encoded());
    collector.otherHost.send(0x1234, "that nobody serves");
    // The permitted command goes last, and its effect is what the test waits for. Before this
    // point nothing tells the test that the earlier messages have arrived.
    collector.otherHost.send(kStatus, AsnType(statusChange(2, {indexOf(101)})).encoded());
    EXPECT_TRUE(eventually([] { return status(101) == Suspended; }));
    // One row is left, so the collection of port 101 wasn't deleted and that of port 102 wasn't
    // created.
    EXPECT_EQ(rows("1 = 1"), "1");
    // A line counts if it contains both texts. With the default for the sender, only the first
    // text matters, since an empty string is found in every line.
    const auto lines = [&](const char* text, const char* sender = "") {
        return std::ranges::count_if(log.lines(), [&](const LogLine& line) {
            return line.text.find(text) != line.text.npos && line.text.find(sender) != line.text.npos;
        });
    };
    // Commands of the previous test may still be running.
    EXPECT_EQ(lines("PROCESS_COMMAND Received", "SenderProcID : 3011,"), 1);
    // Several commands of this host are refused above, but the message may appear only once.
    EXPECT_EQ(lines("is refused: the settings"), 1) << "it could fill the log";
    EXPECT_EQ(lines("No task handles"), 0) << "this could fill it too";
    remove({collection(101)});
}

// They are truncated, of another type, too long, or only for use within the process.
TEST_F(Commands, MalformedMessagesChangeNothing) {
    create({101});
    // Half of a real deletion request starts correctly and then breaks off. A decoder that used
    // what it had read so far might delete port 101.
    const std::string request = AsnType(deletion({collection(101)})).encoded();
    const std::initializer_list<u32> commands = {
        kCreate, kTest, kModify, kStatus, kDelete, kExport, kUpgradeBegins, kUpgradeEnds, 13,    186,    12345,  31536,
        31558,   31559, 31560,   31561,   31568,   32346,   0x7F9C,         0x7F9D,       54105, 0xD338, 0x169C8};
    for (const u32 command : commands) {
        // A new capture for each command starts from no lines, so the expected number is 4: one
        // failed decoding for each of the four bodies.
        const LogCapture log;
        for (const std::string& body : {request.substr(0, request.size() / 2), std::string("0x7f0012345678"),
                                        std::string(200'000, '\x30'), std::string()})
            collector.server.tellBytes(command, body);
        EXPECT_TRUE(eventually([&] {
            return std::ranges::count_if(log.lines(), [](const LogLine& line) {
                       return line.text.find("Decode Failed") != line.text.npos;
                   }) == 4;
        })) << command;
    }
    // No log line is expected for these codes. What counts is that the collector still runs and
    // that row and registry are unchanged afterwards.
    for (const u32 internal : {35328, 35330, 35331, 0x7F9F}) collector.server.tellBytes(internal, "0x7f0012345678");
    EXPECT_EQ(row(101, "MONITOR_STATUS"), "1");
    EXPECT_EQ(status(101), Monitoring);
    remove({collection(101)});
}

// Either command may contain either kind of template.
TEST_F(Commands, ChangedTemplatesAreReadAgain) {
    // This reads the template through the collector's own lookup and not from the table, so it
    // shows what collections would use. at() throws if the template has no group or no indicator,
    // where [] would be undefined.
    const auto indicator = [] {
        TemplatePtr known;
        EXPECT_EQ(getTemplateInfoByTmplID(5, known), rc::Ok);
        return known->lstDataIndiGrp.at(0).lstIndicatorID.at(0);
    };
    const auto change = [&](u32 command, auto changed) {
        changed.templateID = 5;
        changed.indiGroupList.Append().indiConfList.Append().indicatorId = 1001;
        // The value switches between 1003 and 1001. Four rounds, two commands with two kinds of
        // template, lead from 1003 back to 1003. Other tests need that, because template 5 must
        // contain nothing that the device has.
        const u32 other = indicator() == 1003 ? 1001 : 1003;
        collector.installation.run("UPDATE PMS_TEMPLATE_INDICATOR SET INDICATOR_ID = " + std::to_string(other) +
                                   " WHERE MONITOR_TMPL_ID = 5");
        // The message names indicator 1001 in each round, but in every second round the table
        // holds 1003. The wait then ends only if the collector reads the table and doesn't adopt
        // the content of the message.
        collector.server.tell(command, changed);
        EXPECT_TRUE(eventually([&] { return indicator() == other; })) << command;
    };
    for (const u32 command : {cmd::UpdateTCATemplate, cmd::UpdateDataTemplate}) {
        change(command, qPMSServerCollectorBase::QAsnPerfDataTemplate());
        change(command, qPMSServerCollectorBase::QAsnPerfTCATemplate());
    }
}

TEST_F(Commands, TrafficLimitsChangeForAllTemplates) {
    ASNCommon::AsnHAAPTemplateModifyList limits;
    // One message carries both templates, so the check fails if only the first or the last entry
    // is applied.
    for (const int tmplId : {5, 1}) {
        auto& changed = limits.Append();
        changed.templateID = tmplId;
        changed.thresholdLimit = "12.5";
    }
    collector.server.tell(cmd::UpdateTrafficLimits, limits);
    EXPECT_TRUE(eventually([] {
        long double first = 0, second = 0; // of templates that have no collections at present
        // The limit is sent as text. 12.5 can be represented exactly in binary, so comparing with
        // == is sound here; a value such as 12.1 would need a tolerance.
        return getHaapTrafficLimitByTemplateId(5, first) == rc::Ok && first == 12.5 &&
               getHaapTrafficLimitByTemplateId(1, second) == rc::Ok && second == 12.5;
    }));
}

TEST_F(Commands, DeviceUpgradesAreRolledBackOrFinished) {
    create({101, 102});
    const auto tell = [&](u32 command, int type) {
        return int(collector.server
                       .ask<QAsnUpdateCollectionStateRsp>(command, statusChange(type, {indexOf(101), indexOf(102)}))
                       .response.result);
    };
    // A rollback without a backup must succeed without touching anything. If it replaced the
    // collections by the empty backup, both rows would be gone.
    EXPECT_EQ(tell(kUpgradeRollback, 1), 0) << "there is no backup";
    EXPECT_EQ(rows("1 = 1"), "2");
    EXPECT_EQ(tell(kUpgradeBegins, 2), 0);
    EXPECT_TRUE(eventually([] { return status(101) == Suspended && status(102) == Suspended; }));
    // After the backup one collection is deleted and the other gets a further status change. The
    // rollback has to restore the first and return the second to status 1.
    remove({collection(101)});
    collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(102)}));
    collector.installation.run(
        "UPDATE PMS_COLLECTION_UPGRADE SET PROC_HANDLE = 5"); // the device has moved in the meantime
    EXPECT_EQ(tell(kUpgradeRollback, 1), 0);
    // The backup now says 5 in PROC_HANDLE, yet the restored rows must carry 15, the handle of the
    // collector that performs the rollback. Rows with 5 would not belong to it.
    EXPECT_EQ(rows("MONITOR_STATUS = 1 AND PROC_HANDLE = 15"), "2");
    EXPECT_TRUE(eventually([] { return status(101) == Monitoring && status(102) == Monitoring; }));

    // Finishing an upgrade takes a deletion request: the collections go, and the backup with them.
    // No remove() is needed afterwards.
    const auto ended =
        collector.server.ask<QAsnDeleteCollectionRsp>(kUpgradeEnds, deletion({collection(101), collection(102)}));
    EXPECT_EQ(ended.response.result, 0);
    EXPECT_TRUE(eventually([] { return !isScheduled(101) && !isScheduled(102); }));
    EXPECT_EQ(collector.installation.value("SELECT COUNT(*) FROM PMS_COLLECTION_UPGRADE"), "0");
}

TEST_F(Commands, ExportToTheRemotePmSystemAndBack) {
    // It occupies the schedule for 200 ms. The function passed along with the list owns it and
    // must delete it. Commands sent directly afterwards are answered while earlier changes still
    // wait for the schedule, so they can't rely on the registry being up to date.
    const auto keepScheduleBusy = [] {
        sendCollectTaskList({new CollectTaskList, [](CollectTaskList* list) {
                                 delete list;
                                 std::this_thread::sleep_for(std::chrono::milliseconds(200));
                             }});
    };
    create({101, 102, 103});
    keepScheduleBusy();
    collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(102)}));
    collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(3, {indexOf(103)}));

    QAsnCollectionConfig marked = collection(102); // the PM server marks collections for the remote system like this
    marked.collectionIndex.extAttrList.getOrCreate().push_back({{}, "IS_QDVS_INSTANCE", "TRUE"});
    const auto stored = [&] {
        return row(101, "MONITOR_STATUS") + ' ' + row(102, "MONITOR_STATUS") + ' ' + row(103, "MONITOR_STATUS");
    };
    // In the second round the collections already have their exported states. These must stay 11,
    // 13 and 18 and not be converted again, or the way back to 1, 2 and 3 would be lost.
    for (int i = 0; i < 2; ++i) { // the command is repeated
        keepScheduleBusy();
        const auto exported = collector.server.ask<QAsnDeleteCollectionRsp>(
            kExport, deletion({collection(101), marked, collection(103)}));
        EXPECT_EQ(exported.response.result, 0);
        // Sent before the PM server knew of the export.
        collector.server.ask<QAsnUpdateCollectionStateRsp>(kStatus, statusChange(2, {indexOf(101)}));
        EXPECT_EQ(stored(), "11 13 18");
    }

    // The creation stores a row but schedules nothing. Device 14 is then part of the rollback,
    // which must still answer 0 and bring back the collections of device 12.
    const QAsnCollectionConfig unreadable = collection(104, true, 14); // its device has no SNMP parameters
    collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({unreadable}));
    Pms_Server_Collector::AsnRollbackCollectorReq back;
    for (const int neId : {12, 14}) back.neIDList.push_back(neId);
    EXPECT_EQ(collector.server.ask<Pms_Server_Collector::AsnRollbackCollectorRsp>(0xD338, back).response.errorCode, 0);
    // Each collection gets its own former status back: monitoring, suspended and ended. The
    // registry has to follow, as the next check shows.
    EXPECT_EQ(stored(), "1 2 3");
    EXPECT_TRUE(
        eventually([] { return status(101) == Monitoring && status(102) == Suspended && status(103) == Ended; }));
    remove({collection(101), collection(102), collection(103), unreadable});
}

TEST_F(Commands, DevicesMoveToAnotherCollectorAndBack) {
    create({101, 102});
    QAsnCollectionConfig both = collection(103); // data and thresholds in one
    both.collectionIndex.collectionType = 2;
    EXPECT_EQ(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({both})).response.result, 0);
    EXPECT_TRUE(eventually([] { return isScheduled(103); }));
    qcommon::QAsnNEIDList devices;
    devices.push_back(12);
    EXPECT_EQ(collector.server.ask<qcommon::QAsnErrInfoReturn>(0x7F9D, devices).result, 0);
    EXPECT_TRUE(eventually([] { return !isScheduled(101) && !isScheduled(102) && !isScheduled(103); }));
    // Without a device id the request must not match anything. The three rows are counted after it
    // to make sure.
    AsnResHandsyncReq removed; // without a device
    EXPECT_EQ(collector.server.ask<AsnResHandsyncRsp>(12345, removed).result, 0);
    std::promise<void> followed;
    // The promise is fulfilled by work in the same queue as the deletions. Once it is set, work
    // queued before it is expected to be done, so the row count isn't taken too early.
    FollowUps::inDatabase().add([&] { followed.set_value(); });
    followed.get_future().wait();
    EXPECT_EQ(rows("1 = 1"), "3");
    std::string name;
    // The lookup may put the old name into a cache after the device has left. On its return the
    // new name has to be read all the same.
    EXPECT_EQ(PMSGetDevName(12, name), rc::Ok); // like a poll that was still running
    collector.installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'moved' WHERE DEV_ID = 12"); // without a notification
    collector.installation.run("UPDATE PMS_COLLECTION SET MONITOR_STATUS = 11 WHERE RES_ID = '" + port(101) + "'");
    EXPECT_EQ(collector.server.ask<qcommon::QAsnErrInfoReturn>(0x7F9C, devices).result, 0);
    EXPECT_TRUE(eventually([] { return isScheduled(102) && isScheduled(103); }));
    EXPECT_FALSE(isScheduled(101)) << "the remote PM system runs it";
    DevicePtr device;
    EXPECT_EQ(CSnmpDeviceInfo::getInstance().getDevInfoByDevID(12, device), rc::Ok);
    EXPECT_EQ(device->strDeviceName, "moved");
    // This collection has a row but no entry in the registry, and the deletion must work for it
    // too.
    remove({collection(101)});

    removed.requestid = 12;
    // Giving the device another id makes number 12 disappear from the inventory without losing its
    // data. The last statement of the test reverses this.
    collector.installation.run("UPDATE INV_DEVICE SET DEV_ID = 99 WHERE DEV_ID = 12");
    std::promise<void> earlierWork; // delays the deletion of its rows
    // The work blocks the queue until the promise is set, which holds the deletion in the middle.
    // The promise is captured by reference, so it has to be fulfilled before the test returns.
    FollowUps::inDatabase().add([&] { earlierWork.get_future().wait(); }, std::chrono::seconds(0));
    // The request is answered only after the blocked work, so it needs a thread of its own. A
    // deferred start would send it no earlier than get(), and nothing would be under way during
    // the creation below.
    auto deleted = std::async(std::launch::async, [&] {
        return collector.server.ask<AsnResHandsyncRsp>(12345, removed).result.asUnsigned();
    });
    std::this_thread::sleep_for(std::chrono::milliseconds(200));
    collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({collection(101)}));
    EXPECT_FALSE(isScheduled(101)) << "its device is being deleted";
    earlierWork.set_value();
    EXPECT_EQ(deleted.get(), 0u);
    EXPECT_TRUE(eventually([] { return !isScheduled(102) && !isScheduled(103); }));
    // The creation that arrived during the deletion must not leave a row either.
    EXPECT_EQ(rows("1 = 1"), "0");
    collector.installation.run("UPDATE INV_DEVICE SET DEV_ID = 12 WHERE DEV_ID = 99");
}

// A request contains both ends of a test. For the far end, only the path is created.
TEST_F(Commands, TestsWithTwoEnds) {
    // Both ends use the resource of port 101 and differ in device and IS_DESTINATION only. Neither
    // is part of the registry key, so later calls may pass an empty text to get the index.
    const auto end = [](const char* isDestination, int neId) {
        QAsnCollectionConfig config = collection(101);
        config.collectionIndex.indiGrpID = kSlaGroup;
        config.dataTemplateInfo->templateID = 4;
        config.perfResourceInfo.neID = neId;
        config.perfResourceInfo.resExtAttrList->push_back({{}, "3", "10.0.0.1"});
        config.collectionExtAttrList.getOrCreate().push_back({{}, "IS_DESTINATION", isDestination});
        return config;
    };
    const auto ask = [&](int destination) {
        return collector.server.ask<QAsnCreateCollectionExRsp>(kCreate,
                                                               creation({end("false", 12), end("true", destination)}));
    };
    CPMSCommonFunctions::SetKwtsConfigValue("PM", "SLA_PATHS_ON_DEVICES", "0", "");
    auto answer = ask(13);
    // With the setting off, both ends report the same failure. The far end is counted as finished
    // nevertheless, so the count is 1 while nothing is stored.
    EXPECT_EQ(answer.response.result, 2);
    EXPECT_EQ(answer.precessState.finishedCount, 1) << "far ends always count";
    EXPECT_THAT(codes(answer.response), ElementsAre(u32{rc::SlaPathFailed}, u32{rc::SlaPathFailed}));
    EXPECT_EQ(collector.installation.value("SELECT STATUS FROM PMS_ABNORMAL_INST_STATUS"), "18");
    EXPECT_EQ(rows("1 = 1"), "0");

    CPMSCommonFunctions::SetKwtsConfigValue("PM", "SLA_PATHS_ON_DEVICES", "1", "");
    for (const int destination : {13, 99}) { // the second one belongs to another collector
        answer = ask(destination);
        EXPECT_EQ(answer.response.result, 0);
        EXPECT_EQ(answer.precessState.finishedCount, 2);
        // The condition counts only the near end, which must be stored once, whether or not this
        // collector knows the far device.
        EXPECT_EQ(rows("NE_ID = 12"), "1");
        EXPECT_TRUE(eventually([&] { return scheduled(end("", 12).collectionIndex).has_value(); }));
        // The collection of the second round is kept, because the change of the index below needs
        // it.
        if (destination == 13) remove({end("false", 12)});
    }

    // The test is found with its new index.
    qPMSResChange::QAsnMibIndexChangedRpt moved;
    auto& resource = moved.changedResMibIndexPairList.Append();
    resource.resID.strFDN = port(101);
    resource.newMibIndex = "7";
    EXPECT_EQ(collector.server.ask<qcommon::QAsnErrInfoReturn>(31536, moved).result, 0);
    EXPECT_EQ(row(101, "MIB_INDEX"), "7");
    const LogCapture log;
    QAsnCollectionConfig removed = end("false", 12);
    // The deletion names the index 7 that the test has now, while the attributes built by end()
    // still hold the former one.
    removed.collectionIndex.extAttrList.getOrCreate().push_back({{}, "MIB_INDEX", "7"});
    remove({removed});
    EXPECT_TRUE(eventually([&] { return log.has("delete collection success"); })) << "the schedule found it";
}

// A data and a threshold collection read the same test. Only the data collection changes the device.
TEST_F(Commands, TestsThatCollectionsShare) {
    CPMSCommonFunctions::SetKwtsConfigValue("PM", "SLA_PATHS_ON_DEVICES", "1", "");
    QAsnCollectionConfig data = collection(101);
    data.collectionIndex.indiGrpID = kSlaGroup;
    data.dataTemplateInfo->templateID = 4;
    data.perfResourceInfo.resExtAttrList->push_back({{}, "3", "10.0.0.1"});
    data.collectionExtAttrList.getOrCreate().push_back({{}, "IS_DESTINATION", "false"});
    QAsnCollectionConfig thresholds = data;
    // The copy is taken after the test parameters are set, so both collections describe the same
    // test on the device. Only type, instance and template differ.
    thresholds.collectionIndex.collectionType = 1;
    thresholds.collectionIndex.monitorInstID = AsnTinyInt(8); // another instance
    thresholds.dataTemplateInfo.reset();
    thresholds.tcaTemplateInfo.getOrCreate().templateID = 4;
    const auto created = collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({data, thresholds}));
    EXPECT_EQ(created.response.result, 0);
    EXPECT_THAT(codes(created.response), IsEmpty());
    EXPECT_EQ(rows("1 = 1"), "2");

    // While the agent doesn't answer, a deletion that must change the device fails. This shows
    // which deletions contact it.
    collector.agent.beSilent(true);
    auto deleted = collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({thresholds, data}));
    EXPECT_EQ(deleted.response.result, 1);
    // In a common request the threshold collection fails along with the data collection, and both
    // rows stay. Sent alone, it is deleted although the device is silent.
    EXPECT_THAT(codes(deleted.response), ElementsAre(u32{rc::DeviceOffline}, u32{rc::DeviceOffline}));
    EXPECT_EQ(rows("1 = 1"), "2");
    deleted = collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({thresholds}));
    EXPECT_EQ(deleted.response.result, 0);
    EXPECT_EQ(rows("1 = 1"), "1");
    // The data collection can be deleted only after the agent answers again, because its deletion
    // reaches the device.
    collector.agent.beSilent(false);
    remove({data});
}

TEST_F(Commands, PeriodsOnDevices) {
    using enum NeManager::Command;
    constexpr u32 notSet = 0x39000219;
    NeManager manager;
    QAsnCollectionConfig config = collection(101);
    config.collectionIndex.indiGrpID = kPeriodGroup;
    config.dataTemplateInfo->templateID = 2;
    std::vector<u32> failed;
    // Both helpers hide the fixture's functions of the same name. They keep only the codes and
    // expect nothing themselves, because many calls here are meant to fail. The configuration is
    // captured by reference, so exchanging it later changes what they send.
    const auto create = [&] {
        failed = codes(collector.server.ask<QAsnCreateCollectionExRsp>(kCreate, creation({config})).response);
    };
    const auto remove = [&] {
        failed = codes(collector.server.ask<QAsnDeleteCollectionRsp>(kDelete, deletion({config})).response);
    };
    // The set command is answered with 5, so the collector tries to clear, and that fails with 6.
    // It gives up, reports the code and keeps no row. In the next call the clearing succeeds, so
    // the period is set a second time and the creation works.
    EXPECT_THAT(manager.commandsFor({5, 6}, create), ElementsAre(Set, Clear));
    EXPECT_THAT(failed, ElementsAre(notSet));
    EXPECT_EQ(collector.installation.value("SELECT STATUS FROM PMS_ABNORMAL_INST_STATUS"), "16");
    EXPECT_EQ(rows("1 = 1"), "0");
    EXPECT_THAT(manager.commandsFor({5, 0, 0}, create), ElementsAre(Set, Clear, Set));
    EXPECT_THAT(failed, IsEmpty());
    EXPECT_THAT(manager.commandsFor({}, create), IsEmpty()) << "it exists";
    // The manager refuses to clear the period, so the row must stay. If it were deleted, no later
    // request could clear the period on the device.
    EXPECT_THAT(manager.commandsFor({7}, remove), ElementsAre(Clear));
    EXPECT_THAT(failed, ElementsAre(notSet));
    EXPECT_EQ(rows("1 = 1"), "1");
    EXPECT_THAT(manager.commandsFor({0}, remove), ElementsAre(Clear));
    EXPECT_EQ(rows("1 = 1"), "0");

    // Thresholds of the same key share the period.
    create();
    QAsnCollectionConfig thresholds = config;
    thresholds.collectionIndex.collectionType = 1;
    thresholds.dataTemplateInfo.reset();
    thresholds.tcaTemplateInfo.getOrCreate().templateID = 2;
    // From here the helpers work with the thresholds, and after the second exchange with the data
    // collection again.
    std::swap(config, thresholds);
    create();
    // Both collections share one entry in the registry. It gets TCA template 2 with the thresholds
    // and goes back to 0 when they are deleted, while the data collection keeps running.
    EXPECT_TRUE(eventually([&] { return rows("1 = 1") == "2" && scheduled(config.collectionIndex)->uTCATmplID == 2; }));
    EXPECT_THAT(manager.commandsFor({}, remove), IsEmpty()) << "the data collection needs it";
    std::swap(config, thresholds);
    EXPECT_TRUE(eventually([&] { return scheduled(config.collectionIndex)->uTCATmplID == 0; }));
    // The data collection is now the last one that uses the period, so its deletion has to clear
    // it.
    EXPECT_THAT(manager.commandsFor({0}, remove), ElementsAre(Clear));

    // The list of the group contains 15 and 30 but not 60. The collector must then leave the
    // device alone both at creation and at deletion, as there is nothing that it has set.
    config.collectionIndex.period = 60; // the manager does not support it
    EXPECT_THAT(manager.commandsFor({}, create), IsEmpty());
    EXPECT_THAT(manager.commandsFor({}, remove), IsEmpty());
}
