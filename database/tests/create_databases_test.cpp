#include "dbgate/configuration.h"
#include "dbgate/testing/installation.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <sys/stat.h>

namespace fs = std::filesystem;

namespace {

int createDatabases(const std::string& secrets) {
    const std::string program = PM_BINARY_DIR "/bin/create-databases " PM_SOURCE_DIR "/database 2>/dev/null";
    FILE* const input = popen(program.c_str(), "w");
    fputs(secrets.c_str(), input);
    return pclose(input);
}

TEST(CreateDatabases, storesSecretsAndLeavesWhatIsThere) {
    const TestInstallation installation;
    const fs::path folder = installation.root / "new";
    setenv("PM_DATABASE", ("sqlite:" + folder.string()).c_str(), 1);
    dao::ForgetInstallation();

    EXPECT_NE(createDatabases("12 GET_COMMUNITY public\n12 DEV_ID secret\n"), 0);
    EXPECT_FALSE(fs::exists(folder / "PMSDB.db"));

    EXPECT_NE(createDatabases("99 FTP_PWD of no device\n12 GET_COMMUNITY public\n12 FTP_PWD  open sesame \n"), 0);
    for (const auto& [select, secret] : {std::pair("SELECT GET_COMMUNITY FROM INV_SNMP_PARA", "public"),
                                         {"SELECT FTP_PWD FROM INV_DEV_ACCESS", " open sesame "}}) {
        std::string plain;
        EXPECT_EQ(ZARVOAESCipher::decryptEx(installation.value(select), plain), 0);
        EXPECT_EQ(plain, secret);
    }
    struct stat file {};
    stat((folder / "PMSDB.db").c_str(), &file);
    EXPECT_EQ(file.st_mode & 0777, 0600u);

    installation.run("DELETE FROM PMS_RESOURCE");
    EXPECT_NE(createDatabases(""), 0);
    EXPECT_EQ(installation.value("SELECT count(*) FROM PMS_RESOURCE"), "0");
}

} // namespace
