#pragma once

#include "zarvo_sdk/export.h"

#include <fstream>
#include <list>
#include <string>
#include <sys/stat.h>

// The file service: a directory tree that several nodes can share. Paths are relative to its root; absolute paths are
// local files. Relative paths that contain ".." are invalid.
namespace ZARVO_API VYK {

// Creates the directories of the installation, and sets the environment variables that plug-ins read. Every main must
// call this first, before starting threads. Not 0: the installation's directory is not writable.
int init(void* = nullptr);

std::string getAbsolutePath(const std::string& path);                     // "" for invalid paths
bool getVYKPathByAbsPath(const std::string& absolute, std::string& path); // false: outside the tree
int syncToServer(const std::string& path);                                // 0: it is in the tree, so the server has it
int beforeOpenFile(const std::string& path);                              // 0: it can be opened with its absolute path

// These return 0, or -1 with errno.
int stat(const std::string& path, struct ::stat* status);
int mkdir(const std::string& path, mode_t mode = 0755); // also creates its parents; 0 if it exists
int unlink(const std::string& path);
int rename(const std::string& from, const std::string& to);
int readDir(const std::string& path, std::list<std::string>& names); // sorted, without "." and ".."
bool isDirectory(const std::string& path);
// For outside callers: removes links without following them; 0 if it doesn't exist.
int delTree(const std::string& path);

class ofstream : public std::ofstream {
public:
    void open(const std::string& path, std::ios::openmode mode);
};

} // namespace VYK
