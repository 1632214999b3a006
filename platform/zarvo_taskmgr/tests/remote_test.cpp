// Two installations on one machine that communicate over TCP: this process and a peer.
#include "zarvo_sdk/testing/eventually.h"
#include "zarvo_sdk/testing/free_port.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/testing/child_process.h"
#include "zarvo_taskmgr/testing/tcp_relay.h"

#include <array>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <future>
#include <gmock/gmock.h>
#include <netinet/in.h>
#include <sys/resource.h>
#include <thread>
#include <zmq.hpp>

using namespace std::chrono_literals;
using Outcome = MessageBus::Outcome;

namespace {

// The three 4002 addresses differ only in the handle, and kThird belongs to another host than
// kPeer and kNeighbour.
constexpr CProcID kSelf{4001, 0}, kPeer{4002, 0}, kNeighbour{4002, 1}, kThird{4002, 2};

struct KeyPair {
    std::array<char, 41> publicKey, secretKey;
    KeyPair() { ::zmq_curve_keypair(publicKey.data(), secretKey.data()); }
};
// Draws new pairs until the public key isn't above the other one; assigning {} runs the
// constructor again. The standby gets such a key although the settings list it after the peer, so
// choosing by key order would give a different result from choosing by the settings.
KeyPair sortedBefore(const KeyPair& other) {
    KeyPair keys;
    while (keys.publicKey > other.publicKey) keys = {};
    return keys;
}

std::string endpointAt(int port) { return "tcp://127.0.0.1:" + std::to_string(port); }
std::string freeEndpoint() { return endpointAt(freePort(SOCK_STREAM)); }
std::uint16_t portOf(const std::string& endpoint) {
    return static_cast<std::uint16_t>(std::stoi(endpoint.substr(endpoint.rfind(':') + 1)));
}

// Each process reads its settings only once, so both installations are created before the first test.
class Installations : public testing::Environment {
public:
    // Members are initialised in the order of declaration: peerKeys has to come before thirdKeys,
    // which is compared with it, and neighbourEndpoint before the relay that forwards to it.
    const KeyPair ownKeys, peerKeys, thirdKeys = sortedBefore(peerKeys); // the peer and its neighbour share a host
    const std::string ownEndpoint = freeEndpoint(), peerEndpoint = freeEndpoint(), neighbourEndpoint = freeEndpoint();
    std::string directory;
    // Mutable, because tests switch it through g_hosts, a pointer to const.
    mutable TcpRelay networkToNeighbour{portOf(neighbourEndpoint)};

