#pragma once

#include "messages/topology.h"
#include "zarvo_sdk/export.h"
#include "zarvo_sdk/types.h"

#include <optional>
#include <string>

// What notifications of inventory and topology tell about a device.

ZARVO_API u32 deviceOf(const AsnOcts& resDN); // "NE12;", "NE=12": the first number. 0: no device

constexpr int kVersionAttribute = 83;

template <class List> std::optional<std::string> versionOf(const List& attributes) { // none: the inventory knows it
    if (attributes)
        for (const AsnResAttrTab& attribute : *attributes)
            if (attribute.iResAttrID == kVersionAttribute) return attribute.strValue.text();
    return std::nullopt;
}
