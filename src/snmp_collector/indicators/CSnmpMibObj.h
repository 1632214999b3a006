#pragma once

#include "snmp/values.h"

#include <compare>
#include <cstdint>
#include <mutex>
#include <span>
#include <string>
#include <variant>
#include <vector>

// The samples of a resource: the values in the device's last answer and the one before.

struct Unsigned { // Counter32, Gauge32, TimeTicks, constants: wraps at 2^32
    std::uint64_t value = 0;
    auto operator<=>(const Unsigned&) const = default;
};
// none; a 32-bit number; Counter64; INTEGER; octets
using StSnmpValue = std::variant<std::monostate, Unsigned, std::uint64_t, std::int64_t, std::string>;

struct CSnmpMibObj { // an operand of a resource
    Oid strOid;      // invalid: a constant, which is never requested
    StSnmpValue stPrevValue, stCurValue;
    bool bUsed = false; // its binding in the current answer was found

    void pushValue(StSnmpValue); // the first sample sets both values

    // True: the counter went backwards, so the device was restarted. For a smaller Unsigned, `wrapped` is set instead.
    bool isValueOverturned(bool& wrapped) const;
};

struct CSnmpMibObjList { // in the order of the templates in the plan
    explicit CSnmpMibObjList(std::size_t count = 0) : objects(count) {}
    std::vector<CSnmpMibObj> objects;
    std::mutex m_lock; // needed because packets over the NE channel return on several threads

    // The object at that position if it matches, otherwise the result of a search.
    CSnmpMibObj* takeUnusedMibObj(const Oid&, std::size_t asked);
    void endOfAnswer(std::span<const std::uint16_t> asked); // objects that were not in the answer have no value now
};
