#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <string>
#include <utility>
#include <vector>

// A folder below one that the account of the devices can modify: "/home/pm", "bulk_statistics/xlin". Symbolic links in
// the path are not followed. The folder is kept open, so the path refers to it even if the account replaces it.
class ZARVO_API OpenFolder {
public:
    // `makes`: creates missing folders.
    OpenFolder(const std::string& root, const std::string& folder, bool makes = false);
    OpenFolder(OpenFolder&& other) noexcept : m_fd(std::exchange(other.m_fd, -1)) {}
    ~OpenFolder();

    explicit operator bool() const { return m_fd >= 0; }
    std::string path() const; // only valid in this process, while this object exists

private:
    int m_fd = -1;
};

// Replaces the path of an OpenFolder by the folder's real one. Other paths are returned unchanged.
ZARVO_API std::string pathForLog(const std::string& path);

// Directories, paths from outside, archives. These functions start no process or shell.
namespace ZARVO_API CPMSCommonFunctions {
bool isFileExists(const std::string& path); // true for any directory entry, including directories
bool isDirectoryExists(const std::string& path);
// 0: it exists now. Also creates its parents; several callers may do this at once.
int createDir(const std::string& path);
int createDirRec(const std::string& path);                                   // the same function
int getDirectoryList(const std::string& dir, std::list<std::string>& names); // sub-directories only, sorted
// Returns the current path of such a folder. Empty if it doesn't exist or was replaced by a link.
std::string folderBelow(const std::string& root, const std::string& folder);
bool isBaseDirWritable(const std::string& path);
// Fails without the necessary privilege.
int changeFTPDirOwnerAndGroup(const std::string& path, const std::string& user);
// The local address that is used to reach the peer; "" if there is none.
void getLocalIPAddress(const std::string& peer, std::string& local);

// The rules for all paths: they must not contain & | ; $ > < !, back quotes, line feeds or ".." parts. Absolute paths
// must be at or below an allowed prefix. Relative paths belong to the file service's tree and need no prefix.
void GetWhiteListForPathChecked(std::list<std::string>& prefixes);
bool checkForbiddenchrsProcessForPath(const std::string& path,
                                      const std::list<std::string>& prefixes); // true: the path is allowed
bool isSpecialCharacter(char);                                                 // whether it is forbidden in paths
bool isSpecialCharacterPresent(const std::string& path);

// These functions check their paths again and return -1 on any failure. Symbolic links are deleted, not followed.
int removePath(const std::string& path);
int movePath(const std::string& source, const std::string& destination);
int movePath(const std::string& source, const OpenFolder& destination);

// 1: creates the tar `archive` with the entries of `dir` that match `pattern` (*, ?). 2: adds them to it, replacing
// entries with the same name. 3: deletes the tree `dir`. 5: compresses the file `dir` to the same name + ".gz" and
// deletes the original; this fails if the compressed file exists. Archives only get their final name when they are
// complete.
int runCommand(int mode, const std::string& dir, const std::string& archive, const std::string& pattern);
// Adds files to a .tar.gz, without their directories. The archive keeps its contents, except for files with the same
// name.
int addToTarGz(const std::string& archive, const std::vector<std::string>& files);
// Creates <folder>/<name of the folder>.zip with all files except itself and incomplete ones ("….part").
int zipFile(const std::string& folder, std::string& archive);
// Packs a file into a zip archive; the log contains the kind, such as "KSL ".
void putArchiveOnServer(const std::string& folder, const std::string& kind = "");

// For outside callers.
bool isFileExistsByDir(const std::string& dir, const std::string& name);
// Removes these characters.
std::string forbiddenChrsForSystemCmd(const std::string& text, const std::string& characters);
// Stops decompressing at the limit; false if the file is unreadable.
bool isOverUncompressFileSize(const std::string& path, uint64_t limit);
} // namespace CPMSCommonFunctions
