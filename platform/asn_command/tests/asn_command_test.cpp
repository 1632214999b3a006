/*
 * Tests CAsnCmd against message buses that play the other processes inside the test program.
 * Question opens the protected add() and sends each process its own number, so an echo shows who
 * has answered. process() makes the partners; a test has to keep the returned pointer, since the
 * partner ends with it.
 */
#include "asn_command/asn_command.h"

#include "zarvo_sdk/testing/test_root.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

#include <future>
#include <gmock/gmock.h>

using namespace std::chrono_literals;

namespace {

using Numbers = AsnSeqOf<AsnInt>;

struct Question : CAsnCmd {
    void ask(u16 process, std::chrono::seconds timeout = 60s) { add({process, 0}, 7, Numbers{process}, timeout); }
};

class AsnCommand : public testing::Test {
protected:
    // Runs before root is destroyed, so the application manager ends while its test directory
    // still exists.
    ~AsnCommand() override { ZarvoAppMgr::Destroy(); }
    // Starts a process that answers requests with the result of `answer`. If there is none, it stays silent.
    static std::unique_ptr<MessageBus> process(u16 number,
                                               std::function<std::optional<std::string>(std::string)> answer) {
        // The handler needs the bus that is only being constructed. A request that arrives too
        // early waits in get() until the pointer is set.
        std::promise<MessageBus*> self;
        auto made = std::make_unique<MessageBus>(CProcID{number, 0},
                                                 [bus = self.get_future().share(), answer](const CmdMSG& request) {
                                                     if (auto body = answer(request.body))
                                                         bus.get()->send(request.answer(std::move(*body), 1));
                                                 });
        self.set_value(made.get());
        return made;
    }
    const TestRoot root;
};

TEST_F(AsnCommand, OnePacketForEachProcess) {
    const auto echo = process(1, [](std::string body) { return body; });
    // A single byte has no length after its tag, so it can't be decoded.
    const auto babble = process(2, [](std::string) { return "?"; });
    const auto silent = process(3, [](std::string) { return std::nullopt; });
    Question question;
    // Process 3 is silent and process 4 doesn't exist; both must give the same code.
    question.ask(1), question.ask(2), question.ask(3, 1s), question.ask(4);
    unsigned long code = 0;
    // 99 is sent by nobody. It shows that failures empty the answer, and that the call after the
    // last packet leaves it alone.
    Numbers answer{99};
    EXPECT_FALSE(question.Receive(code, answer)) << "not sent";

    ASSERT_TRUE(question.Send());
    std::multimap<unsigned long, Numbers> packets;
    while (question.Receive(code, answer)) packets.emplace(code, std::exchange(answer, {99}));
    EXPECT_EQ(answer, Numbers{99}) << "unchanged after the last packet";
    EXPECT_THAT(packets,
                testing::UnorderedElementsAre(std::pair(0ul, Numbers{1}), std::pair(0x39000002ul, Numbers{}),
                                              std::pair(0x39000012ul, Numbers{}), std::pair(0x39000012ul, Numbers{})));
}

TEST_F(AsnCommand, SilentProcessesCauseOnlyShortDelays) {
    // Atomic because the handler may run on another thread, and declared before the bus so that it
    // outlives it.
    std::atomic<int> asked = 0;
    const auto silent = process(5, [&](std::string) {
        ++asked;
        return std::nullopt;
    });
    const auto echo = process(1, [](std::string body) { return body; });
    // Every round must give two packets, although process 5 receives only two of the four
    // requests. The others are reported as unanswered without being sent.
    for (int i = 0; i < 4; ++i) {
        Question question;
        question.leaveSilentAlone();
        question.ask(1), question.ask(5, 1s);
        ASSERT_TRUE(question.Send());
        std::multiset<unsigned long> codes;
        unsigned long code = 0;
        for (Numbers answer; question.Receive(code, answer);) codes.insert(code);
        EXPECT_THAT(codes, testing::ElementsAre(0, 0x39000012));
    }
    EXPECT_EQ(asked, 2);
}

TEST_F(AsnCommand, RequestsCanBeCancelled) {
    const auto silent = process(3, [](std::string) { return std::nullopt; });
    Question question;
    // If Destroy() kept the exchange, Receive() would wait for up to ten minutes here.
    question.ask(3, 600s);
    ASSERT_TRUE(question.Send());
    question.Destroy();
    unsigned long code = 0;
    Numbers answer;
    EXPECT_FALSE(question.Receive(code, answer));

    // Each number takes three bytes, for tag, length and value, so the body has about 180,000,
    // more than AsnEncode() accepts by default.
    CAsnPhyCmd tooLong(7, Numbers(60'000, 1), {3, 0}, 600s);
    EXPECT_FALSE(tooLong.Send());
}

} // namespace
