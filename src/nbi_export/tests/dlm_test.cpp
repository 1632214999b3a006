#include "nbi_export/dlm_archives.h"
#include "nbi_export/dlm_writer.h"

#include "common/result_codes.h"
#include "data_set.h"
#include "pm_common/settings.h"
#include "tracelog/log_capture.h"

#include <gmock/gmock.h>

namespace fs = std::filesystem;
using namespace nbi_export;
using testing::ElementsAre;
using testing::IsEmpty;

namespace {

void store(const std::string& key, const std::string& value) {
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", key, value, "PUBLIC");
}

CNBIConfigData withFormat() {
    CNBIConfigData config;
    const auto type = EnNBFileType::Sys;
    config.mainHeaderFields[type] = {{"FileName", {1, "FileName"}},
                                     {"DeviceID", {2, "Device"}},
                                     {"FileVersionNum", {4, "Version"}},
                                     {"SupplierID", {9, "beyond"}},
                                     {"Unknown", {3, "not ours"}}};
    config.bodyHeaderColumns[type] = {{"DeviceID", {1, "DeviceID"}},
                                      {"MOType", {2, "MOType"}},
                                      {"MOID", {3, "MOID"}},
                                      {"CollectionEndTime", {4, "End"}}};
    config.meEntries[type] = {{"999", {1, "", "CPU10"}}, {"1000", {2, "", "CPU1"}}, {"1001", {3, "", "ID"}}};
    return config;
}

class DLMFiles : public testing::Test {
protected:
    DLMFiles() { doneWithOldFolders(true); }

    CNBIDataHandle device(int id, const std::string& type, refl::CDateTime time = {2023, 12, 25, 10, 15}) {
        CNBIDataHandle data = dataSet(id, time);
        data.deviceName = "OLT" + std::to_string(id);
        data.deviceType = type;
        return data;
    }
    u32 writeFile(CPMSDLMFileWriter_R& writer, const CNBIDataHandle& data, const DLMSysRows& rows = {}) {
        NBIFilePtr file = writer.createHandle(config, data, 1);
        if (!file) return rc::Failed;
        EXPECT_EQ(writer.writeData(file, rows), 0u);
        return writer.finishHandle(file, data, true, 1);
    }

    const NbiInstallation installation;
    const fs::path northbound = installation.share / "nbinterface";
    const CNBIConfigData config = withFormat();
};

} // namespace

TEST_F(DLMFiles, HaveHeadersAndRows) {
    CPMSDLMFileWriter_R writer;
    CNBIDataHandle data = device(7, "RH3400-X7");
    data.deviceName = "OLT/7";
    const DLMSysRows rows = {{"BOARD", {"0/1", "10:15", {{1, "5"}, {3, "7"}}}},
                             {"PORT", {"0/1/2", "10:15", {{1, "-1879048191.5"}, {2, "1"}, {3, ""}}}},
                             {"RACK 1,\n\"left\"", {"0", "10:15", {{2, "a,b"}, {3, "\"a\",\"b\""}, {4, "beyond"}}}}};
    EXPECT_EQ(writeFile(writer, data, rows), 0u);
    const std::string name = "ZQK_T4100DWV_OLT_7_SYS_25_12_2023_10_15";
    EXPECT_EQ(read(northbound / "PMS_TEMP/IL2S_SYS/25_12_2023_10_15" / (name + ".csv")),
              "FileName," + name +
                  "\nDevice,OLT/7\n\nVersion,2\n\n\n"
                  "DeviceID,MOType,MOID,End,CPU10,CPU1,ID\n"
                  "OLT/7,BOARD,0/1,10:15,5,,7,\nOLT/7,PORT,0/1/2,10:15,,1,,\n"
                  "OLT/7,\"RACK 1,\"\"left\"\"\",0,10:15,,\"a,b\",\"\"\"a\"\",\"\"b\"\"\",\nEOF\n");
    EXPECT_EQ(writeFile(writer, data), rc::Failed) << "the file already exists";

    NBIFilePtr file = writer.createHandle(config, device(8, "x"), 1);
    EXPECT_EQ(writer.finishHandle(file, data, false, 1), rc::DataSetGivenUp);
    EXPECT_FALSE(writer.createHandle({}, device(9, "x"), 1)) << "without a format";
    EXPECT_THAT(tree(northbound / "PMS_TEMP/DSLAM_SYS"), ElementsAre("25_12_2023_10_15/"));
}

