// Creates records from samples, and checks which ones are not stored.
#include "dbgate/testing/installation.h"
#include "recording_handler.h"
#include "snmp/testing/agent.h"
#include "snmp_collector/indicators/CMaxMinInfoMgr.h"
#include "snmp_collector/polling/CSnmpProcessor.h"
#include "snmp_collector/reports/CAnalyzeDataReliability.h"
#include "snmp_collector/reports/CDataCollectionQueue.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <fstream>

namespace {

// One indicator for each sample. Without a formula, its value is the sample.
ScheduledTask taskOf(std::vector<StructIndicatorInfo> indicators, std::vector<StSnmpValue> samples) {
    auto plan = std::make_shared<CollectPlan>();
    auto task = std::make_shared<StCollectTask>();
    task->pStPMCollection = std::make_shared<CSharedRecord<_stPMCollectionInfo>>(_stPMCollectionInfo());
    task->pCollectRes = std::make_shared<StCollectRes>();
    task->pCollectRes->pMibObjList = std::make_unique<CSnmpMibObjList>();
    auto& objects = task->pCollectRes->pMibObjList->objects;
    for (StructIndicatorInfo& indicator : indicators) {
        if (indicator.formulaItems.empty()) indicator.formulaItems = {{.type = 'I', .variable = 1}};
        const auto place = static_cast<std::uint16_t>(objects.size());
        plan->templates.push_back("1.3.9." + std::to_string(place));
        plan->lstSnmpIndiConf.push_back({std::make_shared<const StructIndicatorInfo>(std::move(indicator)),
                                         {{.object = place, .rule = CollectPlan::Rule::Current}}});
        objects.emplace_back().pushValue(samples[place]);
    }
    task->pCollectRes->pPlan = std::move(plan);
    return task;
}

class Records : public testing::Test {
protected:
    CSnmpMsgSchedule schedule{StPollingSettings{.sessions = 0}};
    RecordingHandler handler{schedule};
    TestInstallation installation;
};

} // namespace

