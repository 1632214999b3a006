#pragma once

#include <cstdint>
#include <netinet/in.h>
#include <random>
#include <sys/socket.h>
#include <unistd.h>

// A port that is not in use; `type` is SOCK_STREAM or SOCK_DGRAM. It is below those that the system assigns to clients,
// so another process hardly ever takes it before the caller does.
inline std::uint16_t freePort(int type) {
    std::random_device random;
    for (;;) {
        const auto port = static_cast<std::uint16_t>(10'000 + random() % 20'000);
        const int probe = socket(AF_INET, type, 0);
        const sockaddr_in address{.sin_family = AF_INET, .sin_port = htons(port), .sin_addr = {htonl(INADDR_ANY)}};
        const bool isFree = bind(probe, reinterpret_cast<const sockaddr*>(&address), sizeof address) == 0;
        close(probe);
        if (isFree) return port;
    }
}
