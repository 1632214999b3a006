#pragma once

#include "common/nbi_records.h"
#include "zarvo_sdk/export.h"

#include <optional>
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

// What stands above the rows: a line for each field and an empty one.
ZARVO_API void appendHeader(std::string& text, const std::map<std::string, StNBIField>& layout,
                            const std::map<std::string_view, std::string>& fields);
// The fields of a layout by their positions; "" where none belongs.
ZARVO_API std::vector<std::string> arranged(const std::map<std::string, StNBIField>& layout);
