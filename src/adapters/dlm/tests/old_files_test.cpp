// The deletion of old files.
#include "adapters/bulk_file/testing/old_files.h"
#include "adapters/dlm/CDeviceFileDeleter.h"
#include "adapters/dlm/xlin.h"
#include "pm_common/settings.h"
#include "zarvo_sdk/testing/eventually.h"

#include <thread>

TEST_F(OldFiles, AreDeletedOnRequest) {
    const fs::path file = write(ftp / "1"), other = write(ftp / "2");
    dlm::CDeviceFileDeleter deleter(3);
    // Requests for missing files come first, to show that their failure doesn't keep the later
    // ones from being carried out.
    deleter.addFileToDelete(ftp / "missing");
    deleter.addFileToRename(ftp / "missing", ftp / "4");
    deleter.addFileToDelete(file);
    deleter.addFileToRename(other, ftp / "3");
    eventually([&] { return !fs::exists(file) && fs::exists(ftp / "3"); });
    EXPECT_THAT(namesIn(ftp), ElementsAre("3"));
}

TEST_F(OldFiles, XlinUploadsArePacked) {
    const fs::path northbound = installation.root / "northbound", folder = uploads / "xlin/181223_1100";
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'BASE_DIR_XLIN', '" + northbound.string() +
                     "')");
    dlm::CBulkFileReqCountForXLIN sessions;
    dlm::CXLINCompressor compressor;
    // Declared after the compressor and the sessions, because it keeps references to both and has
    // to be destroyed before them.
    dlm::CXLINBulkFileScanner scanner(compressor, sessions);
    scanner.setFtpPath(ftp);
    scanner.addRequest(
        {.strTaskName = "D7_G15_I2", .strTime = "181223_1100", .strArchiveTag = "N1", .oDateTime = now + 1h});
    scanner.addRequest(
        {.strTaskName = "D7_G15_I3", .strTime = "181223_1100", .strArchiveTag = "N1", .oDateTime = now + 1h});
    // Two of three parts for I2, in any order. The others must not be taken for them: I21 only
    // starts like I2, the next has numbers of two digits, and the last has too few fields.
    for (const char* name : {"D7_G15_I2_123_1_2_3.zip", "D7_G15_I2_123_1_1_3.zip", "D7_G15_I21_123_1_1_1.zip",
                             "D7_G15_I3_1_10_12.zip", "D7_G15.zip"})
        write(folder / name);
    // The pause gives the compressor's threads time to create the folder, in case an upload was
    // passed on too early.
    const auto scan = [&](CDateTime time) {
        scanner.scanBulkFileDir(time);
        std::this_thread::sleep_for(50ms);
        return fs::exists(northbound);
    };
    // The first scan returns false, so the second one runs too. Two are needed, because an upload
    // is never accepted in the first scan that finds it complete.
    EXPECT_FALSE(scan(now) || scan(now)) << "a part is missing";
    const fs::path last = write(folder / "D7_G15_I2_123_1_3_3.zip");
    EXPECT_FALSE(scan(now));
    std::ofstream(last, std::ios::app) << "more";
    EXPECT_FALSE(scan(now)) << "it grows";
    scanner.scanBulkFileDir(now);
    eventually([&] { return !fs::exists(last); });
    EXPECT_THAT(inArchive(northbound / "ZQK_T4100DWV_N1_181223_1100.tar"),
                ElementsAre("D7_G15_I2_123_1_1_3.zip", "D7_G15_I2_123_1_2_3.zip", "D7_G15_I2_123_1_3_3.zip"));
    EXPECT_EQ(namesIn(folder).size(), 3u);

    // Two hours later is past the deadline of one hour, so a matching part that arrives afterwards
    // is no longer packed, even after two scans.
    scanner.scanBulkFileDir(now + 2h); // the other upload is discarded
    for (const char* part : {"D7_G15_I3_5_1_1_1.zip"}) write(folder / part);
    scanner.scanBulkFileDir(now);
    scanner.scanBulkFileDir(now);
    std::this_thread::sleep_for(50ms);
    EXPECT_EQ(namesIn(northbound).size(), 1u);

    write(northbound / "ZQK_T4100DWV_N1_151223_1200.tar");
    write(northbound / "ZQK_T4100DWV_A_B_151223_1200.tar");
    write(northbound / "a_folder_of_151223_1200/file");
    dlm::CXLINTarDeleter::handle_timeout(now);
    // Left are the new archive, the one with an additional field before its date, and the folder.
    EXPECT_EQ(namesIn(northbound).size(), 3u);
    fs::create_directories(uploads / "xlin/151223_1200/below");
    dlm::CXLINOldDirDeleter directories;
    directories.handle_timeout(now);
    // Nothing is deleted before the path is set.
    EXPECT_EQ(namesIn(uploads / "xlin").size(), 2u);
    directories.setFtpPath(ftp);
    directories.handle_timeout(now);
    EXPECT_THAT(namesIn(uploads / "xlin"), ElementsAre("181223_1100"));
}
