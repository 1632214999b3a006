/*
 * Keeps the numbered AES keys of a key file in memory. Lookups take the mutex and go to the file
 * only when the wanted key is not known yet; adding a key also locks the file, because other
 * programs may append to it. Lines are only ever appended, so old numbers stay valid, and the last
 * valid line decides which key is current.
 */
#include "zarvo_cipher/key_ring.h"

#include "tracelog/tracelog.h"
#include "zarvo_cipher/key_file.h"
#include "zarvo_sdk/server_paths.h"

#include <openssl/crypto.h>
#include <openssl/rand.h>

#include <cerrno>
#include <charconv>
#include <cstring>
#include <sstream>

#include <fcntl.h>
#include <sys/file.h>
#include <unistd.h>

namespace {

// Gives the number, a space, 64 hex digits and a line feed, or "" if there are no random bytes.
std::string newLine(unsigned number) {
    unsigned char key[32];
    if (RAND_bytes(key, sizeof key) != 1) return {};
    std::string line = std::to_string(number) + ' ';
    for (const unsigned char byte : key) {
        line += "0123456789abcdef"[byte >> 4];
        line += "0123456789abcdef"[byte & 15];
    }
    return line + '\n';
}

std::optional<CipherKey> keyIn(const std::string& line) {
    CipherKey key{};
    const char* const end = line.data() + line.size();
    auto [at, error] = std::from_chars(line.data(), end, key.number);
    // After the number there must be exactly a space and 64 digits. Number 0 is refused because
    // m_current uses it for "not read yet".
    if (error != std::errc() || key.number == 0 || end - at != 65 || *at++ != ' ') return {};
    for (unsigned char& byte : key.bytes) {
        // Both characters must be digits: for "0g", from_chars stops after the first.
        if (std::from_chars(at, at + 2, byte, 16).ptr != at + 2) return {};
        at += 2;
    }
    return key;
}

bool endsWithLine(int file) {
    char last = 0;
    // For an empty file the offset is -1, pread fails and the answer is false.
    return pread(file, &last, 1, lseek(file, 0, SEEK_END) - 1) == 1 && last == '\n';
}

} // namespace

KeyRing::KeyRing() : KeyRing(ZarvoGetConfFullPath("cipher.keys")) {}

KeyRing& KeyRing::installation() {
    static std::mutex mutex;
    static std::map<std::string, KeyRing> rings; // by root, because tests have one installation after the other
    const std::lock_guard lock(mutex);
    // The first use of a root creates its ring. References handed out stay valid, as a std::map
    // does not move its elements.
    return rings[ns_zarvosdk_wrap::GetEnvValue("PM_ROOT")];
}

bool KeyRing::read() {
    std::istringstream lines(readOrMakeKeyFile(m_path, 0600, [] { return newLine(1); }));
    for (std::string line; std::getline(lines, line);) {
        if (const auto key = keyIn(line)) {
            // Adds to the known keys and never removes any. A damaged line is logged and skipped.
            m_keys[key->number] = *key;
            m_current = key->number;
        } else
            LogProcess::Error(EINVAL, m_path + " contains a line that is not a key");
        OPENSSL_cleanse(line.data(), line.size());
    }
    return m_current != 0;
}

std::optional<CipherKey> KeyRing::current() {
    std::lock_guard lock(m_mutex);
    // Reads the file only if no key is known, so a key added by another process is not noticed
    // here.
    if (m_current == 0 && !read()) return {};
    return m_keys.at(m_current);
}

std::optional<CipherKey> KeyRing::find(unsigned number) {
    std::lock_guard lock(m_mutex);
    auto key = m_keys.find(number);
    // Finds keys that another process has added since the last reading.
    if (key == m_keys.end() && read()) key = m_keys.find(number);
    return key == m_keys.end() ? std::nullopt : std::optional(key->second);
}

bool KeyRing::add() {
    std::lock_guard lock(m_mutex);
    // Creates the file if necessary; open() below does not.
    if (!read()) return false;
    const int fd = open(m_path.c_str(), O_RDWR | O_APPEND | O_CLOEXEC);
    // Read again under the lock: another program may be adding a key as well.
    bool added = fd >= 0 && flock(fd, LOCK_EX) == 0 && read();
    if (added) {
        // One above the highest number, not above the current one.
        const unsigned number = m_keys.rbegin()->first + 1;
        const std::string key = newLine(number);
        // A process may have been interrupted while writing.
        const std::string line = (endsWithLine(fd) ? "" : "\n") + key;
        // Reading the file once more takes over the new key and proves that it arrived as the last
        // valid line.
        added = !key.empty() && write(fd, line.data(), line.size()) == ssize_t(line.size()) && fsync(fd) == 0 &&
                read() && m_current == number;
    }
    if (!added) LogProcess::Error(errno, "Cannot add a key to " + m_path + ": " + std::strerror(errno));
    // This also releases the file lock.
    if (fd >= 0) close(fd);
    return added;
}
