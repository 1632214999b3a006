/*
 * Starts a program whose standard output goes into a pipe for readLine. m_pid is positive until
 * wait has collected the process and set it to -1, so the destructor kills and collects only one
 * that is left.
 */
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>
#include <fcntl.h>
#include <spawn.h>
#include <stdexcept>
#include <sys/wait.h>
#include <unistd.h>
#include <utility>

ChildProcess::ChildProcess(const std::string& program, const std::vector<std::string>& arguments) {
    std::vector<std::string> texts{program};
    texts.insert(texts.end(), arguments.begin(), arguments.end());
    std::vector<char*> argv;
    // The pointers refer to the strings in texts, which must not grow from here on.
    for (auto& text : texts) argv.push_back(text.data());
    argv.push_back(nullptr);

    int output[2];
    // The child loses both pipe ends when the program starts, but keeps the duplicate that became
    // its standard output.
    if (::pipe2(output, O_CLOEXEC) != 0) throw std::runtime_error("no pipe");
    posix_spawn_file_actions_t actions;
    ::posix_spawn_file_actions_init(&actions);
    ::posix_spawn_file_actions_adddup2(&actions, output[1], STDOUT_FILENO);
    const int error = ::posix_spawn(&m_pid, program.c_str(), &actions, nullptr, argv.data(), environ);
    ::posix_spawn_file_actions_destroy(&actions);
    ::close(output[1]);
    m_output = output[0];
    if (error != 0) throw std::runtime_error("cannot start " + program);
}

ChildProcess::~ChildProcess() {
    if (m_pid > 0) {
        signal(SIGKILL);
        wait();
    }
    ::close(m_output);
}

std::string ChildProcess::readLine() {
    std::string line;
    for (char c; ::read(m_output, &c, 1) == 1 && c != '\n';) line += c;
    return line;
}

void ChildProcess::signal(int number) const { ::kill(m_pid, number); }

int ChildProcess::wait() {
    int status = 0;
    ::waitpid(std::exchange(m_pid, -1), &status, 0);
    // Exit code 3 gives 3, and SIGKILL gives -9.
    return WIFEXITED(status) ? WEXITSTATUS(status) : -WTERMSIG(status);
}
