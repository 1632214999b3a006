/*
 * Runs the programs create-databases and key-change as child processes and judges them by their
 * exit status and by what they leave in files and tables. A TestInstallation supplies the folder
 * and the queries, and PM_DATABASE or an argument tells the program where to work. The upgrade
 * tests write their own numbered scripts into that folder and run the same command several times,
 * so each step depends on the state that the one before has left.
 */
#include "dbgate/configuration.h"
#include "dbgate/testing/installation.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <fstream>
#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

// Secrets go to the program's standard input. The result is the wait status of pclose, which is 0
// only if the program ended normally with exit code 0.
int createDatabases(const std::string& secrets) {
    const std::string program = PM_BINARY_DIR "/bin/create-databases " PM_SOURCE_DIR "/database 2>/dev/null";
    FILE* const input = popen(program.c_str(), "w");
    fputs(secrets.c_str(), input);
    return pclose(input);
}

TEST(CreateDatabases, storesSecretsAndKeepsExistingDatabases) {
    const TestInstallation installation;
    const fs::path folder = installation.root / "new";
    setenv("PM_DATABASE", ("sqlite:" + folder.string()).c_str(), 1);
    // The queries below are meant for the new folder, so what this process remembers of the former
    // location has to go.
    dao::ForgetInstallation();

    // One line that names no secret column refuses the whole input, although the line before it is
    // good.
    EXPECT_NE(createDatabases("12 GET_COMMUNITY public\n12 DEV_ID secret\n"), 0);
    EXPECT_FALSE(fs::exists(folder / "PMSDB.db"));

    // The unknown device 99 makes the exit status nonzero, but the other secrets are stored. One
    // space ends the column name, so the second space and the trailing one belong to the password,
    // while the carriage return does not belong to the community.
    EXPECT_NE(createDatabases("99 FTP_PWD of no device\n12 GET_COMMUNITY public\r\n12 FTP_PWD  open sesame \n"), 0);
    for (const auto& [select, secret] : {std::pair("SELECT GET_COMMUNITY FROM INV_SNMP_PARA", "public"),
                                         {"SELECT FTP_PWD FROM INV_DEV_ACCESS", " open sesame "}}) {
        std::string plain;
        EXPECT_EQ(ZARVOAESCipher::decryptEx(installation.value(select), plain), 0);
        EXPECT_EQ(plain, secret);
    }
    struct stat file {};
    stat((folder / "PMSDB.db").c_str(), &file);
    EXPECT_EQ(file.st_mode & 0777, 0600u);

    // Empty the table first: if the second call filled the databases again, the count would no
    // longer be 0.
    installation.run("DELETE FROM PMS_RESOURCE");
    EXPECT_NE(createDatabases(""), 0);
    EXPECT_EQ(installation.value("SELECT count(*) FROM PMS_RESOURCE"), "0");
}

TEST(KeyChange, addsNoKeyDuringAnOutage) {
    const TestInstallation installation;
    const fs::path keys = installation.root / "etc/cipher.keys";
    std::string secret;
    ZARVOAESCipher::encryptEx("public", secret); // creates the first key
    const auto size = fs::file_size(keys);
    for (const char* const database : {"postgresql:host=/nowhere", "postgres:dbname=pm"}) {
        setenv("PM_DATABASE", database, 1);
        EXPECT_NE(std::system(PM_BINARY_DIR "/bin/key-change 2>/dev/null"), 0);
    }
    EXPECT_EQ(fs::file_size(keys), size);
}

class Upgrades : public testing::TestWithParam<Database> {
protected:
    void write(const std::string& script, const std::string& text) const {
        std::ofstream(installation.root / script) << text;
    }
    bool upgrade() const {
        return std::system(
                   (PM_BINARY_DIR "/bin/create-databases --upgrade " + installation.root.string() + " 2>/dev/null")
                       .c_str()) == 0;
    }
    const TestInstallation installation{GetParam()};
};
INSTANTIATE_TEST_SUITE_P(Databases, Upgrades, bothDatabases, databaseName);

TEST_P(Upgrades, runOnceAndCompletelyOrNotAtAll) {
    installation.run("DELETE FROM PMS_ID_VALUE WHERE ID_NAME = 'Upgrade'");
    EXPECT_FALSE(upgrade()) << "wrong folder";
    write("pmsdb.sql", "");
    EXPECT_TRUE(upgrade());
    write("upgrade-1.sql", "UPDATE PMS_RESOURCE SET MAIN_TYPE = MAIN_TYPE + 1");
    // The second statement names COLOR, not COLOUR, so the script fails after its first statement
    // has worked. If the new column stayed, the corrected script below would fail on it.
    write("upgrade-2.sql", "ALTER TABLE PMS_RESOURCE ADD COLUMN COLOUR TEXT; UPDATE PMS_RESOURCE SET COLOR = 'red'");
    EXPECT_FALSE(upgrade());
    // There is no line break after the comment, so whatever the program appended on the same line
    // would be lost in it.
    write("upgrade-2.sql", "ALTER TABLE PMS_RESOURCE ADD COLUMN COLOUR TEXT; -- the last line");
    EXPECT_TRUE(upgrade());
    EXPECT_TRUE(upgrade());
    // Another run of upgrade-1.sql would have raised MAIN_TYPE once more, and the query needs the
    // column from upgrade-2.sql.
    EXPECT_EQ(installation.value("SELECT MAIN_TYPE FROM PMS_RESOURCE WHERE COLOUR IS NULL"), "7");
}

} // namespace
