// Files are fetched from real FTP and SFTP servers.
#include "adapters/pw/CFtpFileManager.h"
#include "adapters/pw/CGetFileStrategy.h"

#include "common/result_codes.h"
#include "dbgate/testing/installation.h"
#include "files/testing/file_server.h"
#include "lying_server.h"
#include "testing/moved_clock.h"
#include "tracelog/log_capture.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/testing/eventually.h"

#include <algorithm>
#include <csignal>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;
using namespace pw;
using namespace std::chrono_literals;

namespace {

using Names = std::vector<std::string>;

// Creates the parent folders first, so a test can name a file in a folder that doesn't exist yet.
// An existing file is replaced.
void write(const fs::path& path, const std::string& content) {
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::binary) << content;
}

// Sorted, because a directory is listed in no particular order and the tests compare whole lists.
// The error code makes a missing folder look like an empty one, so an expected Names{} holds for
// both.
Names filesIn(const fs::path& folder) {
    Names names;
    std::error_code none;
    for (const auto& entry : fs::directory_iterator(folder, none)) names.push_back(entry.path().filename());
    std::ranges::sort(names);
    return names;
}

// Devices whose files are on one server, each in its own folder.
class Fetching : public testing::TestWithParam<std::string> {
protected:
    // The server is built from installation.root, so installation has to stay declared before it.
    Fetching() : server(GetParam(), installation.root / "state", installation.root / "home") {
        fs::create_directories(installation.root / "run");
    }

    fs::path folderOf(u32 devId) const { return installation.root / "home" / std::to_string(devId); }
    fs::path cycle(u32 devId) const { return installation.root / "cycle" / std::to_string(devId); }

    // Builds the request for one device and creates its cycle folder. The folder is created here
    // again even if a test has just removed it.
    stFileInfo request(u32 devId, const std::string& password) const {
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = devId;
        // The path goes without its leading slash: /tmp/x/home/1001 becomes tmp/x/home/1001.
        task->oXFtpConfig = {.strFetchDir = folderOf(devId).string().substr(1),
                             .strServerIP = server.host,
                             .strUserName = server.user,
                             .nProtocolType = GetParam() == "ftp" ? 1u : 3u,
                             .nPort = server.port};
        EXPECT_EQ(ZARVOAESCipher::encryptEx(password, task->oXFtpConfig.strPassword), 0);
        fs::create_directories(cycle(devId));
        return {.strFilePath = cycle(devId), .lstCollectTask = {task}};
    }
    stFileInfo request(u32 devId) const { return request(devId, server.password); }

    TestInstallation installation;
    FileServer server;
    // Each test object takes the next thousand, 1000, 2000 and so on, and its devices are small
    // offsets from there (at most 199), so no two tests of this fixture share a device.
    const u32 first = (nextDevice += 1000); // the process remembers what it has fetched from each device
    static inline u32 nextDevice = 0;
};
INSTANTIATE_TEST_SUITE_P(Servers, Fetching, testing::Values("ftp", "sftp"),
                         [](const auto& kind) { return kind.param; });

} // namespace

TEST_P(Fetching, FetchesNewFiles) {
    // Each file contains its own name, so the size of a fetched file can be checked: A_1.txt has 7
    // bytes.
    for (const char* name : {"A_0.txt", "A_1.txt", "dualloss.txt", "sub/B_1.txt", "sub/readme"})
        write(folderOf(first + 1) / name, name);
    fs::create_directory(folderOf(first + 1) / "empty");
    stFileInfo files = request(first + 1);
    auto task = std::make_shared<stCollectionTask>(*files.lstCollectTask.front());
    const std::string folder = task->oXFtpConfig.strFetchDir;
    // The fetch folder is a list separated by commas. Empty entries, a folder that doesn't exist
    // and one without files must neither fail the request nor keep sub, the last one, from being
    // read.
    task->oXFtpConfig.strFetchDir += ",," + folder + "/none," + folder + "/empty," + folder + "/sub,";
    files.lstCollectTask = {task};
    EXPECT_EQ(CFtpFileManager::getDevFileByXFtp(files), rc::Ok);
    // A_1 is newer than A_0, so only A_1 is fetched, and readme has no number to choose it by.
    // Files from sub land directly in the cycle folder.
    EXPECT_EQ(filesIn(cycle(first + 1)), (Names{"A_1.txt", "B_1.txt", "dualloss.txt"}));
    EXPECT_EQ(fs::file_size(cycle(first + 1) / "A_1.txt"), 7u);
    EXPECT_FALSE(files.bFileNotChanged);

    // In the second cycle A_1.txt is already known and is not fetched again, while dualloss.txt
    // comes every time. The request is assigned to files so that the flag can be read from it
    // afterwards.
    fs::remove_all(cycle(first + 1));
    EXPECT_EQ(CFtpFileManager::getDevFileByXFtp(files = request(first + 1)), rc::Ok);
    EXPECT_EQ(filesIn(cycle(first + 1)), Names{"dualloss.txt"});
    EXPECT_TRUE(files.bFileNotChanged);

    // Without a dualloss.txt the second attempt has nothing at all to transfer, and that is a
    // failure, unlike the unchanged device above.
    write(folderOf(first + 2) / "A_1.txt", "");
    EXPECT_EQ(CFtpFileManager::getDevFileByXFtp(files = request(first + 2)), rc::Ok);
    EXPECT_EQ(CFtpFileManager::getDevFileByXFtp(files = request(first + 2)), rc::Failed) << "there is no file";
    EXPECT_TRUE(files.bFileNotChanged);
}

