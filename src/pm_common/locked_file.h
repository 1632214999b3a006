#pragma once

#include "zarvo_sdk/export.h"

#include <fcntl.h>
#include <string>
#include <string_view>
#include <sys/file.h>
#include <sys/stat.h>
#include <unistd.h>
#include <utility>

// Appends the complete text or, for example if the disk is full, nothing. errno has the reason.
ZARVO_API bool appendTo(int fd, std::string_view text);

// A data file that other threads and processes can't write, move or delete while this object exists.
class LockedFile {
public:
    LockedFile() = default;
    LockedFile(const std::string& path, int flags, int lock = LOCK_EX) { // waits for the lock, unless LOCK_NB is set
        do {
            close();
            m_fd = ::open(path.c_str(), flags | O_CLOEXEC, 0644);
            if (m_fd >= 0 && ::flock(m_fd, lock) != 0) close();
        } while (m_fd >= 0 && !isAt(path)); // it may have been replaced in the meantime
    }
    LockedFile(LockedFile&& other) noexcept : m_fd(std::exchange(other.m_fd, -1)) {}
    LockedFile& operator=(LockedFile&& other) noexcept {
        std::swap(m_fd, other.m_fd);
        return *this;
    }
    ~LockedFile() { close(); }

    explicit operator bool() const { return m_fd >= 0; }
    int fd() const { return m_fd; }
    bool isAt(const std::string& path) const {
        struct stat opened, there;
        return ::fstat(m_fd, &opened) == 0 && ::stat(path.c_str(), &there) == 0 && opened.st_ino == there.st_ino &&
               opened.st_dev == there.st_dev;
    }
    bool close() { return m_fd < 0 || ::close(std::exchange(m_fd, -1)) == 0; } // false: written data may be lost

private:
    int m_fd = -1;
};
