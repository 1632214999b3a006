#include "snmp/codec.h"
#include "snmp/ber.h"
#include "snmp/target.h"
#include <ranges>
#include <span>

namespace snmp {
namespace {

// ---- writing

struct ValueWriter { // false: the value doesn't fit into a message
    ber::Writer& writer;
    SnmpSyntax syntax;

    bool operator()(std::monostate) const { return element({}); }
    bool operator()(const OctetStr& octets) const {
        return (syntax != SnmpSyntax::IpAddress || octets.size() == 4) && element(octets);
    }
    bool operator()(const Oid& oid) const { return oid.valid() && element(oid.content()); }
    bool operator()(std::integral auto number) const {
        writer.number(static_cast<int>(syntax), number);
        return true;
    }
    bool element(std::string_view content) const {
        writer.element(static_cast<int>(syntax), content);
        return true;
    }
};

// ---- reading

// Two's complement. Some devices omit the zero byte at the beginning of a counter.
std::optional<std::uint64_t> numberOf(std::string_view bytes) {
    if (bytes.empty() || bytes.size() > 9) return {};
    std::uint64_t number = bytes.front() & 0x80 ? UINT64_MAX : 0;
    for (const unsigned char byte : bytes) number = number << 8 | byte;
    return number;
}

bool readValue(const ber::Element& value, Vb& binding) {
    const auto syntax = static_cast<SnmpSyntax>(value.tag);
    switch (syntax) {
    case SnmpSyntax::Null:
    case SnmpSyntax::NoSuchObject:
    case SnmpSyntax::NoSuchInstance:
    case SnmpSyntax::EndOfMibView: binding.set_value(syntax, {}); return true;
    case SnmpSyntax::Octets:
    case SnmpSyntax::Bits:
    case SnmpSyntax::IpAddress:
    case SnmpSyntax::Opaque: binding.set_value(syntax, OctetStr(value.content)); return true;
    case SnmpSyntax::ObjectId: {
        Oid oid = Oid::fromMessage(value.content);
        const bool valid = oid.valid();
        binding.set_value(syntax, std::move(oid));
        return valid;
    }
    case SnmpSyntax::Integer32:
    case SnmpSyntax::Counter32:
    case SnmpSyntax::Gauge32:
    case SnmpSyntax::TimeTicks:
    case SnmpSyntax::UInteger32:
    case SnmpSyntax::Counter64: break;
    default: return false;
    }
    const auto number = numberOf(value.content);
    if (!number) return false;
    if (syntax == SnmpSyntax::Integer32)
        binding.set_value(syntax, std::int64_t{static_cast<std::int32_t>(*number)});
    else
        binding.set_value(syntax, syntax == SnmpSyntax::Counter64 ? *number : *number & UINT32_MAX);
    return true;
}

bool readPdu(ber::Element element, Pdu& pdu) {
    if (element.tag < Pdu::Get || element.tag > Pdu::Report) return false;
    pdu.set_type(element.tag);
    if (element.tag == Pdu::TrapV1) { // enterprise, address, two trap types, time
        for (int i = 0; i < 5; ++i)
            if (!ber::take(element.content)) return false;
    } else {
        const auto id = ber::takeInteger(element.content), status = ber::takeInteger(element.content),
                   index = ber::takeInteger(element.content);
        if (!id || !status || !index) return false;
        pdu.set_error(static_cast<int>(*status), static_cast<int>(*index));
    }
    auto list = ber::take(element.content, ber::Sequence);
    if (!list) return false;
    std::size_t count = 0;
    for (std::string_view rest = *list; ber::take(rest);) ++count;
    pdu.reserve(count);
    while (!list->empty()) {
        auto binding = ber::take(*list, ber::Sequence);
        const auto name = binding ? ber::take(*binding, ber::ObjectId) : std::nullopt;
        const auto value = name ? ber::take(*binding) : std::nullopt;
        if (!value) return false;
        Vb vb(Oid::fromMessage(*name));
        if (!vb.get_oid().valid() || !readValue(*value, vb)) return false;
        pdu += std::move(vb);
    }
    return true;
}

} // namespace

std::optional<Envelope> readEnvelope(std::string_view bytes) {
    const auto message = ber::take(bytes, ber::Sequence);
    if (!message) return {};
    std::string_view rest = *message;
    const auto version = ber::takeInteger(rest);
    if (!version) return {};
    Envelope envelope{.version = static_cast<int>(*version)};
    if (*version == version1 || *version == version2c) {
        const auto community = ber::take(rest, ber::OctetString);
        const auto pdu = ber::take(rest);
        if (!community || !pdu) return {};
        envelope.community = *community;
        std::string_view content = pdu->content;
        if (pdu->tag != Pdu::TrapV1) envelope.id = static_cast<std::int32_t>(ber::takeInteger(content).value_or(0));
        return envelope;
    }
    if (*version != version3) return {};
    auto global = ber::take(rest, ber::Sequence);
    auto parameters = ber::take(rest, ber::OctetString);
    if (!global || !parameters) return {};
    const auto id = ber::takeInteger(*global), maxSize = ber::takeInteger(*global);
    const auto flags = ber::take(*global, ber::OctetString);
    auto security = ber::take(*parameters, ber::Sequence);
    if (!id || !maxSize || !flags || flags->size() != 1 || !security) return {};
    const auto engineId = ber::take(*security, ber::OctetString);
    const auto boots = ber::takeInteger(*security), time = ber::takeInteger(*security);
    const auto user = ber::take(*security, ber::OctetString);
    if (!engineId || !boots || !time || !user || !ber::wellNested(*security)) return {};
    envelope.id = static_cast<std::int32_t>(*id);
    envelope.engineId = *engineId;
    envelope.user = *user;
    envelope.level = 1 + ((*flags)[0] & 0x01 ? 1 : 0) + ((*flags)[0] & 0x02 ? 1 : 0);
    return envelope;
}

bool write(ber::Writer& writer, std::int32_t id, int type, const Pdu& pdu) {
    const bool asks = type == Pdu::Get || type == Pdu::GetNext; // GET and GETNEXT contain no values
    const char* const end = writer.begin();
    for (const Vb& vb : std::span(pdu.begin(), pdu.end()) | std::views::reverse) {
        const char* const bindingEnd = writer.begin();
        if (asks)
            writer.element(ber::Null, {});
        else if (!std::visit(ValueWriter{writer, vb.get_syntax()}, vb.content()))
            return false;
        if (!vb.get_oid().valid()) return false;
        writer.element(ber::ObjectId, vb.get_oid().content());
        writer.close(ber::Sequence, bindingEnd);
    }
    writer.close(ber::Sequence, end);
    const bool answers = type == Pdu::Response;
    writer.number(ber::Integer, answers ? pdu.get_error_index() : 0);
    writer.number(ber::Integer, answers ? pdu.get_error_status() : 0);
    writer.number(ber::Integer, id);
    writer.close(type, end);
    return true;
}

std::string encode(const Envelope& envelope, int type, const Pdu& pdu) {
    ber::Writer writer;
    const char* const end = writer.begin();
    if (!write(writer, envelope.id, type, pdu)) return {};
    writer.element(ber::OctetString, envelope.community);
    writer.number(ber::Integer, envelope.version);
    writer.close(ber::Sequence, end);
    return std::string(writer.overflown() ? std::string_view() : writer.message());
}

bool decode(std::string_view message, Pdu& pdu) {
    pdu = {};
    auto content = ber::take(message, ber::Sequence);
    if (!content || !ber::takeInteger(*content) || !ber::take(*content, ber::OctetString)) return false;
    const auto element = ber::take(*content);
    Pdu read;
    if (!element || !readPdu(*element, read)) return false;
    pdu = std::move(read);
    return true;
}

} // namespace snmp
