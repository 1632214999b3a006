#pragma once

#include "snmp/values.h"

#include <string_view>

struct MibObject { // an object of a device, or a table's column
    std::string_view oid;
    SnmpSyntax syntax;
    constexpr operator std::string_view() const { return oid; }
};

inline constexpr int kCreateAndGo = 4, kDestroy = 6; // what is written to a row's status
