#pragma once

#include "common/nbi_records.h"
#include "zarvo_sdk/export.h"

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

// How northbound files are laid out. Each kind of file has an NB_*_Format.xml.

struct StFieldInfo { // a column of measured values
    int position = 0;
    std::string name, value; // ours; the title in the file
    int capItem = -1;        // the counter that devices know it by; -1: the file doesn't tell
};
struct StNBFileFormat {
    std::map<std::string, StNBIField> header, bodyHeader; // by name
    std::vector<StFieldInfo> columns;                     // by position; a name stands there once
};

// In common/vivarevevadu/conf; files that depend on the language in locale/en_US or zh_CN there, if that exists.
ZARVO_API std::string getFormatFileName(const std::string& name, bool byLanguage = true);
ZARVO_API std::optional<StNBFileFormat> readNBFileFormat(const std::string& path); // none: logged with the file's name

// Names and texts may have commas, quotes and line breaks: these begin no other column or row. The first function
// always sets quotes, the second where there are none and it has to.
ZARVO_API void appendQuoted(std::string& text, std::string_view field);
ZARVO_API void appendField(std::string& text, std::string_view field);

// What stands above the rows: a line for each field and an empty one.
ZARVO_API void appendHeader(std::string& text, const std::map<std::string, StNBIField>& layout,
                            const std::map<std::string_view, std::string>& fields);

// The rows of a file below their titles: first what names the object and the period, arranged as the layout says, then
// the measured values.
class ZARVO_API NBRows {
public:
    using Layout = std::map<std::string, StNBIField>;
    using Fields = std::array<std::string_view, 4>; // the device, the object, its type, the end of the period
    static constexpr Fields kNames = {"DeviceID", "MOID", "MOType", "CollectionEndTime"};
    static constexpr std::size_t kTime = 3;

    NBRows(const Layout& bodyHeader, const std::vector<std::string_view>& valueTitles);
    std::size_t valueCount() const { return m_valueCount; }

    // Neither ends the line.
    void appendTitles(std::string& text) const { text += m_titles; }
    // Gives the place from which on there may be more than numbers and plain words: where the values begin, or the end.
    std::size_t append(std::string& text, const Fields&, std::span<const std::string_view> values);

private:
    struct Name {
        std::size_t field;
        std::string text, quoted; // of the latest row: mostly the next one's, too
    };
    std::vector<Name> m_names; // in their order
    std::size_t m_valueCount;
    std::string m_titles;
};
