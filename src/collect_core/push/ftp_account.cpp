#include "collect_core/push/ftp_account.h"
#include "common/result_codes.h"
#include "files/ftp_settings.h"
#include "pm_common/files.h"
#include "tracelog/tracelog.h"
#include <cstdlib>
#include <sys/stat.h>

namespace CxFtpConfig {

u32 GetFTPConfig(_stFTPParam& account, const std::string&) {
    std::list<std::string> names;
    const int code = ZARVOcommon::FTPConfigure::instance()->getNames(names);
    return names.empty() ? u32(code) : getThirdFtpInfo(names.front(), account);
}

u32 getThirdFtpInfo(const std::string& configName, _stFTPParam& account) {
    const auto number = [](const std::string& text) { return int(std::strtol(text.c_str(), nullptr, 10)); };
    auto& service = *ZARVOcommon::FTPConfigure::instance();
    ZARVOcommon::FTPConfigure::Servers servers;
    if (service.getServers(configName, servers) == 0)
        for (auto& [name, attributes] : servers) {
            if (number(attributes["ftpType"]) != 0) continue;
            account = {.nFtpType = 0,
                       .nPort = number(attributes["ftpPort"]),
                       .strConfigName = configName,
                       .strUserName = attributes["ftpName"],
                       .strPassword = attributes["password"],
                       .strHomeDir = attributes["ftpHomeDir"] + "/pms",
                       .strServerIP = attributes["ftpServerAddress"]};
            break;
        }
    std::string directory;
    const int code = service.getDirectory(directory);
    if (code == 0) account.strHomeDir = directory + "/pms";
    if (!account.strHomeDir.empty() && !CPMSCommonFunctions::isDirectoryExists(account.strHomeDir) &&
        ::mkdir(account.strHomeDir.c_str(), 0755) != 0)
        LogProcess::Warn("Errorcode- " + std::to_string(rc::NoFtpDirectory) +
                         ", OUTPUT_DATA_FILE_ERROR:Failed to creat ftp directory: " + account.strHomeDir);
    return u32(code);
}

} // namespace CxFtpConfig
