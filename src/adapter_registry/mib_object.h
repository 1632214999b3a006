#pragma once

#include "snmp/values.h"

#include <string_view>

struct MibObject { // an object on a device, or a column of a table
    std::string_view oid;
    SnmpSyntax syntax;
    constexpr operator std::string_view() const { return oid; }
};

inline constexpr int kCreateAndGo = 4, kDestroy = 6; // values for the status of a row
