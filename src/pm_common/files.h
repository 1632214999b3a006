#pragma once

#include "zarvo_sdk/export.h"

#include <cstdint>
#include <list>
#include <string>
#include <utility>
#include <vector>

// A folder below one that the devices' account may change: "/home/pm", "bulk_statistics/xlin". Links on the way are not
// followed. It is held open, and whatever the account puts in its place meanwhile, the path leads to this one.
class ZARVO_API OpenFolder {
public:
    OpenFolder(const std::string& root, const std::string& folder, bool makes = false); // what is missing of it
    OpenFolder(OpenFolder&& other) noexcept : m_fd(std::exchange(other.m_fd, -1)) {}
    ~OpenFolder();

    explicit operator bool() const { return m_fd >= 0; }
    std::string path() const; // for this process, as long as the object lives

private:
    int m_fd = -1;
};

// Directories, paths from outside, archives. No process is started and no shell runs.
namespace ZARVO_API CPMSCommonFunctions {
bool isFileExists(const std::string& path); // any directory entry, directories too
bool isDirectoryExists(const std::string& path);
int createDir(const std::string& path);    // 0: there afterwards; makes parents; safe against a second maker
int createDirRec(const std::string& path); // the same function
int getDirectoryList(const std::string& dir, std::list<std::string>& names); // sub-directories only, sorted
// Where such an OpenFolder lies now. Empty when there is none, and when a link stands in its place.
std::string folderBelow(const std::string& root, const std::string& folder);
bool isBaseDirWritable(const std::string& path);
int changeFTPDirOwnerAndGroup(const std::string& path, const std::string& user); // fails without the privilege
void getLocalIPAddress(const std::string& peer, std::string& local); // own address on the route to peer; "" if none

// One judgement for every path: none of & | ; $ > < !, back quote or line feed, no ".." part, and an absolute path lies
// at or below an allowed prefix. A relative path belongs to the file service's tree and needs no prefix.
void GetWhiteListForPathChecked(std::list<std::string>& prefixes);
bool checkForbiddenchrsProcessForPath(const std::string& path,
                                      const std::list<std::string>& prefixes); // true: may be used
bool isSpecialCharacter(char);                                                 // that no path may hold
bool isSpecialCharacterPresent(const std::string& path);

// These check their paths again; -1 on any failure. Links are removed, not followed.
int removePath(const std::string& path);
int movePath(const std::string& source, const std::string& destination);
int movePath(const std::string& source, const OpenFolder& destination);

// 1 new tar `archive` of the entries of `dir` that match `pattern` (*, ?); 2 add them to it, an entry of the same name
// replaced; 3 remove the tree `dir`; 5 gzip the file `dir` into the same name + ".gz", refused when that exists, the
// plain file gone afterwards. Archives appear under their final name when complete.
int runCommand(int mode, const std::string& dir, const std::string& archive, const std::string& pattern);
// Files into a .tar.gz in one stream, each under its name alone. What the archive holds stays, but for equal names.
int addToTarGz(const std::string& archive, const std::vector<std::string>& files);
// <folder>/<folder's name>.zip, of all but itself and files that are still written ("….part").
int zipFile(const std::string& folder, std::string& archive);
// Zipped; the log names the kind: "KSL ".
void putArchiveOnServer(const std::string& folder, const std::string& kind = "");

// For outside callers.
bool isFileExistsByDir(const std::string& dir, const std::string& name);
std::string forbiddenChrsForSystemCmd(const std::string& text, const std::string& characters); // without them
bool isOverUncompressFileSize(const std::string& path, uint64_t limit); // stops inflating there; unreadable: false
} // namespace CPMSCommonFunctions
