#include "nbi_export/push_task.h"

#include "common/constants.h"
#include "common/result_codes.h"
#include "files/ftp_client.h"
#include "files/remote_files.h"
#include "files/sftp_session.h"
#include "nbi_export/settings.h"
#include "pm_common/failure.h"
#include "zarvo_cipher/zarvo_cipher.h"

#include <algorithm>
#include <filesystem>
#include <functional>

namespace nbi_export {

namespace {

using Put = std::function<int(const std::string& local, const std::string& remote)>;

bool getPassword(const StPushDestination& to, AutoPassword& password) {
    constexpr std::size_t longest = 255;
    std::string plain;
    const int result = CPMSCommonFunctions::decryptPassword(to.password, plain);
    password = AutoPassword(std::move(plain));
    if (result != 0)
        failure(u32(result), "The password cannot be decrypted, host:" + to.host);
    else if (password.text().size() > longest)
        failure(rc::Failed, "Decrypted p**d length exceeds 256 characters,host:" + to.host);
    else
        return true;
    return false;
}

// Tries to send each file until it succeeds or there are no attempts left.
void putFiles(const StPushDestination& to, const std::vector<StPushFileEntry>& files, const Put& put) {
    for (const StPushFileEntry& file : files) {
        const std::filesystem::path local = file.localPath;
        const std::string remote = std::filesystem::path(to.remoteDirectory) /
                                   (file.remoteName.empty() ? local.filename().string() : file.remoteName);
        for (int attempt = 0; attempt <= std::max(to.retryCount, 0); ++attempt) {
            const int result = put(local, remote);
            if (result == 0) break;
            LogProcess::Warn("Error in pushing file: " + file.localPath + " to " + to.host + ":" + remote +
                             " ,Retry No: " + std::to_string(attempt) + " ,Error Code:" + std::to_string(result));
        }
    }
}

void pushFilesUsingFTP(const StPushDestination& to, const std::vector<StPushFileEntry>& files) {
    AutoPassword password;
    if (!getPassword(to, password)) return;
    JKV_FTP_CLIENT::CFtpClient client(to.host, std::uint16_t(to.port), to.user, password.text());
    if (const int result = client.Login(); result == 0)
        putFiles(to, files, [&](auto& local, auto& remote) { return client.PutOneFileToFile(local, remote); });
    else
        failure(u32(result), (result == remoteLoginRefused ? "Failed to connect FTP Invalid user name or -- host:"
                                                           : "Failed to connect FTP--host:") +
                                 to.host);
}

void pushFilesUsingSFTP(const StPushDestination& to, const std::vector<StPushFileEntry>& files) {
    AutoPassword password;
    if (!getPassword(to, password)) return;
    const SftpSession session;
    if (!session) return;
    SFTP_Session callbacks; // stores the keys of new servers
    if (const int result = session->connect({to.host, std::uint16_t(to.port), to.user, password.text()}, callbacks);
        result == 0)
        putFiles(to, files, [&](auto& local, auto& remote) { return session->putFile(local, remote); });
    else
        LogProcess::Warn("SFTP-SFTP could not connect ,Error Code:" + std::to_string(result) + " host:" + to.host);
}

} // namespace

CPushFilesTask::CPushFilesTask() { activate(setting("PUSH_FILE_THREAD_COUNT")); }

void CPushFilesTask::processMsg(StPushFiles& request) {
    for (const StPushDestination& to : request.destinations) {
        if (to.host.empty() || to.user.empty() || to.password.empty() || to.remoteDirectory.empty())
            LogProcess::Debug("CPushFilesTask::pushFiles-Invalid push file destination info");
        else if (to.protocol == FTP)
            pushFilesUsingFTP(to, request.files);
        else if (to.protocol == SFTP)
            pushFilesUsingSFTP(to, request.files);
        else
            LogProcess::Debug("CPushFilesTask::pushFiles-Invalid protocol: " + to.protocol);
    }
}

} // namespace nbi_export
