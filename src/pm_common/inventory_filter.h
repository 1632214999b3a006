#pragma once

#include <json/value.h>

#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// The conditions of inventory requests: items {"name", "operator", "value", "caseSensitive"}, in groups
// {"logOp", "simple", "complex"}, in a document {"filter": …} or {"condition": …}.

bool fits(const Json::Value& filter, const Json::Value& object);

// The values to which the filter limits one of these attributes; none where it leaves them open.
std::optional<std::vector<std::string>> allowedValues(const Json::Value& filter,
                                                      std::initializer_list<std::string_view> attributes);

// The name under which an object has an attribute. Requests write "IP__asnumber" for "IP.asNumber", and "id" for
// "resId". Empty: it has none.
std::string storedName(const Json::Value& object, std::string_view attribute);

// Texts, numbers and flags as text; "" for all else, and where there is no object.
std::string textOf(const Json::Value&);
std::string memberText(const Json::Value& object, const std::string& name);
