/*
 * Tests the SFTP wrapper as a library that is loaded at run time, against file servers on this
 * machine. A helper opens the library, obtains a session and releases both in reverse order, and
 * calls to the global functions go through symbols looked up by name. The tests cover listing and
 * transfers, the storing and checking of host keys, and closing the library in one thread while
 * another uses it. Servers keep their state below the test's root, so a test can replace one by
 * deleting that directory.
 */
#include "files/qelt_sftp.h"

#include "files/remote_files.h"
#include "files/testing/file_server.h"
#include "tracelog/log_capture.h"

#include <gtest/gtest.h>

#include <dlfcn.h>
#include <fstream>
#include <thread>

namespace fs = std::filesystem;
using Names = std::list<std::string>;

namespace {

// Opens and closes the library like its callers.
class Wrapper {
public:
    Wrapper() : library_(::dlopen(PM_BINARY_DIR "/lib/libqelt_sftp_wrapper.so", RTLD_LAZY | RTLD_GLOBAL)) {
        if (library_ == nullptr) throw std::runtime_error(::dlerror());
        EXPECT_EQ(call(SFTP_initLibrary, "SFTP_initLibrary"), 0);
        session = call(SFTP_getNewSession, "SFTP_getNewSession");
    }
    ~Wrapper() {
        // The session's code lies in the library, so it must be freed before the library is
        // closed.
        call(SFTP_freeSession, "SFTP_freeSession", session);
        EXPECT_EQ(call(SFTP_finiLibrary, "SFTP_finiLibrary"), 0);
        ::dlclose(library_);
    }
    Wrapper(const Wrapper&) = delete;
    Wrapper& operator=(const Wrapper&) = delete;

    // The function pointer is only used to deduce the signature. The address that is called comes
    // from dlsym, so the name must belong to the same function, or the cast would be wrong.
    template <class Result, class... Given>
    Result call(Result (*)(Given...), const char* name, Given... arguments) const {
        return reinterpret_cast<Result (*)(Given...)>(::dlsym(library_, name))(arguments...);
    }

