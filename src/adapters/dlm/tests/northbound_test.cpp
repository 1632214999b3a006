// Northbound files of DLM devices, as external systems read them.
#include "adapters/bulk_file/testing/format_file.h"
#include "adapters/dlm/northbound_files.h"
#include "pm_common/settings.h"
#include "pm_common/testing/nbi_installation.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

#include <gmock/gmock.h>

using namespace bulk_file;
using testing::ElementsAre;
using enum EnNBFileType;

namespace {

class DlmNorthboundFiles : public testing::Test {
protected:
    DlmNorthboundFiles() {
        // The slash can't be part of a file name: names contain NE_17, while the contents keep
        // NE/17.
        installation.run("UPDATE INV_DEVICE SET DEV_NAME = 'NE/17', DEV_TYPE_ID = 2390");
        // There is deliberately no format for EPON_ONT, because a test below expects that type to
        // fail.
        for (const char* kind : {"DSL", "SEGMENT", "CVALN_ETH", "GPON_ONT", "EPON_UNI"})
            writeFormat(installation, "NB_DLM_" + std::string(kind) + "_Format.xml", {"1001", "1002"});
        // In files of type 9, the value 1 of indicator 1002 is written as "up". The test with rows
        // relies on this.
        std::ofstream(installation.root / "common/vivarevevadu/conf/DLM_MAP_DEVICEENUM_OSSVALUE.xml")
            << R"(<MAP><CFG FILETYPE="9"><INDICATOR INDICATORID="1002"><VALUE NEValue="1" OSSValue="up"/></INDICATOR>
                  </CFG></MAP>)";
    }
    void set(const std::string& section, const std::string& key, const std::string& value) {
        CPMSCommonFunctions::SetKwtsConfigValue(section, key, value, "PUBLIC");
    }
    void spread(const std::string& folders) { // over this number of folders
        // The stream is a temporary and is closed at the end of this statement, so the file is
        // complete before it is registered.
        std::ofstream(installation.root / "folders.cfg") << "DSL_FOLDER_COUNT = " + folders;
        CResourceFileManager::getInstance()->addResourceFile(installation.root / "folders.cfg");
    }
    // Describes one hour of device 12. Files are named after its end: the default covers 13:00 to
    // 14:00 and gives 05_03_2024_14_00.
    static StNBDLMData hour(EnNBFileType type, refl::CDateTime end = {2024, 3, 5, 14}) {
        return {.devId = 12, .type = type, .start = end - std::chrono::hours(1), .end = end};
    }
    // Returns a file's contents without the time at which it was written.
    std::string content(const std::string& file) const {
        std::string text = read(northbound / file);
        const std::size_t time = text.find("FileCreationTime,");
        // "FileCreationTime," has 17 characters, and the 14 after it are the time. A text without
        // this label is returned unchanged.
        return time == std::string::npos ? text : text.erase(time + 17, 14);
    }

    const NbiInstallation installation;
    const std::filesystem::path northbound = installation.share / "nbinterface";
    std::mutex lock;
    std::vector<stNBFileGenInfo> written;
    // Must stay behind the lock and the list: members are destroyed in reverse order, and the
    // callback uses both. The lock is needed because the callback can run in several threads once
    // the writer is activated.
    dlm::CGroupBulkNBFileWriter writer{dlm::kNorthboundFiles, [this](stNBFileGenInfo file) {
                                           const std::lock_guard guard(lock);
                                           written.push_back(std::move(file));
                                       }};
};

} // namespace

TEST_F(DlmNorthboundFiles, AreWrittenWithoutRows) {
    // Goes through the shared instance, not the fixture's writer, so "written" stays empty and
    // only the files are checked.
    dlm::NorthboundFiles::getInstance().generateNBFileForMendedData(12, {2024, 3, 5, 14});
    const std::string name = "ZQK_T4100DWV_NE_17_ETH_05_03_2024_14_00";
    EXPECT_THAT(tree(northbound),
                ElementsAre("DSLAM/", "IL2S/",
                            "PMS_TEMP/DSL/05_03_2024_14_00/ZQK_T4100DWV_NE_17_DSL_05_03_2024_14_00.csv",
                            "PMS_TEMP/FTTP/05_03_2024_14_00/" + name + ".csv"));
    // A file without values still has the complete header, the column names and the EOF line.
    EXPECT_EQ(content("PMS_TEMP/FTTP/05_03_2024_14_00/" + name + ".csv"),
              "FileName," + name +
                  "\nSupplierID,ZQK\nEmsID,T4100DWV\nDeviceID,NE/17\nFileVersionNum,2\nFileCreationTime,\n\n"
                  "DeviceID,MOID,MOType,CollectionEndTime,A1,A2\nEOF\n");
}

