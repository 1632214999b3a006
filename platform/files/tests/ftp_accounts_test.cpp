/*
 * Tests account registration from end to end: the ftp-account program stores an account, and
 * FTPAccountIF and FTPConfigure read it back. The tests create a TestRoot and look for the
 * accounts file and the login directories below it. The ownership tests need root, and the last
 * test writes malformed files itself instead of running the program.
 */
#include "files/ftp_accounts.h"
#include "files/ftp_settings.h"

#include "files/testing/file_server.h"
#include "tracelog/log_capture.h"

#include <gtest/gtest.h>

#include <fstream>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;
using ZARVOcommon::FTPConfigure;

namespace {

// The password goes to the program's standard input. The single quotes keep its spaces, so it must
// not contain a single quote itself. The shell splits `arguments` into words, which lets a test
// leave some out. The result is 0 only if ftp-account, the last command of the pipe, succeeds.
int enter(const std::string& password, const std::string& arguments) {
    const std::string command = "printf '%s\\n' '" + password + "' | " PM_BINARY_DIR "/bin/ftp-account " + arguments;
    return std::system((command + " 2>/dev/null").c_str());
}

TEST(FtpAccounts, RegisteredAccountIsReadThroughBothInterfaces) {
    const TestRoot root;
    std::list<FTPAccountInfo> accounts;
    std::list<std::string> names;
    FTPConfigure::Servers servers;
    std::string directory;
    FTPConfigure& settings = *FTPConfigure::instance();
    // Without any account the interfaces differ: this one succeeds with an empty list, while
    // getNames() returns an error code.
    EXPECT_EQ(FTPAccountIF::GetFTPAccountInfoByAppName("PM", accounts), 0);
    EXPECT_TRUE(accounts.empty());
    EXPECT_EQ(settings.getNames(names), 0x39000109);

    ASSERT_EQ(enter("s3cret pass", "10.0.0.5 loader 2121 2222"), 0);
    ASSERT_EQ(FTPAccountIF::GetFTPAccountInfoByAppName("PM", accounts), 0);
    // No directory was passed to the program, so the account gets the default one.
    const std::string home = root / "ftp";
    // One record holds the login twice and both ports. getServers() splits it into an "ftp" entry
    // with port 2121 and an "sftp" entry with port 2222, with numbers as strings.
    EXPECT_EQ(accounts, (std::list<FTPAccountInfo>{
                            {"10.0.0.5", home, "", "loader", "s3cret pass", "loader", "s3cret pass", 2121, 2222}}));
    EXPECT_EQ(settings.getNames(names), 0);
    EXPECT_EQ(names, std::list<std::string>{"PM"});
    EXPECT_EQ(settings.getServers("PM", servers), 0);
    EXPECT_EQ(servers["ftp"], (std::map<std::string, std::string>{{"ftpType", "0"},
                                                                  {"ftpServerAddress", "10.0.0.5"},
                                                                  {"ftpName", "loader"},
                                                                  {"password", "s3cret pass"},
                                                                  {"ftpHomeDir", home},
                                                                  {"ftpPort", "2121"}}));
    EXPECT_EQ(servers["sftp"]["ftpType"], "1");
    EXPECT_EQ(servers["sftp"]["ftpPort"], "2222");

    // The password must not be readable in the file, and only the owner may read or write the
    // file.
    const fs::path file = root / "etc/ftp_accounts.json";
    std::ifstream stream(file);
    const std::string text{std::istreambuf_iterator<char>(stream), {}};
    EXPECT_EQ(text.find("s3cret"), std::string::npos);
    EXPECT_EQ(fs::status(file).permissions(), fs::perms::owner_read | fs::perms::owner_write);

    // Another login directory is prepared like the default one.
    ASSERT_EQ(enter("new", "10.0.0.5 loader 21 22 " + (root / "uploads").string()), 0);
    EXPECT_EQ(settings.getDirectory(directory), 0);
    EXPECT_EQ(directory, root / "uploads");
    for (const char* login : {"ftp", "uploads"})
        for (const char* told : {"bulk_statistics", "ftproot/bulk_statistics", "ftproot/Bulk_Stat/KSL"})
            EXPECT_TRUE(fs::is_directory(root / login / told)) << login << " " << told;

    // In turn: no arguments, no login name, port 0, a port with a letter, and a port one above the
    // maximum of 65535.
    for (const char* wrong : {"", "10.0.0.5", "10.0.0.5 loader 0", "10.0.0.5 loader 21x", "10.0.0.5 loader 21 65536"})
        EXPECT_NE(enter("new", wrong), 0) << wrong;
    EXPECT_NE(enter("new", "10.0.0.5 loader 21 22 " + file.string()), 0) << "not a directory";
    // Rejected input must leave the stored account as the last successful call made it.
    EXPECT_EQ(settings.getDirectory(directory), 0);
    EXPECT_EQ(directory, root / "uploads");
}

TEST(FtpAccounts, AccountOwnsTheFolderOfAccessDevices) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can hand over folders";
    const TestRoot root;
    const auto ownerOf = [&](const char* folder) {
        struct stat status {};
        EXPECT_EQ(::stat((root / folder).c_str(), &status), 0);
        return status.st_uid;
    };
    ASSERT_EQ(enter("secret", "10.0.0.5 nobody"), 0);
    EXPECT_EQ(ownerOf("ftp/bulk_statistics"), ::getpwnam("nobody")->pw_uid);
    ASSERT_EQ(enter("secret", "10.0.0.5 nobody 21 22 " + (root / "uploads").string()), 0);
    EXPECT_EQ(ownerOf("uploads/bulk_statistics"), ::getpwnam("nobody")->pw_uid);
    // The folder exists already and belongs to "nobody", so this shows that the owner changes with
    // the account and isn't just set when the folder is created.
    ASSERT_EQ(enter("secret", "10.0.0.5 root 21 22 " + (root / "uploads").string()), 0);
    EXPECT_EQ(ownerOf("uploads/bulk_statistics"), 0u) << "the account was changed";
}

