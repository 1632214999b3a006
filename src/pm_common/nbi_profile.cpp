#include "pm_common/nbi_profile.h"

#include "common/nbi_records.h"
#include "pm_common/files.h"
#include "pm_common/settings_table.h"
#include "pm_common/whole_number.h"
#include "tracelog/tracelog.h"
#include "typereflect/Fields.h"
#include "typereflect/Value.h"
#include "xml_helpers/xml_file.h"
#include "zarvo_sdk/node.h"
#include "zarvo_sdk/server_paths.h"

#include <algorithm>
#include <utility>

namespace {

struct HeaderTables {
    NBIFieldTable<StNBIField> mainHeaderFields, bodyHeaderColumns;
    NBIFieldTable<StNBIMeEntry> meEntries;
};

// fn(name, value, position) for each entry of a section; one that lacks an attribute is passed over.
template <class F> void forEachEntry(const XmlElement& file, std::string_view section, const char* position, F fn) {
    const auto found = std::ranges::find(file.children, section, &XmlElement::name);
    if (found == file.children.end()) return;
    for (const XmlElement& entry : found->children) {
        const auto name = entry.attributes.find("name"), value = entry.attributes.find("value"),
                   place = entry.attributes.find(position);
        const auto none = entry.attributes.end();
        if (name != none && value != none && place != none)
            fn(name->second, value->second, wholeNumber<int>(place->second).value_or(-1));
    }
}

void readFormat(HeaderTables& tables, EnNBFileType type, const std::string& fileName) {
    std::string root;
    ns_zarvosdk_wrap::GrxGetServerPath(root);
    const std::string all = root + "common/vivarevevadu/conf/";
    const std::string localised = all + "locale/" + (ZarvoGetLangType() == 0 ? "zh_CN/" : "en_US/");
    const std::string path = (CPMSCommonFunctions::isDirectoryExists(localised) ? localised : all) + fileName;
    if (!CPMSCommonFunctions::isFileExists(path)) return;
    const auto file = ReadXmlFile(path);
    if (!file) return;
    forEachEntry(*file, "HEADER", "FieldPos", [&](auto& name, auto& value, int position) {
        tables.mainHeaderFields[type][name] = {position, value};
    });
    forEachEntry(*file, "BODYHEADER", "ColPos", [&](auto& name, auto& value, int position) {
        tables.bodyHeaderColumns[type][name] = {position, value};
    });
    forEachEntry(*file, "ME", "ColPos", [&](auto& name, auto& value, int position) {
        tables.meEntries[type][name] = {position, name, value};
    });
}

const HeaderTables& headerTables() {
    static const HeaderTables tables = [] {
        HeaderTables read;
        readFormat(read, EnNBFileType::Sys, "NB_SYS_Format.xml");
        readFormat(read, EnNBFileType::Provisio, "NB_PROVISIO_Format.xml");
        return read;
    }();
    return tables;
}

template <class T> void assign(T& member, const std::string& text) {
    if constexpr (std::same_as<T, bool>)
        member = wholeNumber<int>(text).value_or(member) != 0;
    else if constexpr (std::integral<T>)
        member = wholeNumber<T>(text).value_or(member);
    else if constexpr (std::same_as<T, std::string>)
        member = text;
    else if constexpr (std::same_as<T, refl::CDateTime>) {
        if (const auto time = refl::CValue(text).as<refl::CDateTime>(); time.isValid()) member = time;
    }
}

} // namespace

void CNBIProfileParser::getNBIConfigData(CNBIConfigData& config) {
    config = {};
    if (const auto settings = settingsTable())
        refl::forEachField(config, [&](std::string_view name, auto& member) {
            const auto value = settings->find({"NBI", std::string(name)});
            if (value != settings->end()) assign(member, value->second);
        });
    const HeaderTables& tables = headerTables();
    config.mainHeaderFields = tables.mainHeaderFields;
    config.bodyHeaderColumns = tables.bodyHeaderColumns;
    config.meEntries = tables.meEntries;
}
