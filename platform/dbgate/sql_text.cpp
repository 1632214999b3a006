/*
 * Turns SQL text with parameters into calls that a connection can run. Parser cuts the text at
 * semicolons into commands, each a sequence of pieces: plain text, values, names and lists. Filler
 * then walks through the pieces of one command, looks up the parameters and builds the final text
 * together with its bindings. Depending on Fill, values are bound to placeholders, written as
 * literals, or left out so that only placeholders remain. SQL fragments given as parameters go
 * through the parser again. Errors are thrown as CExecStatus, which CSqlSession::withConnection
 * catches.
 */
#include "dbgate/sql_text.h"

#include "dbgate/dbgate.h"

#include <algorithm>

namespace dao {
namespace {

// The cast matters: a negative char, such as a byte of a UTF-8 letter, is undefined behaviour for
// isalnum and isspace.
bool isNameCharacter(char c) { return std::isalnum(static_cast<unsigned char>(c)) || c == '_'; }
bool isBlank(char c) { return std::isspace(static_cast<unsigned char>(c)); }

[[noreturn]] void fail(std::string text) {
    throw CExecStatus(CExecStatus::Failed, CExecStatus::Other, std::move(text));
}

// m_rest is the unread text, m_text the plain text not yet stored as a piece, and m_command the
// pieces since the last semicolon. The methods take what they have handled from the front of
// m_rest.
class Parser {
public:
    explicit Parser(std::string_view text) : m_rest(text) {}

    std::vector<SqlCommand> commands() {
        while (!m_rest.empty()) {
            const char c = m_rest.front();
            // The order of the cases matters. Quoted text and comments come first, so that a
            // colon, brace or semicolon in them has no effect; a missing end quote takes the rest
            // of the text. "::" is copied whole, or the PostgreSQL cast x::text would be read as a
            // parameter named text. If list() returns false it has consumed nothing, and the
            // parenthesis is copied like any other character.
            if (c == '\'' || c == '"')
                copy(std::min(m_rest.find(c, 1), m_rest.size() - 1) + 1);
            else if (m_rest.starts_with("--"))
                skip(m_rest.find('\n'));
            else if (m_rest.starts_with("/*"))
                skip(m_rest.find("*/", 2) + 2);
            else if (m_rest.starts_with("::"))
                copy(2);
            else if (c == ';')
                endCommand();
            else if (c == '(' && list()) {
            } else if (c == ':' && m_rest.size() > 1 && isNameCharacter(m_rest[1]))
                add({SqlPiece::Value, parameter(m_rest), {}});
            else if (c == '{' && m_rest.find('}') != std::string_view::npos) {
                // "{PMSDBName}" has its end at 10, so the 9 characters from 1 are the name.
                // Without a closing brace, the opening one is ordinary text.
                const auto end = m_rest.find('}');
                add({SqlPiece::Name, std::string(m_rest.substr(1, end - 1)), {}});
                m_rest.remove_prefix(end + 1);
            } else
                copy(1);
        }
        // The last command needs no semicolon.
        endCommand();
        return std::move(m_commands);
    }

private:
    // Removes ":name" or ":record.member" from the text.
    static std::string parameter(std::string_view& text) {
        // Starts behind the colon. For ":rec.id," the first word ends at 4 and the second at 7,
        // which gives "rec.id" and leaves the comma.
        std::size_t end = 1;
        const auto word = [&] {
            while (end < text.size() && isNameCharacter(text[end])) ++end;
        };
        word();
        // A dot belongs to the name only if a name character follows. So ":a..." gives "a" and
        // leaves the three dots for list().
        if (end + 1 < text.size() && text[end] == '.' && isNameCharacter(text[end + 1])) {
            ++end;
            word();
        }
        std::string name(text.substr(1, end - 1));
        text.remove_prefix(end);
        return name;
    }

    // Reads "(:a...)" or "(:a.x, :a.y...)" at the beginning of the text. Anything else is not changed.
    bool list() {
        // Works on a copy of the view; m_rest moves only when the whole list has matched.
        std::string_view text = m_rest.substr(1);
        const auto blanks = [&text] {
            while (!text.empty() && isBlank(text.front())) text.remove_prefix(1);
        };
        std::vector<std::string> names;
        do {
            // From the second round on, the text begins with the comma that the loop condition
            // found.
            if (!names.empty()) text.remove_prefix(1);
            blanks();
            if (!text.starts_with(':')) return false;
            names.push_back(parameter(text));
            blanks();
        } while (text.starts_with(','));
        if (!text.starts_with("...")) return false;
        text.remove_prefix(3);
        blanks();
        if (!text.starts_with(')')) return false;
        // The piece stands for the parentheses as well, so Filler has to write its own.
        add({SqlPiece::List, "", std::move(names)});
        m_rest = text.substr(1);
        return true;
    }

