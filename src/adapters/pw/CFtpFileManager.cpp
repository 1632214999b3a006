#include "adapters/pw/CFtpFileManager.h"

#include "adapters/bulk_statistics/statistics_tables.h"
#include "adapters/pw/CGetFileStrategy.h"
#include "adapters/pw/settings.h"
#include "files/ftp_client.h"
#include "files/remote_files.h"
#include "files/sftp_session.h"
#include "pm_common/failure.h"
#include "pm_common/texts.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <functional>

namespace pw {

namespace {

using CGetFileStrategy::Names;

constexpr u32 kFtp = 1;
constexpr std::size_t kLongestPassword = 255;

Names directoriesOf(const _StxFtpConfigInfo& server) {
    Names directories = CPMSCommonFunctions::SplitStr(server.strFetchDir, ",");
    std::erase(directories, "");
    return directories;
}

bool getPassword(const _StxFtpConfigInfo& server, AutoPassword& password) {
    std::string plain;
    const int result = ZARVOAESCipher::decryptEx(server.strPassword, plain);
    password = AutoPassword(std::move(plain));
    if (result != 0) failure(u32(result), "The password cannot be decrypted, host: " + server.strServerIP);
    return result == 0;
}

// Returns the results for the new files, in the order in which they were fetched.
std::vector<int> fetchNew(stFileInfo& request, const Names& listed,
                          const std::function<int(const std::string& name, const std::string& local)>& get) {
    const stCollectionTask& task = *request.lstCollectTask.front();
    for (const std::string& name : listed) LogProcess::Warn("File Name =  " + name);
    std::vector<int> results;
    for (const std::string& name : CGetFileStrategy::whichFileToGet(task.ulDevID, listed, request.bFileNotChanged)) {
        if (!bulk_statistics::isFileName(name)) {
            LogProcess::Warn("Not a file name, skipped: " + name);
            continue;
        }
        results.push_back(get(name, request.strFilePath + "/" + name));
        if (results.back() == 0)
            request.lstFetched.push_back(name);
        else
            failure(u32(results.back()), "Get File Failed :" + task.oXFtpConfig.strServerIP + name);
    }
    return results;
}

u32 getDevFileByFtp(const _StxFtpConfigInfo& server, stFileInfo& request) {
    AutoPassword password;
    if (!getPassword(server, password)) return rc::Failed;
    if (password.text().size() > kLongestPassword)
        return failure(rc::Failed, "Decrypted length exceeds 256 characters, FTP host: " + server.strServerIP +
                                       ", port: " + std::to_string(server.nPort));
    JKV_FTP_CLIENT::CFtpClient client(server.strServerIP, u16(server.nPort), server.strUserName, password.text());
    if (const int code = client.Login(); code != 0) {
        failure(u32(code), (code == remoteLoginRefused ? "Failed to connect FTP Invalid user name-- host: "
                                                       : "Failed to connect FTP-- host: ") +
                               server.strServerIP);
        return rc::Failed;
    }
    u32 result = rc::Failed;
    for (const std::string& directory : directoriesOf(server)) {
        Names listed;
        if (client.ListFile("/" + directory, listed) != 0) {
            failure(rc::Failed, "CFtpFileManager::getDevFileByFtp Failed to FTPRemoteGlob : " + server.strServerIP);
            continue;
        }
        const auto results = fetchNew(request, listed, [&](const std::string& name, const std::string& local) {
            return client.GetOneFile("/" + directory + "/" + name, local);
        });
        if (!results.empty()) result = u32(results.back());
    }
    return result;
}

// Returns the names that end in .dat, or if there are none, those that end in .txt.
int listFiles(const SftpSession& session, Names& names) {
    std::list<std::string> found;
    int code = session->getFileOrDirAttr("*.dat", found);
    if (code != 0) {
        failure(u32(code), "Get dat file getFileOrDirAttr failed");
        code = session->getFileOrDirAttr("*.txt", found);
    }
    names.assign(found.begin(), found.end());
    return code;
}

u32 GetClientFile(const SftpSession& session, const _StxFtpConfigInfo& server, stFileInfo& request) {
    u32 result = rc::Failed;
    for (const std::string& directory : directoriesOf(server)) {
        if (const int code = session->changeDir("/" + directory); code != 0) {
            failure(u32(code), "/" + directory + " :Not exist");
            continue;
        }
        Names listed;
        if (const int code = listFiles(session, listed); code != 0) {
            failure(u32(code), "getFileOrDirAttr failed");
            continue;
        }
        const auto results = fetchNew(request, listed, [&](const std::string& name, const std::string& local) {
            return session->getFile(name, local);
        });
        if (std::ranges::find(results, 0) != results.end()) result = rc::Ok;
    }
    return result;
}

u32 getFileBySftp(const _StxFtpConfigInfo& server, stFileInfo& request) {
    AutoPassword password;
    if (!getPassword(server, password)) return rc::Failed;
    const SftpSession session;
    if (!session) return failure(rc::Failed, "Failed to get New session");
    session.connectWithin(setting("FTP_CONNECT_TIMEOUT"));
    SFTP_Session callbacks; // stores the host keys of new servers
    const SFTP_Login login{server.strServerIP, u16(server.nPort), server.strUserName, password.text()};
    if (const int code = session->connect(login, callbacks); code != 0) {
        failure(u32(code), " pSession->connect() failed! IP:" + server.strServerIP + server.strUserName);
        return rc::Failed;
    }
    return GetClientFile(session, server, request);
}

} // namespace

u32 CFtpFileManager::getDevFileByXFtp(stFileInfo& request) {
    if (request.lstCollectTask.empty() || !request.lstCollectTask.front())
        return failure(rc::Failed, "CollectTask is NULL");
    const _StxFtpConfigInfo& server = request.lstCollectTask.front()->oXFtpConfig;
    if (server.strServerIP.empty()) return failure(rc::Failed, "pFtpConf is NULL!! No FTP configuration found");
    request.bFileNotChanged = false;
    request.lstFetched.clear();
    const u32 result = server.nProtocolType == kFtp ? getDevFileByFtp(server, request) : getFileBySftp(server, request);
    // Only set at the end, because the files in all directories have the same number.
    for (const std::string& name : request.lstFetched)
        CGetFileStrategy::setFileHavegot(request.lstCollectTask.front()->ulDevID, name);
    return result;
}

} // namespace pw
