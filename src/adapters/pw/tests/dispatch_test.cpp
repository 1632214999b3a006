// From a cycle of the engine to the files, with a real server.
#include "pw_fixture.h"

#include "adapters/pw/adapter.h"
#include "adapters/pw/history_files.h"
#include "files/testing/file_server.h"
#include "lying_server.h"
#include "messages/commands.h"
#include "pm_common/settings.h"
#include "pm_common/tests/fixed_clock.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

#include <fstream>
#include <thread>

namespace fs = std::filesystem;
using namespace pw;

namespace {

// Follows files from a device's folder on a real server to the service's share. Cycles holds what
// a cycle needs: the server, the share and a fixed clock, whose time becomes part of the folder
// names. Its next() replaces the device's file and starts a cycle with getPerfData, which returns
// before the files are there, so fetched() polls for them. Other tests look at the log to see how
// waiting requests are ordered, replaced and limited, and the last one moves the clock to delete
// old folders. Reports aren't examined, so the listener ignores them.
struct Listener : CDataReportListener {
    int processPMData(const std::vector<std::shared_ptr<const StCollectionReport>>&, bool) override { return 0; }
};

struct Cycles { // of the engine's timer
    explicit Cycles(const TestInstallation& installation) : installation(installation) {
        fs::create_directories(share);
        ::setenv("_APP_SHARE_DIR", share.c_str(), 1);
    }
    ~Cycles() { endHistoryFiles(); } // its threads read the clock
    // Creates tasks like the bulk timer.
    CollectTaskPtr ofDevice() const {
        // The task has no collections, just the device and its server, so whether the device is
        // known depends on what a test has applied before. The fetch directory is given without
        // its leading slash.
        auto task = std::make_shared<stCollectionTask>();
        task->ulDevID = 12;
        task->oXFtpConfig = {.strFetchDir = (installation.root / "device").string().substr(1),
                             .strServerIP = server.host,
                             .strUserName = server.user,
                             .nProtocolType = 3,
                             .nPort = server.port};
        ZARVOAESCipher::encryptEx(server.password, task->oXFtpConfig.strPassword);
        return task;
    }
    // Begins a cycle after the device has written this file.
    void next(CPWDataCollectionAdapter& adapter, const std::string& file) {
        endHistoryFiles(); // waits for the previous fetch: until it has ended, the device is skipped
        fs::remove_all(installation.root / "device");
        fs::create_directory(installation.root / "device");
        std::ofstream(installation.root / "device" / file) << file;
        EXPECT_EQ(adapter.getPerfData({ofDevice()}, listener), rc::Ok);
    }
    // Searches the whole share every 50 ms and returns the path relative to it, or an empty one.
    // The default patience of 600 makes up to 30 seconds. Tests that expect no file pass 5, a
    // quarter of a second, as they always wait to the end.
    fs::path fetched(const std::string& file, int patience = 600) const {
        for (int i = 0; i < patience; ++i) {
            std::error_code error;
            for (const auto& entry : fs::recursive_directory_iterator(share, error))
                if (entry.path().filename() == file) return entry.path().lexically_relative(share);
            std::this_thread::sleep_for(std::chrono::milliseconds(50));
        }
        return {};
    }

    const TestInstallation& installation;
    const fs::path share = installation.root / "share";
    const FileServer server{"sftp", installation.root / "sshd", installation.root / "home"};
    const FixedClock clock{refl::CDateTime(2026, 5, 4, 9, 10)}; // devices have written their files
    Listener listener;
};

} // namespace