    void add(SqlPiece piece) {
        // Stores the text in front first, which keeps the pieces in the order of the statement.
        endText();
        m_command.push_back(std::move(piece));
    }
    void copy(std::size_t size) {
        m_text += m_rest.substr(0, size);
        m_rest.remove_prefix(size);
    }
    void skip(std::size_t size) { // skips a comment, which is replaced by a blank
        m_text += ' ';
        // A "--" comment on the last line has no line end, so find returns npos, which is cut to
        // what is left.
        m_rest.remove_prefix(std::min(size, m_rest.size()));
    }
    void endText() {
        if (!m_text.empty()) m_command.push_back({SqlPiece::Text, std::exchange(m_text, {}), {}});
    }
    void endCommand() {
        // Removes the semicolon; at the end of the text there is none.
        if (!m_rest.empty()) m_rest.remove_prefix(1);
        // Drops empty commands, such as the blanks or comments behind a final semicolon. "a; --
        // end" is one command.
        if (m_command.empty() && std::ranges::all_of(m_text, isBlank)) return m_text.clear();
        endText();
        m_commands.push_back(std::exchange(m_command, {}));
    }

    std::string_view m_rest;
    std::string m_text;
    SqlCommand m_command;
    std::vector<SqlCommand> m_commands;
};

// "rec.id" means the member id of the parameter rec. The result points into params and may end up
// in a binding, so params must outlive the SqlCall.
const Argument* find(const refl::CGnlClass& params, std::string_view name) {
    const auto dot = name.find('.');
    const auto member = dot == std::string_view::npos ? "" : name.substr(dot + 1);
    for (const CParam& param : params) {
        if (param.name() != name.substr(0, dot)) continue;
        for (const auto& candidate : param.members())
            if (candidate.name == member) return &candidate.value;
    }
    return nullptr;
}

std::string quoted(std::string_view text) {
    std::string out = "'";
    // Doubles each quote: it's becomes 'it''s'.
    for (const char c : text) out.append(c == '\'' ? 2 : 1, c);
    return out + "'";
}

std::string jsonText(std::string_view text) {
    std::string out = "\"";
    for (const char c : text) {
        if (c == '"' || c == '\\')
            (out += '\\') += c;
        else if (static_cast<unsigned char>(c) < ' ')
            out.append("\\u00").append(1, "01"[c >> 4]).append(1, "0123456789abcdef"[c & 15]);
        else
            out += c;
    }
    return out + "\"";
}

// Returns the elements of the lists as a text: [1,2], or [[1,"a"],[2,"b"]] for several lists.
std::string json(const std::vector<const ValueColumn*>& columns) {
    std::string out = "[";
    // Only texts need quotes and escapes; other values are written as column.text returns them.
    const auto add = [&out](const ValueColumn& column, std::size_t row) {
        if (column.isNull(row))
            out += "null";
        else if (const auto* texts = std::get_if<2>(&column.values()))
            out += jsonText((*texts)[row]);
        else
            out += column.text(row);
    };
    // Needs at least one column, and all of the same length, which Filler::list checks. Empty
    // lists give [].
    for (std::size_t row = 0; row < columns.front()->size(); ++row) {
        if (row) out += ',';
        if (columns.size() == 1) {
            add(*columns.front(), row);
            continue;
        }
        for (std::size_t i = 0; i < columns.size(); ++i) {
            out += i ? ',' : '[';
            add(*columns[i], row);
        }
        out += ']';
    }
    return out + ']';
}

// Builds the call for one command. The placeholders, the number of rows and the bindings belong
// together, and call() moves the result out, so each command needs a new object.
class Filler {
public:
    Filler(const refl::CGnlClass& params, Product product, Fill fill)
        : m_params(params),
          m_product(product),
          m_fill(fill) {}

