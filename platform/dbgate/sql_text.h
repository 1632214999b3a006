#pragma once

#include "dbgate/parameter.h"

#include <deque>

namespace dao {

enum class Product { Sqlite, Postgresql };

// A statement's text, taken apart. A text may hold several commands.
struct SqlPiece {
    enum Kind {
        Text,  // as it stands
        Value, // :name
        Name,  // {name}
        List,  // (:name...) or (:list.x, :list.y...)
    } kind;
    std::string text;                    // or the parameter's name
    std::vector<std::string> parameters; // of a list
};
using SqlCommand = std::vector<SqlPiece>;
std::vector<SqlCommand> parseSql(std::string_view text);

// What stands in the place of parameters.
enum class Fill {
    Placeholders, // :p1, :p2 ..., to be bound
    Literals,     // the values themselves
    Nothing,      // placeholders for any values; only names are looked up
};

// A command ready to be prepared, with the values of its placeholders: one row, or many of a batch.
struct SqlCall {
    SqlCall() = default;
    SqlCall(SqlCall&&) = default; // a copy's bindings would point into the original

    struct Binding {
        std::string placeholder;
        const ValueColumn* values;
    };
    std::string text;
    std::vector<Binding> bindings;
    std::size_t rows = 1;
    std::deque<ValueColumn> own; // values that are not the caller's
};

// Throws a CExecStatus when a parameter is missing or unfit.
SqlCall fillIn(const SqlCommand&, const refl::CGnlClass& params, Product, Fill);

} // namespace dao