TEST_F(Records, ValuesAreFormatted) {
    const auto ranges = installation.root / "ranges.xml";
    std::ofstream(ranges) << R"(<conf><RESOURCE_TYPE><indicator_group><Indicator id=" 501 ">
        <MAX_VALUE> 250.5 </MAX_VALUE><MIN_VALUE>1</MIN_VALUE></Indicator></indicator_group></RESOURCE_TYPE>
        <RESOURCE_TYPE><INDICATOR_GROUP><INDICATOR ID="501"><MAX_VALUE>9</MAX_VALUE></INDICATOR>
        <INDICATOR ID="502"><MAX_VALUE>100</MAX_VALUE></INDICATOR></INDICATOR_GROUP></RESOURCE_TYPE>
        <resource_type><INDICATOR_GROUP><INDICATOR ID="503"/></INDICATOR_GROUP></resource_type></conf>)";
    EXPECT_NE(CMaxMinInfoMgr::getInstance().LoadMaxMinInfo(installation.root / "absent.xml"), rc::Ok);
    EXPECT_EQ(CMaxMinInfoMgr::getInstance().LoadMaxMinInfo(ranges), rc::Ok);

    constexpr int whole = 1, decimal = 2, mayBeNegative = 4, hexText = 11;
    const std::string none(INVALID_VALUE_TEXT);
    const std::vector<CItem> millionth{{.type = 'I', .variable = 1}, {.type = 'C', .value = 0.000001L}, {.type = '*'}};
    const struct {
        StructIndicatorInfo indicator;
        std::string sample, text;
    } cases[] = {
        {{.strUnit = "%", .nValueType = decimal}, "100.4", "100.000000"},
        {{.strUnit = "%", .nValueType = mayBeNegative}, "-2", "-2.000000"},
        {{.nValueType = whole}, "7.9", "7"},
        {{.nValueType = whole}, "4294967296", "4294967296"},
        {{.nValueType = mayBeNegative}, "-7.5", "-7.500000"},
        {{.nValueType = decimal}, "-7.5", none},
        {{.nValueType = decimal, .usPrecision = 10}, "1234.5", "1.2E+03"},
        {{.nValueType = decimal}, "link up", "link up"},
        {{.nValueType = hexText}, "001122334455", "001122334455"},
        {{.ulIndicatorID = 501, .bMaxMinSupport = true}, "250.5", "250.500000"},
        {{.ulIndicatorID = 501, .bMaxMinSupport = true}, "250.6", none},
        {{.ulIndicatorID = 501, .bMaxMinSupport = true}, "0.5", none},
        {{.ulIndicatorID = 501}, "250.6", "250.600000"},
        {{.ulIndicatorID = 502, .bMaxMinSupport = true}, "0", "0.000000"},
        {{.ulIndicatorID = 502, .formulaItems = millionth, .bMaxMinSupport = true}, "100000000", "100.000000"},
        {{.ulIndicatorID = 503, .bMaxMinSupport = true}, "5", "5.000000"},
        {{.ulIndicatorID = 24, .strUnit = "%"}, "35.5", "35.500000"},
        {{.ulIndicatorID = 25, .strUnit = "%"}, "80", "80.000000"},
        {{.ulIndicatorID = 17021, .strUnit = "%"}, "", "80.000000"}, // the larger of these two
    };
    std::vector<StructIndicatorInfo> indicators;
    std::vector<StSnmpValue> samples;
    for (const auto& c : cases) {
        indicators.push_back(c.indicator);
        samples.emplace_back(c.sample);
    }
    StCollectRound round(taskOf(std::move(indicators), std::move(samples)), EnReqType::Ordinary);
    EXPECT_FALSE(handler.addReportToDB(round));
    const std::vector<RoundEnd> ends = handler.ends(1);
    const auto& values = ends.front().record->lstIndiValue;
    ASSERT_EQ(values.size(), std::size(cases));
    for (std::size_t i = 0; i < values.size(); ++i) EXPECT_EQ(values[i].strValue, cases[i].text) << cases[i].sample;

    // Two directions without a value have no larger one.
    StCollectRound silent(
        taskOf({{.ulIndicatorID = 24}, {.ulIndicatorID = 25}, {.ulIndicatorID = 17021}}, {"-1", "-1", ""}),
        EnReqType::Ordinary);
    EXPECT_FALSE(handler.addReportToDB(silent));
    EXPECT_EQ(handler.ends(1).front().value(17021), none);
}

// Only a 64-bit counter shows this. The 32-bit counter before it seems to have wrapped around.
TEST_F(Records, ARestartedDeviceHasNoGrowth) {
    const ScheduledTask task = taskOf({{.ulIndicatorID = 1}, {.ulIndicatorID = 2}}, {Unsigned{9}, std::uint64_t{9}});
    StCollectRes& resource = *task->pCollectRes;
    auto plan = std::make_shared<CollectPlan>(*resource.pPlan);
    for (auto& indicator : plan->lstSnmpIndiConf) indicator.operands.front().rule = CollectPlan::Rule::Delta;
    resource.pPlan = std::move(plan);
    resource.bFirstCollection = false;
    task->ulRespInterval = std::chrono::minutes(15);
    resource.pMibObjList->objects[0].pushValue(Unsigned{5});
    resource.pMibObjList->objects[1].pushValue(std::uint64_t{5});

    StCollectRound round(task, EnReqType::Ordinary);
    EXPECT_TRUE(handler.addReportToDB(round));
    const std::vector<RoundEnd> ends = handler.ends(1);
    const std::string none(INVALID_VALUE_TEXT);
    EXPECT_EQ(ends.front().value(1) + ' ' + ends.front().value(2), none + ' ' + none);
}

