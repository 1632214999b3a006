// History files as devices write them, and the reports on them.
#include "pw_fixture.h"

#include "adapters/pw/found_resources.h"
#include "adapters/pw/history_lines.h"
#include "adapters/pw/history_parser.h"
#include "data_store/library.h"
#include "messages/commands.h"
#include "messages/qpmsreschange.h"
#include "pm_common/settings.h"
#include "tracelog/log_capture.h"

#include <fstream>
#include <random>

using namespace pw;

namespace {

// The SQL text in ReportsNewResourcesOfAHistoryFile repeats this number, so both have to change
// together.
constexpr u32 kGroup = 17310;

// The number of records is passed separately from the lines, so that a test can state one that
// doesn't match them.
std::string file(const std::string& lines, int count, const std::string& time = "2024-01-01 10:17:42") {
    return "SysName = x\n\n\nRecords = " + std::to_string(count) + "\nTime = " + time + "\n\n\n" + lines;
}

// Keeps the reports instead of passing them on. They add up over several files, so reported() uses
// a new reader for each text.
struct Reader : CPWBulkDataParserY1731History { // stores the reports
    u32 reportData(ReportPtr report) override {
        reports.push_back(std::move(report));
        return rc::Ok;
    }
    ReportList reports;
};

class HistoryFiles { // for device 12, which measures two resources
public:
    // Makes the two resources known in both places the parser depends on: the collection task and
    // the inventory. TYPE and VC_ID in the inventory are what the lines of a file are matched
    // with.
    HistoryFiles(const TestInstallation& installation, const stCollectionTask& measured)
        : path(installation.root / "A_1.txt") {
        CPWOAMTaskMgr::addCollectionTask(measured);
        installation.run(R"(
            DELETE FROM INV_OBJECT WHERE OBJ_CLASS = 'MP';
            INSERT INTO INV_OBJECT VALUES
                ('MP', 'vc 100', 12, '{"TYPE": "1", "VC_ID": "100", "name": "first"}'),
                ('MP', 'vc 101', 12, '{"TYPE": "1", "VC_ID": "101", "name": "second"}'))");
    }
    // Overwrites the same file each time. Damaged texts must give Ok as well; the tests recognise
    // damage by the missing reports.
    template <class Parser> void read(Parser& parser, const std::string& text) const {
        std::ofstream(path, std::ios::binary) << text;
        EXPECT_EQ(parser.parseFile(path, device), rc::Ok);
    }
    // Puts all reports into one text: the time, the resource and its values, with "-" for a value
    // that is missing. The result is empty if nothing was reported.
    std::string reported(const std::string& text) const { // "10:15 vc 100 5 5 - 7"
        Reader reader;
        read(reader, text);
        std::string all;
        for (const ReportPtr& report : reader.reports) {
            all += (all.empty() ? "" : ", ") + report->varMonitorTime.AsString("%H:%M") + ' ' + report->strResID;
            for (const StIndicatorValue& value : report->lstIndiValue) all += ' ' + value.strValue.value_or("-");
        }
        return all;
    }

    const std::string path;
    const CollectTaskSet device{std::make_shared<stCollectionTask>(stCollectionTask{.ulDevID = 12})};
};

} // namespace

