#pragma once

#include "zarvo_sdk/testing/test_root.h"

#include <cstdint>
#include <filesystem>
#include <string>
#include <sys/types.h>

// A real FTP or SFTP server on a free port of this machine, started with hosts/file-server. It stops when this object
// is destroyed.
class FileServer {
public:
    // `kind` is "ftp" or "sftp". `state` is the directory for the server's own files, such as an SFTP server's key;
    // `home` is the login directory.
    FileServer(const std::string& kind, const std::filesystem::path& state, const std::filesystem::path& home,
               uint16_t port = 0);
    ~FileServer();
    FileServer(const FileServer&) = delete;
    FileServer& operator=(const FileServer&) = delete;

    void signal(int number) const; // to the server and its sessions

    const std::string host = "127.0.0.1", user, password = "open Sesame %41";
    uint16_t port;

private:
    pid_t process_ = -1;
};
