#include "pm_common/locked_file.h"

#include "tracelog/tracelog.h"

#include <cerrno>

bool appendTo(int fd, std::string_view text) {
    const off_t end = ::lseek(fd, 0, SEEK_END);
    while (!text.empty()) {
        const ssize_t written = ::write(fd, text.data(), text.size());
        if (written > 0) {
            text.remove_prefix(std::size_t(written));
        } else if (const int error = written < 0 ? errno : ENOSPC; error != EINTR) {
            if (::ftruncate(fd, end) != 0) LogProcess::Warn("Cannot remove a partly written text from a file");
            errno = error;
            return false;
        }
    }
    return true;
}
