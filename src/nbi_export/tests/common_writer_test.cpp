#include "nbi_export/common_writer.h"

#include "common/result_codes.h"
#include "data_set.h"
#include "pm_common/settings.h"
#include "pm_common/tests/server_zone.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using namespace nbi_export;
using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

class CommonWriter : public testing::Test {
protected:
    // Creates the folder and writes the file. The caller has to return it.
    NBIFilePtr finished(const CNBIDataHandle& wanted, int storageMode = 1) {
        CNBIDataHandle data = wanted;
        EXPECT_EQ(writer.createFolderHandle(config, data, storageMode), 0u);
        NBIFilePtr file = writer.createHandle(config, data, storageMode);
        writer.writeData(file, "5,1\n5,2\n", 2);
        EXPECT_EQ(writer.finishHandle(file, data, true, storageMode), 0u);
        return file;
    }

    const NbiInstallation installation;
    const fs::path day = installation.vyk / "pms/data/12/15/20240301";
    CNBIConfigData config;
    CPMSCommonFileWriter_R writer{10ms};
};

} // namespace

TEST_F(CommonWriter, RenamesTheFolderAfterTheLastFile) {
    NBIFilePtr first = finished(dataSet(5)), second = finished(dataSet(6));
    EXPECT_EQ(read(day / "1215tmp/PM_IG12_5_15_20240301_1215.csv"), " H,S,2          \nDeviceID,1001\n5,1\n5,2\n");
    writer.PrepareForPushOrPull(first, config, 1);
    EXPECT_FALSE(first);
    EXPECT_FALSE(fs::exists(day / "1215"));
    writer.PrepareForPushOrPull(second, config, 1);
    EXPECT_THAT(tree(day), ElementsAre("1215/FileList.txt", "1215/PM_IG12_5_15_20240301_1215.csv",
                                       "1215/PM_IG12_6_15_20240301_1215.csv"));

    for (int time = 0; time < 2; ++time) {
        NBIFilePtr late = finished(dataSet(7)); // written directly to the renamed folder
        writer.PrepareForPushOrPull(late, config, 1);
    }
    EXPECT_EQ(read(day / "1215/FileList.txt"), "PM_IG12_5_15_20240301_1215.csv\nPM_IG12_6_15_20240301_1215.csv\n"
                                               "PM_IG12_7_15_20240301_1215.csv\n");
    EXPECT_EQ(tree(day).size(), 4);
}

TEST_F(CommonWriter, LeavesNothingOfFailedDataSets) {
    CNBIDataHandle data = dataSet();
    writer.createFolderHandle(config, data, 1);
    NBIFilePtr file = writer.createHandle(config, data, 1);
    EXPECT_EQ(writer.finishHandle(file, data, false, 1), rc::DataSetGivenUp);
    writer.releaseHandle(file);
    EXPECT_THAT(tree(day), ElementsAre("1215tmp/"));

    // The folder is deleted or renamed before the file is created.
    fs::remove(day / "1215tmp");
    file = writer.createHandle(config, data, 1);
    NBIFilePtr other = finished(dataSet(6));
    writer.PrepareForPushOrPull(other, config, 1);
    EXPECT_EQ(writer.finishHandle(file, data, true, 1), 0u);
    writer.releaseHandle(file);
    EXPECT_EQ(tree(day).size(), 3) << "the other data set waited for this one";
    file = writer.createHandle(config, data, 1);
    writer.PrepareForPushOrPull(file, config, 1);
    EXPECT_THAT(tree(day), ElementsAre("1215/FileList.txt", "1215/PM_IG12_5_15_20240301_1215.csv",
                                       "1215/PM_IG12_6_15_20240301_1215.csv"))
        << "an older file is kept until the new one is complete";

    // A directory has the name of the file.
    fs::create_directory(day / "1215/PM_IG12_8_15_20240301_1215.csv");
    data = dataSet(8);
    writer.createFolderHandle(config, data, 1);
    EXPECT_FALSE(writer.createHandle(config, data, 1));
    EXPECT_EQ(writer.finishHandle(file, data, true, 1), rc::NoFileHandle);
    config.nbiFileGenPath = "a/../..";
    EXPECT_EQ(writer.createFolderHandle(config, data, 1), rc::NoFolder);
}

TEST_F(CommonWriter, SeveralCollectorsShareAFolder) {
    CPMSCommonFileWriter_R another{10ms};
    CNBIDataHandle data = dataSet(6), nothing = dataSet(7);
    EXPECT_EQ(another.createFolderHandle(config, data, 1), 0u);
    NBIFilePtr open = another.createHandle(config, data, 1), givenUp = another.createHandle(config, nothing, 1);
    NBIFilePtr first = finished(dataSet(5));
    writer.PrepareForPushOrPull(first, config, 1);
    EXPECT_FALSE(fs::exists(day / "1215"));
    EXPECT_EQ(another.finishHandle(open, data, true, 1), 0u);
    another.PrepareForPushOrPull(open, config, 1);
    another.releaseHandle(givenUp);
    EXPECT_TRUE(eventually([&] { return fs::exists(day / "1215"); })); // the other one may be checking the folder
    EXPECT_THAT(tree(day), ElementsAre("1215/FileList.txt", "1215/PM_IG12_5_15_20240301_1215.csv",
                                       "1215/PM_IG12_6_15_20240301_1215.csv"));
}

TEST_F(CommonWriter, DeliversFilesOfAKilledProcess) {
    for (const char* file : {"1145tmp/a.csv.1.part", "1200tmp/a.csv", "1200tmp/b.csv.1.part"}) write(day / file);
    write(day / "1200tmp/FileList.txt", "a.csv\n");
    NBIFilePtr file = finished(dataSet());
    EXPECT_TRUE(eventually([&] { return fs::exists(day / "1200"); }));
    EXPECT_THAT(tree(day / "1200"), ElementsAre("FileList.txt", "a.csv"));
}