    void SetUp() override {
        char path[] = "/tmp/busXXXXXX";
        directory = ::mkdtemp(path);
        const std::string byInterface = "tcp://lo" + ownEndpoint.substr(ownEndpoint.rfind(':'));
        const Process peer{kPeer, peerEndpoint, peerKeys}, neighbour{kNeighbour, neighbourEndpoint, peerKeys};
        // Has the address of the peer but the keys of another host, so two hosts offer the process
        // 4002.0.
        const Process standby{kPeer, freeEndpoint(), thirdKeys};
        // This process reaches the neighbour only through the port of the relay, so a test can
        // interrupt that link.
        install("self", {{kSelf, byInterface, ownKeys}},
                {peer,
                 standby,
                 {kNeighbour, endpointAt(networkToNeighbour.port), peerKeys},
                 {kThird, freeEndpoint(), thirdKeys}});
        install("standby", {standby}, {{kSelf, ownEndpoint, ownKeys}});
        // Comes first in the peer's list with the address 4001.0 but a different key, so a lookup
        // by address alone would find the wrong host.
        const Process namesake{kSelf, freeEndpoint(), thirdKeys}; // on another host
        install("peer", {peer, neighbour}, {namesake, {kSelf, ownEndpoint, ownKeys}});
        // Expects the key of the third host at our address, so the real key of this process is
        // unknown there.
        install("peer without key", {peer, neighbour}, {{kSelf, ownEndpoint, thirdKeys}});
        enter("self");
    }
    void TearDown() override { std::filesystem::remove_all(directory); }
    // Selects the installation for children started afterwards. Tests have to return to "self"
    // before they create a bus, because this process keeps the settings that it reads first.
    void enter(const char* name) const { ::setenv("PM_ROOT", (directory + "/" + name).c_str(), 1); }

private:
    struct Process {
        CProcID id;
        std::string endpoint;
        const KeyPair& keysOfHost;
        std::string address() const { return std::to_string(id.procId) + '.' + std::to_string(id.procHandle); }
    };
    // Writes the two files of an installation, etc/bus.key and etc/platform.json. The key is taken
    // from the first process in own, so the list can't be empty and its processes have to share
    // the keys of one host.
    void install(const char* name, const std::vector<Process>& own, const std::vector<Process>& others) const {
        const std::string settings = directory + "/" + name + "/etc/";
        std::filesystem::create_directories(settings);
        std::ofstream(settings + "bus.key") << own.front().keysOfHost.secretKey.data() << '\n';
        std::filesystem::permissions(settings + "bus.key", std::filesystem::perms(0600));
        std::string listen, peers;
        for (const Process& one : own)
            listen += (listen.empty() ? "\"" : ", \"") + one.address() + "\": \"" + one.endpoint + '"';
        // The commands are given in three notations, and allow the listed process the codes 1, 2
        // and 5 but not 6.
        for (const Process& one : others)
            peers += (peers.empty() ? "" : ", ") + (R"({"proc": )" + std::to_string(one.id.procId)) +
                     R"(, "handle": )" + std::to_string(one.id.procHandle) + R"(, "endpoint": ")" + one.endpoint +
                     R"(", "publicKey": ")" + one.keysOfHost.publicKey.data() + R"(", "commands": ["0x1", "2", 5]})";
        std::ofstream(settings + "platform.json")
            << R"({"bus": {"listen": {)" << listen << R"(}, "peers": [)" << peers << "]}}";
    }
};
// GoogleTest takes ownership and calls SetUp before the first test. Keys, endpoints and the relay
// already exist after the constructor.
const auto* const g_hosts = static_cast<Installations*>(testing::AddGlobalTestEnvironment(new Installations));

// Makes a raw socket, with which a test can write the frames itself instead of using a MessageBus.
// Without keys, the connection is not encrypted.
zmq::socket_t connectionTo(const KeyPair& host, const KeyPair* keys, zmq::context_t& context) {
    zmq::socket_t socket(context, zmq::socket_type::push);
    // Closing must not wait for messages that the other side never accepted.
    socket.set(zmq::sockopt::linger, 0);
    if (keys) {
        socket.set(zmq::sockopt::curve_serverkey, host.publicKey.data());
        socket.set(zmq::sockopt::curve_publickey, keys->publicKey.data());
        socket.set(zmq::sockopt::curve_secretkey, keys->secretKey.data());
    }
    return socket;
}

