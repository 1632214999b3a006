/*
 * Checks the helpers for paths, directories and archives on real files, with the system's own
 * tools reading the archives back. Every test works in `dir`, a directory below the root of the
 * installation, because the helpers refuse paths that lead out of the root. The tests run as
 * sequences: archives and files made by one step are the input of later ones, so steps can't be
 * reordered freely.
 */
#include "pm_common/files.h"

#include "installation.h"
#include "pm_common/testing/nbi_installation.h"

#include <gmock/gmock.h>

#include <sys/stat.h>

using namespace CPMSCommonFunctions;
namespace fs = std::filesystem;

namespace {

class Files : public testing::Test {
protected:
    Files() { fs::create_directories(dir); }

    // Returns what the command prints, or "failed" if its exit status isn't 0. In a pipeline the
    // shell reports the status of the last command, so a failing tar before `sort` shows up as
    // missing text instead.
    static std::string output(const std::string& command) {
        std::string text;
        FILE* pipe = ::popen(command.c_str(), "r");
        // An int, because a char couldn't tell EOF from a byte of the file.
        for (int c; (c = std::fgetc(pipe)) != EOF;) text += static_cast<char>(c);
        return ::pclose(pipe) == 0 ? text : "failed";
    }

    const PmInstallation installation;
    // Members are initialized in the order of their declaration, so the installation must stay
    // above the paths derived from it.
    const fs::path dir = installation.root / "files";
    // Begins with the same characters as the root but is a directory beside it. A plain comparison
    // of prefixes would accept it.
    const std::string outside = installation.root.string() + "-outside";
};

} // namespace

TEST_F(Files, PathsFromOutside) {
    std::list<std::string> prefixes;
    GetWhiteListForPathChecked(prefixes);
    fs::create_directories(outside);
    fs::create_symlink(outside, dir / "link");
    const std::string root = installation.root;
    const struct {
        std::string path;
        bool allowed;
    } cases[] = {
        {root, true},          {root + "/", true},     {dir / "new" / "file", true},
        {"pms/data/7", true}, // in the file service
        {"", false},           {"../etc", false},      {dir / ".." / "x", false},
        {outside, false}, // it only begins like the root
        {"/", false},          {"/etc/passwd", false}, {dir / "link" / "x", false},
        {dir / "link", false}, {dir / "a;rm", false},  {dir / "a\nb", false},
    };
    for (const auto& c : cases) EXPECT_EQ(checkForbiddenchrsProcessForPath(c.path, prefixes), c.allowed) << c.path;
    // Without prefixes nothing is allowed, and the prefix "/" doesn't open the whole file system.
    EXPECT_FALSE(checkForbiddenchrsProcessForPath(dir, {}));
    EXPECT_FALSE(checkForbiddenchrsProcessForPath("/etc", {"/"}));
    EXPECT_EQ(forbiddenChrsForSystemCmd("a|b\"c", "|\""), "abc");

    // Deleting a link doesn't delete its target, neither directly nor with the link's directory.
    write(outside + "/kept", "x");
    // The path leads through the link to a file outside, so it is refused. The link itself may be
    // removed in the next step.
    EXPECT_EQ(removePath(dir / "link" / "kept"), -1);
    EXPECT_EQ(removePath(dir / "link"), 0);
    fs::create_directory_symlink(outside, dir / "link");
    EXPECT_EQ(removePath(dir), 0);
    EXPECT_FALSE(fs::exists(dir));
    EXPECT_TRUE(fs::exists(outside + "/kept"));
    // Removing something that doesn't exist counts as success.
    EXPECT_EQ(removePath(dir), 0);
    // Lies beside the root, so the test has to remove it itself.
    fs::remove_all(outside);
}

TEST_F(Files, Directories) {
    // Creates the missing parent "b" too and accepts the slash at the end.
    EXPECT_EQ(createDir(dir / "b" / "c/"), 0);
    EXPECT_EQ(createDirRec(dir / "a"), 0);
    write(dir / "file", "x");
    fs::create_directory_symlink(dir / "a", dir / "link");
    std::list<std::string> names;
    EXPECT_EQ(getDirectoryList(dir, names), 0);
    // Neither the file nor the link is listed, although the link leads to a directory.
    EXPECT_THAT(names, testing::ElementsAre("a", "b"));
    EXPECT_NE(getDirectoryList(dir / "missing", names), 0);
    EXPECT_NE(createDir(dir / "file"), 0);
    EXPECT_TRUE(isFileExistsByDir(dir, "a"));
    EXPECT_FALSE(isDirectoryExists(dir / "file"));

    EXPECT_EQ(movePath(dir / "file", dir / "a"), 0); // the directory exists, so the file is moved into it
    EXPECT_EQ(read(dir / "a" / "file"), "x");
    EXPECT_EQ(movePath(dir / "missing", dir / "a"), -1);
    // The source exists since the move above, so it is the target outside the root that makes this
    // fail.
    EXPECT_EQ(movePath(dir / "a" / "file", "/tmp/elsewhere"), -1);

    std::string address;
    getLocalIPAddress("127.0.0.5", address);
    EXPECT_EQ(address, "127.0.0.1");
    getLocalIPAddress("no address", address);
    // An invalid address clears the result of the previous call.
    EXPECT_EQ(address, "");
}

