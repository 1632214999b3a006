/*
 * Checks how requests are split between managers, with real database rows and two managers that
 * answer over the message bus. Each manager returns its number and the NEs it received, so the
 * answers show who got what. A third manager appears in the table but doesn't run, which covers
 * the case without an answer. The same rows serve for split, single and broadcast requests.
 */
#include "ne_gateway/ne_gateway.h"

#include "dbgate/testing/installation.h"
#include "zarvo_taskmgr/message_bus.h"
#include "zarvo_taskmgr/task.h"

#include <future>
#include <gmock/gmock.h>

using namespace std::chrono_literals;
using testing::UnorderedElementsAre;

namespace {

struct Ne : AsnSequence {
    AsnTinyInt neID;
};
using NeList = AsnSeqOf<Ne>;
struct Request : AsnSequence {
    AsnInt mode;
    NeList nes;
};
struct Response : AsnSequence {
    AsnInt manager;
    NeList nes;
};

// Answers with its number and the NEs in the request. A broadcast contains none.
class NeManager {
public:
    // The handler needs the bus that is only being constructed with it, so it gets the pointer
    // through a future. A message that arrives before set_value waits in get(), and a shared
    // future can be read again for every message.
    explicit NeManager(u16 number)
        : m_bus({number, 0}, [number, bus = m_self.get_future().share()](const CmdMSG& msg) {
              Request request;
              std::string body;
              AsnDecode(request, msg.body);
              AsnEncode(Response{.manager = number, .nes = request.nes}, body);
              bus.get()->send(msg.answer(std::move(body), 1));
          }) {
        m_self.set_value(&m_bus);
    }

private:
    // Must be declared before m_bus, whose initialiser already takes the future from it.
    std::promise<MessageBus*> m_self;
    MessageBus m_bus;
};

NeList nes(std::initializer_list<u32> ids) {
    NeList list;
    for (const u32 id : ids) list.push_back({.neID = id});
    return list;
}

TEST(NeGateway, EachManagerGetsItsOwnNes) {
    const TestInstallation installation;
    // NE 2 has manager 0, which stands for the default, 126. The id 4294967295 is the largest u32
    // and would be changed by a signed conversion.
    installation.run(R"(
DELETE FROM INV_DEVICE;
INSERT INTO INV_DEVICE (DEV_ID, DEV_TYPE_ID, DEV_NAME, IP_ADDR, NE_MGR_PROC) VALUES
  (1, 1, 'a', '10.0.0.1', 127), (2, 1, 'b', '10.0.0.2', 0), (3, 1, 'c', '10.0.0.3', 128),
  (4, 1, 'd', '10.0.0.4', 127), (4294967295, 1, 'e', '10.0.0.5', 127))");
    const NeManager first(126), second(127); // 128 does not run

    CProcID owner;
    EXPECT_EQ(NEP::GetDevOwner(owner, 4294967295), 0);
    EXPECT_EQ(owner, (CProcID{127, 0}));
    EXPECT_NE(NEP::GetDevOwner(owner, 99), 0);

    Request request{.mode = 1, .nes = nes({1, 2, 3, 4, 4294967295, 99})};
    const Request whole = request;
    NEP::CAsnNECmd command;
    NEP::CNEPHelper::New_MultiNECmdImpl(command, 7, request, request.nes, 60s);
    // The list is replaced by each manager's share while the command is built, and must be whole
    // again afterwards.
    EXPECT_EQ(request, whole);

    const auto receiveAll = [](CAsnCmd& sent) {
        EXPECT_TRUE(sent.Send());
        std::map<int, NeList> shares; // by manager; 0: there was no answer
        unsigned long code = 0;
        for (Response response; sent.Receive(code, response);) {
            EXPECT_EQ(code != 0, response.manager == 0);
            // Keeps one entry per number, so several managers without an answer would appear as a
            // single 0.
            shares.emplace(response.manager, response.nes);
        }
        return shares;
    };
    // 126 gets NE 2 through the default and NE 99 because it is unknown. The entry for 0 comes
    // from 128, the owner of NE 3.
    EXPECT_THAT(receiveAll(command), UnorderedElementsAre(std::pair(126, nes({2, 99})), std::pair(0, NeList{}),
                                                          std::pair(127, nes({1, 4, 4294967295}))));

    NEP::CAsnNECmd single;
    NEP::CNEPHelper::New_SingleNECmdImpl(single, 99, 7, request, 60s);
    // Only the id 99 decides where a single request goes; the list in it is sent undivided.
    EXPECT_THAT(receiveAll(single), UnorderedElementsAre(std::pair(126, request.nes)));

    NEP::CAsnNEMgrBcastCmd toAll(7, Request{}, 60s);
    EXPECT_THAT(receiveAll(toAll),
                UnorderedElementsAre(std::pair(126, NeList{}), std::pair(127, NeList{}), std::pair(0, NeList{})));
    ZarvoAppMgr::Destroy();
}

} // namespace