    SFTP_Connection* session;

private:
    void* library_;
};

struct Callbacks : SFTP_SessionCB {
    bool acceptNewHostKey(const SFTP_String& fingerprint) override {
        // Records every question, so that tests can also notice when none was asked.
        asked.push_back(fingerprint);
        return answer;
    }
    bool answer = true;
    Names asked;
};

class SftpWrapper : public testing::Test {
protected:
    // The wrapper writes known_hosts into this directory.
    SftpWrapper() { fs::create_directories(root / "run"); }
    static SFTP_Login login(const FileServer& server) {
        return {server.host, server.port, server.user, server.password};
    }
    // Must be declared before home, which is initialised from it.
    TestRoot root;
    const fs::path home = root / "home";
};

TEST_F(SftpWrapper, FetchesFilesThatMatchAPattern) {
    const FileServer server("sftp", root / "state", home);
    fs::create_directories(home / "history");
    // Each file contains its own name, 7 characters, which is the size expected after the round
    // trip below.
    for (const char* name : {"A_1.dat", "B_2.dat", "C_1.txt"}) std::ofstream(home / "history" / name) << name;

    const Wrapper sftp;
    SFTP_Session callbacks;
    Names names;
    EXPECT_EQ(sftp.session->changeDir("/"), remoteFailed) << "not connected";
    SFTP_Login wrong = login(server);
    wrong.password = "wrong";
    // Failed logins have their own code. The session can still be used for another attempt.
    EXPECT_EQ(sftp.session->connect(wrong, callbacks), remoteLoginRefused);
    EXPECT_EQ(sftp.call(SFTP_getLastError, "SFTP_getLastError"), remoteLoginRefused);
    EXPECT_STRNE(sftp.call(SFTP_getErrorDesc, "SFTP_getErrorDesc"), "");

    ASSERT_EQ(sftp.session->connect(login(server), callbacks), remoteDone);
    EXPECT_EQ(sftp.session->changeDir(home / "none"), remoteFailed);
    EXPECT_EQ(sftp.session->changeDir(home / "history"), remoteDone);
    EXPECT_EQ(sftp.session->getFileOrDirAttr("*.csv", names), remoteFailed);
    EXPECT_EQ(sftp.session->getFileOrDirAttr("*.dat", names), remoteDone);
    EXPECT_EQ(names, (Names{"A_1.dat", "B_2.dat"}));
    // The name is relative to the history directory: the failed change came before the successful
    // one and has no effect here.
    EXPECT_EQ(sftp.session->getFile("B_2.dat", root / "B"), remoteDone);
    EXPECT_EQ(sftp.session->putFile(root / "B", "D"), remoteDone);
    EXPECT_EQ(fs::file_size(home / "history/D"), 7);
    sftp.session->disconnect();
    // After disconnecting, the session must report an error again instead of using the old
    // connection.
    EXPECT_EQ(sftp.session->getFile("B_2.dat", root / "B"), remoteFailed);
}

TEST_F(SftpWrapper, HostKeysAreStoredAndChecked) {
    Callbacks callbacks;
    const Wrapper sftp;
    uint16_t port = 0;
    {
        const FileServer server("sftp", root / "state", home), other("sftp", root / "other", home);
        port = server.port;
        callbacks.answer = false;
        // A refused key must not be stored, otherwise the next connection would succeed without a
        // question.
        EXPECT_EQ(sftp.session->connect(login(server), callbacks), remoteFailed);
        callbacks.answer = true;
        EXPECT_EQ(sftp.session->connect(login(server), callbacks), remoteDone);
        EXPECT_EQ(sftp.session->connect(login(other), callbacks), remoteDone) << "same address, other port";
        // Asked once for the refusal, once for the acceptance and once for the server on the other
        // port. The connection after this adds no question, because that key is stored by then.
        EXPECT_EQ(callbacks.asked.size(), 3);
        EXPECT_EQ(callbacks.asked.front().substr(0, 7), "SHA256:");
        EXPECT_EQ(sftp.session->connect(login(server), callbacks), remoteDone);
        EXPECT_EQ(callbacks.asked.size(), 3) << "the key of a known server had to be accepted again";
    }
    const LogCapture log;
    // Without its old state the server comes back with a different host key, on the same port as
    // before.
    fs::remove_all(root / "state");
    const FileServer replaced("sftp", root / "state", home, port);
    // A changed key is refused without asking, although the callback would accept it. Only unknown
    // servers lead to a question.
    EXPECT_EQ(sftp.session->connect(login(replaced), callbacks), remoteFailed);
    EXPECT_EQ(callbacks.asked.size(), 3);
    // The log must name both the server entry and the file, which are what the command below needs
    // to remove the old key.
    EXPECT_TRUE(log.has("[127.0.0.1]:" + std::to_string(port)));
    EXPECT_TRUE(log.has((root / "run/known_hosts").string()));

    // The quotes keep the shell from treating the brackets as a pattern.
    const std::string forget = "ssh-keygen -q -R '[127.0.0.1]:" + std::to_string(port) + "' -f " +
                               (root / "run/known_hosts").string() + " >/dev/null 2>&1";
    EXPECT_EQ(std::system(forget.c_str()), 0);
    // With its entry removed, the server counts as unknown, so the callback is asked and accepts
    // the new key.
    EXPECT_EQ(sftp.session->connect(login(replaced), callbacks), remoteDone);
}

TEST_F(SftpWrapper, CanBeClosedWhileAnotherThreadFetches) {
    const FileServer server("sftp", root / "state", home);
    std::ofstream(home / "large") << std::string(1 << 20, 'x');
    // Declared before the thread that sets it, so it still exists when the thread is joined at the
    // end of the test.
    std::atomic<bool> pushed = false;
    std::jthread pusher([&] {
        for (int i = 0; i < 5; ++i) {
            // Opened and closed in every round, so init and fini run repeatedly while the main
            // thread has a session of its own. Closing one user must not disturb the other.
            const Wrapper sftp;
            SFTP_Session callbacks;
            EXPECT_EQ(sftp.session->connect(login(server), callbacks), remoteDone);
            EXPECT_EQ(sftp.session->putFile(home / "large", "copy" + std::to_string(i)), remoteDone);
        }
        pushed = true;
    });
    const Wrapper sftp;
    SFTP_Session callbacks;
    EXPECT_EQ(sftp.session->connect(login(server), callbacks), remoteDone);
    while (!pushed) EXPECT_EQ(sftp.session->getFile("large", root / "back"), remoteDone);
}

} // namespace