TEST_F(Pw, FetchesFromKnownDevicesAndSometimesFromAll) {
    Cycles cycles(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    const std::string folder = "common/vivarevevadu/ftpdata/Y1731/20260504/0910/12/";
    cycles.next(adapter, "A_0.txt");
    EXPECT_EQ(cycles.fetched("A_0.txt"), folder + "A_0.txt") << "the first cycle queries all devices";
    // Directories from Y1731 downwards must be accessible to the owner alone. The one above keeps
    // its permissions, as others use it too.
    const auto isOurs = [&](const char* path) {
        return fs::status(cycles.share / path).permissions() == fs::perms::owner_all;
    };
    EXPECT_TRUE(isOurs("common/vivarevevadu/ftpdata/Y1731"));
    EXPECT_TRUE(isOurs(folder.c_str()));
    EXPECT_FALSE(isOurs("common/vivarevevadu/ftpdata")) << "it also contains files of others";

    cycles.next(adapter, "A_1.txt");
    EXPECT_EQ(cycles.fetched("A_1.txt", 5), "") << "it has no collections";
    setPMMode(2);
    EXPECT_EQ(adapter.ApplyConfigOnDevice({task(7, {"a"})}, errors), rc::Ok);
    cycles.next(adapter, "A_2.txt");
    EXPECT_EQ(cycles.fetched("A_2.txt"), folder + "A_2.txt");

    // Sets the directory for fetched files. One with an unsuitable name such as "a;b" is passed
    // over in favour of the share. When the share isn't set either, there is no place left, and
    // nothing is fetched.
    const auto set = [](const std::string& directory) {
        CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PW_FTPDATA_TMP_DIR", directory, "PUBLIC");
    };
    set(cycles.share / "own/");
    cycles.next(adapter, "B_0.txt");
    EXPECT_EQ(cycles.fetched("B_0.txt").string().substr(0, 10), "own/Y1731/");
    set(cycles.share / "a;b");
    cycles.next(adapter, "B_1.txt");
    EXPECT_EQ(cycles.fetched("B_1.txt"), folder + "B_1.txt");
    ::unsetenv("_APP_SHARE_DIR");
    cycles.next(adapter, "B_2.txt");
    EXPECT_EQ(cycles.fetched("B_2.txt", 5), "");
}

TEST_F(Pw, TheNextCycleReplacesALateFetch) {
    const Cycles cycles(installation);
    CPWDataCollectionAdapter adapter(*tasks);
    setPMMode(2);
    ASSERT_EQ(adapter.ApplyConfigOnDevice({task(7, {"a"})}, errors), rc::Ok);
    const auto getFiles = [&](const CollectTaskSet& devices) {
        Listener listener;
        EXPECT_EQ(adapter.getPerfData(devices, listener), rc::Ok);
    };
    const SilentServer slow;
    // These ten devices lead to a server that doesn't respond, so they occupy every place. A later
    // request then has to wait in the queue.
    CollectTaskSet busy; // as many as can be served at the same time
    for (u32 devId = 100; devId < 110; ++devId) {
        auto task = std::make_shared<stCollectionTask>(*cycles.ofDevice());
        task->ulDevID = devId;
        task->oXFtpConfig.nPort = slow.port;
        busy.insert(std::move(task));
    }
    getFiles(busy);
    // Lets the fetches of the busy devices begin, so that they don't count as waiting.
    std::this_thread::sleep_for(std::chrono::milliseconds(300));
    const LogCapture log;
    getFiles({cycles.ofDevice()});
    EXPECT_FALSE(log.has("were not fetched within a cycle"));
    // The request of the cycle before is still waiting and is replaced by this one. The message
    // counts that 1 device, not the ten whose fetches have begun.
    getFiles({cycles.ofDevice()});
    EXPECT_TRUE(log.has("Files of 1 devices were not fetched within a cycle"));
}

// They share a thread.
TEST_F(Pw, SilentNeManagersDoNotDelayOtherUploads) {
    constexpr u16 silentManager = 301;
    // The NE manager 301 gets the SNMP requests but gives no reply, so a request through it lasts
    // until the timeout set below.
    const StandIns silent(
        {{silentManager, cmd::ExchangeSnmp, [](const CmdMSG&) { return std::optional<std::string>(); }}});
    CPMSCommonFunctions::SetKwtsConfigValue("PM", "SNMPOVERQX_TIME_OUT", "1000", "PUBLIC");
    installation.run(R"(
        WITH RECURSIVE NES(N) AS (SELECT 20 UNION ALL SELECT N + 1 FROM NES WHERE N < 25)
        INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_VERSION_ID, DEV_NAME, IP_ADDR, NE_MGR_PROC)
            SELECT N, 7000, 1, 'NE-' || N, '127.0.0.1', 301 FROM NES)");
    const ManagedDevice device(installation);
    const Cycles cycles(installation);
    const auto request = [&](u32 devId) {
        auto task = std::make_shared<stCollectionTask>(*cycles.ofDevice());
        task->ulDevID = devId;
        task->ulIndiGroupID = 7;
        return stFileInfo{.lstCollectTask = {task}};
    };
    const LogCapture log;
    // No device here has a task, so each request ends with this message, and the log shows the
    // order in which they were served. An entry has three characters, two digits and a space, so
    // 12 characters mean four devices.
    const auto served = [&] {
        std::string devices;
        const std::string text = "Failed to get Files from device id = ";
        for (const LogLine& line : log.lines())
            if (line.text.starts_with(text)) devices += line.text.substr(text.size(), 2) + ' ';
        return devices;
    };
    CPWGetHisFile uploads(1);
    // With a single thread, 20 comes first and runs into the timeout. After that, 21 and 22 must
    // wait behind 12, since they depend on the same silent manager, but they keep their own order.
    for (const u32 devId : {20, 21, 22, 12}) uploads.addMsgToQueue(request(devId));
    eventually([&] { return served().size() >= 12; });
    EXPECT_EQ(served(), "20 12 21 22 ");
}

