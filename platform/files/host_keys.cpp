/*
 * Decides whether the host key of an SFTP server is accepted, using a text file with lines of the
 * form "[host]:port type base64". isTrustedHostKey builds such a line for the presented key, looks
 * for a stored one, and asks acceptNew only if there is none. learn then stores the line under a
 * file lock. Whether the line was found or learned, it must equal the one built from the presented
 * key.
 */
#include "files/host_keys.h"

#include "files/remote_files.h"
#include "tracelog/tracelog.h"
#include "zarvo_cipher/base64.h"
#include "zarvo_sdk/server_paths.h"

#include <openssl/evp.h>

#include <algorithm>
#include <cctype>
#include <cerrno>
#include <cstring>
#include <fcntl.h>
#include <fstream>
#include <sys/file.h>
#include <unistd.h>

namespace {

// In the format of ssh-keygen -l.
std::string fingerprintOf(std::string_view key) {
    unsigned char hash[EVP_MAX_MD_SIZE];
    unsigned length = 0;
    EVP_Digest(key.data(), key.size(), hash, &length, EVP_sha256(), nullptr);
    std::string text = toBase64({reinterpret_cast<char*>(hash), length});
    // A SHA-256 hash has 32 bytes, which give 44 base64 characters including one "="; 43 remain.
    return "SHA256:" + text.erase(text.find_last_not_of('=') + 1);
}

// The key begins with the length of the algorithm's name, followed by the name.
std::string_view typeOf(std::string_view key) {
    constexpr size_t lengthBytes = 4;
    if (key.size() < lengthBytes) return {};
    // Takes the last of the four length bytes: 0 0 0 11 is followed by "ssh-ed25519". The cast
    // keeps values over 127 from turning negative.
    const std::string_view type = key.substr(lengthBytes, static_cast<unsigned char>(key[lengthBytes - 1]));
    // A space or line break in the name would break the format of the line in known_hosts, so such
    // a key gets no type and is rejected.
    return std::ranges::all_of(type, [](unsigned char c) { return std::isgraph(c); }) ? type : std::string_view();
}

std::string knownHostsFile() {
    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    return root + "run/known_hosts";
}

// The line about a server, or "".
std::string findLine(const std::string& path, const std::string& server) {
    std::ifstream file(path);
    // The space after the server keeps port 22 from matching a line for port 2222.
    for (std::string line; std::getline(file, line);)
        if (line.starts_with(server + " ")) return line;
    return {};
}

// Returns the line that is in the file afterwards, because another thread or process may have been first.
std::string learn(const std::string& path, const std::string& server, const std::string& line) {
    const int file = ::open(path.c_str(), O_WRONLY | O_CREAT | O_APPEND | O_CLOEXEC, 0600);
    std::string known;
    if (file >= 0 && ::flock(file, LOCK_EX) == 0) known = findLine(path, server);
    if (known.empty()) {
        // If the line cannot be written, the accepted key still counts for this connection, and
        // the next one asks again.
        known = line;
        const std::string text = line + "\n";
        if (file < 0 || ::write(file, text.data(), text.size()) != static_cast<ssize_t>(text.size()))
            LogProcess::Warn("The host key of " + server + " cannot be stored in " + path + ": " +
                             std::strerror(errno));
    }
    if (file >= 0) ::close(file);
    return known;
}

} // namespace

bool isTrustedHostKey(const std::string& host, uint16_t port, std::string_view key,
                      const std::function<bool(const std::string& fingerprint)>& acceptNew) {
    const std::string_view type = typeOf(key);
    if (type.empty()) return false;
    const std::string path = knownHostsFile(), server = "[" + host + "]:" + std::to_string(port);
    const std::string line = server + " " + std::string(type) + " " + toBase64(std::string(key));

    std::string known = findLine(path, server);
    if (known.empty()) {
        if (!acceptNew || !acceptNew(fingerprintOf(key))) return false;
        known = learn(path, server, line);
    }
    // Whole lines are compared, so a stored line with a comment added by hand does not match.
    if (known == line) return true;
    LogProcess::Error(remoteFailed, "The SFTP server " + server + " has a different host key than the one in " + path +
                                        ". If it was replaced, remove its line there.");
    return false;
}
