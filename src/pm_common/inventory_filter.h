#pragma once

#include <json/value.h>

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The conditions of inventory requests: items {"name", "operator", "value", "caseSensitive"}, combined in groups
// {"logOp", "simple", "complex"}, in a document {"filter": …} or {"condition": …}.

bool fits(const Json::Value& filter, const Json::Value& object);

// The values that the filter allows for one of these attributes; nullopt if it doesn't restrict them.
std::optional<std::vector<std::string>> allowedValues(const Json::Value& filter,
                                                      std::initializer_list<std::string_view> attributes);

// The name of an object's attribute. Requests contain "IP__asnumber" for "IP.asNumber", and "id" for "resId". Empty:
// the object doesn't have it.
std::string storedName(const Json::Value& object, std::string_view attribute);

// Converts texts, numbers and flags to text; "" for everything else, and if there is no object.
std::string textOf(const Json::Value&);
std::string memberText(const Json::Value& object, const std::string& name);
