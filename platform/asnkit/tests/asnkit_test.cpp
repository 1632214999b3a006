#include "asnkit/asnkit.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <array>
#include <cstdio>
#include <random>
#include <sstream>

namespace {

struct Item : AsnSequence {
    AsnSeqOf<AsnTinyInt> ids;
    Opt<AsnOcts, 0> name;
    AsnTinyInt code;
};
struct ItemList : AsnSeqOf<Item> {};
struct Reply : AsnSequence {
    AsnTinyInt result;
    Opt<ItemList, 0> items;
    Opt<AsnSecret, 1> password;
};
struct Resource : AsnSequence_ExTag {
    AsnEnum type;
    Opt<AsnInt, 0> role;
    Opt<AsnOcts, untagged> reason;
    Opt<Resource, 2> backTrace;
    Opt<AsnBool, 3> on;
};

Reply filledReply() {
    Reply reply{.result = 0x39000003};
    auto& item = reply.items.getOrCreate().Append();
    item.ids = {12, 4294967295u, -129};
    item.name = "create";
    reply.items->Append().code = 200;
    reply.password = "secret";
    return reply;
}

std::string encoded(const AsnType& message) {
    std::string body;
    EXPECT_TRUE(AsnEncode(message, body));
    return body;
}

// Returns the elements that an independent decoder finds, as lines like "1 INTEGER:05". They begin with the depth.
std::string parsed(const std::string& body) {
    std::string file = testing::TempDir() + "asnkit-XXXXXX";
    const int fd = mkstemp(file.data());
    EXPECT_EQ(write(fd, body.data(), body.size()), ssize_t(body.size()));
    close(fd);
    FILE* const output = popen(("openssl asn1parse -inform DER -in " + file).c_str(), "r");
    std::string text;
    std::array<char, 2000> line;
    while (fgets(line.data(), line.size(), output)) {
        int depth = 0;
        char tag[60] = "", value[60] = "";
        sscanf(line.data(), "%*d:d=%d hl=%*d l=%*d %*[a-z]: %59[^:\n]%59[^\n]", &depth, tag, value);
        std::string name(tag);
        name.erase(name.find_last_not_of(' ') + 1);
        text += std::to_string(depth) + ' ' + name + value + '\n';
    }
    EXPECT_EQ(pclose(output), 0);
    unlink(file.c_str());
    return text;
}

TEST(Asnkit, EncodesAndDecodes) {
    const Reply reply = filledReply();
    Reply received;
    ASSERT_TRUE(AsnDecode(received, encoded(reply)));
    EXPECT_TRUE(received == reply);
    EXPECT_EQ(received.items->front().ids.back(), -129);
    EXPECT_FALSE(received.items->back().name);

    Reply copy = reply;
    copy.items->front().code = 5;
    EXPECT_EQ(reply.items->front().code, 0);
    EXPECT_FALSE(copy == reply);

    std::string body = "x";
    EXPECT_FALSE(AsnEncode(reply, body, 20));
    EXPECT_EQ(body, "");
}

TEST(Asnkit, IndependentDecoderReadsBothTaggingForms) {
    EXPECT_EQ(parsed(encoded(filledReply())), "0 SEQUENCE\n"
                                              "1 INTEGER:39000003\n"
                                              "1 cont [ 0 ]\n"
                                              "2 SEQUENCE\n"
                                              "3 SEQUENCE\n"
                                              "4 INTEGER:0C\n"
                                              "4 INTEGER:-01\n"
                                              "4 INTEGER:-81\n"
                                              "3 cont [ 0 ]\n"
                                              "3 INTEGER:00\n"
                                              "2 SEQUENCE\n"
                                              "3 SEQUENCE\n"
                                              "3 INTEGER:C8\n"
                                              "1 cont [ 1 ]\n");
    Resource resource{.type = 2, .role = AsnInt(7), .reason = AsnOcts(300, 'r')};
    resource.backTrace = Resource{.type = 3, .on = AsnBool(true)};
    EXPECT_EQ(parsed(encoded(resource)), "0 SEQUENCE\n"
                                         "1 ENUMERATED:02\n"
                                         "1 cont [ 0 ]\n"
                                         "2 INTEGER:07\n"
                                         "1 OCTET STRING:" +
                                             std::string(58, 'r') +
                                             "\n"
                                             "1 cont [ 2 ]\n"
                                             "2 SEQUENCE\n"
                                             "3 ENUMERATED:03\n"
                                             "3 cont [ 3 ]\n"
                                             "4 BOOLEAN:255\n");
}

std::string bytes(std::string_view hex) {
    std::string out;
    for (std::size_t i = 0; i + 1 < hex.size(); i += 3)
        out += static_cast<char>(std::stoi(std::string(hex.substr(i, 2)), nullptr, 16));
    return out;
}

TEST(Asnkit, AcceptsOtherEncodingsOfPeers) {
    const struct {
        const char *hex, *text;
    } cases[] = {
        {"30 80 02 01 05 00 00", "result: 5"},
        {"30 80 02 01 05 A0 80 30 80 30 80 00 00 02 01 07 00 00 00 00 00 00",
         "result: 5\nitems:\n  - ids:\n    code: 7"},
        {"30 82 00 03 02 01 05", "result: 5"},
        {"30 07 02 05 00 FF FF FF FF", "result: -1"},
        {"30 06 02 01 05 04 01 41", "result: 5"}, // a newer peer's field
        {"30 03 02 01 05 99 99", "result: 5"},    // followed by other bytes
    };
    for (const auto& c : cases) {
        Reply reply;
        EXPECT_TRUE(AsnDecode(reply, bytes(c.hex))) << c.hex;
        EXPECT_EQ(toString(reply), c.text) << c.hex;
    }
}

TEST(Asnkit, MalformedMessagesAreRejected) {
    std::string nested;
    for (int i = 0; i < 40; ++i) nested = "30 80 0A 01 01 A2 80 " + nested;
    const std::string cases[] = {
        "",
        "30",
        "30 04 02 01 05", // longer than the message
        "30 03 02 02 05", // longer than its parent
        "30 84 FF FF FF FF 02 01 05",
        "30 89 01 00 00 00 00 00 00 00 03 02 01 05",
        "30 80 02 01 05", // no end
        "30 00",          // no result
        "31 03 02 01 05", // another type
        "30 03 04 01 05",
        "30 02 02 00",                // no digit
        "30 07 02 05 01 00 00 00 00", // above 32 bits
        "30 07 02 01 05 A0 02 04 00", // no record in the list
    };
    for (const std::string& hex : cases) {
        Reply reply = filledReply();
        EXPECT_FALSE(AsnDecode(reply, bytes(hex))) << hex;
        EXPECT_TRUE(reply == Reply{}) << hex;
    }
    Resource resource;
    EXPECT_FALSE(AsnDecode(resource, bytes(nested)));

    try {
        AsnTarget(resource).decode("\x04");
        FAIL();
    } catch (const CSM_Exception& e) {
        EXPECT_EQ(e.code, -1);
        EXPECT_STREQ(e.text, "Unexpected Tag");
    }
    ItemList list;
    EXPECT_THROW(AsnTarget(list).decode("\x04"), CSM_Exception);
}

TEST(Asnkit, DamagedMessagesAreHarmless) {
    Resource resource{.type = 1, .role = AsnInt(2), .reason = AsnOcts("r")};
    for (int i = 0; i < 10; ++i) resource = Resource{.type = i, .backTrace = resource};
    const std::string originals[] = {encoded(filledReply()), encoded(resource)};
    std::mt19937 random(1);
    for (int i = 0; i < 40000; ++i) {
        std::string body = originals[i % 2];
        for (int damage = random() % 4; damage >= 0; --damage)
            body[random() % body.size()] = static_cast<char>(random());
        if (random() % 4 == 0) body.resize(random() % body.size());
        const auto check = [&](auto message) {
            if (AsnDecode(message, body)) {
                decltype(message) again;
                ASSERT_TRUE(AsnDecode(again, encoded(message)));
                ASSERT_TRUE(again == message);
            }
        };
        i % 2 ? check(Resource()) : check(Reply());
    }
}

TEST(Asnkit, TextForm) {
    EXPECT_EQ(toString(filledReply()), "result: 956301315\n"
                                       "items:\n"
                                       "  - ids:\n"
                                       "      - 12\n"
                                       "      - -1\n"
                                       "      - -129\n"
                                       "    name: create\n"
                                       "    code: 0\n"
                                       "  - ids:\n"
                                       "    code: 200\n"
                                       "password: ******");
    EXPECT_EQ(toString(AsnSeqOf<AsnOcts>{std::string("\0\xff", 2)}), "\n- 00ff");
    EXPECT_EQ(typeName(ItemList()), "ItemList");
    EXPECT_EQ(typeName(AsnSeqOf<Item>()), "AsnSeqOf<T>");
}

} // namespace
