#include "pm_common/inventory_filter.h"

#include "pm_common/whole_number.h"

#include <algorithm>
#include <cstdlib>

using Json::Value;

namespace {

std::string lower(std::string text) {
    std::ranges::transform(text, text.begin(), [](unsigned char c) { return c >= 'A' && c <= 'Z' ? c + 32 : c; });
    return text;
}

// Returns a single value, or those in an array.
std::vector<std::string> textsOf(const Value& value) {
    if (!value.isArray()) return {textOf(value)};
    std::vector<std::string> texts;
    for (const Value& one : value) texts.push_back(textOf(one));
    return texts;
}

// Returns the parts of a group: items and groups, each of which is an array or a single one.
std::vector<const Value*> partsOf(const Value& group) {
    std::vector<const Value*> parts;
    for (const char* kind : {"simple", "complex"}) {
        const Value& members = group[kind];
        if (members.isObject()) parts.push_back(&members);
        if (members.isArray())
            for (const Value& member : members) parts.push_back(&member);
    }
    return parts;
}

const Value* documentIn(const Value& filter) {
    for (const char* wrapper : {"filter", "condition"})
        if (filter.isMember(wrapper)) return &filter[wrapper];
    return nullptr;
}

int compared(const std::string& a, const std::string& b) {
    char *endA, *endB;
    const double x = std::strtod(a.c_str(), &endA), y = std::strtod(b.c_str(), &endB);
    if (!a.empty() && !b.empty() && *endA == '\0' && *endB == '\0') return x < y ? -1 : x > y;
    return a.compare(b);
}

bool itemFits(const Value& item, const Value& object) {
    const std::string name = textOf(item["name"]), op = textOf(item["operator"]);
    const std::string stored = storedName(object, name);
    std::string has = stored.empty() ? std::string() : textOf(object[stored]);
    std::vector<std::string> asked = textsOf(item["value"]);
    if (name == "operateState") std::ranges::replace(asked, "RSSSTATUS_DOWN", "1");
    if (item["caseSensitive"].isBool() && !item["caseSensitive"].asBool()) {
        has = lower(has);
        std::ranges::transform(asked, asked.begin(), lower);
    }
    const auto any = [&](auto test) { return std::ranges::any_of(asked, test); };
    const auto equal = [&](const std::string& value) { return has == value; };
    const auto contained = [&](const std::string& value) { return has.find(value) != std::string::npos; };

    if (op == "equal" || op == "in") return any(equal);
    if (op == "not equal" || op == "not in") return !any(equal);
    if (op == "contain") return any(contained);
    if (op == "not contain") return !any(contained);
    if (op == "is null") return has.empty();
    if (op == "not null") return !has.empty();
    if (has.empty()) return false;
    if (op == "greater than") return any([&](auto& value) { return compared(has, value) > 0; });
    if (op == "not less than") return any([&](auto& value) { return compared(has, value) >= 0; });
    if (op == "less than") return any([&](auto& value) { return compared(has, value) < 0; });
    if (op == "not greater than") return any([&](auto& value) { return compared(has, value) <= 0; });
    return false;
}

} // namespace

bool fits(const Value& filter, const Value& object) {
    if (filter.isNull()) return true;
    if (filter.isArray()) return std::ranges::all_of(filter, [&](const Value& one) { return fits(one, object); });
    if (!filter.isObject()) return false;
    if (const Value* document = documentIn(filter)) return fits(*document, object);
    if (filter.isMember("name")) return itemFits(filter, object);
    const auto parts = partsOf(filter);
    const auto partFits = [&](const Value* part) { return fits(*part, object); };
    return parts.empty() || (textOf(filter["logOp"]) == "or" ? std::ranges::any_of(parts, partFits)
                                                             : std::ranges::all_of(parts, partFits));
}

std::optional<std::vector<std::string>> allowedValues(const Value& filter,
                                                      std::initializer_list<std::string_view> attributes) {
    if (filter.isArray())
        for (const Value& one : filter)
            if (auto values = allowedValues(one, attributes)) return values;
    if (!filter.isObject()) return std::nullopt;
    if (const Value* document = documentIn(filter)) return allowedValues(*document, attributes);
    if (filter.isMember("name")) {
        const std::string name = textOf(filter["name"]), op = textOf(filter["operator"]);
        const bool exact = !filter["caseSensitive"].isBool() || filter["caseSensitive"].asBool();
        if (exact && (op == "equal" || op == "in") && std::ranges::find(attributes, name) != attributes.end())
            return textsOf(filter["value"]);
        return std::nullopt;
    }
    const auto parts = partsOf(filter);
    if (parts.size() > 1 && textOf(filter["logOp"]) == "or") return std::nullopt;
    for (const Value* part : parts)
        if (auto values = allowedValues(*part, attributes)) return values;
    return std::nullopt;
}

std::string textOf(const Value& value) {
    return value.isConvertibleTo(Json::stringValue) ? value.asString() : std::string();
}

std::string memberText(const Value& object, const std::string& name) {
    return object.isObject() ? textOf(object[name]) : std::string();
}

std::string storedName(const Value& object, std::string_view attribute) {
    std::string name(attribute == "id" ? "resId" : attribute);
    if (const std::size_t at = name.find("__"); at != std::string::npos) name.replace(at, 2, ".");
    if (object.isMember(name)) return name;
    const std::string folded = lower(name);
    for (const std::string& member : object.getMemberNames())
        if (lower(member) == folded) return member;
    return {};
}
