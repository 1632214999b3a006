#include "pm_common/nbi_format.h"

#include "pm_common/files.h"
#include "pm_common/whole_number.h"
#include "tracelog/tracelog.h"
#include "xml_helpers/xml_file.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <iterator>
#include <set>
#include <tuple>

namespace {

const XmlElement* firstBelow(const XmlElement& element, std::string_view name) {
    for (const XmlElement& child : element.children) {
        if (child.name == name) return &child;
        if (const XmlElement* found = firstBelow(child, name)) return found;
    }
    return nullptr;
}

// Returns the section's entries, sorted by position. If several have the same name, only the first is kept.
std::vector<StFieldInfo> initialiseMap(const XmlElement& file, const char* section, const char* position) {
    std::vector<StFieldInfo> fields;
    const XmlElement* found = firstBelow(file, section);
    if (!found) return fields;
    for (const XmlElement& entry : found->children) {
        const auto attribute = [&](const char* name) {
            const auto at = entry.attributes.find(name);
            return at == entry.attributes.end() ? nullptr : &at->second;
        };
        const std::string *name = attribute("name"), *value = attribute("value"), *place = attribute(position),
                          *item = attribute("CapItem");
        if (name && value && place)
            fields.push_back({wholeNumber<int>(*place).value_or(0), *name, *value,
                              item ? wholeNumber<int>(*item).value_or(-1) : -1});
    }
    std::ranges::stable_sort(fields, {}, [](const StFieldInfo& field) { return std::tie(field.position, field.name); });
    std::set<std::string> names;
    const auto repeated =
        std::erase_if(fields, [&](const StFieldInfo& field) { return !names.insert(field.name).second; });
    if (repeated > 0)
        LogProcess::Warn("Error in NB_DLM_Format.xml, there are duplicated ME Name: " + std::to_string(repeated) +
                         " times");
    return fields;
}

std::map<std::string, StNBIField> byName(const std::vector<StFieldInfo>& fields) {
    std::map<std::string, StNBIField> layout;
    for (const StFieldInfo& field : fields) layout[field.name] = {field.position, field.value};
    return layout;
}

// Returns the names at their positions; "" if a position is not used.
std::vector<std::string> arranged(const std::map<std::string, StNBIField>& layout) {
    std::vector<std::string> names(layout.size());
    for (const auto& [name, field] : layout)
        if (field.position >= 1 && std::size_t(field.position) <= names.size() && !field.label.empty())
            names[std::size_t(field.position) - 1] = name;
    return names;
}

bool isControl(char c) { return static_cast<unsigned char>(c) < 0x20; }

bool hasQuotesOrControls(std::string_view text) {
    bool found = false;
    // No early exit, so that the compiler can process sixteen characters at a time.
    for (const char c : text) found |= (c == '"') | isControl(c);
    return found;
}

// Counts characters that may need special treatment: control characters, blanks, quotes, commas and everything that
// isn't ASCII. Numbers contain none. It counts in bytes, which also helps the compiler.
std::size_t countSpecial(std::string_view text) {
    constexpr std::size_t part = 255;
    std::size_t count = 0;
    for (; !text.empty(); text.remove_prefix(std::min(part, text.size()))) {
        std::uint8_t found = 0;
        for (const char c : text.substr(0, part)) found += static_cast<unsigned char>(c - '-') > '~' - '-';
        count += found;
    }
    return count;
}

} // namespace

std::string getFormatFileName(const std::string& name, bool byLanguage) {
    std::string root;
    ns_zarvosdk_wrap::GrxGetServerPath(root);
    const std::string all = root + "common/vivarevevadu/conf/";
    const std::string localised = all + "locale/" + (ZarvoGetLangType() == 0 ? "zh_CN/" : "en_US/");
    return (byLanguage && CPMSCommonFunctions::isDirectoryExists(localised) ? localised : all) + name;
}

