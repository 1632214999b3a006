#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <sys/types.h>

// A real agent, hosts/snmp-agent, with its own directory. It is ready when the constructor returns.
class Snmpd {
public:
    explicit Snmpd(const std::string& configuration); // lines of snmpd.conf
    ~Snmpd();
    Snmpd(const Snmpd&) = delete;
    std::uint16_t port() const { return m_port; }

    void stop();
    void restart(); // on the same port
    // without its boot counter, and with a new engine id unless that is fixed
    void restartAsNew(const std::string& configuration);

private:
    bool start();
    void startAgain();

    std::filesystem::path m_directory;
    std::uint16_t m_port = 0;
    pid_t m_process = 0;
};
