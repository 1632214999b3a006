/*
 * Tests the VYK functions in a fresh installation directory: what init() creates, how paths are
 * converted, file operations, and the refusal of paths that lead out of the tree. The fixture
 * keeps environment variables from passing between tests, and its write() goes through
 * VYK::ofstream, so that class is tested along the way.
 */
#include "files/vyk.h"

#include "files/testing/file_server.h"

#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>

namespace fs = std::filesystem;

namespace {

class FileService : public testing::Test {
protected:
    FileService() { forget(); }
    ~FileService() override { forget(); }
    // VYK_ROOT selects the tree, and init() sets the other two only if they are unset, so values
    // left by one test would change the next.
    static void forget() {
        for (const char* name : {"VYK_ROOT", "_APP_SHARE_DIR", "SSL_ROOT"}) ::unsetenv(name);
    }
    void write(const std::string& path) {
        VYK::ofstream file;
        file.open(path, std::ios::out | std::ios::app);
        file << "row\n";
        file.close();
        EXPECT_TRUE(file) << path;
    }

    const TestRoot installation;
    const fs::path root = installation.path;
};

TEST_F(FileService, InitPreparesAnEmptyInstallation) {
    ::setenv("SSL_ROOT", "/elsewhere/", 1);
    ASSERT_EQ(VYK::init(), 0);
    // A second start must accept the directories and the link that already exist.
    ASSERT_EQ(VYK::init(), 0);
    EXPECT_EQ(std::getenv("_APP_SHARE_DIR"), root.string() + "/share/");
    EXPECT_STREQ(std::getenv("SSL_ROOT"), "/elsewhere/");
    EXPECT_EQ(fs::status(root / "run").permissions(), fs::perms::owner_all);
    // "ftproot" is a link to its own directory, so both paths reach the same folder.
    EXPECT_TRUE(fs::equivalent(root / "ftp/ftproot/bulk_statistics", root / "ftp/bulk_statistics"));

    fs::remove_all(root);
    EXPECT_NE(VYK::init(), 0);
}

TEST_F(FileService, ConvertsPathsInBothDirections) {
    // The first pass uses the default tree; the second names one in VYK_ROOT with a slash at the
    // end, which must not appear twice in the results.
    for (const fs::path& tree : {root / "vyk", root / "shared"}) {
        if (tree != root / "vyk") ::setenv("VYK_ROOT", (tree / "").c_str(), 1);
        std::string path;
        EXPECT_EQ(VYK::getAbsolutePath("pms/data"), tree / "pms/data");
        EXPECT_TRUE(VYK::getVYKPathByAbsPath(tree / "pms/data/a.zip", path));
        EXPECT_EQ(path, "pms/data/a.zip");
        // The parent, the tree itself, a path with "..", a sibling such as "vyk2/a" that only
        // begins with the same letters, and a relative path.
        for (const fs::path& outside : {root, tree, tree / "../pms", fs::path(tree.string() + "2/a"), fs::path("pms")})
            EXPECT_FALSE(VYK::getVYKPathByAbsPath(outside, path)) << outside;
    }
    EXPECT_EQ(VYK::getAbsolutePath("/opt/data"), "/opt/data");
}

TEST_F(FileService, HandlesFiles) {
    ASSERT_EQ(VYK::mkdir("pms/data/1"), 0);
    ASSERT_EQ(VYK::mkdir("pms/data/1"), 0);
    write("pms/data/1/b.csv");
    write("pms/data/1/a.csv");
    EXPECT_EQ(VYK::beforeOpenFile("pms/data/1/a.csv"), 0);
    EXPECT_EQ(VYK::syncToServer("pms/data/1/a.csv"), 0);
    EXPECT_EQ(VYK::rename("pms/data/1", "pms/data/2"), 0);

    std::list<std::string> names;
    EXPECT_EQ(VYK::readDir("pms/data/2", names), 0);
    EXPECT_EQ(names, (std::list<std::string>{"a.csv", "b.csv"}));
    struct stat status;
    EXPECT_EQ(VYK::stat("pms/data/2/a.csv", &status), 0);
    // The four bytes of "row\n" from write().
    EXPECT_EQ(status.st_size, 4);
    EXPECT_EQ(VYK::unlink("pms/data/2/a.csv"), 0);
    EXPECT_NE(VYK::syncToServer("pms/data/2/a.csv"), 0);
    EXPECT_EQ(VYK::mkdir("pms/data/2/b.csv"), -1) << "a file has this name";

    // If delTree() followed this link, it would delete the whole installation, including
    // "pms/data", which is checked below.
    fs::create_directory_symlink(root, root / "vyk/pms/data/2/link");
    EXPECT_EQ(VYK::delTree("pms/data/2"), 0);
    EXPECT_EQ(VYK::delTree("pms/data/2"), 0);
    EXPECT_FALSE(VYK::isDirectory("pms/data/2"));
    EXPECT_TRUE(VYK::isDirectory("pms/data")) << "a link out of the tree was followed";
    EXPECT_NE(VYK::readDir("pms/data/2", names), 0);
}

TEST_F(FileService, RejectsPathsOutsideTheTree) {
    ASSERT_EQ(VYK::init(), 0);
    write(root / "secret");
    // From the tree "vyk" this leads to the file just written, so the calls fail because the path
    // is refused and not because nothing is there.
    const std::string path = "pms/../../secret";
    struct stat status;
    VYK::ofstream file;
    file.open(path, std::ios::out);
    EXPECT_FALSE(file.is_open());
    EXPECT_EQ(VYK::getAbsolutePath(path), "");
    for (int result : {VYK::stat(path, &status), VYK::unlink(path), VYK::delTree(path), VYK::mkdir("../new"),
                       VYK::rename(path, "pms/taken"), VYK::syncToServer(path), VYK::beforeOpenFile(path)})
        EXPECT_EQ(result, -1);
    EXPECT_EQ(errno, EINVAL);
    // Elsewhere the empty path stands for the tree's root, which must not be deleted this way.
    EXPECT_EQ(VYK::delTree(""), -1);
    EXPECT_TRUE(fs::exists(root / "secret"));
}

} // namespace
