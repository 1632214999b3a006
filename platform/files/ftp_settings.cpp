/*
 * Presents the stored accounts as lists of names and maps of attributes. FTPConfigure holds no
 * data of its own: its getters read the file anew, so a change shows up with the next call.
 * getNames and getDirectory use readFTPAccounts, which leaves passwords encrypted, and so they do
 * not depend on decryption as getServers does.
 */
#include "files/ftp_settings.h"

#include "files/ftp_accounts_file.h"

namespace ZARVOcommon {

constexpr int nothingFound = 0x39000109;

FTPConfigure* FTPConfigure::instance() {
    static FTPConfigure configure;
    return &configure;
}

int FTPConfigure::getNames(std::list<std::string>& names) {
    names.clear();
    std::map<std::string, std::vector<FTPAccountInfo>> all;
    if (const int result = readFTPAccounts(all); result != 0) return result;
    for (const auto& [appName, accounts] : all)
        if (!accounts.empty()) names.push_back(appName);
    return names.empty() ? nothingFound : 0;
}

int FTPConfigure::getServers(const std::string& name, Servers& servers) {
    servers.clear();
    std::list<FTPAccountInfo> accounts;
    if (const int result = FTPAccountIF::GetFTPAccountInfoByAppName(name, accounts); result != 0) return result;
    // An unknown application is no error to GetFTPAccountInfoByAppName, which returns 0 and an
    // empty list; here it becomes nothingFound.
    if (accounts.empty()) return nothingFound;
    const FTPAccountInfo& account = accounts.front();
    const auto attributes = [&](const char* type, const std::string& user, const std::string& password, uint32_t port) {
        return std::map<std::string, std::string>{{"ftpType", type},
                                                  {"ftpServerAddress", account.defaultServerAddress},
                                                  {"ftpName", user},
                                                  {"password", password},
                                                  {"ftpHomeDir", account.rootDirectory},
                                                  {"ftpPort", std::to_string(port)}};
    };
    // Both entries come from the application's first account and share its address and directory.
    // With the default ports, "ftpPort" is "21" here and "22" below.
    servers["ftp"] = attributes("0", account.ftpUserName, account.ftpPassword, account.ftpPort);
    servers["sftp"] = attributes("1", account.sftpUserName, account.sftpPassword, account.sftpPort);
    return 0;
}

int FTPConfigure::getDirectory(std::string& path) {
    path.clear();
    std::map<std::string, std::vector<FTPAccountInfo>> all;
    if (const int result = readFTPAccounts(all); result != 0) return result;
    // The map is ordered by name, so "alarm" comes before "video", whatever their order in the
    // file.
    for (const auto& [appName, accounts] : all)
        if (!accounts.empty()) {
            path = accounts.front().rootDirectory;
            return 0;
        }
    return nothingFound;
}

} // namespace ZARVOcommon
