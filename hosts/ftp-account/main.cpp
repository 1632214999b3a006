// Registers the account with which devices upload their files. Its password is read from standard input.

#include "common/hidden_input.h"
#include "files/ftp_accounts.h"
#include "files/vyk.h"
#include "pm_common/files.h"
#include "zarvo_sdk/server_paths.h"

#include <charconv>
#include <filesystem>
#include <iostream>
#include <string_view>

namespace {

// The whole text must be a number: from_chars takes neither blanks nor a plus sign in front, and
// the comparison with the end refuses "21x". "0" and "65536" are parsed, but fail the range check.
bool readPort(std::string_view text, uint32_t& port) {
    const auto [end, error] = std::from_chars(text.begin(), text.end(), port);
    return error == std::errc() && end == text.end() && port >= 1 && port <= 65535;
}

bool readPassword(std::string& password) {
    const HiddenInput hidden("Password: ");
    return static_cast<bool>(std::getline(std::cin, password));
}

} // namespace

int main(int count, char** arguments) {
    FTPAccountInfo account;
    std::string password;
    // The password is read last, so that nobody is asked for it when the other arguments are
    // already wrong.
    if (count < 3 || count > 6 || (count > 3 && !readPort(arguments[3], account.ftpPort)) ||
        (count > 4 && !readPort(arguments[4], account.sftpPort)) || !readPassword(password)) {
        std::cerr
            << "usage: ftp-account ADDRESS USER [FTP-PORT [SFTP-PORT [LOGIN-DIRECTORY]]] < PASSWORD\n"
               "Registers the account with which devices upload files to this machine. LOGIN-DIRECTORY is its login "
               "directory;\nthe default is ftp/ in the installation.\n";
        return 2;
    }
    if (password.ends_with('\r')) password.pop_back(); // the file comes from Windows
    account.defaultServerAddress = arguments[1];
    account.ftpUserName = account.sftpUserName = arguments[2];
    account.ftpPassword = account.sftpPassword = password;
    if (count > 5) account.rootDirectory = arguments[5];
    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    // An absolute login directory replaces the root in this expression, a relative one is put
    // below it, and an empty one leaves the root itself. That is why "ftp" is added below for the
    // empty case.
    const std::filesystem::path directory = std::filesystem::path(root) / account.rootDirectory;
    if (std::error_code error; std::filesystem::create_directories(directory, error), error) {
        std::cerr << "ftp-account: " << directory.string() << ": " << error.message() << '\n';
        return 1;
    }
    // Running processes have only prepared the old login directory.
    if (FTPAccountIF::SetFTPAccountInfo("PM", account) != 0 || VYK::init() != 0) return 1;
    // The collector hands over the folders of routers when it sends them their upload settings.
    const std::string uploads = (account.rootDirectory.empty() ? directory / "ftp" : directory) / "bulk_statistics";
    // A failure here is only a warning, and the exit code stays 0, because the account is already
    // registered at this point.
    if (CPMSCommonFunctions::changeFTPDirOwnerAndGroup(uploads, account.ftpUserName) != 0)
        std::cerr << "ftp-account: access devices may not be able to upload: " << uploads << " does not belong to "
                  << account.ftpUserName << '\n';
    return 0;
}
