/*
 * Runs each test of RemoteFiles twice, against an FTP and an SFTP server that the fixture starts.
 * The servers' home directories are local, so the tests prepare and check remote files directly on
 * disk. Besides normal transfers they provoke wrong paths, refused logins, exceeded size limits,
 * and servers that are killed or stopped in the middle of their work.
 */
#include "files/remote_files.h"

#include "files/testing/file_server.h"
#include "files/vyk.h"
#include "tracelog/log_capture.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace fs = std::filesystem;
using Names = std::vector<std::string>;

namespace {

void write(const fs::path& path, const std::string& content) { std::ofstream(path, std::ios::binary) << content; }

std::string read(const fs::path& path) {
    std::ifstream file(path, std::ios::binary);
    return {std::istreambuf_iterator<char>(file), {}};
}

// Without such a function, an SFTP server whose key isn't known yet would be refused.
bool acceptAll(const std::string&) { return true; }

// The order of the members matters: `root` must exist before `home` and `server` use it, and in
// destruction the server is stopped before `root` goes.
class Transfer : public testing::TestWithParam<std::string> {
protected:
    Transfer() : home(root / "home"), server(GetParam(), root / "state", home) { fs::create_directories(root / "run"); }

    RemoteServer account() const {
        return {GetParam() == "ftp" ? RemoteServer::Protocol::ftp : RemoteServer::Protocol::sftp, server.host,
                server.port, server.user, server.password};
    }

