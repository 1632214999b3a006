// What becomes of files that nobody wants any longer.
#include "adapters/dlm/old_files.h"
#include "adapters/dlm/xlin.h"
#include "dbgate/testing/installation.h"
#include "pm_common/settings.h"

#include <gmock/gmock.h>

#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sys/stat.h>
#include <thread>

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using refl::CDateTime;
using testing::ElementsAre;
using testing::UnorderedElementsAre;

namespace {

const CDateTime now(2023, 12, 18, 11, 37);

class OldFiles : public testing::Test {
protected:
    fs::path write(const fs::path& path, CDateTime changed = now, const std::string& text = "x") const {
        fs::create_directories(path.parent_path());
        std::ofstream(path) << text;
        touch(path, changed);
        return path;
    }
    static void touch(const fs::path& path, CDateTime changed) {
        const timespec times[] = {{changed.secs(), 0}, {changed.secs(), 0}};
        EXPECT_EQ(::utimensat(AT_FDCWD, path.c_str(), times, AT_SYMLINK_NOFOLLOW), 0);
    }
    static std::vector<std::string> namesIn(const fs::path& directory) {
        std::vector<std::string> names;
        if (fs::exists(directory))
            for (const auto& entry : fs::directory_iterator(directory)) names.push_back(entry.path().filename());
        return names;
    }
    static std::vector<std::string> inArchive(const fs::path& archive) {
        std::vector<std::string> names;
        FILE* pipe = ::popen(("tar -tf " + archive.string()).c_str(), "r");
        char line[256];
        while (std::fgets(line, sizeof line, pipe)) names.emplace_back(line, std::strlen(line) - 1);
        EXPECT_EQ(::pclose(pipe), 0);
        return names;
    }

    const TestInstallation installation;
    const fs::path ftp = installation.root / "ftp", uploads = ftp / "bulk_statistics", archives = ftp / "bulk_tbd";
};

} // namespace

TEST(OldFilesTimes, ArePassesADay) {
    for (const auto& [hour, minute, expected] :
         {std::tuple{0, 0, 5 * 3600}, {5, 0, 6 * 3600}, {10, 59, 60}, {11, 30, 19800}, {22, 0, 3600}, {23, 1, 21540}})
        EXPECT_EQ(dlm::secondsToNextPass(CDateTime(2023, 12, 18, hour, minute, 7)), expected) << hour << ':' << minute;
}

TEST_F(OldFiles, BecomeAnArchive) {
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'NB_NUMBER_OF_OLD_DEVICE_ZIP_FILE_TO_KEEP', '3')");
    dlm::CDevcieOldFileDeleter mover;
    write(uploads / "early", now - 9h);
    mover.handle_timeout(now);
    EXPECT_THAT(namesIn(ftp), ElementsAre("bulk_statistics")) << "nobody has told where the account is";

    write(uploads / "old 1", now - 8h - 1s);
    write(uploads / "PASSED", now - 9h);
    write(uploads / "no;name", now - 9h);
    for (const char* kept : {"PASS", "FAIL"}) write(uploads / kept, now - 9h);
    write(uploads / "new", now - 8h);
    write(uploads / "folder/old", now - 9h);
    write(uploads / "active/new");
    for (const char* folder : {"folder", "active"}) touch(uploads / folder, now - 9h);
    ASSERT_EQ(::mkfifo((uploads / "pipe").c_str(), 0600), 0);
    const fs::path outside = write(installation.root / "outside/file", now - 9h);
    fs::create_directory_symlink(outside.parent_path(), uploads / "link");
    touch(uploads / "link", now - 9h);
    for (int i = 1; i < 5; ++i) write(archives / std::to_string(i), now - 24h * i);

    mover.setFtpDirInfo(ftp, "nobody");
    mover.handle_timeout(now);
    EXPECT_THAT(namesIn(uploads), UnorderedElementsAre("PASS", "FAIL", "new", "active", "pipe", "no;name"));
    const std::string archive = "bulkbackup_18122023_1100.tar.gz";
    EXPECT_THAT(namesIn(archives), UnorderedElementsAre("1", "2", archive));
    EXPECT_THAT(inArchive(archives / archive),
                UnorderedElementsAre("early", "old 1", "PASSED", "folder/", "folder/old", "link"));
    EXPECT_TRUE(fs::exists(outside));

    write(uploads / "later", now - 9h);
    mover.handle_timeout(now); // within the same hour
    EXPECT_EQ(inArchive(archives / archive).size(), 7u);
    mover.handle_timeout(now + 6h);
    EXPECT_THAT(namesIn(archives), UnorderedElementsAre("1", archive, "bulkbackup_18122023_1700.tar.gz"));
    EXPECT_THAT(namesIn(uploads), UnorderedElementsAre("PASS", "FAIL", "active", "pipe", "no;name"));

    const fs::path elsewhere = installation.root / "elsewhere";
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "BASE_DIR_DLM_BULK_TBD", elsewhere, "PUBLIC");
    mover.handle_timeout(now + 12h);
    EXPECT_EQ(inArchive(elsewhere / "bulk_tbd/bulkbackup_18122023_2300.tar.gz").size(), 2u) << "active and its file";
}