TEST_F(Pw, ReportsTheContentsOfAHistoryFile) {
    const HistoryFiles files(installation, *task(kGroup, {"vc 100", "vc 101"}));
    // The first line decodes to 5,5,5,7,2,2, and the third and fourth values are reported times
    // 100, as 500 and 700. In the second line N, E and the empty value are reported as missing,
    // 0.5 becomes 50, and the 3 is left out because no comma follows it.
    const std::string first = "TYPE 1,VC_ID 100,PRI 7;5@3,7,2@2,\n", second = "TYPE 1,VC_ID  101,PRI 7;1,N, 0.5,E,,3\n";
    const std::string reportedFirst = " vc 100 5 5 500.00000000 700.00000000 2 2";
    // 10:17:42 is less than three minutes after the quarter and is reported as 10:15. In the next
    // case 10:22:05 is seven minutes after it and stays as it is.
    EXPECT_EQ(files.reported(file(first + second, 2)), "10:15" + reportedFirst + ", 10:15 vc 101 1 - 50.00000000 - -");
    EXPECT_EQ(files.reported("title\n" + file(first, 1, "2024-01-01 10:22:05")), "10:22" + reportedFirst);
    EXPECT_EQ(files.reported(file("TYPE 1,VC_ID 100,PRI 7;5@3,7,2@2,\r\n", 1, "2024-01-01 10:30:00\r")),
              "10:30" + reportedFirst);
    // The header announces two records and the EVPN line uses up one of them, so the second
    // resource is no longer read.
    EXPECT_EQ(files.reported(file("EVPN\n" + first + second, 2)), "10:15" + reportedFirst) << "it counts as a line";
    EXPECT_EQ(files.reported(file("TYPE 1,VC_ID 999,PRI 7;1,\n" + first, 2)), "10:15" + reportedFirst)
        << "this resource is unknown";

    // Incomplete and damaged files are not reported.
    for (const auto& [text, reason] : {std::pair{file(first, 2), "a line is missing"},
                                       {file(first, 0), "no lines"},
                                       {file(first, -1), "no lines"},
                                       {file(first, 1, "01/01/2024"), "no time"},
                                       {file("TYPE 1,VC_ID 100,PRI 6;1,\n" + first, 2), "unknown priority"},
                                       {std::string(), "empty"}})
        EXPECT_EQ(files.reported(text), "") << reason;

    // Comes last because it changes the tasks for everything after it. The file still has both
    // lines, but only vc 101 is being collected.
    CPWOAMTaskMgr::deleteCollectionTask(*task(kGroup, {"vc 100"}));
    EXPECT_EQ(files.reported(file(first + second, 2)), "10:15 vc 101 1 - 50.00000000 - -")
        << "the other one is suspended";
}

TEST_F(Pw, ReportsNewResourcesOfAHistoryFile) {
    const HistoryFiles files(installation, *task(kGroup, {"vc 100", "vc 101"}));
    const std::string line = "TYPE 1,VC_ID 100,PRI 7;1,\n";
    const auto known = [&] {
        return installation.value("SELECT RES_DESC FROM PMS_Y1731_RESOURCE WHERE RES_ID = 'vc 100'");
    };
    // The table and what the process holds in memory are cleared separately. With either left, vc
    // 100 might not count as new.
    installation.run("DELETE FROM PMS_Y1731_RESOURCE");
    CBulkPWStaticInfo& resources = CBulkPWStaticInfo::getInstance();
    for (int i = 0; i < 2; ++i) resources.deleteInvalidResource(12);

    CPWBulkDataParserY1731History parser;
    files.read(parser, file(line, 1));
    // The description is the part of the line that identifies the resource, without the priority
    // and the values.
    EXPECT_EQ(known(), "TYPE 1,VC_ID 100");
    qPMSResChange::QAsnPMSDevInfoRpt told;
    // The new resource must also be announced to the outside. The checks below read the decoded
    // message, so the test stops if there is none.
    ASSERT_TRUE(AsnDecode(told, s_outside->take(cmd::ReportDevices).body));
    EXPECT_EQ(told.devId, 12);
    EXPECT_TRUE(told.roleID);
    // The values are stored in the background, so the rows can be counted only after this wait.
    EXPECT_TRUE(PMSWaitUntilStored());
    // The table's name is looked up in the partition policy, because the test can't know it in
    // advance.
    const std::string table = installation.value(
        "SELECT TABLE_NAME FROM PMS_PARTITION_POLICY WHERE TABLE_TYPE = 1 AND INDICATOR_GRP_ID = 17310");
    EXPECT_EQ(installation.value("SELECT COUNT(*) FROM PMDataDB." + table), "1");

    // Reading the same file once more must not add the resource again. The capture starts after
    // the first reading, so the text can only come from the second.
    const LogCapture log;
    CPWBulkDataParserY1731History again;
    files.read(again, file(line, 1));
    EXPECT_TRUE(log.has("No resource is added"));
    EXPECT_NE(known(), "");
    // A file that lists only vc 101 removes vc 100 from the table, so a file is taken as the
    // complete list of the device's resources.
    CPWBulkDataParserY1731History other;
    files.read(other, file("TYPE 1,VC_ID 101,PRI 7;1,\n", 1));
    EXPECT_EQ(known(), "") << "the device no longer has it";
}