TEST_F(CommonWriter, KeepsFoldersOfOtherDataSets) {
    CNBIDataHandle later = dataSet(5, {2024, 3, 1, 12, 30}), unused = dataSet(5, {2024, 3, 1, 12, 45});
    writer.createFolderHandle(config, later, 1);
    writer.createFolderHandle(config, unused, 1);
    NBIFilePtr open = writer.createHandle(config, later, 1), done = finished(dataSet());
    writer.PrepareForPushOrPull(done, config, 1);
    EXPECT_FALSE(fs::exists(day / "1245tmp"));
    EXPECT_EQ(writer.finishHandle(open, later, true, 1), 0u);
    EXPECT_TRUE(fs::exists(day / "1230tmp/PM_IG12_5_15_20240301_1230.csv"));
}

TEST_F(CommonWriter, WithOneFixedFile) {
    config.writerType = 3;
    config.nbiFileGenPath = "fixed/folder";
    config.fixedFileName = "data.txt";
    write(installation.vyk / "fixed/folder/data.csv");
    fs::create_directories(installation.vyk / "fixed/othertmp");
    for (const int device : {5, 6}) {
        NBIFilePtr file = finished(dataSet(device));
        writer.PrepareForPushOrPull(file, config, 1);
    }
    EXPECT_THAT(tree(installation.vyk / "fixed"), ElementsAre("folder/FileList.txt", "folder/data.txt", "othertmp/"));
    EXPECT_EQ(read(installation.vyk / "fixed/folder/FileList.txt"), "data.txt\ndata.txt\n");
}

TEST_F(CommonWriter, InLocalModeTheFolderIsArchived) {
    config.nbiFileGenPath = "mine";
    config.timeFormatFlag = 0; // names in UTC
    NBIFilePtr file = finished(dataSet(5, {2024, 3, 1, 23, 30, 0, 0, true}), 0);
    const LogCapture log;
    writer.PrepareForPushOrPull(file, config, 0);
    EXPECT_THAT(tree(installation.vyk / "mine/data"),
                ElementsAre("12/15/20240301/2330/2330.zip", "12/15/20240301/2330/FileList.txt",
                            "12/15/20240301/2330/PM_IG12_5_15_20240301_2330.csv"));
    EXPECT_TRUE(log.has("Success to put zip file to VYK server: mine/data/12/15/20240301/2330/2330.zip"));
}

TEST_F(CommonWriter, RowsThatCouldNotBeMeasuredAreEmpty) {
    CNBIDataHandle data = dataSet();
    writer.createFolderHandle(config, data, 1);
    NBIFilePtr file = writer.createHandle(config, data, 1);
    for (const char* row : {"a\n", "-1879048191.5", "1879048191\n"}) writer.writeData(file, row);
    EXPECT_EQ(writer.finishHandle(file, data, true, 1), 0u);
    EXPECT_EQ(read(day / "1215tmp/PM_IG12_5_15_20240301_1215.csv"), " H,S,3          \nDeviceID,1001\na\n1879048191\n");
}

TEST_F(CommonWriter, DeletesOldFolders) {
    refl::CDateTime now(2024, 3, 5, 10);
    const auto left = [&](int days, int longDays, int periods) {
        for (const char* period : {"0", "15", "60", "120", "x"})
            for (const char* name : {"20240302/1200", "20240303/1200", "20240304/1200", "20240305/1145",
                                     "20240305/1200", "20240305/1215tmp", "20240302tmp/1200"})
                write(installation.vyk / "pms/data/12" / period / name / "a.csv");
        config.keepDaysShortPeriod = days;
        config.keepDaysLongPeriod = longDays;
        config.keepPeriodCount = periods;
        EXPECT_EQ(writer.clearOverdueFile(now, config), 0u);
        std::map<std::string, std::string> kept; // days and times, by period
        for (const std::string& path : tree(installation.vyk / "pms/data/12")) {
            const auto slash = path.find('/');
            kept[path.substr(0, slash)] += path.substr(slash + 1, path.rfind('/') - slash - 1) + " ";
        }
        return kept;
    };
    const std::string all = "20240302/1200 20240302tmp/1200 20240303/1200 20240304/1200 20240305/1145 20240305/1200 "
                            "20240305/1215tmp ";
    auto kept = left(2, 0, 1);
    EXPECT_EQ(kept["15"], "20240302tmp/1200 20240303/1200 20240304/1200 20240305/1145 20240305/1200 20240305/1215tmp ");
    EXPECT_EQ(kept["60"], kept["15"]);
    EXPECT_EQ(kept["120"], "20240302tmp/1200 20240305/1145 20240305/1200 20240305/1215tmp ");
    EXPECT_EQ(kept["0"], kept["120"]);
    EXPECT_EQ(kept["x"], all);
    kept = left(1, -1, 1);
    EXPECT_EQ(kept["15"], "20240302tmp/1200 20240304/1200 20240305/1200 20240305/1215tmp ");
    EXPECT_EQ(kept["120"], "20240302tmp/1200 ");
    {
        const ServerZone newYork("EST5");
        now = refl::CDateTime(2024, 3, 4, 20);
        config.timeFormatFlag = 0; // names in UTC, where the next day has begun
        EXPECT_EQ(left(0, 0, 1)["15"], "20240302tmp/1200 20240305/1145 20240305/1200 20240305/1215tmp ");
    }

    CPMSCommonFunctions::SetKwtsConfigValue("PM", "DATA_SAVE_STYLE", "2", "PUBLIC");
    EXPECT_EQ(left(-1, -1, 1)["15"], all);
}
