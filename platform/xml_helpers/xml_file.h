#pragma once

#include "zarvo_sdk/export.h"

#include <map>
#include <optional>
#include <string>
#include <vector>

struct XmlElement {
    std::string name, text; // the text directly inside, without the children's
    std::map<std::string, std::string> attributes;
    std::vector<XmlElement> children; // in document order
};

// Empty when the file is missing or malformed, which is logged. Nothing is validated, and nothing outside the file
// read.
ZARVO_API std::optional<XmlElement> ReadXmlFile(const std::string& path);