// All devices of a cycle, including some with faults.
TEST_P(Fetching, ServesManyDevices) {
    constexpr u32 devices = 200;
    const u32 end = first + devices, stranger = first + 100, idle = first + 101;
    for (u32 devId = first; devId < end; ++devId) {
        write(folderOf(devId) / "A_1.txt", std::string(20000, 'x'));
        // The newest file contains the device's number, so a file that landed in another device's
        // folder would show.
        write(folderOf(devId) / "A_2.txt", std::to_string(devId));
    }
    // Marked as fetched beforehand, so A_2.txt never arrives for this device and only its
    // dualloss.txt does.
    CGetFileStrategy::setFileHavegot(idle, "A_2.txt");
    write(folderOf(idle) / "dualloss.txt", "");
    // Declared before the linker, so it covers all requests. The last check needs that: the
    // rejected password must not appear in the log.
    LogCapture log;
    CFtpDeviceLinker linker(8); // an SSH server doesn't accept more connections at the same time
    const auto begin = std::chrono::steady_clock::now();
    for (u32 devId = first; devId < end; ++devId) {
        linker.addRequest(devId == stranger ? request(devId, "wrong") : request(devId));
    }
    const auto arrived = [&] {
        u32 count = 0;
        for (u32 devId = first; devId < end; ++devId) count += fs::exists(cycle(devId) / "A_2.txt");
        return count;
    };
    // Of the 200 devices, the one with the wrong password and the one without a new file never get
    // an A_2.txt, which leaves 198.
    EXPECT_TRUE(eventually([&] { return arrived() == devices - 2; }, 120s)) << arrived();
    RecordProperty("seconds",
                   std::to_string(std::chrono::duration<double>(std::chrono::steady_clock::now() - begin).count()));
    std::string content;
    std::ifstream(cycle(first) / "A_2.txt") >> content;
    EXPECT_EQ(content, std::to_string(first));
    EXPECT_EQ(filesIn(cycle(stranger)), Names{});
    EXPECT_EQ(filesIn(cycle(idle)), Names{"dualloss.txt"});
    EXPECT_FALSE(log.has("wrong"));
}

TEST_P(Fetching, TriesAgainForAnUnchangedFile) {
    write(folderOf(first + 6) / "A_1.txt", "");
    write(folderOf(first + 6) / "dualloss.txt", "");
    CGetFileStrategy::setFileHavegot(first + 6, "A_1.txt");
    CFtpDeviceLinker linker(1);
    stFileInfo files = request(first + 6);
    files.ulRetryWaitSec = 1;
    linker.addRequest(files);
    // The arrival of dualloss.txt shows that the first attempt has run. If A_2.txt were written
    // earlier, that attempt could already fetch it and the repetition would go untested.
    EXPECT_TRUE(eventually([&] { return fs::exists(cycle(first + 6) / "dualloss.txt"); }));
    write(folderOf(first + 6) / "A_2.txt", ""); // the device's next file
    // No second request was added, so only a repeated attempt of the first one can bring this
    // file.
    EXPECT_TRUE(eventually([&] { return fs::exists(cycle(first + 6) / "A_2.txt"); }));

    // No file is written from here on, so the repeated request finds nothing new however often it
    // looks. The capture starts here to leave out what was logged before.
    const LogCapture log;
    linker.addRequest(files);
    EXPECT_TRUE(eventually([&] { return log.has("Add files to CDeviceFileScanner"); }))
        << "there is no further attempt";
}

