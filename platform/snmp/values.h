#pragma once

#include "zarvo_sdk/export.h"
#include <array>
#include <compare>
#include <concepts>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

using OctetStr = std::string; // any bytes; may be empty

ZARVO_API std::string printable(const OctetStr&);     // the text, if all bytes are printable, otherwise "80 00 1F 88"
ZARVO_API OctetStr macAddress(std::string_view text); // six octets from "00-1A-…" or "00:1a:…"; empty: none

enum class SnmpSyntax : std::uint8_t {
    Integer32 = 2,
    Bits = 3,
    Octets = 4,
    Null = 5,
    ObjectId = 6,
    IpAddress = 64,
    Counter32 = 65,
    Gauge32 = 66,
    TimeTicks = 67,
    Opaque = 68,
    Counter64 = 70,
    UInteger32 = 71,
    NoSuchObject = 128,
    NoSuchInstance = 129,
    EndOfMibView = 130
};

class ZARVO_API Oid {
public:
    Oid() = default;                                      // invalid
    explicit Oid(std::string_view dotted);                // "1.3.6.1.2.1.1.5.0"; anything else makes it invalid
    explicit Oid(std::span<const std::uint32_t> numbers); // invalid if it doesn't fit into a message
    static Oid fromMessage(std::string_view content);     // invalid if damaged
    bool valid() const { return !m_content.empty(); }
    std::string get_printable() const; // without a leading dot; answers are matched by this text
    std::vector<std::uint32_t> numbers() const;
    const std::string& content() const { return m_content; } // as encoded in a message
    bool operator==(const Oid&) const = default;
    std::strong_ordering operator<=>(const Oid&) const; // compares number by number

private:
    std::string m_content; // there are millions of these; the usual ones need no heap memory
};

class ZARVO_API IpAddress { // the SNMP type; four octets
public:
    explicit IpAddress(std::string_view dotted);
    bool valid() const { return m_octets.has_value(); }

private:
    friend class Vb;
    std::optional<std::array<std::uint8_t, 4>> m_octets;
};

// Numbers whose SNMP type can't be derived from a C++ type.
struct Gauge32 { // also Unsigned32
    std::uint32_t value;
};
struct Counter32 {
    std::uint32_t value;
};
struct Counter64 {
    std::uint64_t value;
};
struct TimeTicks {
    std::uint32_t value;
};

class ZARVO_API Vb { // a binding of an OID to a value
public:
    using Content = std::variant<std::monostate, std::int64_t, std::uint64_t, OctetStr, Oid>;

    Vb() = default;                                 // invalid OID
    explicit Vb(Oid oid) : m_oid(std::move(oid)) {} // without a value, for GET requests
    template <class Value> Vb(Oid oid, Value value) : Vb(std::move(oid)) { set_value(std::move(value)); }

    void set_value(std::int32_t); // INTEGER
    void set_value(Gauge32);
    void set_value(Counter32);
    void set_value(Counter64);
    void set_value(TimeTicks);
    void set_value(OctetStr);
    void set_value(IpAddress); // an invalid address makes the request fail
    void set_value(Oid);
    void set_value(std::uint32_t) = delete; // ambiguous: use INTEGER or Gauge32
    void set_value(std::uint64_t) = delete;
    void set_value(SnmpSyntax, Content); // the encoded content

    template <std::integral T> int get_value(T& out) const { // any integer type that the value fits into
        if (const auto* number = std::get_if<std::int64_t>(&m_value)) return fit(*number, out);
        if (const auto* number = std::get_if<std::uint64_t>(&m_value)) return fit(*number, out);
        return -1;
    }
    int get_value(OctetStr& out) const;                                                 // octets, bits, opaque
    bool has_value() const { return !std::holds_alternative<std::monostate>(m_value); } // false for Null and exceptions

    const Oid& get_oid() const { return m_oid; }
    SnmpSyntax get_syntax() const { return m_syntax; }
    const Content& content() const { return m_value; }
    std::string get_printable_oid() const { return m_oid.get_printable(); }
    // Numbers in decimal, addresses and OIDs with dots, "" if there is no value.
    std::string get_printable_value() const;

private:
    template <class T> static int fit(auto number, T& out) {
        if (!std::in_range<T>(number)) return -1;
        out = static_cast<T>(number);
        return 0;
    }

    Oid m_oid;
    Content m_value;
    SnmpSyntax m_syntax = SnmpSyntax::Null;
};

class ZARVO_API Pdu {
public:
    static constexpr int Get = 0xA0, GetNext = 0xA1, Response = 0xA2, Set = 0xA3, TrapV1 = 0xA4, Inform = 0xA6,
                         Trap = 0xA7, Report = 0xA8;

    void reserve(std::size_t bindings) { m_bindings.reserve(bindings); }
    Pdu& operator+=(Vb);
    int get_vb_count() const { return static_cast<int>(m_bindings.size()); }
    const Vb& get_vb(int index) const; // starts at 0; outside the range: an invalid binding
    void delete_vb(int index);         // the ones after it move up
    void clear() { m_bindings.clear(); }
    std::vector<Vb>::const_iterator begin() const { return m_bindings.begin(); }
    std::vector<Vb>::const_iterator end() const { return m_bindings.end(); }
    bool valid() const; // it has at least one binding, and all OIDs are valid

    int get_type() const { return m_type; }           // one of the constants above
    int get_error_status() const { return m_status; } // all 32 bits, because devices return 6678 and 0x41FB0007
    int get_error_index() const { return m_index; }   // starts at 1; 0: none
    void set_type(int type) { m_type = type; }
    void set_error(int status, int index) { m_status = status, m_index = index; }
    std::size_t get_asn1_length() const; // BER length, calculated without encoding because it is needed for every PDU

    // SNMPv3: 1 no security, 2 authentication, 3 authentication and privacy; 0: the highest level that the user's keys
    // allow.
    void set_security_level(int level) { m_level = level; }
    void set_context_name(OctetStr name) { m_contextName = std::move(name); }
    void set_context_engine_id(OctetStr id) { m_contextEngineId = std::move(id); } // empty: the device's engine is used
    int get_security_level() const { return m_level; }
    const OctetStr& get_context_name() const { return m_contextName; }
    const OctetStr& get_context_engine_id() const { return m_contextEngineId; }

private:
    std::vector<Vb> m_bindings;
    int m_type = Get, m_status = 0, m_index = 0, m_level = 0;
    OctetStr m_contextName, m_contextEngineId;
};
