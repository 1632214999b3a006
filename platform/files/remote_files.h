#pragma once

#include "zarvo_sdk/export.h"

#include <chrono>
#include <cstdint>
#include <functional>
#include <memory>
#include <set>
#include <string>
#include <vector>

// The results of all FTP and SFTP calls.
inline constexpr int remoteDone = 0, remoteFailed = 0x3BB00001, remoteLoginRefused = 0x3BB00007;

struct RemoteServer {
    enum class Protocol { ftp, sftp } protocol;
    std::string host;
    uint16_t port;
    std::string user, password;
    std::chrono::seconds connectTimeout{10};
    std::chrono::seconds stallTimeout{60}; // maximum time without any data transfer
    // Total size of all files: far more than devices write, but not enough to fill a disk.
    size_t mostFetched = 256 << 20;
};

// A connection, for use by one thread. CFtpClient and the SFTP wrapper are based on it. Remote paths are absolute or
// relative to the login directory. After a failure the object can be used again.
class ZARVO_API RemoteFiles {
public:
    using AcceptNewHostKey = std::function<bool(const std::string& fingerprint)>;

    // Without `accept`, only known SFTP servers are accepted.
    explicit RemoteFiles(RemoteServer server, AcceptNewHostKey accept = {});
    ~RemoteFiles();

    int connect();
    int list(const std::string& directory, std::vector<std::string>& names); // sorted, without "." and ".."
    // Replaces an existing file; a partial file is never left.
    int get(const std::string& remote, const std::string& local);
    int put(const std::string& local, const std::string& remote); // doesn't create directories
    void close();
    const std::string& error() const { return error_; } // libcurl's message for the last failure

private:
    enum class Kind { login, list, get, put };
    using Move = std::function<size_t(char* data, size_t size)>; // receives or provides data
    struct Transfer;
    int perform(const std::string& path, Kind kind, Move move);
    int fail(std::string reason);
    void stopListening();

    RemoteServer server_;
    AcceptNewHostKey accept_;
    size_t fetched_ = 0;                          // since the connection began
    std::set<int> sockets_;                       // opened by libcurl
    std::unique_ptr<void, void (*)(void*)> curl_; // keeps the connection open
    std::string error_;
};
