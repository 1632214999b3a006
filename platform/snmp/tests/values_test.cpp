/*
 * Checks how values are parsed from text, converted, printed and put into messages. Invalid text
 * gives an object that is not valid(), or an empty string from macAddress(), and a conversion that
 * doesn't fit returns -1. The encoding tests send a Pdu through snmp::encode() and snmp::decode(),
 * or build messages piece by piece that decode() must accept or refuse.
 */
#include "snmp/ber.h"
#include "snmp/codec.h"
#include "snmp/target.h"
#include <gtest/gtest.h>

namespace {

// "1.3" already holds two numbers, so the loop starts at 2. numbers(128) has the greatest accepted
// length, with the largest 32-bit number in the other 126 places.
std::string numbers(int count) {
    std::string text = "1.3";
    for (int i = 2; i < count; ++i) text += ".4294967295";
    return text;
}

TEST(SnmpValues, RejectsInvalidOids) {
    for (const std::string& text :
         {std::string("1.3.6.1.2.1.1.5.0"), std::string("0.0"), std::string("2.999.1"), numbers(128)})
        EXPECT_EQ(Oid(text).get_printable(), text);
    // 4294967296 is one more than 32 bits hold. The first number may be at most 2, and after 0 or
    // 1 the second at most 39, while "2.999.1" above is valid.
    for (const std::string& text : {std::string(), std::string("1"), std::string(".1.3.6"), std::string("1.3."),
                                    std::string("1..3"), std::string("1.3.x"), std::string("1.3.4294967296"),
                                    std::string("1.-3"), std::string("1.40"), std::string("3.1"), numbers(129)})
        EXPECT_FALSE(Oid(text).valid()) << text;
    // Compared as numbers; as text, "10" would come before "9".
    EXPECT_LT(Oid("1.3.6.9"), Oid("1.3.6.10"));
}

TEST(SnmpValues, NumbersMustFitTheirType) {
    const Oid oid("1.3.6.1");
    std::int32_t small = 7;
    std::uint64_t large = 7;
    // This is 2^32 + 5 = 4294967301, so a value cut to 32 bits would show up as 5.
    EXPECT_EQ(Vb(oid, Counter64{1ull << 32 | 5}).get_value(large), 0);
    EXPECT_EQ(large, 4294967301u);
    EXPECT_EQ(Vb(oid, Gauge32{4294967295}).get_value(small), -1);
    EXPECT_EQ(Vb(oid, -1).get_value(large), -1);
    EXPECT_EQ(Vb(oid).get_value(small), -1);
    EXPECT_EQ(Vb(oid, "12").get_value(small), -1);
    // The failed calls above must leave the variable as it was.
    EXPECT_EQ(small, 7);
    EXPECT_EQ(Vb(oid, -12).get_value(small), 0);
    EXPECT_EQ(small, -12);
}

TEST(SnmpValues, Print) {
    const Oid oid("1.3.6.1");
    EXPECT_EQ(Vb(oid, "sw 1").get_printable_value(), "sw 1");
    EXPECT_EQ(Vb(oid, macAddress("00-1a-2B-3c-4d-ff")).get_printable_value(), "00 1A 2B 3C 4D FF");
    EXPECT_EQ(Vb(oid, IpAddress("10.0.0.255")).get_printable_value(), "10.0.0.255");
    EXPECT_EQ(Vb(oid, Oid("1.3.6")).get_printable_value(), "1.3.6");
    EXPECT_EQ(Vb(oid, -5).get_printable_value(), "-5");
    EXPECT_EQ(Vb(oid).get_printable_value(), "");
    // Too few pairs, a pair with one digit, a wrong letter and spaces are refused. The printed
    // form, which has spaces, is therefore no valid input.
    for (const char* text : {"", "00-1a-2b-3c-4d", "00-1a-2b-3c-4d-5", "00-1a-2b-3c-4d-5x", "00 1a 2b 3c 4d 5e"})
        EXPECT_EQ(macAddress(text), "") << text;
}

TEST(SnmpValues, AddressesMustBeNumeric) {
    EXPECT_EQ(UdpAddress("10.1.2.3").get_printable(), "10.1.2.3/161");
    EXPECT_EQ(UdpAddress("fe80::1", 1161).get_printable(), "fe80::1/1161");
    // Names aren't looked up, and the port is a separate argument, not part of the text.
    for (const char* text : {"", "localhost", "10.1.2", "10.1.2.3:161", "10.1.2.256"})
        EXPECT_FALSE(UdpAddress(text).valid()) << text;
}

// The calculated length must also be correct.
TEST(SnmpValues, EncodesAndDecodesAllTypes) {
    Pdu pdu;
    const std::string longName = numbers(128);
    // 127 and -128 are the last numbers that fit into one byte, so 128 and -129 need two.
    for (const std::int32_t number : {0, 1, -1, 127, 128, -128, -129, 65535, INT32_MAX, INT32_MIN})
        pdu += Vb(Oid("1.3.6.1.1"), number);
    // 128 has its top bit set and needs a zero byte in front to stay positive; in the same way,
    // 4294967295 takes five bytes.
    for (const std::uint32_t number : {0u, 127u, 128u, 255u, 4294967295u}) {
        pdu += Vb(Oid("1.3.6.1.2"), Gauge32{number});
        pdu += Vb(Oid("1.3.6.1.3"), Counter32{number});
        pdu += Vb(Oid("1.3.6.1.4"), TimeTicks{number});
        // The factor is 2^32 + 1, so the largest number gives 2^64 - 1, the maximum, without
        // overflow.
        pdu += Vb(Oid("1.3.6.1.5"), Counter64{number * 4294967297u});
    }
    pdu += Vb(Oid(longName), OctetStr(200, '\0'));
    pdu += Vb(Oid("2.999.6"), OctetStr());
    pdu += Vb(Oid("1.3.6.1.6"), Oid("0.0"));
    pdu += Vb(Oid("1.3.6.1.6"), Oid(longName));
    pdu += Vb(Oid("1.3.6.1.7"), IpAddress("255.0.1.2"));
    for (const auto syntax :
         {SnmpSyntax::Null, SnmpSyntax::NoSuchObject, SnmpSyntax::NoSuchInstance, SnmpSyntax::EndOfMibView}) {
        Vb vb(Oid("1.3.6.1.8"));
        vb.set_value(syntax, {});
        pdu += vb;
    }
    pdu.set_error(0x41FB0007, 3);

    const std::string message = snmp::encode({.id = 0x7fffffff, .community = "public"}, Pdu::Response, pdu);
    Pdu read;
    ASSERT_TRUE(snmp::decode(message, read));
    EXPECT_EQ(read.get_type(), Pdu::Response);
    EXPECT_EQ(read.get_error_status(), 0x41FB0007);
    EXPECT_EQ(read.get_error_index(), 3);
    ASSERT_EQ(read.get_vb_count(), pdu.get_vb_count());
    for (int i = 0; i < pdu.get_vb_count(); ++i) {
        EXPECT_EQ(read.get_vb(i).get_oid(), pdu.get_vb(i).get_oid());
        EXPECT_EQ(read.get_vb(i).get_syntax(), pdu.get_vb(i).get_syntax());
        EXPECT_EQ(read.get_vb(i).content(), pdu.get_vb(i).content()) << i;
    }
    // The tag takes one byte and the length three, as the message has more than 255 bytes. The
    // version takes 3 bytes and "public" 2 + 6 = 8.
    const std::size_t envelope = 4 + 3 + 8; // SEQUENCE, version, community
    EXPECT_EQ(pdu.get_asn1_length(), message.size() - envelope);
}

// Some agents encode values in the wrong way. These are accepted, but damaged ones are rejected.
TEST(SnmpValues, AcceptsWrongEncodingsOfAgents) {
    using namespace std::string_view_literals;
    namespace ber = snmp::ber;
    const auto read = [](SnmpSyntax syntax, std::string_view content) -> std::string {
        // The message is written from its end to its start, so the value comes before its name and
        // the version last. Each close() puts a header before all that was written up to then.
        ber::Writer writer;
        const char* const end = writer.begin();
        writer.element(static_cast<int>(syntax), content);
        // 0x2b is 43 = 1 * 40 + 3, and 0x80 only adds zero bits before the 6, so the name is
        // 1.3.6.
        writer.element(ber::ObjectId, "\x2b\x80\x06"sv); // with a superfluous zero
        for (const int tag : {int{ber::Sequence}, int{ber::Sequence}}) writer.close(tag, end);
        for (int i = 0; i < 3; ++i) writer.number(ber::Integer, 0);
        writer.close(Pdu::Response, end);
        writer.element(ber::OctetString, "public");
        writer.number(ber::Integer, 1);
        writer.close(ber::Sequence, end);
        Pdu pdu;
        if (!snmp::decode(writer.message(), pdu)) return "refused";
        return pdu.get_vb(0).get_printable_oid() + " = " + pdu.get_vb(0).get_printable_value();
    };
    // Without a zero byte in front, these two would be -2 if they were read as signed numbers.
    EXPECT_EQ(read(SnmpSyntax::Counter32, "\xff\xff\xff\xfe"sv), "1.3.6 = 4294967294");
    EXPECT_EQ(read(SnmpSyntax::Counter64, "\xff\xff\xff\xff\xff\xff\xff\xfe"sv), "1.3.6 = 18446744073709551614");
    // The sv suffix keeps all five bytes; as a C string, this would end at the first zero.
    EXPECT_EQ(read(SnmpSyntax::Integer32, "\0\0\0\0\x05"sv), "1.3.6 = 5");
    EXPECT_EQ(read(SnmpSyntax::ObjectId, ""sv), "1.3.6 = 0.0");
    // 0x86 says that another byte follows, but the content ends there.
    EXPECT_EQ(read(SnmpSyntax::ObjectId, "\x2b\x86"sv), "refused");
    EXPECT_EQ(read(SnmpSyntax::Integer32, ""sv), "refused");
}

} // namespace
