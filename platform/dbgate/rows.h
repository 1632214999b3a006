#pragma once

// The results of statements. Callers include dbgate.h.
#include "dbgate/parameter.h"

#include <bit>
#include <concepts>
#include <cstdint>
#include <functional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace dao {

class ZARVO_API CExecStatus { // initially a success
public:
    static constexpr long MayWorkLater = 0x39000101, Failed = 0x39000108;
    static constexpr long DuplicateKey = 2601, AlreadyExists = 2714, NoSuchTable = 208, Other = -1;

    CExecStatus() = default;
    CExecStatus(long errCode, long dbmsCode, std::string text)
        : m_errCode(errCode),
          m_dbmsCode(dbmsCode),
          m_text(std::move(text)) {}

    long GetErrCode() const { return m_errCode; }      // 0, MayWorkLater, or Failed for all other errors
    long GetDBMSErrCode() const { return m_dbmsCode; } // 0, or one of the other four; the same on both databases
    long GetRowsDone() const { return m_rowsDone; }    // number of rows inserted, changed or deleted
    // First line of the driver's message; never contains bound values.
    const std::string& GetErrText() const { return m_text; }

    void SetRowsDone(long rows) { m_rowsDone = rows; }

private:
    long m_errCode = 0, m_dbmsCode = 0, m_rowsDone = 0;
    std::string m_text;
};

// A complete result. Numbers are stored as numbers, texts one after another in a single string.
class ZARVO_API ResultSet {
public:
    void addColumn(std::string name) { m_columns.push_back(std::move(name)); }
    void addNull() { m_cells.push_back({kNull, 0}); }
    void add(std::int64_t value) { m_cells.push_back({kInteger, value}); }
    void add(double value) { m_cells.push_back({kReal, std::bit_cast<std::int64_t>(value)}); }
    void add(std::string_view value) {
        m_cells.push_back({static_cast<std::int64_t>(value.size()), static_cast<std::int64_t>(m_texts.size())});
        m_texts += value;
    }

    std::size_t rows() const { return m_columns.empty() ? 0 : m_cells.size() / m_columns.size(); }
    std::size_t columns() const { return m_columns.size(); }
    int columnIndex(std::string_view name) const;                  // case-insensitive; -1: not found
    refl::CValue value(std::size_t row, std::size_t column) const; // null if the position doesn't exist

    template <class T> void read(std::size_t row, std::size_t column, T& out) const {
        if (row < rows() && column < columns()) {
            const Cell& cell = m_cells[row * columns() + column];
            if constexpr ((std::integral<T> && !std::same_as<T, bool>) || std::is_enum_v<T>) {
                if (cell.kind == kInteger) return void(out = static_cast<T>(cell.data));
            } else if constexpr (std::same_as<T, std::string>) {
                if (cell.kind >= 0) return void(out.assign(textOf(cell)));
            }
        }
        if constexpr (std::same_as<T, refl::CValue>)
            out = value(row, column);
        else
            out = value(row, column).template as<T>();
    }

private:
    static constexpr std::int64_t kNull = -1, kInteger = -2, kReal = -3;
    struct Cell {
        std::int64_t kind; // one of these, or the length of a text
        std::int64_t data; // the number, or the text's position
    };
    std::string_view textOf(const Cell& cell) const {
        return std::string_view(m_texts).substr(static_cast<std::size_t>(cell.data),
                                                static_cast<std::size_t>(cell.kind));
    }

    std::vector<std::string> m_columns;
    std::vector<Cell> m_cells; // row by row
    std::string m_texts;
};

class ZARVO_API CCursorTable { // a complete result; FetchNextRow gets the first row
public:
    bool FetchNextRow() { // false after the last row
        m_column = 0;
        return m_next < m_result.rows() ? ++m_next : false;
    }
    template <class T> CCursorTable& operator>>(T& value) { // reads the next column of the row
        m_result.read(m_next - 1, m_column++, value);
        return *this;
    }
    refl::CValue operator[](std::string_view column) const { return (*this)[m_result.columnIndex(column)]; }
    refl::CValue operator[](int column) const { return m_result.value(m_next - 1, static_cast<std::size_t>(column)); }
    long GetRowNum() const { return static_cast<long>(m_result.rows()); } // of the complete result

    const ResultSet& result() const { return m_result; }
    void setResult(ResultSet result) {
        m_result = std::move(result);
        m_next = m_column = 0;
    }

private:
    ResultSet m_result;
    std::size_t m_next = 0, m_column = 0;
};

class ZARVO_API CColumnTable { // the same, column by column
public:
    // In the order of the select. Can be called before or after it; resized to the result.
    template <class T> void RegisterColumn(std::vector<T>& column) {
        m_fill.push_back([this, &column, index = m_fill.size()] {
            column.resize(m_result.rows());
            for (std::size_t row = 0; row < column.size(); ++row) {
                T value;
                m_result.read(row, index, value);
                column[row] = std::move(value);
            }
        });
        if (m_result.columns()) m_fill.back()();
    }
    long GetRowNum() const { return static_cast<long>(m_result.rows()); }

    CColumnTable() = default;
    CColumnTable(const CColumnTable&) = delete;
    CColumnTable& operator=(const CColumnTable&) = delete;
    void setResult(ResultSet result) {
        m_result = std::move(result);
        for (const auto& fill : m_fill) fill();
    }

private:
    ResultSet m_result;
    std::vector<std::function<void()>> m_fill;
};

// One record for each row. Members and columns are matched by name; members without a column keep their value.
template <class Container> Container recordsOf(const ResultSet& result) {
    using Record = typename Container::value_type;
    constexpr std::size_t n = refl::fieldCount<Record>;
    Container records;
    [&]<std::size_t... I>(std::index_sequence<I...>) {
        const int columns[n] = {result.columnIndex(refl::fieldName<Record, I>)...};
        for (std::size_t row = 0; row < result.rows(); ++row) {
            Record record{};
            auto members = refl::fields(record);
            (
                [&] {
                    using Field = std::remove_reference_t<std::tuple_element_t<I, decltype(members)>>;
                    if constexpr (detail::Single<Field>)
                        if (columns[I] >= 0)
                            result.read(row, static_cast<std::size_t>(columns[I]), std::get<I>(members));
                }(),
                ...);
            records.insert(records.end(), std::move(record));
        }
    }
    (std::make_index_sequence<n>{});
    return records;
}

} // namespace dao
