#pragma once

#include "messages/topology.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <optional>
#include <string>

// Reads what notifications of the inventory and the topology service contain about a device.

ZARVO_API u32 deviceOf(const AsnOcts& resDN); // the first number in "NE12;" or "NE=12"; 0: not a device

constexpr int kVersionAttribute = 83;

// nullopt: only the inventory has it.
template <class List> std::optional<std::string> versionOf(const List& attributes) {
    if (attributes)
        for (const AsnResAttrTab& attribute : *attributes)
            if (attribute.iResAttrID == kVersionAttribute) return attribute.strValue.text();
    return std::nullopt;
}
