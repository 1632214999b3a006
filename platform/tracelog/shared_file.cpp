#include "tracelog/shared_file.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

fs::path numbered(const fs::path& file, int number) {
    return number ? file.parent_path() / (file.stem() += '.' + std::to_string(number) + file.extension().string())
                  : file;
}

bool turnOver(const fs::path& file, int kept) {
    std::error_code error;
    for (int number = kept; number > 0; --number) fs::rename(numbered(file, number - 1), numbered(file, number), error);
    return !error; // of the last rename, which concerns the file itself
}

} // namespace

bool appendToSharedFile(const fs::path& file, std::string_view text, std::size_t full, int kept) {
    for (;;) {
        const int fd = open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666);
        if (fd < 0) return false;
        flock(fd, LOCK_EX);
        // Another process may have renamed the file before we got the lock. The lock then belongs to the old file.
        struct stat opened = {}, named = {};
        fstat(fd, &opened);
        const bool moved = stat(file.c_str(), &named) != 0 || opened.st_ino != named.st_ino ||
                           (std::size_t(opened.st_size) >= full && turnOver(file, kept));
        const bool written = !moved && write(fd, text.data(), text.size()) == ssize_t(text.size());
        close(fd);
        if (!moved) return written;
    }
}
