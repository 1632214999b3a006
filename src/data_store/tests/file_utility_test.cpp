/*
 * Exercises path clean-up, directory handling and the free space check on the real file system.
 * The directory test works in a tree below the installation's root and goes from creation through
 * listing to deletion, so its steps depend on their order. The disk test uses /none and /proc
 * because their results don't depend on how full the machine is.
 */
#include "common/result_codes.h"
#include "data_store/file_utility.h"
#include "dbgate/testing/installation.h"
#include "tracelog/log_capture.h"
#include <fstream>
#include <gmock/gmock.h>
#include <thread>

namespace fs = std::filesystem;
using testing::UnorderedElementsAre;

TEST(FileUtility, SimplifiesPaths) {
    // The first case shows all the rules: outer blanks go, backslashes become slashes, repeated
    // slashes shrink to one and the last slash is dropped.
    for (const auto& [given, expected] : {std::pair{" \t\\srv\\pm//data/ \n", "/srv/pm/data"},
                                          {"a\\b///c", "a/b/c"},
                                          {"///", ""},
                                          {" \t\n", ""},
                                          {"", ""}}) {
        std::string path = given;
        // An empty expected text begins with the null character, so *expected is false and BadPath
        // is due. The path is emptied in that case too.
        EXPECT_EQ(CFileUtility::makeFilePath(path), *expected ? rc::Ok : rc::BadPath) << given;
        EXPECT_EQ(path, expected) << given;
    }
}

TEST(FileUtility, CreatesListsAndDeletesDirectories) {
    const TestInstallation installation;
    const std::string root = installation.root / "tree";
    fs::create_directory(root);
    // Eight threads create the same nested path at once; a directory that another thread has just
    // made must not count as a failure.
    std::vector<std::jthread> makers;
    for (int i = 0; i < 8; ++i)
        makers.emplace_back([&] { EXPECT_EQ(CFileUtility::createDir(root + "/a/b/c"), rc::Ok); });
    // Destroying a jthread joins it, so all eight are done before the check.
    makers.clear();
    EXPECT_TRUE(fs::is_directory(root + "/a/b/c"));

    std::ofstream(root + "/file") << "x";
    // A link to a directory is listed as a folder, while a broken link appears in neither list.
    fs::create_symlink("a", root + "/link");
    fs::create_symlink("nowhere", root + "/broken");
    std::list<std::string> folders = {"before"}, files;
    EXPECT_EQ(CFileUtility::getFilesFolders(root, folders, true), 0);
    EXPECT_THAT(folders, UnorderedElementsAre("before", "a", "link"));
    EXPECT_EQ(CFileUtility::getFilesFolders(root, files, false), 0);
    EXPECT_THAT(files, UnorderedElementsAre("file"));
    // A missing directory is not an error here.
    EXPECT_EQ(CFileUtility::getFilesFolders(root + "/none", files, false), 0);

    LogCapture log;
    // A regular file blocks the path; the log must name that file, not the full path requested.
    EXPECT_EQ(CFileUtility::createDir(root + "/file/below"), rc::DirectoryFailed);
    EXPECT_TRUE(log.has("Leaving createDir :" + root + "/file"));
    for (const std::string& refused : {root + "; echo", root + "`x`", root + "/../tree", std::string("/usr")})
        EXPECT_EQ(CFileUtility::deleteDirectory(refused), rc::DirectoryFailed) << refused;
    EXPECT_EQ(CFileUtility::deleteDirectory(root), rc::Ok);
    EXPECT_FALSE(fs::exists(root));
    // Deleting what is already gone counts as success.
    EXPECT_EQ(CFileUtility::deleteDirectory(root), rc::Ok);
}

TEST(FileUtility, ReportsFullDisks) {
    std::string message;
    EXPECT_EQ(CFileUtility::checkDirSpace("/none", message), rc::DirectoryFailed);
    EXPECT_EQ(message, "CheckDirSpace():statvfs failed. the dir is /none");
    EXPECT_EQ(CFileUtility::checkDirSpace("/proc", message), rc::DiskFull); // has no blocks at all
    EXPECT_EQ(message, "CheckDirSpace():Insufficient space.The dir is /proc, free space is 0 M");
}
