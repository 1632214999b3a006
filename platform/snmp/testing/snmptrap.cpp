/*
 * Captures one datagram from the program snmptrap, using a loopback socket on a port that the
 * system chooses. The socket is bound before the program runs, so the datagram waits in its buffer
 * until it is read.
 */
#include "snmp/testing/snmptrap.h"

#include <algorithm>
#include <arpa/inet.h>
#include <cstdlib>
#include <gtest/gtest.h>
#include <poll.h>
#include <sys/socket.h>
#include <unistd.h>

std::string snmptrap(const std::string& arguments) {
    const int fd = socket(AF_INET, SOCK_DGRAM, 0);
    sockaddr_in own{};
    own.sin_family = AF_INET;
    own.sin_addr.s_addr = htonl(INADDR_LOOPBACK);
    socklen_t length = sizeof own;
    bind(fd, reinterpret_cast<sockaddr*>(&own), length);
    getsockname(fd, reinterpret_cast<sockaddr*>(&own), &length);
    const auto at = arguments.find("HOST");
    const std::string host = "127.0.0.1:" + std::to_string(ntohs(own.sin_port));
    // The arguments must contain HOST, whose four letters are skipped. An empty MIBS loads no MIB
    // modules, so object names must be numeric.
    const std::string command = "SNMP_PERSISTENT_DIR=/dev/null MIBS= snmptrap " + arguments.substr(0, at) + host +
                                arguments.substr(at + 4) + " 2>/dev/null";
    EXPECT_EQ(std::system(command.c_str()), 0) << command;
    std::string message(65536, '\0');
    pollfd wait{fd, POLLIN, 0};
    // If nothing arrives within 5 seconds, recv fails at once and the result is an empty string.
    poll(&wait, 1, 5000);
    message.resize(std::max<ssize_t>(0, recv(fd, message.data(), message.size(), MSG_DONTWAIT)));
    close(fd);
    return message;
}