    SqlCall call(const SqlCommand& command) {
        add(command);
        // Has to wait until all pieces are done, because a list of values may come after a single
        // one. With 3 rows, a single 7 is bound as 7, 7, 7.
        for (auto& binding : m_call.bindings) // in a batch, single values are used for every row
            if (m_call.rows > 1 && binding.values->size() == 1)
                binding.values = &m_call.own.emplace_back(binding.values->repeated(m_call.rows));
        return std::move(m_call);
    }

private:
    void add(const SqlCommand& command) {
        for (const SqlPiece& piece : command) {
            switch (piece.kind) {
            case SqlPiece::Text: m_call.text += piece.text; break;
            case SqlPiece::Value: value(piece.text); break;
            case SqlPiece::Name: name(piece.text); break;
            case SqlPiece::List: list(piece.parameters); break;
            }
        }
    }

    const Argument& argument(const std::string& name) const {
        const Argument* found = find(m_params, name);
        if (!found) fail("parameter " + name + " is missing");
        return *found;
    }

    void value(const std::string& name) {
        // Without values to fill in, the parameter isn't even looked up and may be missing.
        if (m_fill == Fill::Nothing) return placeholder(name, nullptr);
        const Argument& given = argument(name);
        const auto* single = std::get_if<refl::CValue>(&given);
        const auto* column = std::get_if<ValueColumn>(&given);
        if (!single && !column) fail("parameter " + name + " is a part of the statement, not a value");
        if (m_fill == Fill::Literals) {
            if (!single) fail("parameter " + name + " has several values, but only one is allowed here");
            return literal(*single);
        }
        // A repeated parameter is bound already. Leaving here avoids a second copy of its value.
        if (std::ranges::find(m_placeholders, name) != m_placeholders.end()) return placeholder(name, nullptr);
        if (column) {
            // The first column sets the number of rows and later ones must match it; m_batch tells
            // whether there was one.
            if (m_batch && m_call.rows != column->size())
                fail("parameter " + name + " has a different length than the previous ones");
            m_batch = true;
            m_call.rows = column->size();
        } else {
            // Bindings point to columns, so a single value becomes a column of one row that the
            // call owns. The elements of own must keep their addresses while more are added.
            m_call.own.emplace_back(ColumnType::Unknown).add(*single);
            column = &m_call.own.back();
        }
        placeholder(name, column);
    }

    void literal(const refl::CValue& value) {
        // Adding the value to a column of unknown type lets the column determine its type and
        // text.
        ValueColumn column(ColumnType::Unknown);
        column.add(value);
        if (column.isNull(0))
            m_call.text += "NULL";
        else if (column.type() == ColumnType::Integer || column.type() == ColumnType::Real)
            m_call.text += "(" + column.text(0) + ")"; // "- -1" without them would begin a comment
        else
            m_call.text += quoted(column.text(0));
    }

    // A parameter has the same placeholder throughout the command.
    void placeholder(const std::string& name, const ValueColumn* values) {
        // The position found gives the number: the parameters a, b, a become :p1, :p2, :p1. For a
        // new name, the end position gives the next free number.
        const auto known = std::ranges::find(m_placeholders, name);
        const std::string placeholder = "p" + std::to_string(known - m_placeholders.begin() + 1);
        (m_call.text += ':') += placeholder;
        if (known != m_placeholders.end()) return;
        m_placeholders.push_back(name);
        // Without values the placeholder is only numbered, not bound.
        if (values) m_call.bindings.push_back({placeholder, values});
    }

    void name(const std::string& name) {
        // Looked up even with Fill::Nothing, since the statement is incomplete without its names.
        // A given parameter takes precedence over the two built-in database names.
        const Argument* given = find(m_params, name);
        if (!given && name == "PMSDBName") {
            m_call.text += DefaultDBName();
        } else if (!given && name == "PMDataDBName") {
            m_call.text += "PMDataDB";
        } else if (const auto& argument = given ? *given : this->argument(name);
                   const auto* sql = std::get_if<SqlText>(&argument)) {
            // The pieces join the current command, so placeholders in the fragment continue its
            // numbering. Semicolons between its commands are not kept.
            for (const auto& part : parseSql(sql->text)) add(part); // it may contain parameters
        } else {
            const auto* value = std::get_if<refl::CValue>(&argument);
            const std::string text = value ? value->AsString() : "";
            // The text enters the statement unquoted, so only names are accepted. A list of values
            // leaves text empty and fails here as well.
            if (!IsName(text)) fail("parameter " + name + " is not a valid name");
            m_call.text += text;
        }
    }

