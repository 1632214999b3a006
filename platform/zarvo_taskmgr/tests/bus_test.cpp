/*
 * Sends requests from this process to child processes and checks which Outcome each one ends with.
 * startPeer launches taskmgr_peer and blocks until its first line tells whether it got its bus
 * address; ask then uses the bus of the process-wide ZarvoAppMgr. Both sides find each other
 * through the directory in PM_BUS_DIR, which has to be set before a peer starts. The peer prints
 * the bodies of kSilent commands, and tests read these lines to learn that a request has arrived.
 */
#include "zarvo_taskmgr/hand_over.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task_creator.h"
#include "zarvo_taskmgr/testing/child_process.h"

#include <csignal>
#include <filesystem>
#include <gmock/gmock.h>
#include <sys/stat.h>
#include <thread>
#include <zmq.hpp>

using namespace std::chrono_literals;
using Outcome = MessageBus::Outcome;

namespace {

// The numbers must match kRows in the peer's main.cpp, and 4 must stay absent from it.
constexpr u32 kEcho = 1, kSilent = 2, kOwn = 3, kUnknown = 4; // how the peer handles them

// Each test has its own bus directory. This process sends the requests.
class Bus : public testing::Test {
protected:
    Bus() {
        char path[] = "/tmp/busXXXXXX";
        directory = ::mkdtemp(path);
        ::setenv("PM_BUS_DIR", directory.c_str(), 1);
    }
    ~Bus() override {
        // The manager has to go before its directory. The next test then starts with a process
        // that isn't registered.
        ZarvoAppMgr::Destroy();
        std::filesystem::remove_all(directory);
    }
    static std::unique_ptr<ChildProcess> startPeer(u16 proc, u16 handle = 0, const char* expected = "ready") {
        auto peer = std::make_unique<ChildProcess>(
            PM_BINARY_DIR "/bin/taskmgr_peer",
            std::initializer_list<std::string>{std::to_string(proc), std::to_string(handle)});
        // The peer prints this line once it knows whether it is registered, so a request can be
        // sent as soon as startPeer returns. After "refused" the child exits by itself.
        EXPECT_EQ(peer->readLine(), expected);
        return peer;
    }
    Outcome ask(u32 code, CProcID to, std::string body = "?", std::chrono::seconds timeout = 60s) {
        return ZarvoAppMgr::Instance()->bus()->ask(CmdMSG(code, to, std::move(body)), answer, timeout);
    }

