#include "pm_common/setting.h"

#include "dbgate/testing/postgresql_server.h"
#include "installation.h"
#include "tracelog/log_capture.h"
#include "zarvo_sdk/testing/eventually.h"

#include <fstream>
#include <gtest/gtest.h>
#include <thread>

using namespace CPMSCommonFunctions;
namespace fs = std::filesystem;

namespace {

fs::path write(const fs::path& path, const std::string& text) {
    fs::create_directories(path.parent_path());
    std::ofstream(path) << text;
    return path;
}

} // namespace

TEST(Settings, LaterFilesTakePrecedence) {
    const PmInstallation installation;
    auto* files = CResourceFileManager::getInstance();
    const fs::path first = write(installation.root / "zarvo.cfg", "# comment\n"
                                                                  "FILE_A = 10 \r\n"
                                                                  "FILE_B=a = b\n"
                                                                  "no line of ours\n"
                                                                  "FILE_EMPTY =\n"
                                                                  "FILE_A = 11\n"
                                                                  " = nothing\n"
                                                                  "FILE_LARGE = 4294967296\n");
    const fs::path second = write(installation.root / "own.cfg", "FILE_A = -12\n");
    EXPECT_FALSE(files->addResourceFile(installation.root / "missing.cfg"));
    EXPECT_FALSE(files->addResourceFile(installation.root));
    EXPECT_TRUE(files->addResourceFile(first));
    EXPECT_EQ(getKwtsConfigIntValue("FILE_A", 1), 11);
    EXPECT_EQ(getKwtsConfigValue("FILE_B", "x"), "a = b");
    EXPECT_EQ(getKwtsConfigValue("FILE_EMPTY", "x"), "");
    EXPECT_EQ(getKwtsConfigValue("FILE_C", "x"), "x");
    EXPECT_EQ(getKwtsConfigValue("", "x"), "x");
    for (const char* key : {"FILE_B", "FILE_EMPTY", "FILE_LARGE", "FILE_C"})
        EXPECT_EQ(getKwtsConfigIntValue(key, 7), 7) << key;

    EXPECT_TRUE(files->addResourceFile(second));
    EXPECT_TRUE(files->addResourceFile(first)); // it is already loaded, so the second file still takes precedence
    EXPECT_EQ(getKwtsConfigIntValue("FILE_A", 1), -12);
    write(first, "FILE_A = 13\n");
    fs::last_write_time(first, fs::last_write_time(first) + std::chrono::seconds(1));
    EXPECT_TRUE(files->addResourceFile(first));
    EXPECT_EQ(getKwtsConfigIntValue("FILE_A", 1), 13);
}

TEST(Settings, NumbersOutsideTheirRangeAreReplacedAndLogged) {
    const PmInstallation installation;
    constexpr NumberSetting setting{"PM", "THREADS", 3, 1, 20, 5, "threads"};
    EXPECT_EQ(setting.read(), 3);
    const struct {
        const char* stored;
        int value;
        bool isNamed;
    } cases[] = {{"20", 20, false}, {"21", 5, true}, {"21", 5, false}, {"many", 3, true}};
    for (const auto& [text, value, isNamed] : cases) {
        SetKwtsConfigValue("PM", "THREADS", text, "PUBLIC");
        const LogCapture log;
        EXPECT_EQ(setting.read(), value) << text;
        EXPECT_EQ(log.has("The setting THREADS is \"" + std::string(text) + "\""), isNamed) << text;
    }
}

TEST(Settings, StoredValues) {
    const PmInstallation installation;
    EXPECT_EQ(getKwtsConfigValueFromDB("PM", "KEY", "dflt"), "dflt");
    EXPECT_EQ(SetKwtsConfigValue("PM", "KEY", " 42 ", "PUBLIC"), 0u);
    EXPECT_EQ(getKwtsConfigIntValueFromDB("PM", "KEY", 1), 42); // immediately
    EXPECT_EQ(getKwtsConfigValueFromDB("TRANS", "KEY", "dflt"), "dflt");
    EXPECT_EQ(SetKwtsConfigValue("PM", "KEY", "", "PUBLIC"), 0u);
    EXPECT_EQ(getKwtsConfigValueFromDB("PM", "KEY", "dflt"), "");
    EXPECT_EQ(getKwtsConfigIntValueFromDB("PM", "KEY", 1), 1);
    std::string value = "before";
    EXPECT_NE(FrameUtil::GetUserCfgInfo("PM", "NO_KEY", value), 0);
    EXPECT_EQ(value, "before");
    EXPECT_EQ(FrameUtil::GetUserCfgInfo("PM", "KEY", value), 0);
    EXPECT_EQ(value, "");

    // This host's address is determined once, and then used by all processes.
    const std::string address = ZARVOCommonUtils::hostipaddr();
    EXPECT_EQ(installation.value("SELECT CFG_VALUE FROM PMS_CONFIG WHERE CFG_KEY = 'HOST_IP'"), address);
    EXPECT_EQ(SetKwtsConfigValue("PM", "HOST_IP", "10.1.2.3", "PUBLIC"), 0u);
    EXPECT_EQ(ZARVOCommonUtils::hostipaddr(), "10.1.2.3");

    // While the database fails, the last known values are used, and storing fails.
    installation.run("ALTER TABLE PMS_CONFIG RENAME TO PMS_CONFIG_GONE");
    EXPECT_NE(SetKwtsConfigValue("PM", "KEY", "x", "PUBLIC"), 0u);
    EXPECT_EQ(getKwtsConfigValueFromDB("PM", "HOST_IP", "dflt"), "10.1.2.3");
}

// Threads that read settings must not be delayed.
TEST(Settings, AreAvailableWhileTheDatabaseHangs) {
    using namespace std::chrono_literals;
    const PmInstallation installation(Database::Postgresql);
    EXPECT_EQ(SetKwtsConfigValue("PM", "KEY", "1", "PUBLIC"), 0u);
    EXPECT_EQ(getKwtsConfigIntValueFromDB("PM", "KEY", 0), 1);
    installation.run("UPDATE PMS_CONFIG SET CFG_VALUE = '2' WHERE CFG_KEY = 'KEY'"); // by another process
    std::this_thread::sleep_for(5100ms);
    EXPECT_EQ(getKwtsConfigIntValueFromDB("PM", "KEY", 0), 2) << "the first query already returns the new value";

    installation.run("UPDATE PMS_CONFIG SET CFG_VALUE = '3' WHERE CFG_KEY = 'KEY'");
    std::this_thread::sleep_for(5100ms);
    PostgresqlServer::instance().freeze();
    const auto start = std::chrono::steady_clock::now();
    for (int i = 0; i < 1000; ++i) EXPECT_EQ(getKwtsConfigIntValueFromDB("PM", "KEY", 0), 2);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 4s);
    PostgresqlServer::instance().thaw();
    eventually([&] { return getKwtsConfigIntValueFromDB("PM", "KEY", 0) == 3; });
    EXPECT_EQ(getKwtsConfigIntValueFromDB("PM", "KEY", 0), 3);
}

TEST(Settings, LabelsAreFoundEvenIfTheirFileWasNotAdded) {
    const PmInstallation installation;
    EXPECT_EQ(ZarvoGetResString("MENU_SELECT_RMEP"), "Select Remote MEP");
    std::string text;
    EXPECT_EQ(readResourceFile("OPERATION_LOG_IPFPM_PM_ENABLE", text), 0);
    EXPECT_EQ(text, "Enable IP FPM measurement");
    EXPECT_NE(readResourceFile("NO_LABEL", text), 0);
    EXPECT_EQ(ZarvoGetResString("NO_LABEL"), "");
}
