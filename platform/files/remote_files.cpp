/*
 * Transfers files and listings over FTP or SFTP with libcurl. The public operations describe their
 * request by a path, a kind and a function that moves bytes, and leave the rest to perform, which
 * sets up the options, runs the request and turns the outcome into a return code. The handle in
 * curl_ keeps the connection open between requests until close. Meanwhile sockets_ records the
 * open sockets, so that a hung connection can be cut, and fetched_ adds up the bytes of downloaded
 * files.
 */
#include "files/remote_files.h"

#include "files/host_keys.h"
#include "tracelog/tracelog.h"
#include "zarvo_sdk/free.h"
#include "zarvo_taskmgr/process.h"

#include <curl/curl.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <sstream>
#include <sys/socket.h>
#include <unistd.h>

namespace fs = std::filesystem;
using Clock = std::chrono::steady_clock;

namespace {

constexpr size_t maxListing = 64 << 20; // bytes; a longer listing fails

using Url = std::unique_ptr<CURLU, Free<curl_url_cleanup>>;

Url urlOf(const RemoteServer& server, const std::string& path) {
    const bool sftp = server.protocol == RemoteServer::Protocol::sftp;
    // An IPv6 address needs brackets in a URL: "::1" becomes "[::1]".
    const std::string host = server.host.find(':') == std::string::npos ? server.host : "[" + server.host + "]";
    // In FTP's URLs every path is relative to the login directory, and an absolute one begins with a second "/".
    const char* prefix = !sftp ? "/" : path.starts_with('/') ? "" : "/~/";
    // For the path "a/b" the result is "/a/b" in FTP and "/~/a/b" in SFTP; for "/a" it is "//a"
    // and "/a". Encoding keeps characters such as "?" and "#" part of the file name.
    Url url(curl_url());
    const bool valid = url && curl_url_set(url.get(), CURLUPART_SCHEME, sftp ? "sftp" : "ftp", 0) == CURLUE_OK &&
                       curl_url_set(url.get(), CURLUPART_HOST, host.c_str(), 0) == CURLUE_OK &&
                       curl_url_set(url.get(), CURLUPART_PORT, std::to_string(server.port).c_str(), 0) == CURLUE_OK &&
                       curl_url_set(url.get(), CURLUPART_PATH, (prefix + path).c_str(), CURLU_URLENCODE) == CURLUE_OK;
    return valid ? std::move(url) : Url();
}

// libcurl hands back the pointer from CURLOPT_SSH_HOSTKEYDATA without a type, so it must point to
// exactly this std::function type; a bare lambda there would break the cast.
int checkHostKey(void* self, int, const char* key, size_t size) {
    const auto& check = *static_cast<std::function<bool(std::string_view)>*>(self);
    return check({key, size}) ? CURLKHMATCH_OK : CURLKHMATCH_MISMATCH;
}

} // namespace

// The function that transfers bytes during a request, and when it was last called.
struct RemoteFiles::Transfer {
    RemoteFiles& files;
    std::function<size_t(char* data, size_t size)> move;
    std::chrono::seconds stallTimeout{};
    // Starts with the request, so the time until the first byte counts towards the stall timeout
    // too.
    Clock::time_point lastMove = Clock::now();

    static size_t moveBytes(char* data, size_t size, size_t count, void* self) {
        auto& transfer = *static_cast<Transfer*>(self);
        transfer.lastMove = Clock::now();
        return transfer.move(data, size * count);
    }
    // libcurl calls this regularly, even when no data flows; a result other than 0 aborts the
    // request. With a stallTimeout of 30 seconds, that happens once 30 seconds have passed since
    // the last call of moveBytes, or earlier if the process is to exit.
    static int isOver(void* self, curl_off_t, curl_off_t, curl_off_t, curl_off_t) {
        const auto& transfer = *static_cast<Transfer*>(self);
        if (!ZarvoIsExit() && Clock::now() - transfer.lastMove < transfer.stallTimeout) return 0;
        transfer.files.stopListening();
        return 1;
    }
};

RemoteFiles::RemoteFiles(RemoteServer server, AcceptNewHostKey accept)
    : server_(std::move(server)),
      accept_(std::move(accept)),
      curl_(nullptr, curl_easy_cleanup) {}

RemoteFiles::~RemoteFiles() { close(); }

// Resetting the handle ends its connection, so the sockets are shut down first. The next request
// creates a new handle, and the allowance for downloads starts again.
void RemoteFiles::close() {
    stopListening();
    curl_.reset();
    fetched_ = 0;
}