TEST_F(DLMFiles, AreArchivedByHour) {
    const fs::path settings = installation.root / "files.cfg";
    write(settings, "DSL_FOLDER_COUNT = 4\n");
    CResourceFileManager::getInstance()->addResourceFile(settings);

    CPMSDLMFileCompressor compressor;
    const refl::CDateTime now(2023, 12, 25, 11, 50);
    EXPECT_EQ(compressor.handle_timeout(now), 14u);
    const auto stage = [&](const std::string& group, const std::string& folder, const std::string& file) {
        const fs::path directory = northbound / "PMS_TEMP" / (group + "_SYS") / folder;
        write(directory / file, file);
        compressor.addDirectoryToCompress(directory, northbound / group);
        return directory;
    };
    const auto names = [&](const std::string& archive) {
        return output("tar tzf " + (northbound / archive).string() + " | sort");
    };
    stage("DSLAM", "11_15/1", "R&D Lab.csv");
    stage("DSLAM", "11_15/3", "b.csv");
    stage("IL2S", "11_15", "c.csv");
    const fs::path open = stage("IL2S", "11_30", "d.csv.1.part"); // still being written
    compressor.addDirectoryToCompress(northbound / "PMS_TEMP/DSLAM_SYS/gone", northbound / "DSLAM");
    EXPECT_EQ(compressor.handle_timeout(now), 0u);
    EXPECT_EQ(names("DSLAM/ZQK_T4100DWV_251223_1100.tar.gz"), "R&D Lab.csv\nb.csv\n");
    EXPECT_EQ(names("IL2S/ZQK_T4100DWV_251223_1100.tar.gz"), "c.csv\n");
    EXPECT_THAT(tree(northbound / "PMS_TEMP"), ElementsAre("DSLAM_SYS/", "IL2S_SYS/11_30/d.csv.1.part"));

    // Later in the same hour; then while the archive cannot be written.
    stage("DSLAM", "11_45", "e.csv");
    EXPECT_EQ(compressor.handle_timeout(now + std::chrono::minutes(5)), 0u);
    EXPECT_EQ(names("DSLAM/ZQK_T4100DWV_251223_1100.tar.gz"), "R&D Lab.csv\nb.csv\ne.csv\n");
    const fs::path blocked = northbound / "DSLAM/ZQK_T4100DWV_251223_1200.tar.gz";
    fs::create_directories(blocked / "x");
    const fs::path kept = stage("DSLAM", "12_00", "f.csv");
    EXPECT_EQ(compressor.handle_timeout({2023, 12, 25, 12, 50}), rc::Failed);
    EXPECT_TRUE(fs::exists(kept / "f.csv"));
    fs::remove_all(blocked);
    EXPECT_EQ(compressor.handle_timeout({2023, 12, 25, 12, 50}), 0u);
    EXPECT_EQ(names("DSLAM/ZQK_T4100DWV_251223_1200.tar.gz"), "f.csv\n");
}

TEST_F(DLMFiles, AreArchivedBySeveralCollectors) {
    CPMSDLMFileCompressor first, second; // each process has one
    const refl::CDateTime now(2023, 12, 25, 11, 50);
    for (const std::string time : {"1", "2", "3", "4", "5", "6", "7", "8", "9"}) {
        const fs::path directory = northbound / "PMS_TEMP/DSLAM_SYS" / time;
        for (const char* const name : {"a", "b", "c"})
            write(directory / (name + time + ".csv"), std::string(9999, 'x'));
        for (auto* const one : {&first, &second}) one->addDirectoryToCompress(directory, northbound / "DSLAM");
        std::thread other([&] { EXPECT_EQ(first.handle_timeout(now), 0u); });
        EXPECT_EQ(second.handle_timeout(now), 0u);
        other.join();
    }
    EXPECT_EQ(output("tar tzf " + (northbound / "DSLAM/ZQK_T4100DWV_251223_1100.tar.gz").string() + " | wc -l"),
              "27\n");
}

