#pragma once

#include "zarvo_sdk/testing/free_port.h"
#include "zarvo_taskmgr/cmd_msg.h"

#include <array>
#include <filesystem>
#include <fstream>
#include <optional>
#include <zmq.hpp>

// A process on another host, which may only send some commands to the collector. Its constructor adds it to the
// installation's settings, so create it before the collector reads them.
class OtherHost {
public:
    OtherHost(const std::filesystem::path& root, CProcID collector, const std::string& commands)
        : port(freePort(SOCK_STREAM)),
          m_collector(collector),
          m_endpoint("tcp://127.0.0.1:" + std::to_string(port)) {
        const std::filesystem::path key = root / "etc/bus.key";
        std::ofstream(key) << m_collectorsKeys.secretKey.data() << '\n';
        std::filesystem::permissions(key, std::filesystem::perms(0600));
        std::ofstream(root / "etc/platform.json")
            << R"({"bus": {"listen": {")" << collector.procId << R"(": ")" << m_endpoint
            << R"("}, "peers": [{"proc": 3090, "handle": 0, "endpoint": "tcp://127.0.0.1:9", "publicKey": ")"
            << m_ownKeys.publicKey.data() << R"(", "commands": )" << commands << "}]}}";
    }

    void send(u32 code, const std::string& body) {
        if (!m_socket) {
            m_socket.emplace(m_context, zmq::socket_type::push);
            m_socket->set(zmq::sockopt::linger, 0);
            m_socket->set(zmq::sockopt::curve_serverkey, m_collectorsKeys.publicKey.data());
            m_socket->set(zmq::sockopt::curve_publickey, m_ownKeys.publicKey.data());
            m_socket->set(zmq::sockopt::curve_secretkey, m_ownKeys.secretKey.data());
            m_socket->connect(m_endpoint);
        }
        m_socket->send(zmq::str_buffer("3090.0.12345678"), zmq::send_flags::sndmore);
        m_socket->send(zmq::buffer(ZarvoCmdMSG(code, m_collector, body).toWire()), zmq::send_flags::none);
    }

    const std::uint16_t port; // where the collector listens

private:
    struct KeyPair {
        std::array<char, 41> publicKey, secretKey;
        KeyPair() { ::zmq_curve_keypair(publicKey.data(), secretKey.data()); }
    };

    const KeyPair m_collectorsKeys, m_ownKeys;
    const CProcID m_collector;
    const std::string m_endpoint;
    zmq::context_t m_context;
    std::optional<zmq::socket_t> m_socket;
};