// Must be called before a connection ends. Otherwise libcurl would wait until a hung server says good-bye, and leak the
// session.
void RemoteFiles::stopListening() {
    // The descriptors still belong to libcurl, which closes them through the callback set in
    // perform; that also removes them from the set.
    for (const int socket : sockets_) ::shutdown(socket, SHUT_RD);
}

int RemoteFiles::fail(std::string reason) {
    error_ = std::move(reason);
    LogProcess::Debug("File transfer with " + server_.host + ": " + error_);
    return remoteFailed;
}

int RemoteFiles::perform(const std::string& path, Kind kind, Move move) {
    if (!curl_) curl_.reset(curl_easy_init());
    const Url url = urlOf(server_, path);
    if (!curl_ || !url) return fail("no valid address or path");

    CURL* curl = curl_.get();
    // libcurl gets pointers to `transfer`, `trusts` and `reason`, which end with this function.
    // The reset after the request drops them. The socket callbacks get a member instead, because
    // connections outlive the request.
    Transfer transfer{*this, std::move(move), server_.stallTimeout};
    std::function<bool(std::string_view)> trusts = [this](std::string_view key) {
        return isTrustedHostKey(server_.host, server_.port, key, accept_);
    };
    const curl_sockopt_callback opened = [](void* sockets, curl_socket_t socket, curlsocktype) {
        static_cast<std::set<int>*>(sockets)->insert(socket);
        return CURL_SOCKOPT_OK;
    };
    const curl_closesocket_callback closed = [](void* sockets, curl_socket_t socket) {
        // A number left in the set could later belong to an unrelated socket, which stopListening
        // would then shut down.
        static_cast<std::set<int>*>(sockets)->erase(socket);
        return ::close(socket);
    };
    char reason[CURL_ERROR_SIZE] = "";
    curl_easy_setopt(curl, CURLOPT_SOCKOPTFUNCTION, opened);
    curl_easy_setopt(curl, CURLOPT_SOCKOPTDATA, &sockets_);
    curl_easy_setopt(curl, CURLOPT_CLOSESOCKETFUNCTION, closed);
    curl_easy_setopt(curl, CURLOPT_CLOSESOCKETDATA, &sockets_);
    curl_easy_setopt(curl, CURLOPT_CURLU, url.get());
    curl_easy_setopt(curl, CURLOPT_PROTOCOLS_STR, "ftp,sftp");
    curl_easy_setopt(curl, CURLOPT_PROXY, ""); // even if the environment names one
    curl_easy_setopt(curl, CURLOPT_USERNAME, server_.user.c_str());
    curl_easy_setopt(curl, CURLOPT_PASSWORD, server_.password.c_str());
    curl_easy_setopt(curl, CURLOPT_SSH_AUTH_TYPES, CURLSSH_AUTH_PASSWORD);
    curl_easy_setopt(curl, CURLOPT_SSH_HOSTKEYFUNCTION, checkHostKey);
    curl_easy_setopt(curl, CURLOPT_SSH_HOSTKEYDATA, &trusts);
    // curl_easy_setopt is variadic and reads a long here, so the casts are required.
    curl_easy_setopt(curl, CURLOPT_CONNECTTIMEOUT, static_cast<long>(server_.connectTimeout.count()));
    curl_easy_setopt(curl, CURLOPT_SERVER_RESPONSE_TIMEOUT, static_cast<long>(server_.stallTimeout.count()));
    // Without this, libcurl may use signals for timeouts, which is unsuitable in a process with
    // several threads.
    curl_easy_setopt(curl, CURLOPT_NOSIGNAL, 1L);
    curl_easy_setopt(curl, CURLOPT_ERRORBUFFER, reason);
    // Progress calls are off by default; without them isOver would not run.
    curl_easy_setopt(curl, CURLOPT_NOPROGRESS, 0L);
    curl_easy_setopt(curl, CURLOPT_XFERINFOFUNCTION, Transfer::isOver);
    curl_easy_setopt(curl, CURLOPT_XFERINFODATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_WRITEFUNCTION, Transfer::moveBytes);
    curl_easy_setopt(curl, CURLOPT_WRITEDATA, &transfer);
    curl_easy_setopt(curl, CURLOPT_READFUNCTION, Transfer::moveBytes);
    curl_easy_setopt(curl, CURLOPT_READDATA, &transfer);
    // Kind::get is the case in which all three options are 0.
    curl_easy_setopt(curl, CURLOPT_NOBODY, kind == Kind::login ? 1L : 0L);
    curl_easy_setopt(curl, CURLOPT_DIRLISTONLY, kind == Kind::list ? 1L : 0L);
    curl_easy_setopt(curl, CURLOPT_UPLOAD, kind == Kind::put ? 1L : 0L);

    const CURLcode code = curl_easy_perform(curl);
    curl_easy_reset(curl); // resets everything except the connection
    if (code == CURLE_OK) return remoteDone;
    // The return value is dropped because a refused login has a code of its own. `reason` is empty
    // if libcurl gave no details.
    fail(*reason ? reason : curl_easy_strerror(code));
    return code == CURLE_LOGIN_DENIED ? remoteLoginRefused : remoteFailed;
}

