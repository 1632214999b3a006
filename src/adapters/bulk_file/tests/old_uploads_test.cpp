// The deletion of old uploads.
#include "adapters/bulk_file/old_uploads.h"
#include "adapters/bulk_file/testing/old_files.h"
#include "pm_common/settings.h"

#include <thread>

TEST(OldFilesTimes, AreFourPerDay) {
    // Passes are at 5, 11, 17 and 23 o'clock. At 11:30 the next is 5.5 hours away, or 19800
    // seconds, and from 23:01 it is at 5:00 on the next day. The 7 seconds are ignored: 10:59:07
    // gives 60, not 53.
    for (const auto& [hour, minute, expected] :
         {std::tuple{0, 0, 5 * 3600}, {5, 0, 6 * 3600}, {10, 59, 60}, {11, 30, 19800}, {22, 0, 3600}, {23, 1, 21540}})
        EXPECT_EQ(bulk_file::secondsToNextPass(CDateTime(2023, 12, 18, hour, minute, 7)), expected)
            << hour << ':' << minute;
}

TEST_F(OldFiles, ArePacked) {
    installation.run("INSERT INTO PMS_CONFIG VALUES ('PM', 'NB_NUMBER_OF_OLD_DEVICE_ZIP_FILE_TO_KEEP', '3')");
    bulk_file::CDevcieOldFileDeleter mover;
    write(uploads / "early", now - 9h);
    mover.handle_timeout(now);
    EXPECT_THAT(namesIn(ftp), ElementsAre("bulk_statistics")) << "the account's folder isn't set";

    // The limit is eight hours: one second more is old, while the file named new, at exactly
    // eight, is kept.
    write(uploads / "old 1", now - 8h - 1s);
    // Only the exact names PASS and FAIL are kept at this age, so PASSED goes. The name with a
    // semicolon stays where it is.
    write(uploads / "PASSED", now - 9h);
    write(uploads / "no;name", now - 9h);
    for (const char* kept : {"PASS", "FAIL"}) write(uploads / kept, now - 9h);
    write(uploads / "new", now - 8h);
    write(uploads / "folder/old", now - 9h);
    write(uploads / "active/new");
    // Set last, because creating a file in a folder changes the folder's time. Although active
    // looks old too, the new file in it keeps it in place.
    for (const char* folder : {"folder", "active"}) touch(uploads / folder, now - 9h);
    ASSERT_EQ(::mkfifo((uploads / "pipe").c_str(), 0600), 0);
    touch(uploads / "pipe", now);
    write(uploads / "from the future", now + 24h * 30); // the clock was set back
    const fs::path outside = write(installation.root / "outside/file", now - 9h);
    fs::create_directory_symlink(outside.parent_path(), uploads / "link");
    // The link itself is old and gets packed as a link. The file behind it must stay.
    touch(uploads / "link", now - 9h);
    // With the new archive and a limit of three, only 1 and 2 remain of these four.
    for (int i = 1; i < 5; ++i) write(archives / std::to_string(i), now - 24h * i);

    mover.setFtpDirInfo(ftp, "nobody");
    mover.handle_timeout(now);
    EXPECT_THAT(namesIn(uploads), UnorderedElementsAre("PASS", "FAIL", "new", "active", "pipe", "no;name"));
    const std::string archive = "bulkbackup_18122023_1100.tar.gz";
    EXPECT_THAT(namesIn(archives), UnorderedElementsAre("1", "2", archive));
    EXPECT_THAT(inArchive(archives / archive),
                UnorderedElementsAre("early", "old 1", "PASSED", "from the future", "folder/", "folder/old", "link"));
    EXPECT_TRUE(fs::exists(outside));

    write(uploads / "later", now - 9h);
    mover.handle_timeout(now); // within the same hour
    // The new file joins the seven entries that the archive already has.
    EXPECT_EQ(inArchive(archives / archive).size(), 8u);
    // The file named new is 14 hours old by then and goes too, while active/new and the pipe are
    // six hours old and stay.
    mover.handle_timeout(now + 6h);
    EXPECT_THAT(namesIn(archives), UnorderedElementsAre("1", archive, "bulkbackup_18122023_1700.tar.gz"));
    EXPECT_THAT(namesIn(uploads), UnorderedElementsAre("PASS", "FAIL", "active", "pipe", "no;name"));

    const fs::path elsewhere = installation.root / "elsewhere";
    // The same object uses the new folder in its next pass.
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "BASE_DIR_DLM_BULK_TBD", elsewhere, "PUBLIC");
    mover.handle_timeout(now + 12h);
    EXPECT_EQ(inArchive(elsewhere / "bulk_tbd/bulkbackup_18122023_2300.tar.gz").size(), 3u)
        << "active, its file, and the pipe";
}

