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

bool appendTo(int fd, std::string_view text) { return write(fd, text.data(), text.size()) == ssize_t(text.size()); }

} // namespace

bool appendToSharedFile(const fs::path& file, std::string_view text, std::size_t full, int kept) {
    std::error_code ignored;
    fs::create_directories(file.parent_path(), ignored);
    for (;;) {
        const int fd = open(file.c_str(), O_WRONLY | O_APPEND | O_CREAT | O_CLOEXEC, 0666);
        if (fd < 0) return false;
        // The lock belongs to the open file. Another process may have turned it over before we got it.
        struct stat opened, named;
        const bool current = flock(fd, LOCK_EX) == 0 && fstat(fd, &opened) == 0 && stat(file.c_str(), &named) == 0 &&
                             opened.st_ino == named.st_ino;
        const bool turnOver = current && std::size_t(opened.st_size) >= full;
        const bool written = current && !turnOver && appendTo(fd, text);
        if (turnOver)
            for (int number = kept; number > 0; --number)
                fs::rename(numbered(file, number - 1), numbered(file, number), ignored);
        close(fd);
        if (current && !turnOver) return written;
    }
}
