/*
 * Finds columns by name and turns stored cells back into values for the cursor and column tables.
 */
#include "dbgate/rows.h"

#include <algorithm>
#include <strings.h>

namespace dao {

int ResultSet::columnIndex(std::string_view name) const {
    const auto found = std::ranges::find_if(m_columns, [name](const std::string& column) {
        return column.size() == name.size() && strncasecmp(column.data(), name.data(), name.size()) == 0;
    });
    return found == m_columns.end() ? -1 : static_cast<int>(found - m_columns.begin());
}

refl::CValue ResultSet::value(std::size_t row, std::size_t column) const {
    // Also catches wrapped indexes: a cursor asks for row 0 - 1 before its first fetch and column
    // -1 for an unknown name, both huge as size_t.
    if (row >= rows() || column >= columns()) return {};
    const Cell& cell = m_cells[row * columns() + column];
    switch (cell.kind) {
    case kNull: return {};
    case kInteger: return cell.data;
    case kReal: return std::bit_cast<double>(cell.data);
    default: return textOf(cell);
    }
}

} // namespace dao
