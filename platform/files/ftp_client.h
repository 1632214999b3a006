#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

class RemoteFiles;

namespace JKV_FTP_CLIENT {

// An FTP connection. Functions return 0, 0x3BB00007 (user or password rejected) or 0x3BB00001. After a failure the
// client can be used again.
class ZARVO_API CFtpClient {
public:
    CFtpClient(const std::string& host, uint16_t port, const std::string& user, const std::string& password);
    ~CFtpClient();

    int Login();
    int ListFile(const std::string& directory, std::vector<std::string>& names);
    int GetOneFile(const std::string& remote, const std::string& local);
    int PutOneFileToFile(const std::string& local, const std::string& remote);
    void Close(); // for outside callers: the destructor does this too

private:
    std::unique_ptr<RemoteFiles> files_;
};

} // namespace JKV_FTP_CLIENT