// The device stores its latest records. Periods that were missed are read later.
TEST_F(Records, MissedPeriodsAreReadLater) {
    SnmpAgent agent;
    const auto record = [&](int index, int minute) { // DateAndTime, in which octets are 0
        const char time[] = {0x07, char(0xEA), 1, 31, 10, char(minute), 0, 0};
        agent.put(Vb(Oid("1.3.8.7." + std::to_string(index)), OctetStr(time, sizeof time)));
        agent.put(Vb(Oid("1.3.9.0." + std::to_string(index)), std::int32_t(100 + minute)));
    };
    for (int index = 0; index < 4; ++index) record(index, 15 - 5 * index);

    const ScheduledTask task = taskOf({{.ulIndicatorID = 1, .nValueType = 1}}, {std::monostate()});
    task->uCollectPeriod = 5;
    task->pStPMCollection->change([](_stPMCollectionInfo& collection) { collection.oPMRes.strMibIndex = ".7"; });
    auto mend = std::make_unique<CSnmpMendInfoPara>();
    mend->nPeriod = 5;
    mend->strRecordTimeOid = "1.3.8";
    mend->lstTimeSegment = {"00:00,23:59"};
    const refl::CDateTime ten(2026, 1, 31, 10);
    mend->varLastRecordTime = mend->varMendPosTime = ten;
    task->pCollectRes->pMendPara = std::move(mend);

    std::string community;
    EXPECT_EQ(CPMSCommonFunctions::encryptPassword("public", community), 0);
    CTarget target(UdpAddress("127.0.0.1", agent.port()));
    target.set_readcommunity(community);
    StDeviceInfo device{.ulDevId = 31, .pTarget = std::make_shared<const SnmpTarget>(target), .ucDevStatus = 1};
    task->pCollectRes->pDeviceInfo = std::make_shared<CSharedRecord<StDeviceInfo>>(device);

    auto polling = std::make_unique<CSnmpMsgSchedule>(StPollingSettings{.sessions = 1});
    auto recording = std::make_unique<RecordingHandler>(*polling);
    RecordingHandler& records = *recording;
    CSnmpProcessor processor(std::move(polling), std::move(recording));
    const auto collect = [&] {
        auto round = std::make_shared<StCollectRound>(task, EnReqType::Ordinary);
        round->varCollectTime = ten + std::chrono::minutes(15);
        processor.schedule().pushSnmpReq(std::move(round));
    };
    collect();
    std::vector<std::string> seen;
    for (const RoundEnd& end : records.ends(3)) {
        ASSERT_TRUE(end.record);
        seen.push_back(end.record->varMonitorTime.AsString("%H:%M ") + end.value(1) + " kind " +
                       std::to_string(end.record->uReportKind));
    }
    EXPECT_EQ(seen, (std::vector<std::string>{"10:15 115 kind 0", "10:10 110 kind 2", "10:05 105 kind 2"}));
    collect();
    EXPECT_EQ(records.outcomes(1), std::vector<u32>{rc::NoNewRecord});
}

TEST_F(Records, TheQueueHasALimit) {
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'MAX_COLLECTION_RECORDS', '4')");
    CDataCollectionQueue queue;
    const auto add = [&](u32 code, int count) {
        for (int i = 0; i < count; ++i) {
            auto record = std::make_unique<StructResourceData>();
            record->uErrCode = code;
            queue.addToQueue(std::move(record));
        }
    };
    for (int pass = 0; pass < 2; ++pass) {
        EXPECT_FALSE(queue.isCrowded());
        add(rc::Ok, 5);
        add(rc::DeviceOffline, 10001);
        EXPECT_TRUE(queue.isCrowded());
        ReportList records;
        queue.takeAll(records);
        EXPECT_EQ(records.size(), 4u + 10000u);
    }
}

TEST_F(Records, ReliableValuesAreCloseToTheFirstOne) {
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'DATA_RELIABLE_MAX_VARIATION', '10')");
    CAnalyzeDataReliability analysis;
    const struct {
        const char* resId;
        long double value;
        bool isReliable;
    } cases[] = {
        {"a", 1000, true}, {"a", 1101, false}, {"a", 1090, true}, {"a", FORMULA_INVALID_VALUE, true},
        {"b", -50, true},  {"b", -55, true},   {"b", -44, false}, {"c", FORMULA_INVALID_VALUE, true},
        {"c", 7, true},
    };
    for (const auto& c : cases)
        EXPECT_EQ(analysis.msgProcess({.ulIndicatorId = 1, .strResId = c.resId, .ldValue = c.value}), c.isReliable)
            << c.resId << ' ' << static_cast<double>(c.value);
}
