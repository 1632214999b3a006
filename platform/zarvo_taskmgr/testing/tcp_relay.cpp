/*
 * Relays bytes between clients on a loopback port and connections to m_to, all on one thread. A
 * caller of be() requests a state in m_wanted and waits until the thread has adopted it in
 * m_state. While up, data flows; while silent, connections stay open but nothing is read or
 * accepted; cut closes them and the listener.
 */
#include "zarvo_taskmgr/testing/tcp_relay.h"

#include "zarvo_sdk/testing/free_port.h"

#include <array>
#include <chrono>
#include <map>
#include <poll.h>
#include <vector>

namespace {

sockaddr_in addressOf(std::uint16_t port) {
    return {.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_LOOPBACK)}, .sin_zero = {}};
}

int newSocket(int flags = 0) { return ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC | flags, 0); }

bool connect(int socket, std::uint16_t port) {
    const sockaddr_in address = addressOf(port);
    return ::connect(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
}

int listenAt(std::uint16_t port) {
    const sockaddr_in address = addressOf(port);
    // SO_REUSEADDR lets the listener return to the same port after a cut, while old connections
    // may still linger in the system.
    const int socket = newSocket(), on = 1;
    ::setsockopt(socket, SOL_SOCKET, SO_REUSEADDR, &on, sizeof on);
    ::bind(socket, reinterpret_cast<const sockaddr*>(&address), sizeof address);
    ::listen(socket, SOMAXCONN);
    return socket;
}

} // namespace

TcpRelay::TcpRelay(std::uint16_t to)
    : port(freePort(SOCK_STREAM)),
      m_to(to),
      m_thread([this](const std::stop_token& stop) { run(stop); }) {}

void TcpRelay::be(State state) {
    m_wanted = state;
    while (m_state != state) std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

void TcpRelay::run(const std::stop_token& stop) {
    int listener = listenAt(port), blocker = -1;
    std::map<int, int> others; // for each socket, the one at the other end of the connection
    const auto closeAll = [&] {
        // Each connection is in the map twice, once from either end, so closing the keys closes
        // both sockets.
        for (const auto& [socket, other] : others) ::close(socket);
        others.clear();
        ::close(listener);
    };
    while (!stop.stop_requested()) {
        if (const State state = m_wanted, before = m_state; state != before) {
            // The old state is left before the new one is entered: from cut to silent, the
            // listener must exist again before its queue is shortened.
            if (before == cut) listener = listenAt(port);
            if (before == silent) {
                ::close(blocker);
                ::listen(listener, SOMAXCONN);
            }
            if (state == cut) closeAll();
            if (state == silent) { // the system ignores attempts to connect while one connection waits to be accepted
                ::listen(listener, 0);
                // Non-blocking, so that a full queue can't hold up this thread in connect.
                blocker = newSocket(SOCK_NONBLOCK);
                connect(blocker, port); // fails if a client was faster
            }
            // Set last, because be() returns as soon as it sees the new state.
            m_state = state;
        }
        std::vector<pollfd> sockets;
        // In other states the list stays empty and poll merely waits 5 ms before the next look at
        // m_wanted and the stop token.
        if (m_state == up) {
            sockets.push_back({listener, POLLIN, 0});
            for (const auto& [socket, other] : others) sockets.push_back({socket, POLLIN, 0});
        }
        ::poll(sockets.data(), sockets.size(), 5);
        // When both ends of a connection are ready, the first may close the second, which is then
        // no longer found in the map.
        for (const auto& [socket, events, happened] : sockets) {
            if (!happened) continue;
            if (socket == listener) {
                const int client = ::accept4(listener, nullptr, nullptr, SOCK_CLOEXEC), server = newSocket();
                others[client] = server;
                others[server] = client;
                connect(server, m_to); // if it fails, the next read closes both
            } else if (const auto other = others.find(socket); other != others.end()) {
                std::array<char, 65536> data;
                const auto size = ::recv(socket, data.data(), data.size(), MSG_DONTWAIT);
                if (size < 0 && errno == EAGAIN) continue; // another connection, which got the number of a closed one
                // These sockets block, so a short send means failure. A size of 0 means that the
                // sender has closed; it falls through to the closing of both ends. Without
                // MSG_NOSIGNAL, a broken connection would end the process with SIGPIPE.
                if (size > 0 && ::send(other->second, data.data(), std::size_t(size), MSG_NOSIGNAL) == size) continue;
                ::close(socket);
                ::close(other->second);
                // other points to the entry of socket, so that entry must be erased last.
                others.erase(other->second);
                others.erase(socket);
            }
        }
    }
    // After a cut everything is closed already, and the numbers may belong to other files by now.
    if (m_state != cut) closeAll();
    if (m_state == silent) ::close(blocker);
}
