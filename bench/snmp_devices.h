/*
 * Starts the simulator as a child process for a benchmark and tells where its devices are. The
 * constructor expects the program beside the running executable and waits for its first line, the
 * port. The static functions need no process; the simulator itself uses isSilent(), so both sides
 * agree on which devices are silent.
 */
#pragma once

#include "zarvo_taskmgr/testing/child_process.h"

#include <cstdint>
#include <filesystem>
#include <netinet/in.h>
#include <string>
#include <vector>

// Runs the program snmp_devices while it exists.
class SimulatedDevices {
public:
    struct V3User { // the same one on all devices
        const char* name;
        int authentication;
        const char* authPassword;
        int privacy;
        const char* privPassword;
    };
    static constexpr V3User user{"op", 3, "authpass1", 4, "privpass1"};

    explicit SimulatedDevices(const std::vector<std::string>& arguments = {}) // "loss=50", "silent=100", …
        : m_process(std::filesystem::read_symlink("/proc/self/exe").replace_filename("snmp_devices"), arguments),
          m_port(static_cast<std::uint16_t>(std::stoi(m_process.readLine()))) {}

    std::uint16_t port() const { return m_port; }
    static bool isSilent(std::uint32_t address /* in network order */, int permille) {
        return static_cast<int>((ntohl(address) * 2654435761u >> 8) % 1000) < permille;
    }
    static std::string address(int device) { // up to 16 million
        return "127." + std::to_string(1 + device / 62500) + "." + std::to_string(device / 250 % 250) + "." +
               std::to_string(1 + device % 250);
    }

private:
    ChildProcess m_process;
    // Must be declared after m_process, from whose output it is initialized.
    const std::uint16_t m_port;
};