TEST_F(DlmNorthboundFiles, HaveAFolderForEachKind) {
    // Without a name, the device's number, 12, is used in the file names.
    installation.run("UPDATE INV_DEVICE SET DEV_NAME = ''");
    spread("5");
    set("PM_COLLECT_CORE", "BASE_DIR_DLM_CVLAN_ETH", installation.share / "fibre");
    // The directory set above applies to the Ethernet, GPON and EPON files. DSL and segment files
    // stay in the usual place, and only these two are spread over numbered folders.
    for (const EnNBFileType type : {Dsl, Segment, Eth, GponOnt, EponUni})
        EXPECT_TRUE(writer.generateNBFile(hour(type)));
    EXPECT_EQ(written.size(), 5u);
    const std::string time = "05_03_2024_14_00";
    const auto file = [&](const std::string& word) { return time + "/ZQK_T4100DWV_12_" + word + "_" + time + ".csv"; };
    EXPECT_THAT(tree(installation.share),
                ElementsAre("fibre/nbinterface/IL2S/", "fibre/nbinterface/PMS_TEMP/EPON/" + file("EPONUNI"),
                            "fibre/nbinterface/PMS_TEMP/FTTP/" + file("ETH"),
                            "fibre/nbinterface/PMS_TEMP/GPON/" + file("GPONONT"), "fibre/nbinterface/PON/",
                            "nbinterface/DSLAM/",
                            "nbinterface/PMS_TEMP/DSL/" + time + "/3/ZQK_T4100DWV_12_DSL_" + time + ".csv",
                            "nbinterface/PMS_TEMP/SEGMENT/" + time + "/3/ZQK_T4100DWV_12_SEGMENT_" + time + ".csv"));

    // The resource files are held by a singleton, so the number of folders would otherwise still
    // apply in later tests, which expect no numbered folders.
    spread("0");

    const LogCapture log;
    EXPECT_FALSE(writer.generateNBFile(hour(Xlin))) << "not written here";
    EXPECT_FALSE(writer.generateNBFile(hour(EponOnt)));
    EXPECT_TRUE(log.has("NB_DLM_EPON_ONT_Format.xml")) << "the missing format is named";
}

TEST_F(DlmNorthboundFiles, HaveARowForEachObjectAndPeriod) {
    StNBDLMData data = hour(Eth);
    // Half an hour splits the hour into two periods, so the lists below have up to two entries,
    // and the rows have the times 130000 and 133000.
    data.granularity = 30;
    using Values = std::vector<std::string_view>;
    // Columns are found by name and not by position: A1 is "Octets received", A2 is "Octets sent",
    // and values of "unknown" are dropped.
    const Values received{"Octets received"}, both{"unknown", "Octets sent", "Octets received"};
    // The tab is removed from the first value, which gives 50. The second period, with only a
    // backtick, gets no row.
    data.objects[{1, 1}] = {{received, {{{"0/1", "PORT", {"5\t0"}}}, {{"0/1", "PORT", {"`"}}}}}};
    // The first period is missing from this table but present without values in the next one,
    // which gives a row with empty columns. In the second period 9 is dropped, 1 becomes "up" in
    // A2, and 7 goes to A1.
    data.objects[{1, 2}] = {{both, {std::nullopt, {{"0/2", "PORT", {"9", "1", "7"}}}}},
                            {received, {{{"0/2", "PORT", {}}}}}};
    EXPECT_TRUE(writer.generateNBFile(data));
    const std::string text = content("PMS_TEMP/FTTP/05_03_2024_14_00/ZQK_T4100DWV_NE_17_ETH_05_03_2024_14_00.csv");
    EXPECT_THAT(text, testing::EndsWith("A1,A2\nNE/17,0/1,PORT,130000,50,\nNE/17,0/2,PORT,130000,,\n"
                                        "NE/17,0/2,PORT,133000,7,up\nEOF\n"));

    // Periods without a length are refused, and this must happen before the existing file is
    // touched.
    data.granularity = 0;
    EXPECT_FALSE(writer.generateNBFile(data));
    EXPECT_EQ(content("PMS_TEMP/FTTP/05_03_2024_14_00/ZQK_T4100DWV_NE_17_ETH_05_03_2024_14_00.csv"), text)
        << "the earlier file is kept";
}

