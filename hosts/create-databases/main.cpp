/*
 * Creates or upgrades the databases of an installation and, when creating, stores devices' secrets
 * encrypted. The whole input is read and checked before the databases are made, so that a
 * malformed line ends the program while nothing has been created yet. Each secret is then written
 * by an UPDATE of its own, and those without a row are reported and counted. The exit code is 0 on
 * success, 1 on an error or a refused secret and 2 for wrong arguments.
 */
#include "databases.h"
#include "dbgate/dbgate.h"
#include "zarvo_cipher/zarvo_cipher.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <iostream>
#include <map>
#include <sstream>

namespace {

constexpr const char* kUsage = R"(create-databases [FOLDER-OF-THE-SCHEMA] < SECRETS
Creates the databases of the installation and stores the devices' secrets. A line of SECRETS contains a device, the
column and the secret, separated by single blanks:

  12 GET_COMMUNITY public
  12 FTP_PWD open sesame

create-databases --upgrade [FOLDER-OF-THE-SCHEMA]
Updates the databases after a new version of the programs was installed.
)";

// The accepted columns, each with the table that store() updates for it. Since readSecrets()
// refuses other columns, at() finds a table for each secret that reaches store().
const std::map<std::string, std::string> tables = {
    {"GET_COMMUNITY", "INV_SNMP_PARA"}, {"SET_COMMUNITY", "INV_SNMP_PARA"}, {"AUTH_PWD", "INV_SNMP_PARA"},
    {"PRIV_PWD", "INV_SNMP_PARA"},      {"LOGIN_PWD", "INV_DEV_ACCESS"},    {"FTP_PWD", "INV_DEV_ACCESS"},
};

struct Secret {
    std::uint32_t device;
    std::string column, text;
};

std::vector<Secret> readSecrets() {
    std::vector<Secret> secrets;
    int number = 0;
    for (std::string line; std::getline(std::cin, line);) {
        ++number;
        if (line.ends_with('\r')) line.pop_back(); // the file comes from Windows
        if (line.empty()) continue;
        std::istringstream words(line);
        Secret secret;
        // Blanks before the device and the column are skipped, but get() takes exactly one
        // character after the column, so that further blanks belong to the secret. "12 FTP_PWD
        // open sesame" gives 12, FTP_PWD and "open sesame".
        if (!(words >> secret.device >> secret.column) || !tables.contains(secret.column) || words.get() != ' ')
            throw std::runtime_error("line " + std::to_string(number) + " of the secrets is not: DEVICE COLUMN SECRET");
        std::getline(words, secret.text);
        secrets.push_back(secret);
    }
    return secrets;
}

// Returns false, after a message, unless exactly one row was updated: the device's row must exist
// already, since nothing is inserted here. Throws if the encryption fails.
bool store(const Secret& secret) {
    std::string stored;
    const std::string place = secret.column + " of device " + std::to_string(secret.device);
    if (ZARVOAESCipher::encryptEx(secret.text, stored) != 0) throw std::runtime_error("cannot encrypt " + place);
    dao::CSqlSession session;
    const auto status = session.ExecSql_OnlyForFrame("secret", dao::SQL_ANY,
                                                     "UPDATE {table} SET {column} = :stored WHERE DEV_ID = :device",
                                                     {{"table", tables.at(secret.column)},
                                                      {"column", secret.column},
                                                      {"stored", stored},
                                                      {"device", secret.device}});
    if (status.GetRowsDone() == 1) return true;
    std::cerr << "create-databases: no row for " << place << ' ' << status.GetErrText() << '\n';
    return false;
}

} // namespace

int main(int count, char** arguments) {
    std::vector<std::string> folder(arguments + 1, arguments + count);
    // Removes the option wherever it stands, so that what is left can be at most the folder.
    const bool isUpgrade = std::erase(folder, "--upgrade") > 0;
    if (folder.size() > 1 || (folder.size() == 1 && folder[0].starts_with('-'))) {
        std::cerr << kUsage;
        return 2;
    }
    if (folder.empty()) {
        ns_zarvosdk_wrap::GrxGetServerPath(folder.emplace_back());
        folder[0] += "database";
    }
    try {
        if (isUpgrade) {
            UpgradeDatabases(folder[0]);
            return 0;
        }
        const auto secrets = readSecrets();
        MakeDatabases(folder[0]);
        // The predicate stores the secrets as it counts, so one refused secret does not keep the
        // following ones from being stored.
        const auto refused = std::ranges::count_if(secrets, [](const Secret& secret) { return !store(secret); });
        if (refused == 0) return 0;
        std::cerr << "create-databases: the databases were created, but without these secrets. Store the output of "
                     "`secret` instead.\n";
        return 1;
    } catch (const std::exception& error) {
        std::cerr << "create-databases: " << error.what() << '\n';
        return 1;
    }
}
