#include "dbgate/KeyChangeHandler.h"
#include "dbgate/testing/installation.h"
#include "files/ftp_accounts.h"
#include "zarvo_cipher/installation_keys.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <fstream>
#include <memory>

namespace {

std::string stored(const std::string& plain) {
    std::string value;
    EXPECT_EQ(ZARVOAESCipher::encryptEx(plain, value), 0);
    return value;
}

std::string keyOf(const std::string& value) { return value.substr(0, value.find(':')); }

class KeyChange : public testing::TestWithParam<Database> {
protected:
    KeyChange() {
        put("a", first);
        put("b", "damaged");
        put("c", last);
        put("d", "");
    }
    void put(const std::string& resource, const std::string& value) {
        installation.run("INSERT INTO PMS_DATA_ATTRIBUTE VALUES ('" + resource + "', 218, '" + value + "')");
    }
    std::string value(const std::string& resource) const {
        return installation.value("SELECT DATA_ATTR_VALUE FROM PMS_DATA_ATTRIBUTE WHERE DATA_RES_ID = '" + resource +
                                  "'");
    }
    static int runProgram() { return std::system(PM_BINARY_DIR "/bin/key-change 2>/dev/null"); }

    const TestInstallation installation{GetParam()};
    const std::string first = stored("first"), last = stored("last");
};
INSTANTIATE_TEST_SUITE_P(Databases, KeyChange, bothDatabases, databaseName);

TEST_P(KeyChange, convertsReadableValues) {
    ASSERT_EQ(runProgram(), 0);
    for (const auto& [resource, before, plain] : {std::tuple("a", first, "first"), {"c", last, "last"}}) {
        std::string found;
        EXPECT_EQ(ZARVOAESCipher::decryptEx(value(resource), found), 0);
        EXPECT_EQ(found, plain);
        EXPECT_NE(keyOf(value(resource)), keyOf(before));
    }
    EXPECT_EQ(value("b"), "damaged");
    EXPECT_EQ(value("d"), "");
}

// Afterwards the earlier key can be deleted.
TEST_P(KeyChange, convertsTheSecretsOfDevicesAndUploads) {
    FTPAccountInfo account;
    account.ftpPassword = account.sftpPassword = "upload";
    ASSERT_EQ(FTPAccountIF::SetFTPAccountInfo("PM", account), 0);
    const std::pair<const char*, const char*> columns[] = {
        {"INV_SNMP_PARA", "GET_COMMUNITY"}, {"INV_SNMP_PARA", "SET_COMMUNITY"}, {"INV_SNMP_PARA", "AUTH_PWD"},
        {"INV_SNMP_PARA", "PRIV_PWD"},      {"INV_DEV_ACCESS", "LOGIN_PWD"},    {"INV_DEV_ACCESS", "FTP_PWD"}};
    installation.run(
        "DELETE FROM INV_SNMP_PARA; DELETE FROM INV_DEV_ACCESS; INSERT INTO INV_DEV_ACCESS (DEV_ID) VALUES"
        " (12); INSERT INTO INV_SNMP_PARA (DEV_ID, VERSION, AUTH_PWD) VALUES (12, 3, ''), (13, 3, 'open')");
    for (const auto& [table, column] : columns)
        installation.run("UPDATE " + std::string(table) + " SET " + column + " = '" + stored(column) +
                         "' WHERE DEV_ID = 12");
    ASSERT_NE(std::system(PM_BINARY_DIR "/bin/key-change --help 2>/dev/null"), 0);
    const std::string before = keyOf(stored(""));
    ASSERT_EQ(runProgram(), 0);
    for (const auto& [table, column] : columns) {
        const std::string after =
            installation.value("SELECT " + std::string(column) + " FROM " + table + " WHERE DEV_ID = 12");
        std::string found;
        EXPECT_EQ(ZARVOAESCipher::decryptEx(after, found), 0);
        EXPECT_EQ(found, column);
        EXPECT_EQ(std::stoi(keyOf(after)), std::stoi(before) + 1) << column;
    }
    EXPECT_EQ(installation.value("SELECT AUTH_PWD FROM INV_SNMP_PARA WHERE DEV_ID = 13"), "open");
    std::ifstream file(installation.root / "etc/ftp_accounts.json");
    const std::string accounts{std::istreambuf_iterator<char>(file), {}};
    EXPECT_NE(accounts.find("Password"), std::string::npos);
    EXPECT_EQ(accounts.find('"' + before + ':'), std::string::npos) << accounts;
}

TEST_P(KeyChange, rollsBackAllUpdates) {
    const std::unique_ptr<KeyChangeHandler> handler(_make_KeyChangeHandler());
    for (int i = 0; i < 2; ++i) {
        ASSERT_EQ(AddCipherKey(), 0);
        const std::string before = value("a");
        EXPECT_EQ(handler->Update(), 0);
        EXPECT_NE(value("a"), before);
    }
    EXPECT_EQ(handler->Rollback(), 0);
    EXPECT_EQ(value("a"), first);
    EXPECT_EQ(value("b"), "damaged");
    EXPECT_EQ(value("c"), last);
}

TEST_P(KeyChange, keepsValuesThatWereSetInTheMeantime) {
    const std::unique_ptr<KeyChangeHandler> handler(_make_KeyChangeHandler());
    ASSERT_EQ(AddCipherKey(), 0);
    EXPECT_EQ(handler->Update(), 0);
    const std::string fresh = stored("fresh");
    installation.run("UPDATE PMS_DATA_ATTRIBUTE SET DATA_ATTR_VALUE = '" + fresh + "' WHERE DATA_RES_ID = 'c'");
    EXPECT_EQ(handler->Rollback(), 0);
    EXPECT_EQ(value("a"), first);
    EXPECT_EQ(value("c"), fresh);
}

TEST_P(KeyChange, revertsAllValuesIfOneCannotBeWritten) {
    installation.run("ALTER TABLE PMS_DATA_ATTRIBUTE RENAME TO PMS_BEFORE; CREATE TABLE PMS_DATA_ATTRIBUTE ("
                     "DATA_RES_ID TEXT, DATA_ATTR_ID INTEGER, DATA_ATTR_VALUE TEXT, CHECK (DATA_RES_ID <> 'c' OR "
                     "DATA_ATTR_VALUE = '" +
                     last + "')); INSERT INTO PMS_DATA_ATTRIBUTE SELECT * FROM PMS_BEFORE");
    EXPECT_NE(runProgram(), 0);
    EXPECT_EQ(value("a"), first);
    EXPECT_EQ(value("c"), last);
}

TEST_P(KeyChange, findsItsDatabaseAmongSeveral) {
    if (GetParam() == Database::Sqlite) GTEST_SKIP() << "has no others";
    installation.run("CREATE SCHEMA PMSDB_2");
    EXPECT_NE(runProgram(), 0);
    EXPECT_EQ(value("a"), first);
    installation.run("CREATE SCHEMA PMSDB_1; CREATE TABLE PMSDB_1.PMS_DATA_ATTRIBUTE AS "
                     "SELECT * FROM PMSDB.PMS_DATA_ATTRIBUTE");
    EXPECT_EQ(runProgram(), 0);
    EXPECT_EQ(value("a"), first);
    EXPECT_NE(installation.value("SELECT DATA_ATTR_VALUE FROM PMSDB_1.PMS_DATA_ATTRIBUTE ORDER BY DATA_RES_ID"), first);
}

} // namespace
