#pragma once

#include <filesystem>
#include <string>
#include <sys/types.h>
#include <thread>

// A PostgreSQL server of this program's own, reachable through a socket in its directory alone. It runs as an ordinary
// user, also when the tests run as root, and ends with the program.
class PostgresqlServer {
public:
    static PostgresqlServer& instance(); // started at the first call

    std::string newDatabase();   // with schema and seed data; its connection string
    std::string emptyDatabase(); // likewise
    void stop();                 // breaks all connections
    void start();
    void breakConnections() const; // and takes new ones at once
    void freeze() const;           // it answers nobody, but hangs up on nobody either
    void thaw() const;

private:
    PostgresqlServer();
    ~PostgresqlServer();
    std::string createDatabase(const std::string& from);
    std::string connection(const std::string& database) const;
    void run(const std::string& command) const;
    void signalAll(int signal) const;
    pid_t spawn(const std::string& program, const std::string& arguments) const;

    const std::filesystem::path m_directory;
    pid_t m_process = -1;
    int m_databases = 0;
};

class BreakingConnections { // while it lives, the server's connections break again and again
public:
    BreakingConnections();

private:
    std::jthread m_thread;
};
