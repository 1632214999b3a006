#pragma once

#include "zarvo_sdk/export.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

struct XmlElement {
    std::string name, text; // only the element's own text, without that of its children
    std::map<std::string, std::string> attributes;
    std::vector<XmlElement> children; // in document order
};

// Empty if the file is missing or malformed; this is logged. There is no validation, and external entities are not
// read.
ZARVO_API std::optional<XmlElement> ReadXmlFile(const std::string& path);