int RemoteFiles::connect() {
    return perform("", Kind::login, [](char*, size_t size) { return size; });
}

int RemoteFiles::list(const std::string& directory, std::vector<std::string>& names) {
    names.clear();
    std::string listing;
    const auto take = [&](char* data, size_t size) {
        // Taking fewer bytes than offered makes libcurl abort the request, so 0 ends a listing
        // that is too long.
        if (listing.size() + size > maxListing) return size_t{0};
        listing.append(data, size);
        return size;
    };
    const std::string path = fs::path(directory) / ""; // with "/" at the end, unless it is the login directory
    if (const int result = perform(path, Kind::list, take); result != remoteDone) return result;

    std::istringstream lines(listing);
    for (std::string name; std::getline(lines, name);) {
        if (name.ends_with('\r')) name.pop_back();
        // Some servers send paths: "in/a.txt" becomes "a.txt". Without a "/", rfind returns npos,
        // npos + 1 is 0, and nothing is erased.
        name.erase(0, name.rfind('/') + 1);
        if (!name.empty() && name != "." && name != "..") names.push_back(name);
    }
    // libcurl in Debian 12 returns the names in an SFTP directory twice.
    std::ranges::sort(names);
    names.erase(std::ranges::unique(names).begin(), names.end());
    return remoteDone;
}

int RemoteFiles::get(const std::string& remote, const std::string& local) {
    if (remote.empty() || remote.ends_with('/')) return fail("no file name"); // libcurl would fetch the listing
    // Other processes may be fetching the same file.
    const std::string part = local + '.' + std::to_string(::getpid()) + ".part";
    std::ofstream file(part, std::ios::binary);
    if (!file) return fail("cannot write " + part);
    // The limit covers all files fetched until close: with mostFetched 100 and fetched_ 70, a file
    // of 30 bytes passes and one of 31 fails. Only files within the limit are added, so the
    // subtraction does not wrap around.
    const size_t left = server_.mostFetched - fetched_;
    size_t arrived = 0;
    int result = perform(remote, Kind::get, [&](char* data, size_t size) {
        // Counted before the check, so that `arrived` exceeds `left` afterwards and the size can
        // be reported instead of libcurl's write error.
        if ((arrived += size) > left) return size_t{0};
        file.write(data, static_cast<std::streamsize>(size));
        return file ? size : 0;
    });
    // Closing flushes the rest, so the check of `file` below also covers the last bytes.
    file.close();
    if (arrived > left)
        result = fail(remote + (fetched_ > 0 ? " is too large together with the other files" : " is too large"));

    std::error_code error;
    if (result == remoteDone && !file) result = fail("cannot write " + part);
    // Renaming comes last, so an incomplete download does not appear under the final name.
    if (result == remoteDone) fs::rename(part, local, error);
    if (error) result = fail("cannot write " + local + ": " + error.message());
    if (result == remoteDone)
        fetched_ += arrived;
    else
        fs::remove(part, error);
    return result;
}

int RemoteFiles::put(const std::string& local, const std::string& remote) {
    std::error_code error;
    std::ifstream file(local, std::ios::binary);
    // On Linux an ifstream can open a directory and fails only when reading, hence the second
    // check.
    if (!file || !fs::is_regular_file(local, error)) return fail("cannot read " + local);
    return perform(remote, Kind::put, [&](char* data, size_t size) {
        file.read(data, static_cast<std::streamsize>(size));
        // The last read is short and sets failbit, which is no error, so only bad() counts. With a
        // buffer of 16384, a file of 40000 bytes yields 16384, 16384, 7232 and then 0, which ends
        // the upload. A read error must abort instead, or the truncated file would count as
        // complete.
        return file.bad() ? size_t{CURL_READFUNC_ABORT} : static_cast<size_t>(file.gcount());
    });
}
