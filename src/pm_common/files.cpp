#include "pm_common/files.h"

#include "files/ftp_accounts.h"
#include "files/ftp_settings.h"
#include "files/vyk.h"
#include "pm_common/settings.h"
#include "pm_common/settings_table.h"
#include "pm_common/texts.h"
#include "pm_common/whole_number.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <fcntl.h>
#include <filesystem>
#include <netdb.h>
#include <pwd.h>
#include <sys/socket.h>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

namespace {

constexpr std::string_view kForbidden = "&|;$><!`\n";
constexpr std::string_view kOpenFiles = "/proc/self/fd/";

fs::path withoutClosingSlash(const fs::path& path) {
    const fs::path normal = path.lexically_normal();
    return normal.has_filename() ? normal : normal.parent_path();
}

bool isAtOrBelow(const fs::path& path, const fs::path& prefix) { // compares whole parts of the path
    return std::mismatch(prefix.begin(), prefix.end(), path.begin(), path.end()).first == prefix.end();
}

// The path after resolving links. The last part is only resolved with `lastToo`.
fs::path resolved(const fs::path& path, bool lastToo) {
    std::error_code error;
    const fs::path real =
        lastToo ? fs::weakly_canonical(path, error) : fs::weakly_canonical(path.parent_path(), error) / path.filename();
    return error ? fs::path() : withoutClosingSlash(real);
}

bool mayBeUsed(const std::string& path, const std::list<std::string>& prefixes, bool followLast) {
    const fs::path asked(path);
    if (path.empty() || CPMSCommonFunctions::isSpecialCharacterPresent(path) ||
        std::ranges::find(asked, "..") != asked.end())
        return false;
    if (asked.is_relative()) return true;
    const fs::path plain = withoutClosingSlash(asked), real = resolved(plain, followLast);
    return std::ranges::any_of(prefixes, [&](const std::string& text) {
        const fs::path prefix = withoutClosingSlash(text);
        return prefix.is_absolute() && prefix != "/" &&
               (isAtOrBelow(plain, prefix) || plain.native().starts_with(kOpenFiles)) &&
               isAtOrBelow(real, resolved(prefix, true));
    });
}

// Returns the local path of something to delete or move: a link itself, not its target. Empty: not allowed.
std::string toChange(const std::string& path) {
    std::list<std::string> prefixes;
    CPMSCommonFunctions::GetWhiteListForPathChecked(prefixes);
    if (mayBeUsed(path, prefixes, false)) return withoutClosingSlash(VYK::getAbsolutePath(path));
    LogProcess::Warn(pathForLog(path) + " contains forbidden words or is outside the allowed directories.");
    return {};
}

int failed(const std::string& what, const std::error_code& error) {
    LogProcess::Warn(what + ": " + error.message());
    return -1;
}

int moveTo(const fs::path& from, const fs::path& to) {
    std::error_code error;
    fs::rename(from, to, error);
    if (error == std::errc::cross_device_link) {
        const fs::path arriving = to.string() + ".part"; // so that the target is either complete or missing
        fs::copy(from, arriving, fs::copy_options::recursive | fs::copy_options::copy_symlinks, error);
        if (!error) fs::rename(arriving, to, error);
        std::error_code ignored;
        fs::remove_all(error ? arriving : from, ignored);
    }
    return error ? failed("cannot move " + pathForLog(from) + " to " + pathForLog(to), error) : 0;
}

} // namespace

