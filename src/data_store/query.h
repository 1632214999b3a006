#pragma once

#include "common/result_codes.h"
#include "dbgate/dbgate.h"
#include "tracelog/tracelog.h"
#include "typereflect/Fields.h"
#include <string>
#include <tuple>
#include <type_traits>
#include <vector>

// Runs a select in a few lines: the statement, its parameters, what to do with a row, and what to return otherwise.
//
//   return query("CFooDAO::getName__WrapSql", {{"id", id}}, [&](std::string text) { name = std::move(text); },
//                {.empty = {rc::NoRows, Say::Info, "No name"}});

enum class Say : int { Nothing = 0, Debug = 2, Info, Warn, Error };
struct Outcome {
    u32 code = rc::Ok; // for a failed statement; rc::Ok: use the database's code
    Say say = Say::Nothing;
    std::string text = {}; // empty: the driver's text is used
};
struct Answers {
    Outcome failed = {rc::StatementFailed}, empty = {};
};

inline u32 codeOf(const dao::CExecStatus& status) {
    if (status.GetErrCode() == 0) return rc::Ok;
    return status.GetErrCode() == dao::CExecStatus::MayWorkLater ? rc::NoConnection : rc::StatementFailed;
}

// Logs a result, with the driver's text after its own. Failed statements are always logged.
inline void logOutcome(const Outcome& outcome, const std::string& driverText, const LocationInfo& where) {
    const std::string text = outcome.text.empty() ? driverText
                             : driverText.empty() ? outcome.text
                                                  : outcome.text + ": " + driverText;
    switch (outcome.say) {
    case Say::Nothing:
        if (!driverText.empty()) LogProcess::Warn(text, where);
        break;
    case Say::Debug: LogProcess::Debug(text, where); break;
    case Say::Info: LogProcess::Info(text, where); break;
    case Say::Warn: LogProcess::Warn(text, where); break;
    case Say::Error: LogProcess::Error(outcome.code, text, where); break;
    }
}

// The result of a statement that changes data. A failure is logged, with the driver's text after `text`.
inline u32 codeOfWrite(const dao::CExecStatus& status, u32 code = rc::StatementFailed, const std::string& text = {},
                       const LocationInfo& where = std::source_location::current()) {
    if (status.GetErrCode() == 0) return rc::Ok;
    logOutcome({code, Say::Error, text}, status.GetErrText(), where);
    return code;
}

namespace detail {
template <class> struct Parameters;
template <class F, class... C> struct Parameters<void (F::*)(C...) const> {
    using type = std::tuple<std::decay_t<C>...>;
};
} // namespace detail

// Runs a select and calls `row` for each row, either with its columns as parameters, or with a record that is filled by
// name.
template <class Row> u32 query(dao::CSqlSession& session, std::string_view id, const refl::CGnlClass& params,
                               const Row& row, const Answers& answers = {},
                               const LocationInfo& where = std::source_location::current()) {
    using Columns = typename detail::Parameters<decltype(&Row::operator())>::type;
    using First = std::tuple_element_t<0, Columns>;
    constexpr bool isRecord = std::tuple_size_v<Columns> == 1 && !refl::SingleValue<First>;
    std::conditional_t<isRecord, std::vector<First>, dao::CCursorTable> rows;
    const dao::CExecStatus status = session.Select(id, params, rows);
    if (status.GetErrCode() != 0) {
        Outcome failed = answers.failed;
        if (failed.code == rc::Ok) failed.code = codeOf(status);
        logOutcome(failed, status.GetErrText(), where);
        return failed.code;
    }
    bool any = false;
    if constexpr (isRecord) {
        any = !rows.empty();
        for (auto& record : rows) row(std::move(record));
    } else {
        for (; rows.FetchNextRow(); any = true) {
            Columns columns;
            std::apply(
                [&](auto&... column) {
                    (rows >> ... >> column);
                    row(std::move(column)...);
                },
                columns);
        }
    }
    if (any) return rc::Ok;
    logOutcome(answers.empty, {}, where);
    return answers.empty.code;
}

// The same in a separate session.
template <class Row> u32 query(std::string_view id, const refl::CGnlClass& params, const Row& row,
                               const Answers& answers = {},
                               const LocationInfo& where = std::source_location::current()) {
    dao::CSqlSession session;
    return query(session, id, params, row, answers, where);
}

// Writes a whole list in one batch. If this fails, the items are written one by one, and those that fail are moved to
// `failed`. This isn't done if the database is unavailable. Existing rows count as written.
template <class List, class Write> u32 writeAll(const List& items, List& failed, u32 code, const Write& write,
                                                const LocationInfo& where = std::source_location::current()) {
    dao::CExecStatus status;
    const auto done = [&](const List& part) {
        status = write(part);
        return status.GetErrCode() == 0 || status.GetDBMSErrCode() == dao::CExecStatus::DuplicateKey;
    };
    if (items.empty() || done(items)) return rc::Ok;
    const auto before = failed.size();
    std::string reason = status.GetErrText();
    for (const auto& item : items) {
        if (items.size() > 1 && status.GetErrCode() != dao::CExecStatus::MayWorkLater && done({item})) continue;
        failed.push_back(item);
        reason = status.GetErrText();
    }
    if (failed.size() == before) return rc::Ok;
    logOutcome(
        {code, Say::Error, std::to_string(failed.size() - before) + " of " + std::to_string(items.size()) + " failed"},
        reason, where);
    return code;
}
