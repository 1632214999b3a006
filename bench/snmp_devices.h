#pragma once

#include <csignal>
#include <cstdint>
#include <filesystem>
#include <netinet/in.h>
#include <spawn.h>
#include <stdexcept>
#include <string>
#include <sys/wait.h>
#include <unistd.h>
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

    explicit SimulatedDevices(std::vector<std::string> arguments = {}) { // "loss=50", "silent=100", …
        const std::string program = std::filesystem::read_symlink("/proc/self/exe").replace_filename("snmp_devices");
        std::vector<char*> argv{const_cast<char*>(program.c_str())};
        for (std::string& argument : arguments) argv.push_back(argument.data());
        argv.push_back(nullptr);
        int ends[2];
        if (pipe(ends) != 0) throw std::runtime_error("no pipe");
        // Not fork(), after which this process would have to copy every page that it changes.
        posix_spawn_file_actions_t actions;
        posix_spawn_file_actions_init(&actions);
        posix_spawn_file_actions_adddup2(&actions, ends[1], STDOUT_FILENO);
        posix_spawn(&m_process, program.c_str(), &actions, nullptr, argv.data(), environ);
        posix_spawn_file_actions_destroy(&actions);
        close(ends[1]);
        char line[16]{};
        const bool started = read(ends[0], line, sizeof line - 1) > 0;
        close(ends[0]);
        if (!started) throw std::runtime_error("snmp_devices does not start");
        m_port = static_cast<std::uint16_t>(std::stoi(line));
    }
    ~SimulatedDevices() {
        kill(m_process, SIGTERM);
        waitpid(m_process, nullptr, 0);
    }
    SimulatedDevices(const SimulatedDevices&) = delete;

    std::uint16_t port() const { return m_port; }
    static bool isSilent(std::uint32_t address /* in network order */, int permille) {
        return static_cast<int>((ntohl(address) * 2654435761u >> 8) % 1000) < permille;
    }
    static std::string address(int device) { // up to 16 million
        return "127." + std::to_string(1 + device / 62500) + "." + std::to_string(device / 250 % 250) + "." +
               std::to_string(1 + device % 250);
    }

private:
    pid_t m_process = 0;
    std::uint16_t m_port = 0;
};
