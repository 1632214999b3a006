// Queries on data that is stored in files.
#include "common/result_codes.h"
#include "data_store/queries/data_file_reader.h"
#include "data_store/store/data_processor.h"
#include "dbgate/testing/installation.h"
#include "tracelog/log_capture.h"
#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

// The records and the time ranges below are given as distances from this time.
const refl::CDateTime time0(2024, 3, 1, 10, 0);

class DataFileReader : public testing::Test {
protected:
    // The members are constructed before this body runs, so processor gets its kind of storage as
    // an argument and not from the setting written here.
    DataFileReader() {
        installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'DATA_SAVE_STYLE', '2')");
        installation.run("INSERT INTO TDT_INDICATOR_GROUP (INDICATOR_GRP_ID, PMS_RES_TYPE_ID, GRP_NAME)"
                         " VALUES (8, 100, 'Errors')");
        installation.run("INSERT INTO TDT_INDICATOR (INDICATOR_ID, INDICATOR_GRP_ID, INDICATOR_NAME, COLUMN_NAME)"
                         " VALUES (2001, 8, 'Errors received', 'I2001')");
        // The ID of the third resource contains a semicolon, for the check that such IDs are
        // skipped.
        installation.run("INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE,"
                         " TDT_NAME) VALUES (2, 'NE=12,PORT=2', 100, 'eth1', 12, 6, 'Router'),"
                         " (3, 'NE=12;PORT=3', 100, 'eth2', 12, 6, 'Router')");
        // Commas and quotes separate and enclose the fields of the data files, so this name would
        // shift the columns if it were not handled.
        installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'North, \"old\" site'");
        const auto share = installation.root / "common/pms/share";
        // Must come before the copy: into an existing folder the file is copied under its own
        // name, otherwise "share" would be taken as the name of the file.
        std::filesystem::create_directories(share);
        std::filesystem::copy(PM_BINARY_DIR "/src/data_store/analy_file.pyc", share);
    }

    TestInstallation installation;
    CDataProcessorInterface processor{CDataProcessorInterface::Files};
};

// A null text gives a value entry without a text, which is not the same as leaving out the
// indicator. The resource name contains quotes and a comma on purpose.
ReportPtr record(const std::string& resId, std::chrono::minutes at, u32 group,
                 std::initializer_list<std::pair<u32, const char*>> values, u32 kind = 0) {
    auto one = std::make_unique<StructResourceData>();
    one->uDevID = 12;
    one->strResID = resId;
    one->strResName = "port \"" + resId + "\", east";
    one->varMonitorTime = time0 + at;
    one->uIndiGroupID = group;
    one->uGranularity = 15;
    one->uReportKind = kind;
    for (const auto& [id, text] : values) {
        auto& value = one->lstIndiValue.emplace_back();
        value.uIndiID = id;
        if (text) value.strValue = text;
    }
    return one;
}

structIndiFormulaInfo indicator(u32 id, u32 compareOp = 6, std::optional<std::string> threshold = {}) {
    structIndiFormulaInfo one;
    one.indicatorId = id;
    one.compareOp = compareOp;
    one.thresholdText = std::move(threshold);
    return one;
}

// Leaves out the resource and the time, so that the expected rows can be written as plain lists.
std::vector<std::vector<std::string>> values(const PMRows& rows) {
    std::vector<std::vector<std::string>> all;
    for (const auto& row : rows) all.push_back(row.valueList);
    return all;
}

} // namespace