    // The whole list is passed as one text, so that the statement doesn't depend on its length.
    void list(const std::vector<std::string>& names) {
        if (m_fill == Fill::Nothing) {
            // The form depends on the place of the list: after "AS " it is a table, (SELECT :p1,
            // :p2); otherwise several parameters form a tuple, ((:p1, :p2)), and a single one
            // gives (:p1).
            const bool isTable = m_call.text.ends_with("AS "), isTuple = !isTable && names.size() > 1;
            m_call.text += isTable ? "(SELECT " : isTuple ? "((" : "(";
            for (const auto& name : names) {
                if (&name != &names.front()) m_call.text += ", ";
                placeholder(name, nullptr);
            }
            m_call.text += isTuple ? "))" : ")";
            return;
        }
        std::vector<const ValueColumn*> columns;
        for (const auto& name : names) {
            columns.push_back(std::get_if<ValueColumn>(&argument(name)));
            // Must come before the sizes are compared, as the pointer is null for anything but a
            // column.
            if (!columns.back()) fail("parameter " + name + " is not a list");
            if (columns.back()->size() != columns.front()->size())
                fail("parameter " + name + " has a different length than the previous ones");
        }
        // For two lists, SQLite gets (SELECT value->>0, value->>1 FROM json_each(:p1)). For one
        // list of integers, PostgreSQL gets (SELECT CAST(value AS BIGINT) FROM
        // json_array_elements_text(CAST(:p1 AS json))).
        const bool tuples = names.size() > 1, sqlite = m_product == Product::Sqlite;
        m_call.text += "(SELECT ";
        for (std::size_t i = 0; i < names.size(); ++i) {
            const std::string item = tuples ? "value->>" + std::to_string(i) : "value";
            if (i) m_call.text += ", ";
            m_call.text += sqlite ? item : "CAST(" + item + " AS " + typeName(columns[i]->type()) + ")";
        }
        // Tuples need json_array_elements, which keeps each element as json; ->> can't be applied
        // to the plain text from the other function.
        m_call.text += sqlite   ? " FROM json_each("
                       : tuples ? " FROM json_array_elements(CAST("
                                : " FROM json_array_elements_text(CAST(";
        std::string elements = json(columns);
        if (m_fill == Fill::Literals) {
            m_call.text += quoted(elements);
        } else {
            m_call.own.emplace_back(ColumnType::Text).add(elements);
            // The key for :a.x and :a.y is "a.x...a.y...". The same list used again gets the same
            // placeholder, and the dots keep it apart from a single parameter.
            std::string all;
            for (const auto& name : names) (all += name) += "...";
            placeholder(all, &m_call.own.back());
        }
        m_call.text += sqlite ? "))" : " AS json)))";
    }

    static const char* typeName(ColumnType type) { // for PostgreSQL, which only compares equal types
        switch (type) {
        case ColumnType::Integer: return "BIGINT";
        case ColumnType::Real: return "DOUBLE PRECISION";
        case ColumnType::Time: return "TIMESTAMP";
        default: return "TEXT";
        }
    }

    const refl::CGnlClass& m_params;
    const Product m_product;
    const Fill m_fill;
    SqlCall m_call;
    // True once a column has set m_call.rows.
    bool m_batch = false;
    std::vector<std::string> m_placeholders; // the parameters of :p1, :p2 ...
};

} // namespace

std::vector<SqlCommand> parseSql(std::string_view text) { return Parser(text).commands(); }

// Numbering starts again at :p1 for each command.
SqlCall fillIn(const SqlCommand& command, const refl::CGnlClass& params, Product product, Fill fill) {
    return Filler(params, product, fill).call(command);
}

// Accepts "table" and "db.table", but not "a.b.c", ".a" or an empty text: a second dot is no name
// character, and both words need at least one. A word may begin with a digit.
bool IsName(std::string_view text) {
    const auto dot = text.find('.');
    const auto isWord = [](std::string_view word) {
        return !word.empty() && std::ranges::all_of(word, isNameCharacter);
    };
    return isWord(text.substr(0, dot)) && (dot == std::string_view::npos || isWord(text.substr(dot + 1)));
}

} // namespace dao
