/*
 * Provides file operations on a tree below the installation directory, with paths such as
 * "pms/data", and creates the directories that the service needs. The operations convert their
 * path with localPath() first and make the system call only if that succeeds; a path that can't be
 * used gives -1 with errno. The root is determined anew for each conversion, so a change of
 * VYK_ROOT takes effect at once. init() can be called repeatedly.
 */
#include "files/vyk.h"

#include "files/ftp_accounts_file.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <span>
#include <unistd.h>

namespace fs = std::filesystem;

namespace {

std::string treeRoot() {
    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    const std::string named = ns_zarvosdk_wrap::GetEnvValue("VYK_ROOT");
    // A relative VYK_ROOT is taken below the installation directory, while an absolute one
    // replaces it, as the `/` operator of paths does.
    const fs::path tree = fs::path(root) / (named.empty() ? "vyk" : named);
    // A path that ends in a slash has no filename; "/data/shared/" becomes "/data/shared", so
    // callers can append "/" themselves.
    return tree.has_filename() ? tree : tree.parent_path();
}

// Compares whole components: "a/../b" is found, but "a..b" is an ordinary name.
bool leavesItsDirectory(const fs::path& path) { return std::ranges::find(path, "..") != path.end(); }

// The path for the system calls; "" with errno when `path` names nothing.
std::string localPath(const std::string& path) {
    // The empty path is caught here because getAbsolutePath() would turn it into the tree's root,
    // which delTree() would then delete.
    std::string local = path.empty() ? "" : VYK::getAbsolutePath(path);
    if (local.empty()) errno = path.empty() ? ENOENT : EINVAL;
    return local;
}

int failed(const std::error_code& error) {
    errno = error.value();
    return -1;
}

int makeDirectories(const std::string& path, mode_t mode) {
    // For "/a/b" this creates "/a" and then "/a/b", when no further slash is found and substr()
    // takes the whole path. Directories that exist already are passed over and keep their mode.
    for (size_t end = 0; end != std::string::npos;) {
        end = path.find('/', end + 1);
        if (::mkdir(path.substr(0, end).c_str(), mode) != 0 && errno != EEXIST) return -1;
    }
    // mkdir() also reports EEXIST when a file has this name, so success needs this check.
    std::error_code error;
    if (fs::is_directory(path, error)) return 0;
    errno = ENOTDIR;
    return -1;
}

// The directories that the service writes to while it runs. The others are installed with the programs.
constexpr const char* writtenDirectories[] = {
    "etc",
    "log",
    "db",
    "xlin",
    "common/pms/data",
    "share/nbiinterface",
    "share/nbinterface/PMS_TEMP",
    "share/nbinterface/DSLAM",
    "share/nbinterface/ADSL",
    "share/nbinterface/IL2S",
    "share/nbinterface/PON",
    "share/common/vivarevevadu/ftpdata/Y1731",
};
// Below treeRoot(), unlike the directories above, which belong to the installation directory.
// Those in the next list are created in each login directory.
constexpr const char* serviceDirectories[] = {"pms/data", "trans/EM_PMDataFile"};
constexpr const char* uploadDirectories[] = {"bulk_statistics", "bulk_tbd", "Bulk_Stat/KSL", "Bulk_Stat/Y1731",
                                             "pms/pms"};

int makeAll(const fs::path& root, std::span<const char* const> directories) {
    for (const char* directory : directories)
        if (makeDirectories(root / directory, 0755) != 0) return -1;
    return 0;
}

int prepareUploads(const fs::path& loginDirectory) {
    if (makeAll(loginDirectory, uploadDirectories) != 0) return -1;
    // Devices get paths with "ftproot/…", which means their login directory.
    return ::symlink(".", (loginDirectory / "ftproot").c_str()) == 0 || errno == EEXIST ? 0 : -1;
}

} // namespace