TEST(FtpAccounts, ServiceCanReadWhatRootHasRegistered) {
    if (::geteuid() != 0) GTEST_SKIP() << "only root can hand over files";
    const TestRoot root;
    // Copied because getpwnam() returns a pointer to storage that later calls may overwrite.
    const passwd service = *::getpwnam("nobody");
    fs::create_directories(root / "etc");
    ASSERT_EQ(::chown((root / "etc").c_str(), service.pw_uid, service.pw_gid), 0);
    // The first pass creates the file. The chown() at the end of the loop gives it to root, so the
    // second pass shows that changing an existing file restores its owner.
    for (const char* what : {"new", "changed"}) {
        ASSERT_EQ(enter("secret", "10.0.0.5 nobody"), 0);
        struct stat status {};
        EXPECT_EQ(::stat((root / "etc/ftp_accounts.json").c_str(), &status), 0);
        EXPECT_EQ(status.st_uid, service.pw_uid) << what;
        EXPECT_EQ(status.st_mode & 0777, 0600u);
        EXPECT_EQ(::chown((root / "etc/ftp_accounts.json").c_str(), 0, 0), 0); // older versions left it like this
    }
}

TEST(FtpAccounts, InvalidFilesAreReported) {
    const TestRoot root;
    fs::create_directories(root / "etc");
    // The errors lie at successive levels: broken JSON, no object at the top, no list for the
    // application, no object in the list, a port that is a string, and an unacceptable password
    // value.
    for (const char* text : {"{", "[]", R"({"PM": 1})", R"({"PM": [1]})", R"({"PM": [{"ftpPort": "21"}]})",
                             R"({"PM": [{"ftpPassword": "plain"}]})"}) {
        std::ofstream(root / "etc/ftp_accounts.json") << text;
        const LogCapture log;
        std::list<FTPAccountInfo> accounts;
        FTPConfigure::Servers servers;
        EXPECT_EQ(FTPAccountIF::GetFTPAccountInfoByAppName("PM", accounts), 0x39000003) << text;
        EXPECT_TRUE(accounts.empty());
        EXPECT_EQ(FTPConfigure::instance()->getServers("PM", servers), 0x39000003) << text;
        // The rejected password value must not be copied into a log message.
        EXPECT_FALSE(log.has("plain"));
    }
}

} // namespace