// The account can put links in place of our folders.
TEST_F(OldFiles, AreNotMovedThroughLinks) {
    bulk_file::CDevcieOldFileDeleter mover;
    mover.setFtpDirInfo(ftp, "nobody");
    const fs::path outside = write(installation.root / "outside/file", now - 9h);
    write(uploads / "old", now - 9h);
    // Files moved through this link would end up outside, so the pass must leave them in the
    // uploads.
    fs::create_directory_symlink(outside.parent_path(), archives);
    mover.handle_timeout(now);
    EXPECT_THAT(namesIn(outside.parent_path()), ElementsAre("file"));
    EXPECT_TRUE(fs::exists(uploads / "old"));

    fs::remove(archives);
    fs::create_directories(archives);
    const fs::path archive = archives / "bulkbackup_18122023_1100.tar.gz";
    // Links wait at the archive's name and at that of its .part file. Writing through one would
    // change the size of the outside file, which is a single byte.
    fs::create_symlink(outside, archive);
    fs::create_symlink(outside, archive.string() + ".part");
    mover.handle_timeout(now);
    EXPECT_EQ(fs::file_size(outside), 1u);
    EXPECT_THAT(inArchive(archive), ElementsAre("old"));

    // An uploaded link moves into the folder in which the archive is made.
    write(uploads / "old", now - 9h);
    // The name is that of the .part file of the next pass, so the moved link must not be written
    // through, nor end up in the archive.
    const fs::path link = uploads / "bulkbackup_18122023_1700.tar.gz.part";
    fs::create_symlink(outside, link);
    touch(link, now - 9h);
    mover.handle_timeout(now + 6h);
    EXPECT_EQ(fs::file_size(outside), 1u);
    EXPECT_THAT(inArchive(archives / "bulkbackup_18122023_1700.tar.gz"), ElementsAre("old"));

    fs::remove_all(uploads);
    // The file behind this link is nine hours old and would be taken for an old upload if the link
    // were followed.
    fs::create_directory_symlink(outside.parent_path(), uploads);
    mover.handle_timeout(now);
    EXPECT_TRUE(fs::exists(outside));
}

// With thousands of nested folders, the names of all parent folders would use up memory and disk space. A sparse file
// would be packed at its apparent size.
TEST_F(OldFiles, UseLittleMemoryAndDiskSpace) {
    bulk_file::CDevcieOldFileDeleter mover;
    mover.setFtpDirInfo(ftp, "nobody");
    write(uploads / "a/b/old", now - 9h);
    // A path of 3000 nested folders is longer than the system accepts, so each one is made
    // relative to its open parent.
    for (int dir = ::open((uploads / "a").c_str(), O_RDONLY), i = 0; i < 3000; ++i) {
        ASSERT_EQ(::mkdirat(dir, "n", 0777), 0);
        const int next = ::openat(dir, "n", O_RDONLY);
        ::close(std::exchange(dir, next));
    }
    // The file is 4 TiB in size with hardly a block on disk. Resizing sets its time from the real
    // clock, which is far after now, so it goes like the file from the future above.
    fs::resize_file(write(uploads / "a/hollow"), std::uintmax_t{1} << 42);
    mover.handle_timeout(now);
    EXPECT_TRUE(namesIn(uploads).empty());
    const auto packed = inArchive(archives / "bulkbackup_18122023_1100.tar.gz");
    EXPECT_THAT(packed, Contains("a/b/old"));
    EXPECT_THAT(packed, Not(Contains("a/hollow")));
    EXPECT_LT(packed.size(), 100u);
}

// It may also do so during a pass, when files are moved and packed.
TEST_F(OldFiles, AreNotMovedThroughLinksThatReplaceFolders) {
    const fs::path ours = installation.root / "ours";
    const std::string backup = "bulkbackup_18122023_1100";
    bulk_file::CDevcieOldFileDeleter mover;
    mover.setFtpDirInfo(ftp, "nobody");
    for (const fs::path& exchanged : {archives / backup, archives, uploads}) {
        fs::remove_all(ours);
        // Both sides have the same names, so a move or deletion through the link would hit our
        // files.
        for (int i = 0; i < 300; ++i) {
            write(ours / std::to_string(i), now, "ours");
            write(uploads / std::to_string(i), now - 9h);
        }
        std::jthread account([&](const std::stop_token& stop) {
            std::error_code error;
            // Spins until a file has arrived in the folder of the pass, so that the exchange
            // happens while files are being moved. A folder that doesn't exist yet gives an end
            // iterator, like an empty one. The stop request ends the wait if that moment was
            // missed.
            while (!stop.stop_requested() &&
                   fs::directory_iterator(archives / backup, error) == fs::directory_iterator()) {
            }
            fs::rename(exchanged, exchanged.string() + ".old", error);
            fs::create_directory_symlink(ours, exchanged, error);
        });
        mover.handle_timeout(now);
        // Stops and joins the thread, so that nothing changes while the files are counted.
        account = {};
        std::uintmax_t left = 0;
        for (const auto& file : fs::directory_iterator(ours)) left += fs::file_size(file);
        // A file that was lost, or overwritten by an upload of one byte, would lower the sum of
        // 300 times four.
        EXPECT_EQ(left, 300 * 4u) << exchanged;
        fs::remove_all(ftp);
    }
}
