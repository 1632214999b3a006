// Records with values from several rounds or other processes, and the export to the remote system.
#include "dbgate/testing/installation.h"
#include "json_helpers/json_utils.h"
#include "messages/qinvpmsreschange.h"
#include "outside-services/stand_ins/stand_ins.h"
#include "recording_handler.h"
#include "rest_client/testing/qdvs.h"
#include "snmp_collector/reports/CDataCollectionQueue.h"
#include "snmp_collector/reports/CDevIPLinkUsageRateProcessor.h"
#include "snmp_collector/reports/CHAAPDataCollectProcessor.h"
#include "snmp_collector/reports/CQorvaneDataCollectionQueue.h"
#include "tracelog/log_capture.h"

#include <numeric>
#include <sstream>

using namespace std::chrono_literals;

namespace {

refl::CDateTime at(int minute) { return {2026, 1, 31, 10, minute}; }

// A task for a group's resource, with indicators 1, 2, … whose formula is the operand "A".
ScheduledTask taskOf(u32 group, const std::string& resId, u32 neId, std::size_t indicators) {
    auto task = std::make_shared<StCollectTask>();
    _stPMCollectionInfo collection;
    collection.oCollectionIndex = {.strResID = resId, .ulGranularity = 5, .ulIndiGroupID = group};
    collection.oPMRes = {.strResID = resId, .uNeID = neId};
    task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(collection);
    auto plan = std::make_shared<CollectPlan>();
    for (u32 id = 1; id <= indicators; ++id) {
        StructIndicatorInfo info{.ulIndicatorID = id, .perfVarList = std::vector<std::string>{"1.3@A"}};
        info.formulaItems = {{.type = 'I', .variable = 1}};
        plan->lstSnmpIndiConf.push_back({std::make_shared<const StructIndicatorInfo>(info), {}});
    }
    task->pCollectRes = std::make_shared<StCollectRes>();
    task->pCollectRes->pPlan = std::move(plan);
    return task;
}

} // namespace