TEST_F(DataFileReader, ReadsStoredValues) {
    const std::string one = "NE=12,PORT=1", two = "NE=12,PORT=2";
    const std::string longText(2000, '7');
    ReportPtr records[] = {
        record(one, 15min, 7, {{1001, "5"}, {1002, "a b"}}),
        record(two, 15min, 7, {{1001, nullptr}, {1002, longText.c_str()}}),
        record(one, 15min, 7, {{1001, "99"}}, 4), // the maximum
        record(one, 15min, 7, {{1001, "98"}}, 3), // aggregated: the collected value takes precedence
        record(one, 15min, 8, {{2001, "8"}}),
        record(two, 30min, 8, {{2001, "9"}}),
        record(one, 45min, 7, {{1001, "1"}}), // too late
    };
    // What was inserted must be completely written before it is queried, hence finish() after the
    // loop.
    for (ReportPtr& record : records) EXPECT_EQ(processor.insertPMSAggData(record), rc::Ok);
    processor.finish();

    // The range is 10:01 to 10:40. It includes the records of 10:15 and 10:30 and leaves out the
    // one of 10:45.
    const auto ask = [&](std::list<long> logicIds, EnumLogicType type, std::list<structIndiFormulaInfo> indicators) {
        PMRows rows;
        EXPECT_EQ(getPMData(logicIds, time0 + 1min, time0 + 40min, 15, type, indicators, rows, false,
                            EnPerfDataQueryType::Raw),
                  rc::Ok);
        return rows;
    };
    // The values come back ordered by group, not as asked: 1002 and 1001 of group 7, then 2001 of
    // group 8. Records of one resource and time are joined into one row even though the groups are
    // stored separately, and a value that is missing or null becomes an empty text.
    const PMRows rows = ask({1, 2}, EnumLogicType::Or, {indicator(1002), indicator(2001), indicator(1001)});
    EXPECT_THAT(values(rows),
                ElementsAre(ElementsAre("a b", "5", "8"), ElementsAre(longText, "", ""), ElementsAre("", "", "9")));
    EXPECT_EQ(rows.front().resId, one);
    EXPECT_EQ(rows.front().resName, "port \"NE=12,PORT=1\", east");
    EXPECT_EQ(rows.front().collectTime, time0 + 15min);
    EXPECT_THAT(values(ask({2}, EnumLogicType::Or, {indicator(2001)})), ElementsAre(ElementsAre("9")));

    // The stored 5 does not pass the threshold of 10, so with And the 8 in the same row is emptied
    // as well, but the row itself stays. At 10:30 there is no record with indicator 1001, and the
    // 9 is kept.
    EXPECT_THAT(values(ask({1, 2}, EnumLogicType::And, {indicator(1001, 2, "10"), indicator(2001)})),
                ElementsAre(ElementsAre("", ""), ElementsAre("", ""), ElementsAre("", "9")));

    LogCapture log;
    // A skipped resource is no error: the call gives Ok without rows and leaves a message in the
    // log.
    EXPECT_THAT(ask({3}, EnumLogicType::Or, {indicator(1001)}), IsEmpty());
    EXPECT_TRUE(log.has("NE=12;PORT=3 has forbidden words. Skip it."));
}

// Adds 19,991 resources with IDs of 131 characters, about 2.6 million characters together, so the
// query must not depend on the list being short.
TEST_F(DataFileReader, SplitsLongResourceLists) {
    installation.run(
        "WITH RECURSIVE N (I) AS (SELECT 10 UNION ALL SELECT I + 1 FROM N WHERE I < 20000) "
        "INSERT INTO PMS_RESOURCE (LOGIC_ID, RES_ID, PMS_RES_TYPE_ID, RES_NAME, NE_ID, MAIN_TYPE, TDT_NAME)"
        " SELECT I, printf('NE=12,PORT=%0120d', I), 100, 'eth', 12, 6, 'Router' FROM N");
    ReportPtr one = record("NE=12,PORT=1", 15min, 7, {{1001, "5"}});
    EXPECT_EQ(processor.insertPMSAggData(one), rc::Ok);
    processor.finish();
    // The first resource is the only one with data. The parts of the list without any must neither
    // fail nor add rows.
    std::list<long> logicIds{1};
    for (long id = 10; id <= 20000; ++id) logicIds.push_back(id);
    PMRows rows;
    EXPECT_EQ(getPMData(logicIds, time0, time0 + 1h, 15, EnumLogicType::Or, {indicator(1001)}, rows, false,
                        EnPerfDataQueryType::Raw),
              rc::Ok);
    // One row also shows that the data is not returned again for each part of the list.
    EXPECT_THAT(values(rows), ElementsAre(ElementsAre("5")));
}