TEST_F(Pw, DeletesHistoryFilesIfConfigured) {
    const HistoryFiles files(installation, *task(kGroup, {"vc 100", "vc 101"}));
    const auto folder = installation.root / "12";
    std::filesystem::create_directory(folder);
    // Writes the file anew on each call, so a name can be used again after the parser has deleted
    // it.
    const auto parse = [&](const char* name) {
        std::ofstream(folder / name) << file("TYPE 1,VC_ID 100,PRI 7;1,\n", 1);
        Reader reader;
        EXPECT_EQ(reader.parseFile(folder / name, files.device), rc::Ok);
        return reader.reports.size();
    };
    EXPECT_EQ(parse("kept"), 1u);
    EXPECT_TRUE(std::filesystem::exists(folder / "kept"));
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PMS_Y1731_WHETHER_TO_DELETE_TEMP_FILE", "0", "PUBLIC");
    // With "0" the file is deleted after it was read, and its report still arrives. The folder
    // stays because "kept" is in it.
    EXPECT_EQ(parse("read"), 1u);
    EXPECT_FALSE(std::filesystem::exists(folder / "read"));
    EXPECT_TRUE(std::filesystem::exists(folder / "kept")) << "the folder may contain other files";
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PMS_Y1731_WHETHER_TO_DELETE_TEMP_FILE", "no", "PUBLIC");
    // Deletes the last file in the folder, and the empty folder goes with it.
    EXPECT_EQ(parse("kept"), 1u);
    EXPECT_FALSE(std::filesystem::exists(folder)) << "other texts count as 0";
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PMS_Y1731_WHETHER_TO_DELETE_TEMP_FILE", "1", "PUBLIC");

    Reader reader;
    // Only an empty set of devices is a failure. A missing file and a folder in place of a file
    // give Ok without any report.
    EXPECT_EQ(reader.parseFile(folder / "none", {}), rc::Failed);
    EXPECT_EQ(reader.parseFile(folder / "none", files.device), rc::Ok);
    EXPECT_EQ(reader.parseFile(installation.root, files.device), rc::Ok);
    EXPECT_TRUE(reader.reports.empty());
}

// Also run this with the address sanitizer.
TEST_F(Pw, SurvivesDamagedHistoryFiles) {
    const HistoryFiles files(installation, *task(kGroup, {"vc 100", "vc 101"}));
    const LogCapture quiet(5);
    const std::string good = file("TYPE 1,VC_ID 100,PRI 7;5@3,7,2@2,\nTYPE 1,VC_ID 101,PRI 7;1,N,0.5,E,,3,\n", 2);
    // Cuts the text at every third byte, so it ends inside the header, the keys and the values in
    // turn.
    for (std::size_t size = 0; size < good.size(); size += 3) files.reported(good.substr(0, size));
    // The fixed seed produces the same damage in every run, so a failure can be repeated.
    std::mt19937 random(1);
    for (int i = 0; i < 500; ++i) {
        std::string changed = good;
        // Replaces up to three characters with separators the parser looks for, a digit or a byte
        // outside ASCII. The result doesn't matter, only that reading ends normally.
        for (int n = 0; n < 3; ++n) changed[random() % changed.size()] = " ,;@\n\r=9\xff"[random() % 9];
        files.reported(changed);
    }
    // The third value is multiplied by 100, and 1e306 becomes 1e308, which still fits a double but
    // has 309 digits before the decimal point. The text for a value therefore has to have room for
    // that many.
    EXPECT_GT(files.reported(file("TYPE 1,VC_ID 100,PRI 7;1,1,1e306,-1e999,\n", 1)).size(), 300u);
    // One value of 3 MiB, in a file that announces the largest number of records an int can hold.
    EXPECT_EQ(files.reported(file("TYPE 1,VC_ID 100,PRI 7;" + std::string(3 << 20, 'x') + ",\n", 2147483647)), "");
    // One byte more than 16 MiB, which the parser must refuse to open.
    std::filesystem::resize_file(files.path, (16 << 20) + 1);
    Reader reader;
    reader.parseFile(files.path, files.device);
    EXPECT_TRUE(quiet.has("Open Bulk File failed"));
}