    TestRoot root;
    const fs::path home;
    FileServer server;
    // Where a download to "back" is kept until it is complete. In process 4711 this is
    // "back.4711.part", so processes that fetch to the same target don't share it.
    const fs::path unfinished = root / ("back." + std::to_string(::getpid()) + ".part");
};
INSTANTIATE_TEST_SUITE_P(Servers, Transfer, testing::Values("ftp", "sftp"),
                         [](const auto& kind) { return kind.param; });

TEST_P(Transfer, UploadsAndDownloads) {
    std::string bytes(300'000, '\0');
    // Gives all byte values, including those that a text transfer would change: i = 9 gives 81 >>
    // 3 = 10, a line feed.
    for (size_t i = 0; i < bytes.size(); ++i) bytes[i] = static_cast<char>(i * i >> 3);
    write(root / "bytes", bytes);
    write(root / "empty", "");
    fs::create_directories(home / "in" / "sub");
    fs::create_directories(home / "void");

    RemoteFiles files(account(), acceptAll);
    ASSERT_EQ(files.connect(), remoteDone);
    // Most of these characters have a meaning in URLs or need escaping there: unescaped,
    // "100%25.txt" would name "100%.txt". The names are in sorted order because they are compared
    // with the result of list() below.
    const Names names = {"100%25.txt", "a b.dat", "c#d;type=a", "e?f", "größe", "plain"};
    for (const std::string& name : names) {
        EXPECT_EQ(files.put(root / "bytes", "in/" + name), remoteDone) << name;
        EXPECT_EQ(files.get((home / "in" / name).string(), root / "back"), remoteDone) << name;
        EXPECT_TRUE(read(root / "back") == bytes) << name;
        EXPECT_EQ(files.get("in/" + name, root / "back"), remoteDone) << "an existing file is replaced: " << name;
    }
    // An empty file replaces a long one, so no old bytes may remain on either side.
    EXPECT_EQ(files.put(root / "empty", "in/plain"), remoteDone);
    EXPECT_EQ(files.get("in/plain", root / "back"), remoteDone);
    EXPECT_EQ(fs::file_size(root / "back"), 0);

    Names all = names, found;
    // "sub" sorts after "plain", so the list stays sorted.
    all.push_back("sub");
    for (const std::string& directory : {std::string("in"), std::string("in/"), (home / "in").string()}) {
        EXPECT_EQ(files.list(directory, found), remoteDone) << directory;
        EXPECT_EQ(found, all) << directory;
    }
    // `found` still holds the names from the last call, which an empty directory must clear.
    EXPECT_EQ(files.list("void", found), remoteDone);
    EXPECT_EQ(found, Names{});
    // The empty path is the login directory.
    EXPECT_EQ(files.list("", found), remoteDone);
    EXPECT_EQ(found, (Names{"in", "void"}));
}

TEST_P(Transfer, DevicesCanUploadToTheirFolders) {
    ASSERT_EQ(VYK::init(), 0);
    // A second server whose login directory is the one that init() has prepared. Its link
    // "ftproot" leads back to the login directory, so "ftproot/Bulk_Stat/KSL/a" arrives as
    // "Bulk_Stat/KSL/a".
    const FileServer uploads(GetParam(), root / "uploads", root / "ftp");
    RemoteServer device = account();
    device.port = uploads.port;
    write(root / "stat", "1");
    for (const auto& [told, found] : {std::pair("ftproot/Bulk_Stat/KSL/a", "Bulk_Stat/KSL/a"),
                                      {"ftproot/bulk_statistics/b", "bulk_statistics/b"},
                                      {"bulk_statistics/c", "bulk_statistics/c"}}) {
        EXPECT_EQ(RemoteFiles(device, acceptAll).put(root / "stat", told), remoteDone) << told;
        EXPECT_TRUE(fs::is_regular_file(root / "ftp" / found)) << told;
    }
}

TEST_P(Transfer, WorksAfterEachFailure) {
    write(home / "file", "content");
    // The subdirectory keeps "directory" from being empty, so it can't simply be removed to make
    // way for a file.
    fs::create_directories(root / "directory/full");
    RemoteFiles files(account(), acceptAll);
    Names names;
    const std::pair<const char*, std::function<int()>> failures[] = {
        {"list a missing directory", [&] { return files.list("none", names); }},
        {"list a file", [&] { return files.list("file", names); }},
        {"get a missing file", [&] { return files.get("none", root / "back"); }},
        {"get a directory", [&] { return files.get("", root / "back"); }},
        {"get onto a directory", [&] { return files.get("file", root / "directory"); }},
        {"get into a missing directory", [&] { return files.get("file", root / "none/back"); }},
        {"put a missing file", [&] { return files.put(root / "none", "new"); }},
        {"put into a missing directory", [&] { return files.put(home / "file", "none/new"); }},
        {"put below a file", [&] { return files.put(home / "file", "file/new"); }},
    };
    for (const auto& [what, call] : failures) {
        EXPECT_EQ(call(), remoteFailed) << what;
        EXPECT_FALSE(files.error().empty()) << what;
        EXPECT_FALSE(fs::exists(root / "back")) << what;
        EXPECT_EQ(files.get("file", root / "good"), remoteDone) << "after: " << what;
        fs::remove(root / "good");
    }
    // Closing twice is allowed, and the next get() connects again by itself.
    files.close();
    files.close();
    EXPECT_EQ(files.get("file", root / "good"), remoteDone);
    for (const auto& entry : fs::recursive_directory_iterator(root.path)) EXPECT_NE(entry.path().extension(), ".part");
}

TEST_P(Transfer, FilesThatAreTooLargeAreNotFetched) {
    write(home / "full", std::string(100'000, 'x'));
    // One byte above the limit set below, while "full" has exactly the permitted size.
    write(home / "endless", std::string(100'001, 'x'));
    RemoteServer device = account();
    device.mostFetched = 100'000;
    RemoteFiles files(device, acceptAll);
    EXPECT_EQ(files.get("endless", root / "back"), remoteFailed);
    EXPECT_EQ(files.error(), "endless is too large");
    EXPECT_FALSE(fs::exists(root / "back") || fs::exists(unfinished));
    // This needs the whole limit, so the refused file must not have used up any of it.
    EXPECT_EQ(files.get("full", root / "back"), remoteDone);
    EXPECT_EQ(files.get("full", root / "again"), remoteFailed) << "the limit applies to all files together";
    // A new connection starts counting from zero.
    files.close();
    EXPECT_EQ(files.get("full", root / "again"), remoteDone);
}

TEST_P(Transfer, RejectedLoginAndClosedPort) {
    LogCapture log;
    RemoteServer wrong = account();
    wrong.password = "not the password";
    EXPECT_EQ(RemoteFiles(wrong, acceptAll).connect(), remoteLoginRefused);

    // Nothing is expected to listen on port 1. This must give the general failure, not a refused
    // login.
    wrong.port = 1;
    EXPECT_EQ(RemoteFiles(wrong, acceptAll).connect(), remoteFailed);
    // The wrong password contains this word, so a log message with the password would be found.
    EXPECT_FALSE(log.has("password"));
    EXPECT_TRUE(log.has(server.host));
}

TEST_P(Transfer, BrokenConnectionsLeaveNoFile) {
    // Seeking past the end makes a sparse file of 1 GiB and 3 bytes that takes hardly any disk
    // space.
    std::ofstream(home / "large").seekp(1 << 30) << "end";
    RemoteFiles files(account(), acceptAll);
    ASSERT_EQ(files.connect(), remoteDone);
    // Waits for the first bytes in the partial file, so that the server is killed during the
    // transfer. Until the file exists, file_size() sets `error` and the loop goes on.
    std::jthread cut([&] {
        std::error_code error;
        while (fs::file_size(unfinished, error) == 0 || error) std::this_thread::yield();
        server.signal(SIGKILL);
    });
    EXPECT_EQ(files.get("large", root / "back"), remoteFailed);
    EXPECT_FALSE(fs::exists(root / "back"));
    EXPECT_FALSE(fs::exists(unfinished));
}

// Each of several collectors fetches the files of all PW routers.
TEST_P(Transfer, ProcessesCanFetchTheSameFile) {
    // Large enough to make it likely that the two downloads overlap.
    const std::string bytes(50'000'000, 'x');
    write(home / "large", bytes);
    ASSERT_EQ(RemoteFiles(account(), acceptAll).connect(), remoteDone); // stores the host key
    // Both processes run the next line. The child then leaves with _exit(), because the fixture's
    // destructor would kill the server and remove the files that the parent still uses.
    const pid_t other = ::fork();
    const int result = RemoteFiles(account(), acceptAll).get("large", root / "back");
    if (other == 0) ::_exit(result == remoteDone ? 0 : 1);
    int status = -1;
    ::waitpid(other, &status, 0);
    EXPECT_EQ(result, remoteDone);
    EXPECT_EQ(status, 0);
    EXPECT_TRUE(read(root / "back") == bytes);
}

TEST_P(Transfer, HungServersTimeOut) {
    RemoteServer impatient = account();
    impatient.stallTimeout = std::chrono::seconds(1);
    RemoteFiles idle(impatient, acceptAll), busy(impatient, acceptAll);
    ASSERT_EQ(idle.connect(), remoteDone);
    ASSERT_EQ(busy.connect(), remoteDone);
    // A stopped server keeps its connections open but answers nothing, so only the stall timeout
    // of one second can end the call. Both objects connect before this.
    server.signal(SIGSTOP);
    Names names;
    EXPECT_EQ(busy.list("", names), remoteFailed);
    // Closing must not wait forever for a server that can't answer.
    idle.close();
}

} // namespace
