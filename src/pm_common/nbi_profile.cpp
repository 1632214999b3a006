#include "pm_common/nbi_profile.h"

#include "common/nbi_records.h"
#include "pm_common/nbi_format.h"
#include "pm_common/settings_table.h"
#include "pm_common/whole_number.h"
#include "typereflect/Fields.h"
#include "typereflect/Value.h"

namespace {

struct HeaderTables {
    NBIFieldTable<StNBIField> mainHeaderFields, bodyHeaderColumns;
    NBIFieldTable<StNBIMeEntry> meEntries;
};

void readFormat(HeaderTables& tables, EnNBFileType type, const std::string& fileName) {
    const auto format = readNBFileFormat(getFormatFileName(fileName));
    if (!format) return;
    tables.mainHeaderFields[type] = format->header;
    tables.bodyHeaderColumns[type] = format->bodyHeader;
    for (const StFieldInfo& column : format->columns)
        tables.meEntries[type][column.name] = {column.position, column.name, column.value};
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