// Indicator 1 is a state, the others are counters.
TEST(Haap, RawValuesAreCombinedForThePeriod) {
    const std::string none(INVALID_VALUE_TEXT);
    using Record = std::pair<int, std::vector<std::string>>; // minute and values; no values: the collection failed
    const struct {
        const char* what;
        std::vector<Record> raw, final;
    } cases[] = {
        {"whole", {{5, {"1", "100"}}, {10, {"2", "200"}}, {15, {"3", "300"}}}, {{15, {"3", "600"}}}},
        {"its end is missing",
         {{5, {"1", "100"}}, {10, {"2", "200"}}, {20, {"3", "300"}}, {30, {"4", "400"}}},
         {{15, {"2", "300"}}, {30, {"4", "700"}}}},
        {"only its end", {{15, {"3", "300"}}}, {{15, {"3", "300"}}}},
        {"failures", {{5, {}}, {10, {"2", "200"}}, {15, {"3", "300"}}}, {{15, {"3", "500"}}}},
        {"its end has failed", {{5, {"1", "100"}}, {10, {"2", "200"}}, {15, {}}}, {{15, {"2", "300"}}}},
        {"the first sample has no value",
         {{5, {"1", none}}, {10, {"1", "40"}}, {15, {"1", none}}},
         {{15, {"1", "40"}}}},
        {"fractions and signs",
         {{10, {"7.9", "18.4", "-2"}}, {15, {"6.9", "19.5", "-3.5"}}},
         {{15, {"6", "37", "-5.500000"}}}},
        {"more than 32 bits", {{10, {"1", "4294967295"}}, {15, {"1", "4294967295"}}}, {{15, {"1", "8589934590"}}}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        CDataCollectionQueue queue;
        CHAAPDataCollectProcessor processor(queue);
        for (const auto& [minute, values] : c.raw) {
            StructResourceData record{.strResID = "PORT=1", .varMonitorTime = at(minute), .uIndiGroupID = 7301};
            record.uGranularity = 5;
            record.uErrCode = values.empty() ? rc::DeviceTimeout : rc::Ok;
            for (u32 i = 0; i < values.size(); ++i)
                record.lstIndiValue.push_back(
                    {.uIndiID = i + 1, .strValue = values[i], .strUnit = i == 0 ? "number" : "octet"});
            for (const u32 period : {15u, 30u}) // for two collections
                processor.processHAAPResData({record, period});
            record.uCollType = EnCollectionType::Tca; // for a third one, which only has thresholds
            processor.processHAAPResData({record, 15});
        }
        ReportList records;
        queue.takeAll(records);
        std::vector<Record> final;
        for (const ReportPtr& record : records) {
            if (record->uGranularity == 30) continue;
            EXPECT_TRUE(record->bFinalValue);
            final.push_back({record->varMonitorTime.As_tm().tm_min, {}});
            for (const StIndicatorValue& value : record->lstIndiValue)
                final.back().second.push_back(value.strValue.value_or("null"));
        }
        EXPECT_EQ(final, c.final);
    }
}

TEST(ClockReports, EachSampleBecomesARecord) {
    const StPollingSettings settings{.sessions = 0};
    CSnmpMsgSchedule schedule(settings);
    RecordingHandler handler(schedule);
    const struct {
        const char* what;
        int type;
        std::vector<std::string> texts;   // one for each object of an answer, with its fields
        std::vector<std::string> records; // second and values
    } cases[] = {
        {"TIE: time, value", 1, {"2  E10 A  E11 7FEEEEEE"}, {"3600 10.00000", "3601 -1879048191.00000"}},
        {"TOFF: value, time", 2, {"1  FFFFFFFE E10"}, {"3600 -2.00000"}},
        {"MTIE: time, interval, value",
         3,
         {"2  E10 64 1  E10 C8 3", "1  E10 64 2"},
         {"3600 1.00000 2.00000 5.000000", "3600 3.00000 10.000000"}},
        {"no series for the first indicator", 3, {"0", "1  E10 64 2"}, {"3600 -1879048191.00000 2.00000 5.000000"}},
        {"another interval", 4, {"1  E10 64 1"}, {"3600 1.00000 100.000000"}},
        {"shorter than it says", 1, {"9  E10 A  E11"}, {"3600 10.00000"}},
        {"no number", 1, {"0000.001  E10 A"}, {"missing"}},
        {"nothing", 2, {"0"}, {"missing"}},
    };
    for (const auto& c : cases) {
        SCOPED_TRACE(c.what);
        const ScheduledTask task = taskOf(9, "CLOCK=1", 12, c.type >= 3 ? 2 : 1);
        StCollectRound round(task, EnReqType::Ordinary);
        for (const std::string& text : c.texts) {
            std::string digits;
            std::istringstream fields(text);
            for (std::string field; fields >> field;) digits += std::string(8 - field.size(), '0') + field;
            round.lstBitsValues[c.type < 3 ? round.lstBitsValues.size() : 0].push_back({.stValue = digits});
        }
        handler.handleBITSDataReport(round, c.type);
        std::vector<std::string> records;
        for (const RoundEnd& end : handler.ends(c.records.size())) {
            if (!end.record) {
                EXPECT_EQ(end.code, rc::NoValue);
                records.push_back("missing");
                continue;
            }
            records.push_back(
                std::to_string((end.record->varMonitorTime - refl::CDateTime(std::int64_t{0}, 0)).count() / 1000));
            for (const StIndicatorValue& value : end.record->lstIndiValue) records.back() += ' ' + *value.strValue;
        }
        EXPECT_EQ(records, c.records);
    }
}

// The managers answer for all resources of a group at once.
TEST(LinkUsage, IsQueriedFromTheManagersOfTheNes) {
    using namespace qinvPMSResChange;
    const TestInstallation installation;
    std::atomic<int> failures = 0;
    auto managers = std::make_unique<StandIns>(std::vector<Service>{
        {3023, 0xB00588, answers<QAsnPMSGetResUsableRateReq>([&](const QAsnPMSGetResUsableRateReq& request) {
             EXPECT_EQ(request.iInteval, 5);
             QAsnPMSGetResUsableRateRsp answer;
             if (failures > 0) answer.iTotalErrCode = failures--;
             for (const char* rate : {"10", "37.5"}) // the later one is used
                 answer.lstResUsableRateList.push_back(
                     {.strResID = request.lstStrResID.front().strFDN, .strResUsableRate = rate});
             return answer;
         })}});

    const StPollingSettings settings{.sessions = 0};
    CSnmpMsgSchedule schedule(settings);
    RecordingHandler handler(schedule);
    CDevIPLinkUsageRateProcessor processor(handler);
    const std::vector<ScheduledTask> tasks{taskOf(851, "LINK=1", 12, 1), taskOf(851, "LINK=2", 12, 1)};
    const auto collect = [&] {
        std::vector<RoundPtr> rounds;
        for (const ScheduledTask& task : tasks)
            rounds.push_back(std::make_shared<StCollectRound>(task, EnReqType::Ordinary));
        processor.msgProcess(rounds);
        std::map<std::string, std::string> values;
        for (const RoundEnd& end : handler.ends(2))
            values[end.resId] = end.record ? end.value(1) : "missing " + std::to_string(end.code);
        return values;
    };
    using Values = std::map<std::string, std::string>;
    EXPECT_EQ(collect(), (Values{{"LINK=1", "37.5"}, {"LINK=2", std::string(INVALID_VALUE_TEXT)}}));
    failures = 1;
    const std::string missing = "missing " + std::to_string(rc::SendFailed);
    EXPECT_EQ(collect(), (Values{{"LINK=1", missing}, {"LINK=2", missing}}));
    managers.reset();
    EXPECT_EQ(collect(), (Values{{"LINK=1", missing}, {"LINK=2", missing}}));
    for (const ScheduledTask& task : tasks) EXPECT_EQ(task->uiResInProcess, 0u);
    ZarvoAppMgr::Destroy();
}

// The connection to the remote system is a setting that a process reads only once, so the test runs in another process.
TEST(Export, SendsRecordsToTheRemoteSystem) {
    const std::string self = std::filesystem::read_symlink("/proc/self/exe");
    EXPECT_EQ(std::system((self + " --gtest_also_run_disabled_tests --gtest_filter=Export.DISABLED_*").c_str()), 0);
}

// Records that could not be sent are sent first the next time, in smaller requests.
TEST(Export, DISABLED_SendsRequestsOfAThousandRecords) {
    Qdvs& qdvs = Qdvs::instance();
    CQorvaneDataCollectionQueue queue;
    const auto add = [&](int first, int last) {
        for (int id = first; id < last; ++id) {
            auto record = std::make_unique<StructResourceData>();
            record->uDevID = static_cast<u32>(id);
            record->strResID = "NE=" + std::to_string(id);
            record->lstIndiValue.push_back({.uIndiID = 1, .strValue = "K\xf6ln Hbf"}); // a device's text in Latin-1
            queue.addToQueue(std::move(record));
        }
    };
    std::vector<std::vector<int>> sent; // NEs of each request
    const auto takeRequests = [&] {
        for (const Json::Value& request : qdvs.takeRequests()) {
            Json::Value envelope, data;
            JsonUtils::ParseToJson(envelope, request["body"].asString());
            EXPECT_EQ(envelope["operationType"], 12);
            JsonUtils::ParseToJson(data, envelope["requestData"].asString());
            auto& ids = sent.emplace_back();
            for (const Json::Value& ne : data["lstNEIndiData"]) ids.push_back(ne["neID"].asInt());
            EXPECT_EQ(data["lstNEIndiData"][0]["lstIndiGrpData"][0]["lstIndiData"][0]["val"].asString(), "Köln Hbf");
        }
    };
    qdvs.willAnswer(R"({"retCode":0})");
    qdvs.willAnswer("", 500);
    add(0, 2500);
    queue.processQueue();
    add(2500, 2600);
    for (int i = 0; i < 3; ++i) qdvs.willAnswer(R"({"retCode":0})");
    queue.processQueue();
    takeRequests();
    ASSERT_EQ(sent.size(), 5u);
    const auto numbers = [](int first, int last) {
        std::vector<int> all(last - first);
        std::iota(all.begin(), all.end(), first);
        return all;
    };
    EXPECT_EQ(sent[0], numbers(0, 1000));
    EXPECT_EQ(sent[1], numbers(1000, 2000));
    EXPECT_EQ(sent[2], numbers(1000, 1500));
    EXPECT_EQ(sent[3], numbers(1500, 2500));
    EXPECT_EQ(sent[4], numbers(2500, 2600));

    const LogCapture log;
    qdvs.willAnswer("<html>");
    add(0, 1);
    queue.processQueue();
    EXPECT_TRUE(log.has("has refused 1 records"));

    // A record that the remote system can't handle doesn't block the others.
    add(1, 3);
    for (int i = 0; i < 10; ++i) {
        qdvs.willAnswer("", 500);
        queue.processQueue();
    }
    for (int i = 0; i < 2; ++i) qdvs.willAnswer(R"({"retCode":0})");
    queue.processQueue();
    takeRequests();
    EXPECT_EQ(sent[sent.size() - 2], numbers(2, 3));
}