TEST_F(DlmNorthboundFiles, OfAnEarlierProcessAreCleanedUp) {
    // Leftovers of an earlier process. Finished files are expected in the folder of the new time,
    // except those of GPON and SEGMENT, which stay where they are.
    for (const char* file : {"DSL/old/a.csv", "DSL/older/3/b.csv", "DSL/older/c.csv.1.part", "GPON/old/d.csv",
                             "EPON/old/e.csv", "SEGMENT/old/3/f.csv"})
        write(northbound / "PMS_TEMP" / file);
    // An unfinished file this old counts as abandoned and is deleted; the one written below has a
    // current time and survives.
    std::filesystem::last_write_time(northbound / "PMS_TEMP/DSL/older/c.csv.1.part",
                                     std::filesystem::file_time_type::clock::now() - std::chrono::hours(2));
    write(northbound / "PMS_TEMP/DSL/other/1/g.csv.1.part"); // another collector is writing it
    set("PM", "GPON_NBI_BULK_FILE", "2");
    // The order matters for the index used below: Dsl and Eth add one entry each to "written", so
    // the old segment folder is the third.
    for (const EnNBFileType type : {Dsl, Eth, Segment}) EXPECT_TRUE(writer.generateNBFile(hour(type)));
    const std::string time = "05_03_2024_14_00", name = "/ZQK_T4100DWV_12_";
    EXPECT_THAT(tree(northbound / "PMS_TEMP"),
                ElementsAre("DSL/" + time + name + "DSL_" + time + ".csv", "DSL/" + time + "/a.csv",
                            "DSL/" + time + "/b.csv", "DSL/other/1/g.csv.1.part", "EPON/" + time + "/e.csv",
                            "FTTP/" + time + name + "ETH_" + time + ".csv", "GPON/old/d.csv",
                            "SEGMENT/" + time + name + "SEGMENT_" + time + ".csv", "SEGMENT/old/3/f.csv"));
    // With the value 2 set above, the file name has the number 12 although the device has a name,
    // and the second column is DEV_NAME instead of MOID.
    EXPECT_THAT(content("PMS_TEMP/FTTP/" + time + name + "ETH_" + time + ".csv"),
                testing::HasSubstr("DeviceID,NE/17\nFileVersionNum,2\nFileCreationTime,\n\nDeviceID,DEV_NAME,MOType"));
    EXPECT_EQ(written[2].directory, northbound / "PMS_TEMP/SEGMENT/old/3") << "for the compressor";

    // This folder appears after the first files were written, so it isn't moved although another
    // DSL file follows.
    write(northbound / "PMS_TEMP/DSL/later/g.csv");
    EXPECT_TRUE(writer.generateNBFile(hour(Dsl, {2024, 3, 5, 15})));
    EXPECT_TRUE(std::filesystem::exists(northbound / "PMS_TEMP/DSL/later/g.csv")) << "once in a process";
}