TEST(OtherHosts, OnlyKnownKeysMaySendTheirCommands) {
    ::unsetenv("PM_BUS_DIR");
    g_hosts->enter("peer");
    ChildProcess peer(PM_BINARY_DIR "/bin/taskmgr_peer", {"4002", "0"});
    ChildProcess neighbour(PM_BINARY_DIR "/bin/taskmgr_peer", {"4002", "1"});
    g_hosts->enter("self");
    ASSERT_EQ(peer.readLine(), "ready");
    ASSERT_EQ(neighbour.readLine(), "ready");

    CmdMSG answer;
    {
        MessageBus bus(kSelf, [](const CmdMSG&) {});
        for (const CProcID other : {kPeer, kNeighbour}) {
            Outcome outcome;
            while ((outcome = bus.ask(CmdMSG(1, other, "hello"), answer, 60s)) == Outcome::notSent)
                std::this_thread::sleep_for(10ms); // not connected yet
            EXPECT_EQ(outcome, Outcome::answered);
            EXPECT_EQ(answer.body, "hello");
        }
        for (const auto& [code, expected] : {std::pair(5, "may"), {6, "may not"}}) {
            EXPECT_EQ(bus.ask(CmdMSG(code, kPeer, ""), answer, 60s), Outcome::answered);
            EXPECT_EQ(answer.body, expected);
        }
    }

    zmq::context_t context;
    const auto connect = [&](const KeyPair* keys) { return connectionTo(g_hosts->peerKeys, keys, context); };
    // Counts failed handshakes of all three kinds, since any of them means that the connection was
    // refused. A success is a test failure, which also ends the loop below through HasFailure.
    struct Handshake : zmq::monitor_t {
        int failures = 0;
        void on_event_handshake_failed_no_detail(const zmq_event_t&, const char*) override { ++failures; }
        void on_event_handshake_failed_protocol(const zmq_event_t&, const char*) override { ++failures; }
        void on_event_handshake_failed_auth(const zmq_event_t&, const char*) override { ++failures; }
        void on_event_handshake_succeeded(const zmq_event_t&, const char*) override { FAIL() << "was accepted"; }
    };
    const KeyPair strangersKeys;
    for (const KeyPair* keys : {&strangersKeys, static_cast<const KeyPair*>(nullptr)}) {
        auto socket = connect(keys);
        socket.set(zmq::sockopt::handshake_ivl, 1'000); // an unknown key gets no answer
        Handshake handshake;
        // The monitor has to be attached before connect, or early events could be lost. Each one
        // has its own endpoint name in the shared context.
        handshake.init(socket, keys ? "inproc://stranger" : "inproc://plain");
        socket.connect(g_hosts->peerEndpoint);
        while (handshake.failures == 0 && !HasFailure()) handshake.check_event(100);
    }

    // A peer cannot impersonate another one, but it may have a second address.
    auto socket = connect(&g_hosts->ownKeys);
    socket.connect(g_hosts->peerEndpoint);
    // The connection uses the key of 4001. The first message claims to come from process 3010 and
    // has to be dropped, while the second only claims another handle. Each body repeats its
    // sender, so the first line from the peer tells which message got through.
    for (const std::string sender : {"3010.0.12345678", "4001.7.12345678"}) {
        socket.send(zmq::buffer(sender), zmq::send_flags::sndmore);
        socket.send(zmq::buffer(CmdMSG(2, kPeer, sender).toWire()), zmq::send_flags::none);
    }
    EXPECT_EQ(peer.readLine(), "4001.7.12345678");
}

TEST(OtherHosts, CannotAnswerForEachOther) {
    g_hosts->enter("peer");
    ChildProcess peer(PM_BINARY_DIR "/bin/taskmgr_peer", {"4002", "0"});
    g_hosts->enter("self");
    ASSERT_EQ(peer.readLine(), "ready");
    MessageBus bus(kSelf, [](const CmdMSG&) {});
    // Sends answers under a key that the settings know, but which isn't the key of the host that
    // was asked. The thread is declared after bus, so it ends before the bus is destroyed.
    const std::jthread forger([](const std::stop_token& stop) {
        zmq::context_t context;
        auto socket = connectionTo(g_hosts->ownKeys, &g_hosts->thirdKeys, context);
        socket.connect(g_hosts->ownEndpoint);
        CmdMSG answer(2, kSelf, "forged");
        answer.header.frameType = FrameType::answer;
        while (!stop.stop_requested()) { // it has to guess the number of the request
            ++answer.header.dstCmdHandle;
            socket.send(zmq::str_buffer("4002.2"), zmq::send_flags::sndmore);
            socket.send(zmq::buffer(answer.toWire()), zmq::send_flags::none);
        }
    });
    CmdMSG answer;
    Outcome outcome;
    while ((outcome = bus.ask(CmdMSG(2, kPeer, ""), answer, 1s)) == Outcome::notSent) std::this_thread::sleep_for(10ms);
    // The silent task never answers, so an answer within the 1 s could only be a forged one, whose
    // body is then printed.
    EXPECT_EQ(outcome, Outcome::noAnswer) << answer.body;
}

// The child inherits PM_ROOT when it starts, so this process can return to "self" directly
// afterwards. When this returns, the peer is registered, but the connection to it may still be
// missing.
std::unique_ptr<ChildProcess> startPeer(const char* host, const char* handle = "0") {
    g_hosts->enter(host);
    auto peer =
        std::make_unique<ChildProcess>(PM_BINARY_DIR "/bin/taskmgr_peer", std::vector<std::string>{"4002", handle});
    g_hosts->enter("self");
    EXPECT_EQ(peer->readLine(), "ready");
    return peer;
}

// A new host is usually started before the others know its key.
TEST(OtherHosts, KeysCanBeEnteredLater) {
    MessageBus bus(kSelf, [](const CmdMSG&) {});
    // This installation lists our address with a different key, so it doesn't accept our
    // connection.
    auto peer = startPeer("peer without key");
    EXPECT_FALSE(eventually([&] { return bus.isThere(kPeer); }, 1s));
    peer.reset();
    peer = startPeer("peer");
    EXPECT_TRUE(eventually([&] { return bus.isThere(kPeer); }));
}

TEST(OtherHosts, GetRequestsAgainAfterARestart) {
    MessageBus bus(kSelf, [](const CmdMSG&) {});
    MessageBus::Exchange exchange(bus);
    auto peer = startPeer("peer");
    const std::jthread callbacks([&](const std::stop_token& stop) { exchange.callBack(stop); });
    ASSERT_TRUE(eventually([&] { return bus.isThere(kPeer); }));
    const auto endWaiting = [&](const auto&) { peer->signal(SIGKILL); }; // if the request doesn't arrive again
    exchange.ask(CmdMSG(2, kPeer, "question"), 60s, endWaiting);
    EXPECT_EQ(peer->readLine(), "question");
    peer.reset();
    ASSERT_TRUE(eventually([&] { return !bus.isThere(kPeer); }));
    std::promise<void> timedOut; // by then, the bus has noticed that the first request is lost
    // It expires after 1 s while no peer is running. The older request still has most of its 60 s
    // left and is expected at the new peer.
    exchange.ask(CmdMSG(2, kPeer, "too early"), 1s, [&](const auto&) { timedOut.set_value(); });
    timedOut.get_future().wait();
    peer = startPeer("peer");
    EXPECT_EQ(peer->readLine(), "question");
}

TEST(OtherHosts, MayHaveProcessesWithTheSameNumbers) {
    // The callback needs the bus that is being constructed with it, so it gets the pointer
    // afterwards. The assignment has to come before the first request of the client, since the
    // callback uses the pointer without a check.
    std::atomic<MessageBus*> answering = nullptr;
    MessageBus server(kSelf, [&](const CmdMSG& request) { answering.load()->send(request.answer(request.body, 0)); });
    answering = &server;
    MessageBus client(kThird, [](const CmdMSG&) {}); // the settings also contain this process of another host
    CmdMSG answer;
    EXPECT_EQ(client.ask(CmdMSG(1, kSelf, "hello"), answer, 10s), Outcome::answered);
    // Nothing listens at the endpoint that the settings give for 4002.2, so the server can only
    // have found the client as a local process.
    EXPECT_TRUE(server.isThere(kThird));
}

TEST(OtherHosts, GetMessagesInTheOrderOfTheSettings) {
    MessageBus bus(kSelf, [](const CmdMSG&) {});
    const auto peer = startPeer("peer");
    ASSERT_TRUE(eventually([&] { return bus.isThere(kPeer); }));
    const auto standby = startPeer("standby");
    std::this_thread::sleep_for(1s); // for its connection
    EXPECT_TRUE(bus.send(CmdMSG(2, kPeer, "hello")));
    CmdMSG answer;
    EXPECT_EQ(bus.ask(CmdMSG(1, kPeer, ""), answer, 10s), Outcome::answered);
    peer->signal(SIGKILL); // otherwise the next line would wait for a message that the other one has got
    EXPECT_EQ(peer->readLine(), "hello");
}

// Heartbeats must not end the connection while the message is on its way.
TEST(OtherHosts, ReceiveLongMessagesOverSlowLinks) {
    const auto neighbour = startPeer("peer", "1");
    MessageBus bus(kSelf, [](const CmdMSG&) {});
    ASSERT_TRUE(eventually([&] { return bus.isThere(kNeighbour); }));
    std::this_thread::sleep_for(5500ms); // for the first heartbeat
    g_hosts->networkToNeighbour.be(TcpRelay::silent);
    // The pause of 16 s lies within the 40 s allowed for the answer. The thread is joined at the
    // end of the test, so the relay is up again for later ones.
    const std::jthread network([] {
        std::this_thread::sleep_for(16s);
        g_hosts->networkToNeighbour.be(TcpRelay::up);
    });
    CmdMSG answer;
    EXPECT_EQ(bus.ask(CmdMSG(1, kNeighbour, std::string(MessageBus::maxBody, 'x')), answer, 40s), Outcome::answered);
}

// The clients connect, but don't authenticate.
TEST(OtherHosts, UnknownClientsDoNotUseUpAllFiles) {
    const MessageBus bus(kSelf, [](const CmdMSG&) {});
    const sockaddr_in door{
        .sin_family = AF_INET, .sin_port = htons(portOf(g_hosts->ownEndpoint)), .sin_addr = {htonl(INADDR_LOOPBACK)}};
    const auto connect = [&] {
        const int socket = ::socket(AF_INET, SOCK_STREAM | SOCK_CLOEXEC, 0);
        const int result = ::connect(socket, reinterpret_cast<const sockaddr*>(&door), sizeof door);
        return result == 0 ? socket : (::close(socket), -1);
    };
    // Reads until the other side closes the connection or an error occurs, and blocks until then.
    // A descriptor of -1 from a failed connect gives false, because close fails on it.
    const auto isPutOut = [](int socket) {
        char greeting[64];
        while (::recv(socket, greeting, sizeof greeting, 0) > 0) {
        }
        return ::close(socket) == 0;
    };
    std::vector<int> strangers(100);
    std::ranges::generate(strangers, connect);
    rlimit usual{};
    ::getrlimit(RLIMIT_NOFILE, &usual);
    // 100 connections with two descriptors each make 200, which leaves nothing for the other files
    // of the process. Descriptors that are already open survive the lower limit.
    const rlimit few{200, usual.rlim_max}; // each connection uses two file descriptors of this process
    ::setrlimit(RLIMIT_NOFILE, &few);
    const auto begin = std::chrono::steady_clock::now();
    for (const int stranger : strangers) EXPECT_TRUE(isPutOut(stranger));
    // libzmq allows 30 s for a handshake by default, so 20 s can tell the two cases apart.
    EXPECT_LT(std::chrono::steady_clock::now() - begin, 20s)
        << "the clients were only disconnected after the time for a handshake";
    ::setrlimit(RLIMIT_NOFILE, &usual);

    int newcomer = -1;
    EXPECT_TRUE(eventually([&] { return (newcomer = connect()) >= 0; })) << "no new connections are accepted";
    ::close(newcomer);
}

// A setting of the wrong type counts as missing, but errors in the list of peers must be reported clearly.
TEST(OtherHosts, InvalidSettings) {
    g_hosts->enter("damaged");
    const std::string root = g_hosts->directory + "/damaged";
    std::filesystem::create_directories(root + "/etc");
    const auto start = [&](const std::string& settings) {
        std::ofstream(root + "/etc/platform.json") << settings;
        return std::make_unique<ChildProcess>(PM_BINARY_DIR "/bin/taskmgr_peer",
                                              std::initializer_list<std::string>{"4003", "0"});
    };
    for (const std::string& settings :
         {std::string(), std::string("{\"deskId\": 1"), std::string("[7]"), std::string(5000, '['),
          std::string(R"({"deskId": "x", "language": 3})"), std::string(R"({"deskId": -1})")}) {
        // Ends with each round, which frees the address 4003.0 for the next child.
        const auto peer = start(settings);
        EXPECT_EQ(peer->readLine(), "ready") << settings;
        CmdMSG answer;
        EXPECT_EQ(MessageBus({}, {}).ask(CmdMSG(1, {4003, 0}, ""), answer, 60s), Outcome::answered) << settings;
    }
    // These faults prevent the registration instead of being ignored. The key in the last entry
    // has the full 40 characters, so its length can't be the reason for the refusal.
    for (const char* bus :
         {R"(7)", R"([])", R"({"listen": [1]})", R"({"listen": "tcp://nowhere"})", R"({"peers": [7]})",
          R"({"peers": [{"proc": "x"}]})", R"({"peers": [{"proc": 1, "handle": 0, "publicKey": "short"}]})",
          R"({"peers": [{"proc": 1, "endpoint": "tcp://127.0.0.1:1", "commands": ["none"],
                                "publicKey": "0123456789012345678901234567890123456789"}]})"})
        EXPECT_EQ(start(std::string(R"({"bus": )") + bus + "}")->readLine(), "refused") << bus;
    g_hosts->enter("self");
}

} // namespace
