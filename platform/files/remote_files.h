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
    std::chrono::seconds stallTimeout{60}; // the longest time in which nothing moves
    size_t mostFetched = 256 << 20;        // bytes of all files: many times what devices write, and no full disk
};

// One connection for one thread, beneath CFtpClient and the SFTP wrapper. Remote paths are absolute or relative to the
// login directory. After a failure the object can be used again.
class ZARVO_API RemoteFiles {
public:
    using AcceptNewHostKey = std::function<bool(const std::string& fingerprint)>;

    explicit RemoteFiles(RemoteServer server, AcceptNewHostKey accept = {}); // without it only known SFTP servers
    ~RemoteFiles();

    int connect();
    int list(const std::string& directory, std::vector<std::string>& names); // sorted, without "." and ".."
    int get(const std::string& remote, const std::string& local);            // replaces a file, leaves no part of one
    int put(const std::string& local, const std::string& remote);            // makes no directories
    void close();
    const std::string& error() const { return error_; } // libcurl's reason for the latest failure

private:
    enum class Kind { login, list, get, put };
    using Move = std::function<size_t(char* data, size_t size)>; // takes what arrives, gives what is sent
    struct Transfer;
    int perform(const std::string& path, Kind kind, Move move);
    int fail(std::string reason);
    void stopListening();

    RemoteServer server_;
    AcceptNewHostKey accept_;
    size_t fetched_ = 0;                          // since the connection began
    std::set<int> sockets_;                       // that libcurl has open
    std::unique_ptr<void, void (*)(void*)> curl_; // keeps the connection
    std::string error_;
};