TEST_F(Files, Archives) {
    const fs::path data = dir / "data", tar = dir / "day.tar";
    write(data / "a.csv", "first");
    write(data / "sub/b.csv", "second");
    write(data / "c.txt", "third");
    // The pattern applies to the names directly in the directory, so sub/b.csv isn't packed.
    EXPECT_EQ(runCommand(1, data, tar, "*.csv"), 0);
    EXPECT_EQ(output("tar tf " + tar.string()), "a.csv\n");

    write(data / "a.csv", "changed");
    EXPECT_EQ(runCommand(2, data, tar, "*"), 0); // entries with the same name are replaced
    EXPECT_EQ(output("tar tf " + tar.string() + " | sort"), "a.csv\nc.txt\nsub/\nsub/b.csv\n");
    EXPECT_EQ(output("tar xOf " + tar.string() + " a.csv"), "changed");
    // A pattern without any match is an error.
    EXPECT_EQ(runCommand(2, data, tar, "*.none"), -1);

    // Compresses the archive to a file with ".gz" appended and removes the original.
    EXPECT_EQ(runCommand(5, tar, "", ""), 0);
    EXPECT_FALSE(fs::exists(tar));
    EXPECT_EQ(output("tar xzOf " + tar.string() + ".gz sub/b.csv"), "second");
    write(tar, "again");
    EXPECT_EQ(runCommand(5, tar, "", ""), -1); // the compressed file already exists
    EXPECT_EQ(read(tar), "again");

    std::string zip;
    write(data / "d.csv.1.part", "unfinished");
    // The archive is written into the directory that it packs. The second run must not pack the
    // first archive, so data.zip is missing from the list below, as is the unfinished file.
    for (int i = 0; i < 2; ++i) EXPECT_EQ(zipFile(data, zip), 0);
    EXPECT_EQ(zip, data / "data.zip");
    // The first line of the list is a header, which awk skips.
    EXPECT_EQ(output("python3 -m zipfile -l " + zip + " | awk 'NR>1{print $1}' | sort"),
              "a.csv\nc.txt\nsub/\nsub/b.csv\n");
    // Lists `dir` without its subdirectories, so the .part file written to `data` above doesn't
    // count.
    EXPECT_THAT(output("ls -A " + dir.string()), testing::Not(testing::HasSubstr(".part")));

    const fs::path tgz = dir / "hour.tar.gz";
    // Entries are stored without their directories: sub/b.csv becomes b.csv.
    EXPECT_EQ(addToTarGz(tgz, {data / "a.csv", data / "sub/b.csv"}), 0);
    write(data / "a.csv", "newest");
    EXPECT_EQ(addToTarGz(tgz, {data / "a.csv", data / "c.txt"}), 0); // the other entries are kept
    EXPECT_EQ(output("tar tzf " + tgz.string() + " | sort"), "a.csv\nb.csv\nc.txt\n");
    EXPECT_EQ(output("tar xzOf " + tgz.string() + " a.csv"), "newest");
    // A missing file fails the call, and the archive keeps its previous entries.
    EXPECT_EQ(addToTarGz(tgz, {data / "missing.csv"}), -1);
    EXPECT_EQ(output("tar xzOf " + tgz.string() + " c.txt"), "third");

    EXPECT_EQ(runCommand(3, data, data, ""), 0);
    EXPECT_FALSE(fs::exists(data));
    EXPECT_EQ(runCommand(1, "/etc", tar, "passwd"), -1);
}

TEST_F(Files, UncompressedSize) {
    write(dir / "big.csv", std::string(1'000'000, '0'));
    ASSERT_EQ(runCommand(1, dir, dir / "big.tar", "big.csv"), 0);
    ASSERT_EQ(runCommand(5, dir / "big.tar", "", ""), 0);
    const std::string path = dir / "big.tar.gz";
    EXPECT_LT(fs::file_size(path), 10'000u);
    // The content has exactly 1,000,000 bytes, and a size equal to the limit isn't over it. The
    // tar file itself is larger because of its headers and padding, so these don't count.
    EXPECT_TRUE(isOverUncompressFileSize(path, 999'999));
    EXPECT_FALSE(isOverUncompressFileSize(path, 1'000'000));
    EXPECT_FALSE(isOverUncompressFileSize(dir / "missing", 0));
    // Cuts the compressed data off in the middle. The limit is far above the real size, so the
    // result stays false.
    fs::resize_file(path, 500);
    EXPECT_FALSE(isOverUncompressFileSize(path, 10'000'000));
}