TEST(HistoryLines, RepeatValues) {
    // Used for all cases without being cleared, so the function has to replace the old content and
    // not append to it.
    std::string decoded;
    // The copies are joined by the separator that follows the count, so 5@2;6 gives 5;5;6, or by a
    // comma at the end of a line or of the text. A count of 0 or one that is no number leaves a
    // single value.
    for (const auto& [encoded, expected] : {std::pair{"5@3,7,2@2,", "5,5,5,7,2,2,"},
                                            {"5@0,6@1,7@x,", "5,6,7,"},
                                            {"5@2", "5,5"},
                                            {"5@2\r\n6", "5,5\r\n6"},
                                            {"5@2;6", "5;5;6"},
                                            {"5,@2,6", "5,,5,6"},
                                            {"@2,6", ",,6"},
                                            {"5,,@2,", "5,,,,"},
                                            {"", ""}}) {
        EOAM_Y1731_CO_FUNC_DecodeRLE(encoded, decoded);
        EXPECT_EQ(decoded, expected) << encoded;
    }
    // Each copy takes four bytes with its comma, so the full count would need about 8 GB. The
    // output stops just below 64 KiB instead.
    EOAM_Y1731_CO_FUNC_DecodeRLE("123@2147483647,4", decoded);
    EXPECT_LE(decoded.size(), 65534u);
    EXPECT_GT(decoded.size(), 65520u);
}

// Columns of a device that measures between two ends, by their types.
TEST(HistoryColumns, DependOnTheEnds) {
    IndicatorList indicators;
    // Each id equals the position in the list, so the numbers in the expected texts show which
    // indicator ended up in which column.
    for (u32 id = 0; id < 18; ++id) {
        auto indicator = std::make_shared<StructIndicatorInfo>();
        indicator->ulIndicatorID = id;
        indicators.push_back(indicator);
    }
    // A column without an indicator is shown as "-". It still takes its place, so the columns
    // after it keep their positions.
    const auto columns = [&](const std::vector<std::pair<int, int>>& measured) {
        std::string text;
        for (const HistoryColumn& column : updateIndiListForServiceOAM(indicators, measured))
            text += column.indicator ? std::to_string(column.indicator->uIndiID) + ' ' : "- ";
        return text;
    };
    EXPECT_EQ(columns({{1, 2}}), "0 1 2 3 4 5 6 7 8 9 10 11 12 13 14 15 16 17 ");
    // One pair of ends gives the 18 indicators in order. Two pairs give 21 columns in groups of
    // three, and the ends decide which groups are filled and in what order.
    EXPECT_EQ(columns({{1, 2}, {2, 1}}), "- - - - - - 6 7 8 3 4 5 0 1 2 - - - - - - ");
    EXPECT_EQ(columns({{1, 2}, {2, 2}}), "- - - - - - 6 7 8 - - - 0 1 2 3 4 5 9 10 11 ");
    EXPECT_EQ(columns({{1, 1}, {2, 2}}), "0 1 2 3 4 5 6 7 8 - - - 12 13 14 15 16 17 9 10 11 ");
    EXPECT_EQ(columns({{1, 1}, {2, 1}}), "0 1 2 3 4 5 6 7 8 15 16 17 12 13 14 - - - - - - ");
}
