/*
 * Implements the session interface of the SFTP library on top of RemoteFiles. A session must
 * connect first; changing the directory then reads its listing, patterns are matched against that
 * listing, and transfers resolve remote names in that directory. Results go through one place that
 * records the error code and text for the calling thread, where the global functions read them.
 * Sessions are only handed out while the library has users.
 */
#include "files/qelt_sftp.h"

#include "files/remote_files.h"

#include <filesystem>
#include <fnmatch.h>
#include <optional>

namespace {

SFTP_GlobalCTX globalContext;
std::atomic<int> users{0};

// Kept per thread, so an error has to be queried on the thread whose call failed.
thread_local int lastError = 0;
thread_local std::string lastReason;

class Connection : public SFTP_Connection {
public:
    int connect(const SFTP_Login& login, SFTP_SessionCB& callbacks) override {
        asked_ = &callbacks;
        // Goes through asked_ instead of capturing the callbacks, because files_ keeps this
        // function longer than connect runs. Once asked_ is null again, a new key is refused
        // without touching the caller's object.
        const auto accept = [this](const std::string& fingerprint) {
            return asked_ != nullptr && asked_->acceptNewHostKey(fingerprint);
        };
        // Replaces an earlier connection, so connect can be called again on the same session.
        files_.emplace(RemoteServer{RemoteServer::Protocol::sftp, login.host, login.port, login.user, login.password,
                                    std::chrono::seconds(globalContext.connectTimeoutSeconds)},
                       accept);
        const int result = note(files_->connect());
        asked_ = nullptr;
        return result;
    }

    int changeDir(const SFTP_String& directory) override {
        if (!files_) return notConnected();
        std::vector<std::string> names;
        const int result = note(files_->list(directory, names));
        // After a failure the previous directory and its listing stay in use together.
        if (result == remoteDone) {
            directory_ = directory;
            names_ = std::move(names);
        }
        return result;
    }

    int getFileOrDirAttr(const SFTP_String& pattern, std::list<SFTP_String>& names) override {
        names.clear();
        // Searches the names from the last successful changeDir, so files that were added since
        // then aren't found.
        for (const std::string& name : names_)
            if (::fnmatch(pattern.c_str(), name.c_str(), 0) == 0) names.push_back(name);
        return names.empty() ? fail("no file matches " + pattern) : remoteDone;
    }

    int getFile(const SFTP_String& remote, const SFTP_String& local) override {
        return files_ ? note(files_->get(pathOf(remote), local)) : notConnected();
    }

    int putFile(const SFTP_String& local, const SFTP_String& remote) override {
        return files_ ? note(files_->put(local, pathOf(remote))) : notConnected();
    }

    void disconnect() override {
        files_.reset();
        names_.clear();
        directory_.clear();
    }

private:
    static int fail(std::string reason) {
        lastReason = std::move(reason);
        return lastError = remoteFailed;
    }
    static int notConnected() { return fail("not connected"); }
    int note(int result) const {
        // fail() sets the general code, so the specific one, such as a refused login, must be
        // stored after it. On success the code is reset but the old text remains.
        if (result != remoteDone) fail(files_->error());
        return lastError = result;
    }
    // An absolute remote path replaces the directory, as std::filesystem defines for this
    // operator.
    std::string pathOf(const std::string& remote) const { return directory_ / remote; }

    std::optional<RemoteFiles> files_;
    SFTP_SessionCB* asked_ = nullptr; // while connect runs
    std::filesystem::path directory_;
    std::vector<std::string> names_; // in the current directory
};

} // namespace

int SFTP_initLibrary() {
    ++users;
    return 0;
}

int SFTP_finiLibrary() {
    // fetch_sub returns the count before the call: 1 means that the last user leaves, while 0
    // means a call without a matching init, which is undone and reported.
    if (users.fetch_sub(1) > 0) return 0;
    ++users;
    return -1;
}

SFTP_GlobalCTX* SFTP_getGlobalCTX() { return &globalContext; }

SFTP_Connection* SFTP_getNewSession() { return users > 0 ? new Connection : nullptr; }

void SFTP_freeSession(SFTP_Connection* session) { delete session; }

int SFTP_getLastError() { return lastError; }

// The pointer is valid until the next failure on this thread changes the text.
const char* SFTP_getErrorDesc() { return lastReason.c_str(); }
