#include "asnkit/asnkit.h"

#include <gtest/gtest.h>

namespace {

struct Item : AsnSequence {
    AsnSeqOf<AsnTinyInt> ids;
    Opt<AsnOcts, 0> name;
    AsnTinyInt code;
};
struct Reply : AsnSequence {
    AsnTinyInt result;
    Opt<AsnSeqOf<Item>, 0> items;
    AsnSecret password;
};

TEST(Asnkit, MessageSurvivesItsWireForm) {
    Reply reply{.result = 0x39000003};
    auto& item = reply.items.getOrCreate().Append();
    item.ids = {12, 4294967295u};
    reply.password = "secret";

    std::string body;
    ASSERT_TRUE(AsnEncode(reply, body));
    Reply received;
    ASSERT_TRUE(AsnDecode(received, body));
    EXPECT_TRUE(received == reply);
    EXPECT_EQ(received.items->front().ids.back().asUnsigned(), 4294967295u);
    EXPECT_FALSE(received.items->front().name);
    EXPECT_EQ(toString(reply).find("secret"), std::string::npos);
}

} // namespace