TEST_P(Fetching, FetchesAFileThatGrows) {
    // A line has 34 bytes, so the loop below stops after 588,236 lines, at 20,000,024 bytes. That
    // keeps the transfer busy while the device goes on writing.
    const std::string line = "TYPE 1,VC_ID 100,PRI 7;5@3,7,2@2,\n";
    std::string written;
    while (written.size() < 20'000'000) written += line;
    write(folderOf(first + 3) / "A_0.txt", written);
    // Appends only, so the first written.size() bytes of the source never change. Flushing each
    // line makes the file grow steadily during the transfer.
    std::jthread device([&](const std::stop_token& stop) {
        std::ofstream file(folderOf(first + 3) / "A_0.txt", std::ios::app);
        while (!stop.stop_requested()) file << line << std::flush;
    });
    stFileInfo files = request(first + 3);
    EXPECT_EQ(CFtpFileManager::getDevFileByXFtp(files), rc::Ok);
    device.request_stop();
    std::ifstream file(cycle(first + 3) / "A_0.txt", std::ios::binary);
    const std::string got(std::istreambuf_iterator<char>(file), {});
    // How much of the added text arrives depends on timing, so only a lower limit holds for the
    // size. What existed before the request must arrive complete and in order.
    EXPECT_GE(got.size(), written.size());
    EXPECT_EQ(got.compare(0, written.size(), written), 0);
}

TEST_P(Fetching, SurvivesTheEndOfAServer) {
    write(folderOf(first + 4) / "A_0.txt", "");
    // Grows the empty file to 1 GiB without writing the data, so the transfer takes long enough to
    // be interrupted.
    fs::resize_file(folderOf(first + 4) / "A_0.txt", 1 << 30);
    write(folderOf(first + 5) / "A_0.txt", "5");
    CFtpDeviceLinker linker(1);
    linker.addRequest(request(first + 4));
    // The server must die in the middle of a transfer, so the test waits for the first sign of the
    // file and gives up if there is none.
    ASSERT_TRUE(eventually([&] { return !filesIn(cycle(first + 4)).empty(); }));
    server.signal(SIGKILL);
    // The part that has arrived must be removed, or it could be taken for a complete file.
    EXPECT_TRUE(eventually([&] { return filesIn(cycle(first + 4)).empty(); }));
    // Serves the same folders on a port of its own. request() still fills in the port of the
    // killed server, so the task is copied and its port replaced. The same linker has to work on
    // after the failure.
    const FileServer other(GetParam(), installation.root / "state", installation.root / "home");
    stFileInfo next = request(first + 5);
    auto task = std::make_shared<stCollectionTask>(*next.lstCollectTask.front());
    task->oXFtpConfig.nPort = other.port;
    next.lstCollectTask = {task};
    linker.addRequest(std::move(next));
    EXPECT_TRUE(eventually([&] { return fs::exists(cycle(first + 5) / "A_0.txt"); }));
}

// Each cycle requests its files while the earlier ones are still being transferred.
TEST_P(Fetching, ASlowDeviceDoesNotDelayOthers) {
    CFtpDeviceLinker linker(2);
    const SilentServer slow; // destroying it also closes its connections
    const u32 other = first + 8;
    write(folderOf(other) / "A_0.txt", "");
    // Three requests for one silent device against two connections: if each request took a
    // connection, none would be left for the other device.
    for (int i = 0; i < 3; ++i) {
        stFileInfo files = request(first + 7);
        auto task = std::make_shared<stCollectionTask>(*files.lstCollectTask.front());
        task->oXFtpConfig.nPort = slow.port;
        files.lstCollectTask = {task};
        linker.addRequest(std::move(files));
    }
    stFileInfo next = request(other);
    next.ulEnqueueMode = 1;
    linker.addRequest(std::move(next));
    // The time limit is what is tested here: the other device must be served while the silent
    // server still holds its clients.
    EXPECT_TRUE(eventually([&] { return fs::exists(cycle(other) / "A_0.txt"); }, 8s));
}

TEST_P(Fetching, TheNextCyclesReplaceALateRequest) {
    CFtpDeviceLinker linker(1);
    const u32 late = first + 9, other = first + 10;
    for (const u32 devId : {late, other}) write(folderOf(devId) / "A_0.txt", "");
    // Two requests for the same device are told apart by their target: this one writes to the next
    // folder, the one that is dropped below to cycle(late).
    stFileInfo next = request(late);
    next.strFilePath = installation.root / "next";
    fs::create_directory(next.strFilePath);
    {
        // The silent server lives only in this block. While it does, the requests below have to
        // queue; when the block ends its connections close and the queue moves on.
        const SilentServer slow;
        stFileInfo files = request(first + 7);
        auto task = std::make_shared<stCollectionTask>(*files.lstCollectTask.front());
        task->oXFtpConfig.nPort = slow.port;
        files.lstCollectTask = {task};
        linker.addRequest(std::move(files));
        std::this_thread::sleep_for(200ms); // it has the only connection
        for (const u32 devId : {late, other}) linker.addRequest(request(devId));
        // Drops the queued request of the late device but must leave the one of the other device.
        // The request for the next folder is added afterwards, so it is not affected.
        linker.dropRequests({late});
        next.ulEnqueueMode = 1;
        linker.addRequest(next);
    }
    EXPECT_TRUE(eventually([&] { return fs::exists(installation.root / "next/A_0.txt"); }));
    EXPECT_EQ(filesIn(cycle(other)), Names{"A_0.txt"});
    // request() created this folder, and it stays empty because the dropped request was never
    // carried out.
    EXPECT_EQ(filesIn(cycle(late)), Names{});
}