TEST_F(DLMFiles, AreArchivedAfterARestart) {
    write(northbound / "PMS_TEMP/DSLAM_SYS/old/2/a.csv");
    write(northbound / "PMS_TEMP/IL2S_SYS/old/b.csv");
    doneWithOldFolders(false);
    const auto compressor = std::make_shared<CPMSDLMFileCompressor>();
    CPMSDLMFileWriter_R writer(compressor);
    EXPECT_EQ(writeFile(writer, device(7, "RH3216")), 0u);
    EXPECT_EQ(compressor->handle_timeout({2023, 12, 25, 11, 50}), 0u);
    EXPECT_EQ(output("tar tzf " + (northbound / "DSLAM/ZQK_T4100DWV_251223_1100.tar.gz").string() + " | sort"),
              "ZQK_T4100DWV_OLT7_SYS_25_12_2023_10_15.csv\na.csv\n");
    EXPECT_THAT(tree(northbound), ElementsAre("DSLAM/ZQK_T4100DWV_251223_1100.tar.gz",
                                              "IL2S/ZQK_T4100DWV_251223_1100.tar.gz", "PMS_TEMP/DSLAM_SYS/"));
}

TEST_F(DLMFiles, TheTimerFollowsTheSettings) {
    const struct {
        const char *interval, *minute;
        refl::CDateTime now;
        long first, then;
    } cases[] = {
        {"60", "50", {2024, 3, 5, 10, 20}, 5400, 3600},  {"90", "50", {2024, 3, 5, 10, 55}, 3300, 3600},
        {"45", "60", {2024, 3, 5, 10, 20}, 5400, 2700},  {"20", "5", {2024, 3, 5, 10, 0}, 3900, 900},
        {"10", "-1", {2024, 3, 5, 10, 20}, 5400, 900},   {"1440", "70", {2024, 3, 5, 10, 0}, 7800, 86400},
        {"1441", "x", {2024, 3, 5, 10, 20}, 5400, 3600},
    };
    for (const auto& c : cases) {
        store("PMS_NB_DLM_NBINTERFACE_TIMER_INTERVAL_MINS", c.interval);
        store("PMS_NB_DLM_GENERATE_DELAY_TIME_MINS", c.minute);
        const auto timer = CPMSDLMFileCompressor::timer(c.now);
        EXPECT_EQ(timer.firstSeconds, c.first) << c.interval << " " << c.minute;
        EXPECT_EQ(timer.intervalSeconds, c.then) << c.interval;
    }
    const CPMSDLMFileCompressor compressor;
    std::atomic<bool> isCalled = false;
    const auto any = CTimerHandlerTask::instance()->registerForTimer([&] { isCalled = true; }, 0, 0);
    EXPECT_TRUE(eventually([&] { return isCalled.load(); })) << "no other part of this process has started the timers";
}

TEST_F(DLMFiles, OldArchivesAreDeleted) {
    for (const char* name :
         {"ZQK_T4100DWV_211223_0400.tar.gz", "ZQK_T4100DWV_221223_0000.tar.gz", "ZQK_T4100DWV_311299_2300.tar.gz",
          "ZQK_T4100DWV_010149_0000.tar.gz", "ZQK_T4100DWV_320123_0000.tar.gz", "ZQK_T4100DWV_011323_0000.tar.gz",
          "ZQK_T4100DWV_211223_0500.tar.gz.part", "readme.txt"})
        write(northbound / "DSLAM" / name);
    write(northbound / "IL2S/other_ids_010123_0000.tar.gz");
    write(northbound / "IL2S/ZQK_T4100DWV_141223");
    write(northbound / "IL2S/fetched_010123/list.txt");
    CPMSDLMDataFileDeleter::handle_timeout({2023, 12, 25, 4});
    EXPECT_THAT(tree(northbound),
                ElementsAre("DSLAM/ZQK_T4100DWV_010149_0000.tar.gz", "DSLAM/ZQK_T4100DWV_011323_0000.tar.gz",
                            "DSLAM/ZQK_T4100DWV_221223_0000.tar.gz", "DSLAM/ZQK_T4100DWV_320123_0000.tar.gz",
                            "DSLAM/readme.txt", "IL2S/ZQK_T4100DWV_141223", "IL2S/fetched_010123/list.txt"));
}
