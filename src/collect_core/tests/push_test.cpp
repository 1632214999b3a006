// How finished files get to other systems. A real FTP or SFTP server provides them, and the data synchronisation
// fetches them when it is notified.
#include "asnkit/asnkit.h"
#include "collect_core/library.h"
#include "data_store/push_files.h"
#include "dbgate/testing/installation.h"
#include "files/ftp_accounts.h"
#include "files/remote_files.h"
#include "files/testing/file_server.h"
#include "messages/asnrcgetsyncdata.h"
#include "messages/commands.h"
#include "pm_common/messages.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_taskmgr/message_bus.h"
#include <fstream>
#include <functional>
#include <gmock/gmock.h>
#include <thread>

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using testing::ElementsAre;

namespace {

void write(const fs::path& path, const std::string& text) {
    fs::create_directories(path.parent_path());
    std::ofstream(path, std::ios::app) << text;
}

class DataSynchronisation { // process 3014
public:
    DataSynchronisation(const std::string& kind, const FileServer& server, fs::path target,
                        std::function<void(int number)> onFetched)
        : m_files({kind == "ftp" ? RemoteServer::Protocol::ftp : RemoteServer::Protocol::sftp, server.host, server.port,
                   server.user, server.password},
                  [](const std::string&) { return true; }),
          m_target(std::move(target)),
          m_onFetched(std::move(onFetched)),
          m_bus({3014, 0}, [this](CmdMSG request) { fetch(request); }) {}

private:
    void fetch(const CmdMSG& request) {
        ASNRCGetSyncData::AsnPMDataTransferInfo info;
        EXPECT_EQ(request.header.cmdCode, 0x7F50u);
        EXPECT_TRUE(AsnDecode(info, request.body));
        EXPECT_EQ(int(info.indicatorGroupId), 5);
        EXPECT_EQ(info.curDateTime.text(), "240301101500Z");
        std::vector<std::string> names;
        EXPECT_EQ(m_files.list(info.currentFolderName, names), remoteDone) << info.currentFolderName;
        for (const std::string& name : names)
            EXPECT_EQ(m_files.get(info.currentFolderName + "/" + name, m_target / name), remoteDone) << name;
        m_onFetched(++m_fetches);
        m_bus.send(request.answer("", 0));
    }

    RemoteFiles m_files;
    const fs::path m_target;
    const std::function<void(int)> m_onFetched;
    int m_fetches = 0;
    MessageBus m_bus;
};

std::map<std::string, std::string> contents(const fs::path& folder) {
    std::map<std::string, std::string> files;
    for (const auto& entry : fs::directory_iterator(folder)) {
        std::ifstream file(entry.path());
        files[entry.path().filename()] = {std::istreambuf_iterator<char>(file), {}};
    }
    return files;
}

class Push : public testing::Test {
protected:
    Push() {
        fs::create_directory(installation.root / "ftp");
        ZarvoCreateGnlTaskmgrFromDesc({{111, 1}, {112, 1}});
        EXPECT_EQ(InitCollectorLib(0, 111), 0u);
        loop = std::thread(ZarvoRunEventLoop);
    }
    ~Push() override {
        ZarvoSetExitFlag();
        loop.join();
        finalizeCollectorLib();
        ZarvoAppMgr::Destroy();
    }

    const TestInstallation installation;
    std::thread loop;
};

} // namespace

