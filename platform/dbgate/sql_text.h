#pragma once

#include "dbgate/parameter.h"

#include <deque>

namespace dao {

enum class Product { Sqlite, Postgresql };

// The parsed text of a statement. It may contain several commands.
struct SqlPiece {
    enum Kind {
        Text,  // copied unchanged
        Value, // :name
        Name,  // {name}
        List,  // (:name...) or (:list.x, :list.y...)
    } kind;
    std::string text;                    // or the parameter's name
    std::vector<std::string> parameters; // of a list
};
using SqlCommand = std::vector<SqlPiece>;
std::vector<SqlCommand> parseSql(std::string_view text);

// How parameters are replaced.
enum class Fill {
    Placeholders, // :p1, :p2 ..., to be bound
    Literals,     // by their values
    Nothing,      // by placeholders for any values; only names are resolved
};

// A command that is ready to be prepared, with the values for its placeholders: one row, or many in a batch.
struct SqlCall {
    SqlCall() = default;
    SqlCall(SqlCall&&) = default; // copying would leave the bindings pointing to the original

    struct Binding {
        std::string placeholder;
        const ValueColumn* values;
    };
    std::string text;
    std::vector<Binding> bindings;
    std::size_t rows = 1;
    std::deque<ValueColumn> own; // values that don't belong to the caller
};

// Throws a CExecStatus if a parameter is missing or has the wrong type.
SqlCall fillIn(const SqlCommand&, const refl::CGnlClass& params, Product, Fill);

} // namespace dao