    std::string directory;
    CmdMSG answer;
};

TEST_F(Bus, AnswersIgnoreTheSenderInTheHeader) {
    const auto peer = startPeer(3010);
    // The header names the peer itself as the sender, so an answer sent to that address would
    // never arrive here. Only the handle 77 is used, as the destination in the answer.
    CmdMSG request(kEcho, {3010, 0}, std::string(100'000, 'x'));
    request.header.srcProcId = 3010;
    request.header.srcCmdHandle = 77;
    const auto bus = ZarvoAppMgr::Instance()->bus(); // in a process that never registered
    ASSERT_EQ(bus->ask(request, answer, 60s), Outcome::answered);
    EXPECT_EQ(answer.body, request.body);
    EXPECT_EQ(answer.header.dstCmdHandle, 77);
    EXPECT_FALSE(answer.isInternal());
}

TEST_F(Bus, TenThousandCommandsFromSeveralThreads) {
    const auto peer = startPeer(3010);
    ASSERT_TRUE(ZarvoAppMgr::Instance()->InitProcessEnv(3011));
    std::atomic<int> right = 0;
    {
        std::vector<std::jthread> askers;
        for (int asker = 0; asker < 8; ++asker)
            askers.emplace_back([&, asker] {
                for (int i = 0; i < 1250; ++i) {
                    // A body such as "3 17" occurs only once, so a reply that reached the wrong
                    // thread isn't counted. 8 threads with 1250 requests give the 10,000 expected
                    // below.
                    const std::string body = std::to_string(asker) + ' ' + std::to_string(i);
                    std::unique_ptr<CmdMSG> reply;
                    if (ZarvoAppMgr::Instance()->ZarvoSendSynMsgToMDP(CmdMSG(kEcho, {3010, 0}, body), reply, 60s))
                        right += reply->body == body;
                }
            });
    }
    EXPECT_EQ(right, 10'000);
}

TEST_F(Bus, WaitingEndsWhenThePeerDies) {
    const auto start = std::chrono::steady_clock::now();
    auto peer = startPeer(3010);
    startPeer(3010, 0, "refused"); // the address is taken
    std::jthread killer([&] {
        EXPECT_EQ(peer->readLine(), "working");
        peer->signal(SIGKILL);
    });
    // With 600 s allowed, an end within 300 s can only come from the death of the peer.
    EXPECT_EQ(ask(kSilent, {3010, 0}, "working", 600s), Outcome::noAnswer);
    EXPECT_LT(std::chrono::steady_clock::now() - start, 300s);
    killer.join();
    EXPECT_EQ(ask(kEcho, {3010, 0}), Outcome::notSent);

    peer = startPeer(3010);
    EXPECT_EQ(ask(kEcho, {3010, 0}), Outcome::answered);
    // A successor that starts immediately is a different process.
    std::jthread replacer([&] {
        EXPECT_EQ(peer->readLine(), "working");
        // The first process has to be gone before the second can take the same address.
        peer = nullptr;
        peer = startPeer(3010);
    });
    EXPECT_EQ(ask(kSilent, {3010, 0}, "working", 600s), Outcome::noAnswer);
    EXPECT_EQ(ask(kSilent, {3010, 0}, "", 1s), Outcome::noAnswer) << "the time-out";
}

TEST_F(Bus, CommandsAreStartedOrRefusedImmediately) {
    const auto peer = startPeer(3012, 5), other = startPeer(3012, 7);
    // Handle 0 falls back to 5 here, but 6 below has to match exactly and isn't replaced by 5 or
    // 7.
    EXPECT_EQ(ask(kEcho, {3012, 0}), Outcome::answered) << "no instance 0: the lowest one";
    EXPECT_EQ(ask(kEcho, {3012, 7}), Outcome::answered);
    EXPECT_EQ(ask(kEcho, {3012, 6}), Outcome::notSent);
    EXPECT_EQ(ask(kEcho, {0, 0}), Outcome::notSent);
    EXPECT_EQ(ask(kOwn, {3012, 0}, "?", 600s), Outcome::noAnswer) << "only the process itself may send it";
    EXPECT_EQ(ask(kUnknown, {3012, 0}, "?", 600s), Outcome::noAnswer);
    EXPECT_EQ(ask(kEcho, {3012, 0}, std::string(MessageBus::maxBody + 1, 'x')), Outcome::notSent) << "too long";
}

TEST_F(Bus, MalformedFramesAreDropped) {
    const auto peer = startPeer(3010);
    // A malformed message that got through would be printed by the silent task ahead of "right",
    // because the messages of one socket arrive in order.
    const std::string sender = "3011.0.12345678", wire = CmdMSG(kSilent, {3010, 0}, "malformed").toWire();
    zmq::context_t context;
    zmq::socket_t socket(context, zmq::socket_type::push);
    socket.connect("ipc://" + directory + "/3010.0");
    const auto send = [&](const std::vector<std::string>& frames) {
        for (std::size_t i = 0; i < frames.size(); ++i)
            socket.send(zmq::buffer(frames[i]),
                        i + 1 < frames.size() ? zmq::send_flags::sndmore : zmq::send_flags::none);
    };
    // An address needs a process number, a handle and eight more characters. The list has missing
    // parts, only seven characters, and numbers that are not numeric, too large or negative.
    for (const char* address : {"", ".", "3011", "3011.0", "3011.0.", "3011.0.1234567", "x.0.12345678",
                                "../x.0.12345678", "99999999999.0.12345678", "3011.-1.12345678"})
        send({address, wire});
    send({wire});
    send({sender, ""});
    // The header takes 50 bytes, so 49 cut off its last one. The "x" below adds a byte that the
    // length field doesn't cover.
    send({sender, wire.substr(0, 49)});
    send({sender, wire + "x"});
    send(std::vector<std::string>(100, sender));
    send({sender, CmdMSG(kSilent, {3010, 0}, "right").toWire()});
    EXPECT_EQ(peer->readLine(), "right");
}

TEST_F(Bus, ProcessCanHaveASecondAddress) {
    auto* app = ZarvoAppMgr::Instance();
    EXPECT_FALSE(app->SetProcHandle(15)) << "not registered";
    ASSERT_TRUE(app->InitProcessEnv(3011));
    ASSERT_TRUE(app->SetProcHandle(15));
    EXPECT_EQ(ZarvoGetProcId(), 3011);
    EXPECT_EQ(ZarvoGetProcHandle(), 15);
    for (const u16 handle : {0, 15}) startPeer(3011, handle, "refused");

    std::thread loop(ZarvoRunEventLoop);
    MessageBus asker({3010, 0}, {});
    for (const u16 handle : {0, 15}) // no task handles it, which is reported at both addresses
        EXPECT_EQ(asker.ask(CmdMSG(kUnknown, {3011, handle}, ""), answer, 600s), Outcome::noAnswer);
    app->ExitThreads();
    loop.join();
}

TEST_F(Bus, OnlyItsOwnerCanEnterTheDirectory) {
    struct stat status {};
    const std::string inner = directory + "/run";
    const auto canRegister = [&] { return ZarvoAppMgr::Instance()->InitProcessEnv(3011); };
    ::setenv("PM_BUS_DIR", inner.c_str(), 1);
    EXPECT_TRUE(canRegister());
    ::stat(inner.c_str(), &status);
    EXPECT_EQ(status.st_mode & 0777, 0700u);

    // Without this, the process would still be registered from the first attempt.
    ZarvoAppMgr::Destroy();
    ::chmod(inner.c_str(), 0750);
    EXPECT_FALSE(canRegister()) << "the group could enter";
    ::chmod(inner.c_str(), 0700);
    ::symlink(inner.c_str(), (directory + "/link").c_str());
    ::setenv("PM_BUS_DIR", (directory + "/link").c_str(), 1);
    EXPECT_FALSE(canRegister()) << "a link";
    if (::geteuid() == 0) {
        ::chown(inner.c_str(), 65534, 65534);
        ::setenv("PM_BUS_DIR", inner.c_str(), 1);
        EXPECT_FALSE(canRegister()) << "it belongs to another user";
    }
    ::setenv("PM_BUS_DIR", (directory + "/" + std::string(90, 'x')).c_str(), 1);
    // The directory name has 14 + 1 + 90 = 105 characters. With "/3011.0" it would be 112, more
    // than the 108 bytes that Linux has for the path of a socket.
    EXPECT_FALSE(canRegister()) << "too long for a socket";
}

TEST(CmdMsg, WireFormat) {
    CmdMSG msg(0x01020304, {0x0506, 0x0708}, "body");
    msg.header.userId = 0x11121314;
    msg.header.srcCmdHandle = 0x2122;
    const std::string wire = msg.toWire();
    ASSERT_EQ(wire.size(), 54u);
    // Numbers are little-endian: bytes 0 to 3 hold the version 10, and 4 to 7 the userId. The
    // explicit size keeps the zeros in the expected string.
    EXPECT_EQ(wire.substr(0, 8), std::string("\x0a\0\0\0\x14\x13\x12\x11", 8));
    // Bytes 14 and 15 hold the handle, 18 and 19 the process, 20 to 23 the command and 24 the
    // frame type.
    EXPECT_EQ(wire.substr(14, 2) + wire.substr(18, 7), "\x08\x07\x06\x05\x04\x03\x02\x01\x06");
    // The length at 44 counts the two bytes after it and the body: 2 + 4 = 6.
    EXPECT_EQ(wire.substr(38, 2) + wire.substr(44), std::string("\x22\x21\x06\0\0\0\0\0body", 12));

    const auto decode = [](const std::string& bytes) { return CmdMSG::fromWire(std::as_bytes(std::span(bytes))); };
    const auto back = decode(wire);
    ASSERT_TRUE(back);
    EXPECT_EQ(back->toWire(), wire);

    // Each case changes one byte of the valid message. The length 6 has to match the frame
    // exactly; 255 in its highest byte gives 0xff000006.
    struct {
        const char* what;
        std::size_t offset;
        char value;
    } damages[] = {{"version", 0, 9},
                   {"frame type", 24, 5},
                   {"length below 2", 44, 1},
                   {"length beyond the frame", 44, 7},
                   {"length short of the frame", 44, 5},
                   {"huge length", 47, '\xff'}};
    for (const auto& [what, offset, value] : damages) {
        std::string damaged = wire;
        damaged[offset] = value;
        EXPECT_FALSE(decode(damaged)) << what;
    }
    for (std::size_t size = 0; size < wire.size(); ++size) EXPECT_FALSE(decode(wire.substr(0, size))) << size;
}

} // namespace