// The account can put links in place of our folders.
TEST_F(OldFiles, StayInTheirFolders) {
    dlm::CDevcieOldFileDeleter mover;
    mover.setFtpDirInfo(ftp, "nobody");
    const fs::path outside = write(installation.root / "outside/file", now - 9h);
    write(uploads / "old", now - 9h);
    fs::create_directory_symlink(outside.parent_path(), archives);
    mover.handle_timeout(now);
    EXPECT_THAT(namesIn(outside.parent_path()), ElementsAre("file"));
    EXPECT_TRUE(fs::exists(uploads / "old"));

    fs::remove(archives);
    fs::create_directories(archives);
    const fs::path archive = archives / "bulkbackup_18122023_1100.tar.gz";
    fs::create_symlink(outside, archive);
    fs::create_symlink(outside, archive.string() + ".part");
    mover.handle_timeout(now);
    EXPECT_EQ(fs::file_size(outside), 1u);
    EXPECT_THAT(inArchive(archive), ElementsAre("old"));

    // An uploaded link moves into the folder in which the archive is made.
    write(uploads / "old", now - 9h);
    const fs::path link = uploads / "bulkbackup_18122023_1700.tar.gz.part";
    fs::create_symlink(outside, link);
    touch(link, now - 9h);
    mover.handle_timeout(now + 6h);
    EXPECT_EQ(fs::file_size(outside), 1u);
    EXPECT_THAT(inArchive(archives / "bulkbackup_18122023_1700.tar.gz"), ElementsAre("old"));

    fs::remove_all(uploads);
    fs::create_directory_symlink(outside.parent_path(), uploads);
    mover.handle_timeout(now);
    EXPECT_TRUE(fs::exists(outside));
}

TEST_F(OldFiles, GoOnRequest) {
    const fs::path file = write(ftp / "1"), other = write(ftp / "2");
    dlm::CDeviceFileDeleter deleter(3);
    deleter.addFileToDelete(ftp / "missing");
    deleter.addFileToRename(ftp / "missing", ftp / "4");
    deleter.addFileToDelete(file);
    deleter.addFileToRename(other, ftp / "3");
    for (int i = 0; i < 500 && (fs::exists(file) || !fs::exists(ftp / "3")); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_THAT(namesIn(ftp), ElementsAre("3"));
}

TEST_F(OldFiles, XlinUploadsArePacked) {
    const fs::path northbound = installation.root / "northbound", folder = uploads / "xlin/181223_1100";
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM_COLLECT_CORE', 'BASE_DIR_XLIN', '" + northbound.string() +
                     "')");
    dlm::CBulkFileReqCountForXLIN sessions;
    dlm::CXLINCompressor compressor;
    dlm::CXLINBulkFileScanner scanner(compressor, sessions);
    scanner.setFtpPath(ftp);
    scanner.addRequest(
        {.strTaskName = "D7_G15_I2", .strTime = "181223_1100", .strArchiveTag = "N1", .oDateTime = now + 1h});
    scanner.addRequest(
        {.strTaskName = "D7_G15_I3", .strTime = "181223_1100", .strArchiveTag = "N1", .oDateTime = now + 1h});
    for (const char* name : {"D7_G15_I2_123_1_2_3.zip", "D7_G15_I2_123_1_1_3.zip", "D7_G15_I21_123_1_1_1.zip",
                             "D7_G15_I3_1_10_12.zip", "D7_G15.zip"})
        write(folder / name);
    const auto scan = [&](CDateTime time) {
        scanner.scanBulkFileDir(time);
        std::this_thread::sleep_for(50ms);
        return fs::exists(northbound);
    };
    EXPECT_FALSE(scan(now) || scan(now)) << "a part is missing";
    const fs::path last = write(folder / "D7_G15_I2_123_1_3_3.zip");
    EXPECT_FALSE(scan(now));
    std::ofstream(last, std::ios::app) << "more";
    EXPECT_FALSE(scan(now)) << "it grows";
    scanner.scanBulkFileDir(now);
    for (int i = 0; i < 500 && fs::exists(last); ++i) std::this_thread::sleep_for(10ms);
    EXPECT_THAT(inArchive(northbound / "ZQK_T4100DWV_N1_181223_1100.tar"),
                ElementsAre("D7_G15_I2_123_1_1_3.zip", "D7_G15_I2_123_1_2_3.zip", "D7_G15_I2_123_1_3_3.zip"));
    EXPECT_EQ(namesIn(folder).size(), 3u);

    scanner.scanBulkFileDir(now + 2h); // the other one is given up
    for (const char* part : {"D7_G15_I3_5_1_1_1.zip"}) write(folder / part);
    scanner.scanBulkFileDir(now);
    scanner.scanBulkFileDir(now);
    std::this_thread::sleep_for(50ms);
    EXPECT_EQ(namesIn(northbound).size(), 1u);

    write(northbound / "ZQK_T4100DWV_N1_151223_1200.tar");
    write(northbound / "ZQK_T4100DWV_A_B_151223_1200.tar");
    write(northbound / "a_folder_of_151223_1200/file");
    dlm::CXLINTarDeleter::handle_timeout(now);
    EXPECT_EQ(namesIn(northbound).size(), 3u);
    fs::create_directories(uploads / "xlin/151223_1200/below");
    dlm::CXLINOldDirDeleter directories;
    directories.handle_timeout(now);
    EXPECT_EQ(namesIn(uploads / "xlin").size(), 2u);
    directories.setFtpPath(ftp);
    directories.handle_timeout(now);
    EXPECT_THAT(namesIn(uploads / "xlin"), ElementsAre("181223_1100"));
}
