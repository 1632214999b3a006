/*
 * Gives tests TCP servers on free loopback ports: one never answers, the other speaks just enough
 * FTP to list names of the test's choice. Both get their listening socket and port from
 * listenAnywhere, and the FTP one also uses it for its data connections. Its thread accepts a
 * client, answers its commands until it hangs up and then takes the next. The destructor ends that
 * loop, so clients must have disconnected by then.
 */
#pragma once

#include <netinet/in.h>
#include <string>
#include <sys/socket.h>
#include <thread>
#include <unistd.h>

// The port in the address stays 0, so the system picks a free one, which getsockname reads back.
// The caller has to close the socket.
inline int listenAnywhere(std::uint16_t& port) {
    const int socket = ::socket(AF_INET, SOCK_STREAM, 0);
    sockaddr_in address{.sin_family = AF_INET, .sin_addr = {htonl(INADDR_LOOPBACK)}};
    socklen_t size = sizeof address;
    ::bind(socket, reinterpret_cast<sockaddr*>(&address), size);
    ::listen(socket, 5);
    ::getsockname(socket, reinterpret_cast<sockaddr*>(&address), &size);
    port = ntohs(address.sin_port);
    return socket;
}

// Its clients wait for a greeting.
struct SilentServer {
    ~SilentServer() { ::close(socket); }
    // Must stay declared before socket, whose initializer stores the port here.
    std::uint16_t port = 0;
    const int socket = listenAnywhere(port);
};

// An FTP server with the same file names in all directories, and the content "gift" in every file. Only for one client
// at a time.
class LyingServer {
public:
    explicit LyingServer(std::string names) : m_names(std::move(names)), m_control(listenAnywhere(port)) {
        m_thread = std::thread([this] {
            for (int client; (client = ::accept(m_control, nullptr, nullptr)) >= 0; ::close(client)) serve(client);
        });
    }
    ~LyingServer() {
        ::shutdown(m_control, SHUT_RDWR);
        // The shutdown makes accept fail, which ends the thread's loop. The socket is closed only
        // after the join, when nobody uses it any more.
        m_thread.join();
        ::close(m_control);
    }

    std::uint16_t port = 0;

private:
    static void say(int client, const std::string& text) { ::send(client, text.data(), text.size(), MSG_NOSIGNAL); }

    void serve(int client) {
        int data = -1;
        std::string command;
        say(client, "220 hello\r\n");
        for (char c; ::recv(client, &c, 1, 0) == 1;) {
            if (c != '\n') {
                command += c;
                continue;
            }
            if (command.starts_with("USER")) {
                say(client, "331 password\r\n");
            } else if (command.starts_with("PWD")) {
                say(client, "257 \"/\"\r\n");
            } else if (command.starts_with("EPSV")) {
                std::uint16_t dataPort = 0;
                data = listenAnywhere(dataPort);
                say(client, "229 ready (|||" + std::to_string(dataPort) + "|)\r\n");
            } else if (command.starts_with("SIZE")) {
                // The length of "gift"; change both together.
                say(client, "213 4\r\n");
            } else if (command.starts_with("NLST") || command.starts_with("RETR")) {
                say(client, "150 here it comes\r\n");
                const int receiver = ::accept(data, nullptr, nullptr);
                say(receiver, command.starts_with("NLST") ? m_names : "gift");
                ::close(receiver);
                ::close(data);
                // Sent after the data connection is closed, because closing it marks the end of
                // the data.
                say(client, "226 done\r\n");
            } else {
                say(client, command.starts_with("PASS") ? "230 welcome\r\n" : "250 as you like\r\n");
            }
            command.clear();
        }
    }

    const std::string m_names;
    const int m_control;
    std::thread m_thread;
};
