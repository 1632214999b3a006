/*
 * Reads a key file, after creating it if it does not exist. New content goes to a temporary file
 * in the same folder and gets its final name with link(). The name is then read in any case, so a
 * process that came second returns the keys of the first.
 */
#include "zarvo_cipher/key_file.h"

#include "tracelog/tracelog.h"

#include <cerrno>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <iterator>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Writes to a temporary file first, so that no other process ever reads an incomplete one, and waits until it is on the
// disk.
bool publish(const std::string& path, int mode, const std::string& content) {
    const std::filesystem::path folder = std::filesystem::path(path).parent_path();
    std::error_code ignored;
    std::filesystem::create_directory(folder, ignored); // not its parents: the installation must exist
    std::string temporary = path + ".XXXXXX";
    const int fd = mkostemp(temporary.data(), O_CLOEXEC);
    if (fd < 0) return false;
    // fchmod() sets the exact mode, regardless of the umask. The content must be on the disk
    // before it gets its final name.
    bool done =
        fchmod(fd, mode) == 0 && write(fd, content.data(), content.size()) == ssize_t(content.size()) && fsync(fd) == 0;
    close(fd);
    // Unlike rename(), link() never replaces a file, so keys already in use survive. EEXIST means
    // that another process was faster.
    done = done && (link(temporary.c_str(), path.c_str()) == 0 || errno == EEXIST);
    // The clean-up below may change errno, which the caller logs.
    const int error = errno;
    unlink(temporary.c_str());
    if (const int directory = open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC); directory >= 0) {
        // Makes the new name itself last through a power failure.
        fsync(directory);
        close(directory);
    }
    errno = error;
    return done;
}

} // namespace

std::string readOrMakeKeyFile(const std::string& path, int mode, const std::function<std::string()>& make) {
    errno = 0;
    if (access(path.c_str(), F_OK) == 0 || (errno == ENOENT && publish(path, mode, make()))) {
        std::ifstream file(path);
        std::string content{std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
        if (!content.empty()) return content;
    }
    LogProcess::Error(errno, "Cannot read or create " + path + ": " + std::strerror(errno));
    return {};
}