namespace VYK {

int init(void*) {
    std::string root;
    // The steps stop at the first failure. Adding "run" and "ftp" directly relies on a root that
    // ends in a slash.
    if (!ns_zarvosdk_wrap::GrxGetRootPath(root) || makeAll(root, writtenDirectories) != 0 ||
        makeAll(treeRoot(), serviceDirectories) != 0 || makeDirectories(root + "run", 0700) != 0 ||
        prepareUploads(root + "ftp") != 0)
        return -1;

    // Unlike the default "ftp" directory above, an account's directory that can't be prepared only
    // causes a warning, so one bad account doesn't prevent the start.
    std::map<std::string, std::vector<FTPAccountInfo>> all;
    readFTPAccounts(all);
    for (const auto& [appName, accounts] : all)
        for (const FTPAccountInfo& account : accounts)
            if (prepareUploads(account.rootDirectory) != 0)
                LogProcess::Warn("The upload directory " + account.rootDirectory +
                                 " cannot be prepared: " + std::strerror(errno));

    ::setenv("_APP_SHARE_DIR", (root + "share/").c_str(), 0);
    ::setenv("SSL_ROOT", (root + "etc/ssl/").c_str(), 0);
    return 0;
}

// Absolute paths are returned unchanged. A relative path with ".." gives an empty string, which
// localPath() reports as EINVAL.
std::string getAbsolutePath(const std::string& path) {
    if (path.starts_with('/')) return path;
    if (leavesItsDirectory(path)) return {};
    return path.empty() ? treeRoot() : treeRoot() + "/" + path;
}

bool getVYKPathByAbsPath(const std::string& absolute, std::string& path) {
    // The slash keeps siblings out: with the tree "/x/vyk", "/x/vyk2/a" doesn't match.
    const std::string root = treeRoot() + "/";
    path.clear();
    if (!absolute.starts_with(root) || leavesItsDirectory(absolute)) return false;
    // Skips repeated slashes, so "/x/vyk//pms" gives "pms". If nothing else follows, the search
    // returns npos, and min() limits it to the size because substr() would throw beyond that.
    path = absolute.substr(std::min(absolute.find_first_not_of('/', root.size()), absolute.size()));
    return !path.empty();
}

// Transfers nothing: it succeeds if the path exists and lies in the tree.
int syncToServer(const std::string& path) {
    struct ::stat status;
    std::string inTree;
    if (stat(path, &status) != 0) return -1;
    return getVYKPathByAbsPath(getAbsolutePath(path), inTree) ? 0 : -1;
}

int beforeOpenFile(const std::string& path) {
    const std::string local = localPath(path);
    return local.empty() ? -1 : ::access(local.c_str(), R_OK);
}

int stat(const std::string& path, struct ::stat* status) {
    const std::string local = localPath(path);
    return local.empty() ? -1 : ::stat(local.c_str(), status);
}

int mkdir(const std::string& path, mode_t mode) {
    const std::string local = localPath(path);
    return local.empty() ? -1 : makeDirectories(local, mode);
}

int unlink(const std::string& path) {
    const std::string local = localPath(path);
    return local.empty() ? -1 : ::unlink(local.c_str());
}

int rename(const std::string& from, const std::string& to) {
    const std::string localFrom = localPath(from), localTo = localPath(to);
    return localFrom.empty() || localTo.empty() ? -1 : std::rename(localFrom.c_str(), localTo.c_str());
}

int delTree(const std::string& path) {
    const std::string local = localPath(path);
    if (local.empty()) return -1;
    std::error_code error;
    // remove_all() deletes symbolic links without following them, and a path that doesn't exist
    // isn't an error.
    fs::remove_all(local, error);
    return error ? failed(error) : 0;
}

int readDir(const std::string& path, std::list<std::string>& names) {
    names.clear();
    const std::string local = localPath(path);
    if (local.empty()) return -1;
    std::error_code error;
    // increment() is used because `++` would throw instead of setting `error`. The order of the
    // entries is unspecified, so they are sorted afterwards.
    for (fs::directory_iterator entry(local, error), end; !error && entry != end; entry.increment(error))
        names.push_back(entry->path().filename());
    if (error) return failed(error);
    names.sort();
    return 0;
}

bool isDirectory(const std::string& path) {
    struct ::stat status;
    return stat(path, &status) == 0 && S_ISDIR(status.st_mode);
}

// For a refused path localPath() gives "", which can't be opened, so the stream's fail state tells
// the caller.
void ofstream::open(const std::string& path, std::ios::openmode mode) { std::ofstream::open(localPath(path), mode); }

} // namespace VYK
