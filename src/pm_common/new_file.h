#pragma once

#include "zarvo_sdk/export.h"

#include <string>
#include <string_view>

// A file that gets its final name only when it is complete, replacing an older one. If it is discarded, nothing
// remains.
class ZARVO_API NewFile {
public:
    explicit NewFile(std::string path); // creates its folder if necessary
    ~NewFile();
    NewFile(const NewFile&) = delete;
    NewFile& operator=(const NewFile&) = delete;

    explicit operator bool() const { return m_fd >= 0; } // false: errno has the reason
    const std::string& path() const { return m_path; }
    bool append(std::string_view text);    // writes everything or nothing; errno has the reason
    bool writeOver(std::string_view text); // overwrites the beginning
    bool finish();

private:
    const std::string m_path, m_unfinished;
    int m_fd;
};

// Appends a line to a list of files. Several processes may do this at once.
ZARVO_API bool addToList(const std::string& path, const std::string& line);

// Makes a text usable as part of a file's name: characters that lead to other folders or are forbidden become "_".
ZARVO_API std::string asFileName(std::string text);
