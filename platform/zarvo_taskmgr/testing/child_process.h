#pragma once

// A program that a test starts, and that ends with the test.
#include <string>
#include <sys/types.h>
#include <vector>

class ChildProcess {
public:
    ChildProcess(const std::string& program, const std::vector<std::string>& arguments);
    ~ChildProcess(); // kills it
    ChildProcess(const ChildProcess&) = delete;
    ChildProcess& operator=(const ChildProcess&) = delete;

    std::string readLine(); // from its standard output; empty if it has ended
    void signal(int number) const;
    int wait(); // returns its exit code, or minus the signal that ended it

private:
    pid_t m_pid;
    int m_output;
};