OpenFolder::OpenFolder(const std::string& root, const std::string& folder, bool makes)
    : m_fd(::open(root.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC)) {
    for (const fs::path& part : fs::path(folder)) {
        const int parent = m_fd;
        if (makes) ::mkdirat(parent, part.c_str(), 0777);
        m_fd = part == ".." ? -1 : ::openat(parent, part.c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
        if (parent >= 0) ::close(parent);
    }
}

OpenFolder::~OpenFolder() {
    if (m_fd >= 0) ::close(m_fd);
}

std::string OpenFolder::path() const { return std::string(kOpenFiles) + std::to_string(m_fd); }

std::string pathForLog(const std::string& path) {
    if (!path.starts_with(kOpenFiles)) return path;
    const std::size_t end = std::min(path.find('/', kOpenFiles.size()), path.size());
    std::error_code error;
    const fs::path folder = fs::read_symlink(path.substr(0, end), error);
    return error ? path : folder.native() + path.substr(end);
}

namespace CPMSCommonFunctions {

bool isFileExists(const std::string& path) {
    std::error_code error;
    return fs::exists(fs::symlink_status(path, error));
}

bool isFileExistsByDir(const std::string& dir, const std::string& name) { return isFileExists(fs::path(dir) / name); }

bool isDirectoryExists(const std::string& path) {
    std::error_code error;
    return fs::is_directory(path, error);
}

int createDir(const std::string& path) {
    std::error_code error;
    fs::create_directories(withoutClosingSlash(path), error);
    return isDirectoryExists(path) ? 0 : failed("cannot make the directory " + path, error);
}

int createDirRec(const std::string& path) { return createDir(path); }

int getDirectoryList(const std::string& dir, std::list<std::string>& names) {
    std::list<std::string> found;
    std::error_code error;
    for (fs::directory_iterator entry(dir, error), end; !error && entry != end; entry.increment(error)) {
        std::error_code vanished;
        if (entry->symlink_status(vanished).type() == fs::file_type::directory)
            found.push_back(entry->path().filename());
    }
    if (error) return -1;
    found.sort();
    names = std::move(found);
    return 0;
}

std::string folderBelow(const std::string& root, const std::string& folder) {
    return OpenFolder(root, folder) ? fs::path(root) / folder : fs::path();
}

bool isBaseDirWritable(const std::string& path) {
    return isDirectoryExists(path) && ::access(path.c_str(), W_OK | X_OK) == 0;
}

int changeFTPDirOwnerAndGroup(const std::string& path, const std::string& user) {
    std::vector<char> texts(16384);
    passwd entry, *found = nullptr;
    if (::getpwnam_r(user.c_str(), &entry, texts.data(), texts.size(), &found) != 0 || !found) return -1;
    // The account can write here. If it has replaced the directory by a link, the link's target must not be handed to
    // it.
    const int dir = ::open(withoutClosingSlash(path).c_str(), O_RDONLY | O_DIRECTORY | O_NOFOLLOW | O_CLOEXEC);
    if (dir < 0) return -1;
    const int result = ::fchown(dir, found->pw_uid, found->pw_gid);
    ::close(dir);
    return result;
}

void getLocalIPAddress(const std::string& peer, std::string& local) {
    local.clear();
    addrinfo hints{.ai_flags = AI_NUMERICHOST | AI_NUMERICSERV, .ai_socktype = SOCK_DGRAM}, *address = nullptr;
    if (::getaddrinfo(peer.c_str(), "9", &hints, &address) != 0) return;
    const int socket = ::socket(address->ai_family, SOCK_DGRAM | SOCK_CLOEXEC, 0);
    sockaddr_storage own{};
    socklen_t size = sizeof own;
    char text[NI_MAXHOST];
    if (::connect(socket, address->ai_addr, address->ai_addrlen) == 0 && // sends nothing
        ::getsockname(socket, reinterpret_cast<sockaddr*>(&own), &size) == 0 &&
        ::getnameinfo(reinterpret_cast<sockaddr*>(&own), size, text, sizeof text, nullptr, 0, NI_NUMERICHOST) == 0)
        local = text;
    if (socket >= 0) ::close(socket);
    ::freeaddrinfo(address);
}

void GetWhiteListForPathChecked(std::list<std::string>& prefixes) {
    prefixes.clear();
    const auto add = [&](std::string_view prefix) {
        const std::string text = trim(std::string(prefix));
        if (text.starts_with('/') && withoutClosingSlash(text) != "/") prefixes.push_back(text);
    };

    std::string root;
    ns_zarvosdk_wrap::GrxGetRootPath(root);
    add(root);
    add(ns_zarvosdk_wrap::GetEnvValue("_APP_SHARE_DIR"));
    add(VYK::getAbsolutePath(""));

    std::list<std::string> applications;
    ZARVOcommon::FTPConfigure::instance()->getNames(applications);
    for (const std::string& name : applications) {
        std::list<FTPAccountInfo> accounts;
        FTPAccountIF::GetFTPAccountInfoByAppName(name, accounts);
        for (const FTPAccountInfo& account : accounts) add(account.rootDirectory);
    }

    if (const auto settings = settingsTable())
        for (const auto& [name, value] : *settings) {
            const std::string& key = name.second;
            if (key.starts_with("BASE_DIR") || key == "FILELIST_SAVED_PATH" || key == "PW_FTPDATA_TMP_DIR" ||
                key == "nbiFileGenPath")
                add(value);
        }
    add(getKwtsConfigValue("BASE_DIR_SYS", ""));
    forEachPiece(getKwtsConfigValue("PATH_WHITE_LIST", ""), ",", add);
}

bool checkForbiddenchrsProcessForPath(const std::string& path, const std::list<std::string>& prefixes) {
    return mayBeUsed(path, prefixes, true);
}

bool isSpecialCharacter(char c) { return kForbidden.find(c) != std::string_view::npos; }
bool isSpecialCharacterPresent(const std::string& path) { return std::ranges::any_of(path, isSpecialCharacter); }

std::string forbiddenChrsForSystemCmd(const std::string& text, const std::string& characters) {
    std::string kept = text;
    std::erase_if(kept, [&](char c) { return characters.find(c) != std::string::npos; });
    return kept;
}

int removePath(const std::string& path) {
    const std::string local = toChange(path);
    if (local.empty()) return -1;
    std::error_code error;
    fs::remove_all(local, error);
    return error ? failed("cannot remove " + pathForLog(local), error) : 0;
}

int movePath(const std::string& source, const std::string& destination) {
    const fs::path from = toChange(source);
    fs::path to = toChange(destination);
    if (from.empty() || to.empty()) return -1;
    if (isDirectoryExists(to)) to /= from.filename();
    return moveTo(from, to);
}

int movePath(const std::string& source, const OpenFolder& destination) {
    const fs::path from = toChange(source);
    return from.empty() ? -1 : moveTo(from, destination.path() / from.filename());
}

} // namespace CPMSCommonFunctions
