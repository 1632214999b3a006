#pragma once

#include "dbgate/dbgate.h"
#include "dbgate/sql_text.h"
#include "zarvo_sdk/export.h"

#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace dao {

// The text of a statement file, which is registered while this object exists. pm_sql() in cmake/pm_sql.cmake generates
// one for each file in a library's sql/, so a plug-in's statements are available while it is loaded.
class ZARVO_API StatementFile {
public:
    StatementFile(std::string_view className, std::string_view text);
    ~StatementFile();
    StatementFile(const StatementFile&) = delete;
    StatementFile& operator=(const StatementFile&) = delete;
};

struct Statement {
    std::string text; // as written
    std::vector<SqlCommand> commands;
    refl::CGnlClass examples; // from comments like "-- {table} = PMSDB.PMS_COLLECTION"
};
std::shared_ptr<const Statement> findStatement(std::string_view id, Product); // null: unknown

// For the test that all statements match the schema.
struct ZARVO_API StatementCheck {
    static std::vector<std::string> ids(); // of all libraries in the process
    // Only runs statements that create a table, because others depend on them.
    static CExecStatus prepare(CSqlSession&, std::string_view id);
};

} // namespace dao