TEST_F(Push, FilesAreRemovedAfterTheyWereFetched) {
    const fs::path local = installation.root / "common/pms/data/5/15/20240301/1015";
    const refl::CDateTime period(2024, 3, 1, 10, 15, 0, 0, true);
    const auto push = [&](std::set<std::string> names) {
        auto list = std::make_shared<std::list<StPushFiles>>();
        list->push_back({local, period, 5, std::move(names)});
        EXPECT_TRUE(sendInternalObject(list, 0, cmd::SEND_PUSH_FILE_INFO, 250));
    };
    LogCapture log;
    write(local / "a.csv", "first\n");
    write(local / "b.csv", "other\n");
    push({"a.csv"});
    EXPECT_TRUE(eventually([&] { return log.has("Unable to get FTP para"); }));
    FTPAccountIF::SetFTPAccountInfo("PM", {.defaultServerAddress = "127.0.0.1", .ftpUserName = "pm"});
    push({"a.csv"});
    EXPECT_TRUE(
        eventually([&] { return log.has("Failed to send meg to PM Data Synch Module."); })); // it is not running

    for (const std::string kind : {"ftp", "sftp"}) {
        const FileServer server(kind, installation.root / kind, installation.root / "ftp");
        const fs::path fetched = installation.root / ("fetched by " + kind);
        fs::create_directory(fetched);
        const DataSynchronisation synchronisation(kind, server, fetched, [&](int number) {
            EXPECT_TRUE(fs::exists(local / "a.csv"));
            if (number == 2) write(local / "a.csv", "later\n"); // a record that arrives before the answer
        });
        push({"a.csv", "gone.csv"});
        EXPECT_TRUE(eventually([&] { return !fs::exists(local / "a.csv"); }));
        EXPECT_THAT(contents(fetched), ElementsAre(std::pair("a.csv", "first\n")));
        EXPECT_TRUE(fs::exists(local / "b.csv")); // not in the list

        write(local / "a.csv", "late\n"); // and one that arrives after it
        push({"a.csv"});
        EXPECT_TRUE(eventually([&] { return contents(local)["a.csv"] == "late\nlater\n"; }));
        push({"a.csv", "b.csv"});
        EXPECT_TRUE(eventually([&] { return !fs::exists(local); }));
        EXPECT_THAT(contents(fetched), ElementsAre(std::pair("a.csv", "first\n"), std::pair("a_2.csv", "late\nlater\n"),
                                                   std::pair("b.csv", "other\n")));
        fs::remove_all(installation.root / "ftp/pms/pms"); // as the data synchronisation does
        write(local / "a.csv", "first\n");
        write(local / "b.csv", "other\n");
    }
}

// The data synchronisation may be unavailable for hours.
TEST_F(Push, AFileIsCopiedOnceToAnotherFileSystem) {
    const fs::path local = installation.root / "common/pms/data/5/15/20240301/1015",
                   home = "/dev/shm/pm-push-" + std::to_string(::getpid());
    FTPAccountIF::SetFTPAccountInfo("PM",
                                    {.defaultServerAddress = "127.0.0.1", .rootDirectory = home, .ftpUserName = "pm"});
    write(local / "a.csv", "first\n");
    for (int i = 0; i < 2; ++i) {
        LogCapture log;
        auto list = std::make_shared<std::list<StPushFiles>>();
        list->push_back({local, refl::CDateTime(2024, 3, 1, 10, 15, 0, 0, true), 5, {"a.csv"}});
        EXPECT_TRUE(sendInternalObject(list, 0, cmd::SEND_PUSH_FILE_INFO, 250));
        EXPECT_TRUE(eventually([&] { return log.has("Failed to send meg to PM Data Synch Module."); }));
    }
    const auto files = std::ranges::count_if(fs::recursive_directory_iterator(home),
                                             [](const auto& entry) { return entry.is_regular_file(); });
    EXPECT_EQ(files, 1);
    fs::remove_all(home);
}

// Programs that fetch files with this account can replace folders with links.
TEST_F(Push, LinksAreNotFollowed) {
    const fs::path local = installation.root / "common/pms/data/5/15/20240301/1015",
                   outside = installation.root / "etc", group = installation.root / "ftp/pms/pms/5";
    FTPAccountIF::SetFTPAccountInfo("PM", {.defaultServerAddress = "127.0.0.1", .ftpUserName = "pm"});
    write(local / "a.csv", "first\n");
    fs::create_directories(group.parent_path());
    fs::create_directory_symlink(outside, group);
    const auto push = [&] {
        const refl::CDateTime period(2024, 3, 1, 10, 15, 0, 0, true);
        auto list = std::make_shared<std::list<StPushFiles>>();
        list->push_back({local, period, 5, {"a.csv"}});
        EXPECT_TRUE(sendInternalObject(list, 0, cmd::SEND_PUSH_FILE_INFO, 250));
    };
    LogCapture log;
    push();
    EXPECT_TRUE(eventually([&] { return log.has("a link in its place"); }));
    EXPECT_FALSE(fs::exists(outside / "20240301"));
    fs::remove(group);
    push();
    EXPECT_TRUE(eventually([&] { return fs::exists(group / "20240301/1015/a.csv"); }));
}
