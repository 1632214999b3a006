#pragma once

#include <filesystem>
#include <string>
#include <sys/types.h>
#include <thread>

// A separate PostgreSQL server for this program, which is only reachable through a socket in its directory. It runs as
// an ordinary user, even if the tests run as root, and stops when the program ends.
class PostgresqlServer {
public:
    static PostgresqlServer& instance(); // started on the first call

    std::string newDatabase();   // with schema and seed data; returns its connection string
    std::string emptyDatabase(); // also returns its connection string
    void stop();                 // breaks all connections
    void start();
    void breakConnections() const; // new ones are accepted immediately
    void freeze() const;           // it stops answering, but keeps its connections open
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

class BreakingConnections { // while it exists, the server's connections break repeatedly
public:
    BreakingConnections();

private:
    std::jthread m_thread;
};