TEST_F(DlmNorthboundFiles, AreDeletedWithTheirArchives) {
    const refl::CDateTime now(2023, 12, 18, 4);
    // Archives have dates such as 141223, folders such as 14_12_2023_23_00. The names also include
    // one whose 101010 only looks like a date, and one without any date.
    for (const char* file :
         {"DSLAM/ZQK_T4100DWV_141223_1.tar.gz", "DSLAM/ZQK_T4100DWV_101010_DSL_18_12_2023_03_00.csv",
          "DSLAM/ZQK_T4100DWV_151223_1.tar.gz", "IL2S/ZQK_T4100DWV_141223.tar.gz",
          "PON/ZQK_T4100DWV_NE-17_ETH_01_01_2023_00_00.csv", "ADSL/ZQK_T4100DWV_050223_1.tar.gz", "ADSL/ZQK",
          "PMS_TEMP/DSL/14_12_2023_23_00/a.csv", "PMS_TEMP/DSL/15_12_2023_01_00/a.csv", "PMS_TEMP/DSL/other/a.csv"})
        write(northbound / file);
    dlm::NorthboundFiles::getInstance().deleter.handle_timeout(now);
    // Whole days count, not hours: at 04:00 on the 18th, the folder of 01:00 on the 15th is more
    // than 72 hours old but is kept, while that of 23:00 on the 14th is deleted.
    EXPECT_THAT(tree(northbound),
                ElementsAre("ADSL/ZQK", "DSLAM/ZQK_T4100DWV_101010_DSL_18_12_2023_03_00.csv",
                            "DSLAM/ZQK_T4100DWV_151223_1.tar.gz", "IL2S/", "PMS_TEMP/DSL/15_12_2023_01_00/a.csv",
                            "PMS_TEMP/DSL/other/a.csv", "PON/ZQK_T4100DWV_NE-17_ETH_01_01_2023_00_00.csv"));
}

// The service doesn't call these functions yet.
TEST_F(DlmNorthboundFiles, AreWrittenForDevicesWithoutValues) {
    // Tasks a and b are active with 15 minutes, c has status 0, d has 360 minutes and is left to
    // the segment compressor, and the type of e belongs to no file.
    installation.run(R"(INSERT INTO PMS_BULK_DEV_TASK
        (ADAPTER, NE_ID, TASK_INDEX, INDI_GRP, GRANULARITY, RES_TYPE, TASK_STATUS, DEV_VERSION) VALUES
        ('dlm', 12, 'a', 1, 15, 90060, 1, ''), ('dlm', 12, 'b', 2, 15, 90065, 1, ''), ('dlm', 12, 'c', 3, 15, 90046, 0, ''),
        ('dlm', 12, 'd', 4, 360, 90118, 1, ''), ('dlm', 12, 'e', 5, 15, 100, 1, ''))");
    CDevInfoMgmt tasks(std::make_unique<BulkTaskTable>("dlm"));
    ASSERT_EQ(tasks.init(), rc::Ok);
    const refl::CDateTime hour = refl::CDateTime::Now() + std::chrono::hours(1);
    dlm::CGroupBulkNBFileCompressor compressor(writer);
    // The second, equal entry must not be queued again. The queued entry also tells
    // generateEmptyFile() that the DSL file of this hour exists, so only the Ethernet file is
    // missing.
    for (int i = 0; i < 2; ++i) compressor.pushQueue({northbound / "x", 12, Dsl, hour});
    EXPECT_EQ(compressor.getQueue().size(), 1u);
    compressor.generateEmptyFile(tasks);
    ASSERT_EQ(written.size(), 1u) << "one was written, one is suspended, and one isn't in any file";
    EXPECT_EQ(written[0].type, Eth);
    // The empty file takes its time from the queued entry.
    EXPECT_EQ(written[0].end, hour);

    compressor.pushQueue({northbound / "x", 12, Dsl, {2024, 3, 5, 10}});
    write(northbound / "PMS_TEMP/IL2S_SYS/a/file");
    write(northbound / "PMS_TEMP/DSLAM_SYS/a/b/file");
    compressor.insertSysRequest();
    // Folders for Provisio are two levels below DSLAM_SYS, those for Sys one level below IL2S_SYS.
    // The slash after "a" matters, because paths with and without it compare as different. The
    // folder x is listed once although it was queued for two hours.
    EXPECT_THAT(compressor.getDirectories(),
                ElementsAre(std::pair(northbound / "PMS_TEMP/DSLAM_SYS/a/b", Provisio),
                            std::pair(northbound / "PMS_TEMP/IL2S_SYS/a/", Sys), std::pair(northbound / "x", Dsl)));
    compressor.clearQueue();
    EXPECT_TRUE(compressor.getDirectories().empty());
    dlm::CGroupBulkNBFileCompressorForSeg segments(writer);
    // The entry is of device 7, so the file of device 12 is missing. The period of 360 minutes
    // that ends at 18:00 starts at 12:00, and the first hourly file in it ends at 13:00.
    segments.pushQueue({northbound / "x", 7, Segment, {2024, 3, 5, 18}});
    segments.generateEmptyFile(tasks);
    ASSERT_EQ(written.size(), 2u);
    EXPECT_EQ(written[1].end, refl::CDateTime(2024, 3, 5, 13));

    const std::filesystem::path folder = northbound / "PMS_TEMP/DSL/05_03_2024_14_00";
    write(folder / "3/a.csv");
    // Neither path is a folder below one named after a time, so nothing may be deleted. Given the
    // numbered folder 3, the next call removes the whole folder of that time, including the file
    // in it.
    compressor.deleteTimeTempFolder({folder, northbound});
    EXPECT_TRUE(std::filesystem::exists(folder)) << "not below it";
    compressor.deleteTimeTempFolder({folder / "3"});
    EXPECT_FALSE(std::filesystem::exists(folder));
    for (const auto& [type, archives] :
         {std::pair{Adsl, "DSLAM/"}, {Sys, "IL2S/"}, {GponOntEth, "PON/"}, {Xlin, "DSLAM/"}})
        EXPECT_EQ(compressor.getTarPath(type), archives);
}

