#include "pm_common/new_file.h"

#include "pm_common/files.h"
#include "pm_common/locked_file.h"

#include <algorithm>
#include <atomic>
#include <cerrno>
#include <cstdio>
#include <utility>

namespace {

// The names must differ, because two data sets may have the same file. The one that is finished later is kept.
std::string unfinishedName(const std::string& path) {
    static std::atomic<unsigned> number = 0;
    return path + "." + std::to_string(++number) + ".part";
}

int create(const std::string& path) {
    const std::string folder = path.substr(0, path.rfind('/'));
    int fd = -1;
    for (int attempt = 0; attempt < 3 && fd < 0; ++attempt) { // empty folders can be deleted at any time
        if (attempt > 0 && (errno != ENOENT || CPMSCommonFunctions::createDir(folder) != 0)) break;
        fd = ::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC, 0666);
    }
    return fd;
}

} // namespace

NewFile::NewFile(std::string path)
    : m_path(std::move(path)),
      m_unfinished(unfinishedName(m_path)),
      m_fd(create(m_unfinished)) {}

NewFile::~NewFile() {
    if (m_fd < 0) return;
    ::close(m_fd);
    ::unlink(m_unfinished.c_str());
}

bool NewFile::append(std::string_view text) { return appendTo(m_fd, text); }

bool NewFile::writeOver(std::string_view text) {
    return ::pwrite(m_fd, text.data(), text.size(), 0) == ssize_t(text.size());
}

bool NewFile::finish() {
    if (::close(std::exchange(m_fd, -1)) == 0 && std::rename(m_unfinished.c_str(), m_path.c_str()) == 0) return true;
    ::unlink(m_unfinished.c_str());
    return false;
}

bool addToList(const std::string& path, const std::string& line) {
    LockedFile list(path, O_WRONLY | O_CREAT);
    return list && appendTo(list.fd(), line + "\n") && list.close();
}

std::string asFileName(std::string text) {
    std::ranges::replace_if(
        text,
        [](unsigned char c) { return c == '/' || c < ' ' || c == 0x7f || CPMSCommonFunctions::isSpecialCharacter(c); },
        '_');
    return text;
}