// It stays in PM mode for this process, so this test comes last.
TEST_F(Pw, MakesDevicesInPMModeUpload) {
    Cycles cycles(installation);
    ManagedDevice device(installation, "--period 1 --ports 1," + std::to_string(cycles.server.port));
    CPWDevInfoMgmt& known = CPWDevInfoMgmt::getInstance();
    ASSERT_EQ(known.init(), rc::Ok);
    CPWDataCollectionAdapter adapter(known);
    auto losses = std::make_shared<stCollectionTask>(*task(7, {"a"}));
    losses->oXFtpConfig = cycles.ofDevice()->oXFtpConfig;
    losses->oXFtpConfig.strBaseDir = installation.root / "home";
    ASSERT_EQ(adapter.ApplyConfigOnDevice({losses}, errors), rc::Ok);
    const auto uploads = installation.root / "home/Bulk_Stat/Y1731/12";
    fs::create_symlink(".", installation.root / "home/ftproot"); // as in every account's home
    // Cycles are repeated until a file arrives, because the device first needs time to measure and
    // write one.
    EXPECT_TRUE(eventually([&] {
        EXPECT_EQ(adapter.getPerfData({losses}, cycles.listener), rc::Ok);
        return fs::exists(uploads) && !fs::is_empty(uploads);
    }));
    // The file lies ready in the device's folder, but a device in PM mode uploads its files
    // itself, so it must not be fetched as well.
    cycles.next(adapter, "C_0.txt");
    EXPECT_EQ(cycles.fetched("C_0.txt", 5), "");

    // While the device hangs, its requests don't accumulate.
    const auto asked = [&](const LogCapture& log) {
        return std::ranges::count_if(log.lines(), [](const LogLine& line) {
            return line.text.starts_with("Failed to get Files from device id = 12") ||
                   line.text.starts_with("Collection Started for Y1731  DeviceID = 12");
        });
    };
    const LogCapture log;
    device.pause();
    // Of these ten cycles, three requests are being served when the device hangs and a fourth
    // waits. The other six must add nothing to the queue.
    for (int cycle = 0; cycle < 10; ++cycle) {
        EXPECT_EQ(adapter.getPerfData({losses}, cycles.listener), rc::Ok);
        std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
    eventually([&] { return asked(log) >= 4; });
    device.resume();
    // Requests that had piled up would be served now that the device responds, and the count would
    // exceed 4.
    std::this_thread::sleep_for(std::chrono::seconds(2));
    EXPECT_EQ(asked(log), 4) << "three at the same time, and one for all later cycles";
}

TEST_F(Pw, DeletesFetchedFilesAfterThreeHours) {
    FixedClock clock(refl::CDateTime(2027, 5, 4, 1, 10));
    ::setenv("_APP_SHARE_DIR", installation.root.c_str(), 1);
    const fs::path days = installation.root / "common/vivarevevadu/ftpdata/Y1731";
    // The folders lie around the limit of the third call: 02:10 less three hours is 23:10 of the
    // day before, so 2305 goes and 2315 stays. "other" is no date and must be left alone.
    for (const char* folder : {"20260502/0900", "20260503/2305", "20260503/2315", "20260504/0005", "other"})
        fs::create_directories(days / folder);
    // One object serves all calls, because it remembers the time of the last one.
    OldCycles cycles;
    cycles.delOldY1731Directory();
    clock.time = refl::CDateTime(2026, 5, 4, 1, 10); // the year was wrong
    cycles.delOldY1731Directory();
    EXPECT_TRUE(fs::exists(days / "20260502")) << "the first call sets the clock";
    clock.time = refl::CDateTime(2026, 5, 4, 2, 10);
    cycles.delOldY1731Directory();
    EXPECT_FALSE(fs::exists(days / "20260502") || fs::exists(days / "20260503/2305"));
    for (const char* folder : {"20260503/2315", "20260504/0005", "other"}) EXPECT_TRUE(fs::exists(days / folder));

    const fs::path own = installation.root / "own";
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PW_FTPDATA_TMP_DIR", own, "PUBLIC");
    fs::create_directories(own / "Y1731/20260503/2315");
    // The limit is now 00:10, so 2315 of the day before is too old as well. The empty folder of
    // that day must go with it, in the configured directory and in the default one.
    clock.time = refl::CDateTime(2026, 5, 4, 3, 10);
    cycles.delOldY1731Directory();
    EXPECT_FALSE(fs::exists(own / "Y1731/20260503"));
    EXPECT_FALSE(fs::exists(days / "20260503")) << "it is used if the configured directory isn't writable";
    CPMSCommonFunctions::SetKwtsConfigValue("PM_COLLECT_CORE", "PW_FTPDATA_TMP_DIR", "", "PUBLIC");
}
