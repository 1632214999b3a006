#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <string_view>

// A file that appears under its name when it is whole, in place of an older one. Given up, it leaves nothing behind.
class ZARVO_API NewFile {
public:
    explicit NewFile(std::string path); // its folder is made when it is missing
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    explicit operator bool() const { return m_fd >= 0; } // false: errno tells why
    const std::string& path() const { return m_path; }
    bool append(std::string_view text);    // all of it, or nothing; errno tells why
    bool writeOver(std::string_view text); // what it begins with
    bool finish();

private:
    const std::string m_path, m_unfinished;
    int m_fd;
};

// A line at the end of a list of files, which several writers may extend.
ZARVO_API bool addToList(const std::string& path, const std::string& line);

// The text as a part of a file's name: what would lead elsewhere, and what no path may hold, is a "_".
ZARVO_API std::string asFileName(std::string text);
