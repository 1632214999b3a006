#pragma once

#include <atomic>
#include <cstdint>
#include <thread>

// The network between two hosts: forwards connections to a port of this machine, and can be interrupted.
class TcpRelay {
public:
    enum State {
        up,
        cut,   // all connections are closed, and new ones refused
        silent // nothing arrives, as if the host had disappeared; open connections continue after it
    };
    explicit TcpRelay(std::uint16_t to);
    void be(State);

    const std::uint16_t port;

private:
    void run(const std::stop_token&);

    const std::uint16_t m_to;
    std::atomic<State> m_wanted = up, m_state = up;
    std::jthread m_thread;
};
