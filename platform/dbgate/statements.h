#pragma once

#include "zarvo_sdk/export.h"

#include <string_view>

namespace dao {

// The text of one statement file, known to the layer while the object lives. pm_sql() in cmake/pm_sql.cmake writes one
// for each file in a library's sql/, so that a plug-in brings its statements with it and takes them away again.
class ZARVO_API StatementFile {
public:
    StatementFile(std::string_view className, std::string_view text);
    ~StatementFile();
    StatementFile(const StatementFile&) = delete;
    StatementFile& operator=(const StatementFile&) = delete;
};

} // namespace dao
