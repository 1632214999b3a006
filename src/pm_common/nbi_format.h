#pragma once

#include "common/nbi_records.h"
#include "zarvo_sdk/export.h"

#include <array>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

// The formats of northbound files. Each kind of file has an NB_*_Format.xml.

struct StFieldInfo { // a column of measured values
    int position = 0;
    std::string name, value; // our name, and the title in the file
    int capItem = -1;        // the counter's number on devices; -1: the format doesn't specify it
};
struct StNBFileFormat {
    std::map<std::string, StNBIField> header, bodyHeader; // by name
    std::vector<StFieldInfo> columns;                     // by position; names are unique
};

// Formats are in common/vivarevevadu/conf. Those that depend on the language are in its subfolder locale/en_US or
// zh_CN, if that exists.
ZARVO_API std::string getFormatFileName(const std::string& name, bool byLanguage = true);
// nullopt: logged with the file's name.
ZARVO_API std::optional<StNBFileFormat> readNBFileFormat(const std::string& path);

// Append a field so that commas, quotes and line breaks in it don't start another column or row. The first function
// always adds quotes, the second only if they are necessary and missing.
ZARVO_API void appendQuoted(std::string& text, std::string_view field);
ZARVO_API void appendField(std::string& text, std::string_view field);

// Appends the text before the rows: a line for each field, and an empty line.
ZARVO_API void appendHeader(std::string& text, const std::map<std::string, StNBIField>& layout,
                            const std::map<std::string_view, std::string>& fields);

// The titles and rows of a file. The fields that identify the object and the period come first, in the order of the
// layout, and then the measured values.
class ZARVO_API NBRows {
public:
    using Layout = std::map<std::string, StNBIField>;
    using Fields = std::array<std::string_view, 4>; // the device, the object, its type, the end of the period
    static constexpr Fields kNames = {"DeviceID", "MOID", "MOType", "CollectionEndTime"};
    static constexpr std::size_t kTime = 3;

    NBRows(const Layout& bodyHeader, const std::vector<std::string_view>& valueTitles);
    std::size_t valueCount() const { return m_valueCount; }

    // These functions don't end the line.
    void appendTitles(std::string& text) const { text += m_titles; }
    // Returns the position from which the text may contain more than numbers and plain words: the first value, or the
    // end.
    std::size_t append(std::string& text, const Fields&, std::span<const std::string_view> values);

private:
    struct Name {
        std::size_t field;
        std::string text, quoted; // from the last row, because the next one usually has the same
    };
    std::vector<Name> m_names; // in the order of the layout
    std::size_t m_valueCount;
    std::string m_titles;
};
