#pragma once

#include "snmp/values.h"

#include <compare>
#include <cstdint>
#include <mutex>
#include <span>
#include <string>
#include <variant>
#include <vector>

// The samples of a resource: what the device answered last, and the time before.

struct Unsigned { // Counter32, Gauge32, TimeTicks, constants: wraps at 2^32
    std::uint64_t value = 0;
    auto operator<=>(const Unsigned&) const = default;
};
// nothing; a 32-bit number; Counter64; INTEGER; octets
using StSnmpValue = std::variant<std::monostate, Unsigned, std::uint64_t, std::int64_t, std::string>;

struct CSnmpMibObj { // one operand of one resource
    Oid strOid;      // invalid: a constant, never asked for
    StSnmpValue stPrevValue, stCurValue;
    bool bUsed = false; // has its binding of this answer

    void pushValue(StSnmpValue); // the first sample fills both

    // True: it went backwards, so the device has begun anew. An Unsigned that is smaller has `wrapped` instead.
    bool isValueOverturned(bool& wrapped) const;
};

struct CSnmpMibObjList { // in the order of the plan's templates
    explicit CSnmpMibObjList(std::size_t count = 0) : objects(count) {}
    std::vector<CSnmpMibObj> objects;
    std::mutex m_lock; // packets over the NE channel come back on several threads

    CSnmpMibObj* takeUnusedMibObj(const Oid&, std::size_t asked); // the object at that place if it fits, else a search
    void endOfAnswer(std::span<const std::uint16_t> asked);       // what was left out has no value now
};