TEST(Fetching, OnlyWritesToTheCyclesFolder) {
    const TestInstallation installation;
    const fs::path cycle = installation.root / "day/cycle/7";
    fs::create_directories(cycle);
    // The server lists these names in its folder. The last piece is built with its length, 17
    // bytes, because it contains a zero byte that would otherwise end the string.
    LyingServer server("../../up_1.txt\r\n/" + (installation.root / "absolute_1.txt").string() +
                       "\r\n..\r\n.\r\n\r\n../..\r\n..dualloss.txt/..\r\n../dualloss.txt\r\n" +
                       std::string("..\0dualloss.txt\r\n", 17));
    auto task = std::make_shared<stCollectionTask>();
    task->ulDevID = 7;
    task->oXFtpConfig = {.strFetchDir = "y1731", .strServerIP = "127.0.0.1", .nPort = server.port};
    stFileInfo files{.strFilePath = cycle, .lstCollectTask = {task}};
    EXPECT_EQ(CFtpFileManager::getDevFileByXFtp(files), rc::Ok);
    // Only the last part of a listed path counts as the name, so ../../up_1.txt is stored as
    // up_1.txt in the cycle folder. Taken literally, it would end up in day, which is why the
    // parent folders are checked too.
    EXPECT_EQ(filesIn(cycle), (Names{"absolute_1.txt", "dualloss.txt", "up_1.txt"}));
    EXPECT_EQ(filesIn(cycle.parent_path()), Names{"7"});
    EXPECT_EQ(filesIn(installation.root / "day"), Names{"cycle"});
    EXPECT_FALSE(fs::exists(installation.root / "absolute_1.txt"));
}

TEST(FileStrategy, ChoosesTheNewest) {
    // Also checks the flag on every call, so each case below states whether the device counts as
    // unchanged.
    const auto choice = [](const Names& listed, bool isUnchanged = false) {
        bool notChanged = false;
        Names chosen = CGetFileStrategy::whichFileToGet(1000, listed, notChanged);
        EXPECT_EQ(notChanged, isUnchanged);
        return chosen;
    };
    // The numbers run 0, 1, 2 and then start again at 0. The newest is the one whose successor is
    // missing: of 0 and 2 it is 0, because 0 comes after 2. With all three present there is no gap
    // and nothing is chosen.
    EXPECT_EQ(choice({"A_0.dat", "A_1.dat"}), Names{"A_1.dat"});
    EXPECT_EQ(choice({"A_0.dat", "A_2.dat"}), Names{"A_0.dat"});
    EXPECT_EQ(choice({"A_1.dat", "A_2.dat"}), Names{"A_2.dat"});
    EXPECT_EQ(choice({"A_0.dat", "A_1.dat", "A_2.dat"}), Names{});
    EXPECT_EQ(choice({"A_2.dat", "A_3.dat", "Y.dat", "", "no_dat"}), Names{});
    // A name that is listed twice is fetched once. In a listing that also has .txt names, B_1.dat
    // is expected back as B_1.txt.
    EXPECT_EQ(choice({"A_1.txt", "B_1.dat", "dualloss.txt", "dualloss.txt"}),
              (Names{"A_1.txt", "B_1.txt", "dualloss.txt"}));
    // What is remembered is the number and not the whole name: after A_1, B_1 counts as unchanged.
    // Marking dualloss.txt must not overwrite that number.
    CGetFileStrategy::setFileHavegot(1000, "A_1.dat");
    CGetFileStrategy::setFileHavegot(1000, "dualloss.txt");
    EXPECT_EQ(choice({"B_1.dat"}, true), Names{});

    const TestInstallation installation;
    MovedClock clock(installation.root / "clock");
    // Three files in 45 minutes are one in 15, so 30 minutes bring only two more and can't lead
    // back to number 1. B_1 is still the old file.
    for (int i = 0; i < 3; ++i) {
        clock.move(30min);
        EXPECT_EQ(choice({"B_1.dat"}, true), Names{}) << "it has not changed";
    }
    // After 45 minutes the numbers have gone once round, 2, 0, 1, so the same name now stands for
    // a new file.
    clock.move(45min);
    EXPECT_EQ(choice({"B_1.dat"}), Names{"B_1.dat"}) << "the device has written three more files while it was silent";
}
