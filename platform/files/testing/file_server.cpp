/*
 * Runs a file server as a child process for tests and returns from the constructor once the server
 * accepts TCP connections on the loopback address. The password reaches the server through its
 * standard input. Signals go to the whole process tree, which is read from /proc, and the
 * destructor uses this to kill the server before it reaps it.
 */
#include "files/testing/file_server.h"

#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_sdk/testing/free_port.h"

#include <arpa/inet.h>
#include <csignal>
#include <cstdlib>
#include <fstream>
#include <pwd.h>
#include <stdexcept>
#include <sys/prctl.h>
#include <sys/socket.h>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>
#include <vector>

namespace fs = std::filesystem;

namespace {

std::string userName() {
    const passwd* entry = ::getpwuid(::getuid());
    return entry ? entry->pw_name : "pm";
}

bool answers(uint16_t port) {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    const sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    const bool connected = ::connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
    ::close(socket);
    return connected;
}

// It dies with this process.
pid_t start(const std::vector<std::string>& command, const std::string& input) {
    // execv() needs an array that ends with a null pointer. It is built before the fork, so the
    // child only has to make system calls.
    std::vector<char*> arguments;
    for (const std::string& argument : command) arguments.push_back(const_cast<char*>(argument.c_str()));
    arguments.push_back(nullptr);
    int pipe[2];
    if (::pipe(pipe) != 0) throw std::runtime_error("no pipe");
    const pid_t process = ::fork();
    if (process == 0) {
        ::prctl(PR_SET_PDEATHSIG, SIGKILL);
        ::dup2(pipe[0], STDIN_FILENO);
        ::close(pipe[1]);
        ::execv(arguments[0], arguments.data());
        ::_exit(127);
    }
    ::close(pipe[0]);
    if (::write(pipe[1], input.data(), input.size()) < 0) throw std::runtime_error("no server");
    ::close(pipe[1]);
    return process;
}

// Its children first: they would lose their parent.
void signalAll(pid_t process, int number) {
    // For process 42 this reads /proc/42/task/42/children, the children of its main thread.
    const std::string id = std::to_string(process);
    std::ifstream children("/proc/" + id + "/task/" + id + "/children");
    for (pid_t child; children >> child;) signalAll(child, number);
    ::kill(process, number);
}

} // namespace

FileServer::FileServer(const std::string& kind, const fs::path& state, const fs::path& home, uint16_t wantedPort)
    : user(userName()),
      port(wantedPort) {
    // A server that was killed may still have the port.
    if (wantedPort != 0) eventually([&] { return !answers(port); });
    // Another process can take the free port before the server does, so a server that exits is
    // started again, up to five times in all and with a new port unless one was wanted.
    for (int attempt = 0; attempt < 5; ++attempt) {
        if (wantedPort == 0) port = freePort(SOCK_STREAM);
        process_ =
            start({PM_SOURCE_DIR "/hosts/file-server", kind, state, home, host, std::to_string(port)}, password + "\n");
        // With WNOHANG the result is 0 while the server runs. Once it has exited, this call reaps
        // it and the next attempt begins.
        while (::waitpid(process_, nullptr, WNOHANG) == 0) {
            if (answers(port)) return;
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
        }
    }
    throw std::runtime_error("no " + kind + " server: see " + state.string());
}

FileServer::~FileServer() {
    signal(SIGKILL);
    ::waitpid(process_, nullptr, 0);
}

void FileServer::signal(int number) const { signalAll(process_, number); }
