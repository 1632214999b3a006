#pragma once

#include "zarvo_sdk/export.h"

#include <fstream>
#include <list>
#include <string>
#include <sys/stat.h>

// The file service: a directory tree that several nodes may share. Paths are relative to its root; an absolute path
// names a local file. A relative path with a ".." part names nothing.
namespace ZARVO_API VYK {

// Makes the directories of the installation and sets the environment that plug-ins read. The first call of every main,
// before any thread. Not 0: the installation's directory cannot be written.
int init(void* = nullptr);

std::string getAbsolutePath(const std::string& path);                     // "" where the path names nothing
bool getVYKPathByAbsPath(const std::string& absolute, std::string& path); // false: outside the tree
int syncToServer(const std::string& path);                                // 0: in the tree, so the server has it
int beforeOpenFile(const std::string& path);                              // 0: can be opened under its absolute path

// 0, or -1 with errno.
int stat(const std::string& path, struct ::stat* status);
int mkdir(const std::string& path, mode_t mode = 0755); // with its parents; 0 also when it is there
int unlink(const std::string& path);
int rename(const std::string& from, const std::string& to);
int readDir(const std::string& path, std::list<std::string>& names); // sorted, without "." and ".."
bool isDirectory(const std::string& path);
int delTree(const std::string& path); // for outside callers: removes links and follows none; nothing there: 0

class ofstream : public std::ofstream {
public:
    void open(const std::string& path, std::ios::openmode mode);
};

} // namespace VYK