TEST_F(DlmNorthboundFiles, HaveTimers) {
    const auto first = [](int hour, int minute) {
        return compressionTimer(refl::CDateTime(2024, 3, 5, hour, minute, 0, 0, true));
    };
    // Compression starts at minute 50: 2880 seconds after 10:02 is 10:50. At 10:10 that is
    // considered too close, and 6000 seconds lead to 11:50, as do 3300 from 10:55.
    EXPECT_EQ(first(10, 2), (std::pair{2880L, 3600L}));
    EXPECT_EQ(first(10, 10).first, 6000);
    EXPECT_EQ(first(10, 55).first, 3300);
    // Intervals under an hour are rounded down to quarters, 50 minutes to 45 (2700 seconds);
    // longer ones to full hours, 100 minutes to 60. Zero and values above a day, 1440 minutes,
    // give the default of an hour.
    for (const auto& [minutes, seconds] :
         {std::pair{"50", 2700}, {"100", 3600}, {"150", 7200}, {"1441", 3600}, {"0", 3600}, {"10", 0}}) {
        set("PM_COLLECT_CORE", "PMS_NB_DLM_NBINTERFACE_TIMER_INTERVAL_MINS", minutes);
        EXPECT_EQ(first(10, 0).second, seconds) << minutes;
    }
    // 320 minutes after 06:00 is 11:20. A minute later this time is skipped: 679 minutes after
    // 06:01 is 17:20.
    EXPECT_EQ(dlm::segmentTimer({2024, 3, 5, 6}).first, 320 * 60);
    EXPECT_EQ(dlm::segmentTimer({2024, 3, 5, 6, 1}).first, 679 * 60);
}

TEST_F(DlmNorthboundFiles, AreWrittenInParallel) {
    write(northbound / "PMS_TEMP/DSL/old/a.csv");
    writer.activate(4);
    // Each message has its own hour and therefore its own folder. The 20 new files and the old
    // one, which is moved, make 21.
    for (int i = 1; i <= 20; ++i) writer.addMsgToQueue(hour(Dsl, {2024, 3, 5, i}));
    eventually([&] { return tree(northbound / "PMS_TEMP/DSL").size() >= 21; });
    EXPECT_EQ(tree(northbound / "PMS_TEMP/DSL").size(), 21u) << "none was deleted with the old one";
}

TEST_F(DlmNorthboundFiles, AreCompleteOrMissing) {
    write(northbound / "DSLAM/ZQK_T4100DWV_141223_1100.tar.gz");
    EXPECT_TRUE(writer.generateNBFile(hour(Eth)));
    const std::vector<std::string> before = tree(northbound);
    {
        // The disk is full only in this block. The second attempt has the same file name as the
        // first, so a failure must neither damage that file nor leave a partial one.
        const FullDisk full;
        EXPECT_FALSE(writer.generateNBFile(hour(Eth)));
    }
    EXPECT_EQ(tree(northbound), before) << "archives are kept while there is disk space";
}