std::optional<StNBFileFormat> readNBFileFormat(const std::string& path) {
    const auto refused = [&](const char* why) {
        LogProcess::Warn(why + path);
        return std::nullopt;
    };
    if (!CPMSCommonFunctions::isFileExists(path)) return refused("No North Bound JX XML config file : ");
    const auto file = ReadXmlFile(path);
    if (!file) return refused("Exception while reading XML file : ");
    StNBFileFormat format{byName(initialiseMap(*file, "HEADER", "FieldPos")),
                          byName(initialiseMap(*file, "BODYHEADER", "ColPos")), initialiseMap(*file, "ME", "ColPos")};
    if (format.header.empty()) return refused("Main Header Info is not configured in XML config file ");
    if (format.bodyHeader.empty()) return refused("Body Header Info is not configured in XML config file ");
    if (format.columns.empty()) return refused("No ME information in XML config file ");
    return format;
}

void appendQuoted(std::string& text, std::string_view field) {
    text += '"';
    if (!hasQuotesOrControls(field))
        text += field;
    else
        for (const char c : field) text.append(isControl(c) ? 0 : c == '"' ? 2 : 1, c);
    text += '"';
}

void appendField(std::string& text, std::string_view field) {
    const bool hasCommas = field.find(',') != field.npos;
    if (!hasCommas && !hasQuotesOrControls(field)) {
        text += field;
        return;
    }
    const bool isQuoted = field.size() > 1 && field.front() == '"' && field.find('"', 1) == field.size() - 1;
    if (!isQuoted && (hasCommas || field.find('"') != field.npos)) return appendQuoted(text, field);
    std::ranges::remove_copy_if(field, std::back_inserter(text), isControl);
}

void appendHeader(std::string& text, const std::map<std::string, StNBIField>& layout,
                  const std::map<std::string_view, std::string>& fields) {
    for (const std::string& name : arranged(layout)) {
        if (const auto field = fields.find(name); field != fields.end()) {
            text += layout.at(name).label + ",";
            appendField(text, field->second);
        }
        text += "\n";
    }
    text += "\n";
}

NBRows::NBRows(const Layout& bodyHeader, const std::vector<std::string_view>& valueTitles)
    : m_valueCount(valueTitles.size()) {
    const auto addTitle = [&](std::string_view title) {
        if (!m_titles.empty()) m_titles += ',';
        appendField(m_titles, title);
    };
    for (const std::string& name : arranged(bodyHeader))
        if (const auto field = std::ranges::find(kNames, name); field != kNames.end()) {
            m_names.push_back({std::size_t(field - kNames.begin()), {}, {}});
            addTitle(bodyHeader.at(name).label);
        }
    for (const std::string_view title : valueTitles) addTitle(title);
}

std::size_t NBRows::append(std::string& text, const Fields& fields, std::span<const std::string_view> values) {
    for (Name& name : m_names) {
        const std::string_view field = fields[name.field];
        if (name.field == kTime) { // different in each row, and never contains a comma
            (text += field) += ',';
            continue;
        }
        if (name.text != field) {
            name.text = field;
            name.quoted.clear();
            appendField(name.quoted, field);
        }
        (text += name.quoted) += ',';
    }
    // Almost all measured values are numbers, so they are appended together. They are only checked one by one if a text
    // needs quotes.
    const std::size_t begin = text.size();
    std::size_t size = 0;
    for (const std::string_view value : values) size += value.size() + 1;
    text.resize(begin + size);
    char* end = text.data() + begin;
    for (const std::string_view value : values) {
        end += value.copy(end, value.size());
        *end++ = ',';
    }
    const bool arePlain = countSpecial(std::string_view(text).substr(begin)) == values.size();
    if (!arePlain) {
        text.resize(begin);
        for (const std::string_view value : values) {
            appendField(text, value);
            text += ',';
        }
    }
    text.pop_back();
    return arePlain ? text.size() : begin;
}
