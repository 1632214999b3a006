/*
 * Offers RemoteFiles as an FTP-only client and passes its return codes on unchanged. Constructing
 * a client does not connect; the first request does, so Login serves to check the account early.
 */
#include "files/ftp_client.h"

#include "files/remote_files.h"

namespace JKV_FTP_CLIENT {

CFtpClient::CFtpClient(const std::string& host, uint16_t port, const std::string& user, const std::string& password)
    : files_(std::make_unique<RemoteFiles>(RemoteServer{RemoteServer::Protocol::ftp, host, port, user, password})) {}

// Defined here because the header only declares RemoteFiles, and unique_ptr needs the complete
// type to delete it.
CFtpClient::~CFtpClient() = default;

int CFtpClient::Login() { return files_->connect(); }

int CFtpClient::ListFile(const std::string& directory, std::vector<std::string>& names) {
    return files_->list(directory, names);
}

int CFtpClient::GetOneFile(const std::string& remote, const std::string& local) { return files_->get(remote, local); }

int CFtpClient::PutOneFileToFile(const std::string& local, const std::string& remote) {
    return files_->put(local, remote);
}

void CFtpClient::Close() { files_->close(); }

} // namespace JKV_FTP_CLIENT
