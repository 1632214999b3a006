/*
 * Tracks which trends are active and reads trend values from the database. Two process-wide
 * objects, each with its own mutex, hold the shared state: the set of active trends, loaded on
 * first use, and a cache of table columns. A request for values goes through the cache, which
 * passes in the columns it knows and keeps those that had to be read. Neither mutex is held during
 * a query, so a slow database doesn't block the other users of the state.
 */
#include "collect_core/templates/trends.h"
#include "data_store/query.h"
#include "data_store/tables/data_tables.h"
#include "pm_common/database.h"
#include <cstdlib>
#include <iterator>

CActiveTrendStatusSet& CActiveTrendStatusSet::getInstance() {
    static CActiveTrendStatusSet set;
    // The initializer runs once and other threads wait for it, so no caller gets the set before
    // the first load has ended. Later calls don't repeat a failed load.
    static const u32 loaded = set.initializeActiveTrendStatusSetFromDB(); // if this fails, the set is empty
    static_cast<void>(loaded);
    return set;
}

u32 CActiveTrendStatusSet::initializeActiveTrendStatusSetFromDB() {
    // Rows are collected here first, so that the lock is needed only for the merge.
    std::set<StActiveTrendStatusSetItem> active;
    const u32 code =
        query("CActiveTrendStatusSetDAO::initializeActiveTrendStatusSetFromDB__WrapSql", {},
              [&](StActiveTrendStatusSetItem item) { active.insert(std::move(item)); },
              {.failed = {rc::QueryFailed, Say::Error, "Error in reading the PMS_MONITOR_INSTANCE table "}});
    std::lock_guard lock(m_lock);
    // Adds what is new and keeps the items already in the set. Loading again therefore doesn't
    // remove trends that have ended.
    m_items.merge(active);
    return code;
}

u32 CActiveTrendStatusSet::updateTrendStatus(const std::list<StActiveTrendStatusSetItem>& items,
                                             EnTrendOperateType operation) {
    // The enumeration names only one of the valid codes, so the range is checked on the plain
    // number.
    const int code = int(operation);
    for (const StActiveTrendStatusSetItem& item : items) {
        // Locked for each item, so other threads can see a list that is only partly applied.
        std::lock_guard lock(m_lock);
        if (code < 0 || code > 3) {
            LogProcess::Warn("Error: Invalid Trend command code, Func: CActiveTrendStatusSet::updateTrendStatus()");
        } else if (operation == EnTrendOperateType::Add) {
            if (!m_items.insert(item).second) LogProcess::Debug("Trend already active for Resource in the Map!");
        } else if (m_items.erase(item) == 0) {
            LogProcess::Debug("Trend is not present in active Trend map!");
        }
    }
    // Invalid codes, duplicates and unknown items appear only in the log, not in the result.
    return rc::Ok;
}

bool CActiveTrendStatusSet::isTrendStatusActive(const StActiveTrendStatusSetItem& item) {
    std::lock_guard lock(m_lock);
    return m_items.contains(item);
}

u32 CDBConfigReaderInterface::getTrendValue(const StTrendDataKey& key, TrendValues& values,
                                            std::list<std::string>& columns) {
    constexpr std::size_t FIXED = 5; // columns before those of the indicators
    std::string table;
    if (const u32 code = getCurrentTable(key.ulIndicatorGrpID, key.ulGranularity, table); code != rc::Ok) {
        LogProcess::Warn("Failed to get current trend table Period : " + std::to_string(key.ulGranularity));
        return code;
    }
    // The schema is read only if the caller brings no columns, which saves a query when they are
    // cached.
    if (columns.empty() && CPMSCommonFunctions::getSchemaInfo("PMDataDB." + table, columns) != 0) {
        LogProcess::Warn("Failed to get the schema of tables");
        return rc::StatementFailed;
    }
    // Without this check, the step over the fixed columns below could run past the end of the
    // list.
    if (columns.size() <= FIXED) {
        LogProcess::Warn("Failed to find the schema");
        return rc::NoRows;
    }

    std::string names;
    const auto indicators = std::next(columns.begin(), FIXED);
    // The comma goes in front of each name but the first, as in "I1001,I1002".
    for (auto column = indicators; column != columns.end(); ++column) names += (names.empty() ? "" : ",") + *column;
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const dao::CExecStatus status = session.Select("CDBConfigReaderInterfaceDAO::getTrendValue__JoinSql",
                                                   {{"columns", dao::SqlText{names}},
                                                    {"table", table},
                                                    {"logicId", key.ulLogicID},
                                                    {"collectTime", key.varCollectTime}},
                                                   rows);
    // A failed statement is not checked separately: it gives no rows, and its error text ends up
    // in the warning below.
    while (rows.FetchNextRow()) {
        // Values are read by position, so this loop must visit the columns in the order in which
        // they were put into the statement.
        for (auto column = indicators; column != columns.end(); ++column) {
            std::string value;
            rows >> value;
            // Skips the letter, so "I1001" becomes indicator 1001.
            values.emplace_back(std::atoi(column->c_str() + 1), std::move(value)); // "I1001"
        }
    }
    // This looks at the caller's list, which must be empty at the start to show whether rows
    // arrived.
    if (!values.empty()) return rc::Ok;
    LogProcess::Warn("No values in " + table + " " + status.GetErrText());
    return rc::NoRows;
}

CIdStringListCache& CIdStringListCache::getInstance() {
    static CIdStringListCache cache;
    return cache;
}

int CIdStringListCache::checkRepeat(const StRepeatKey& key, int kind) {
    constexpr u16 LIMIT = 2;
    std::lock_guard lock(m_lock);
    // A new key starts with both counters at 0. The first two calls raise the counter to 1 and 2
    // and return 0. The third finds the limit and returns 1 without counting on, so the counter
    // can't overflow.
    u16& count = m_repeats[key][kind == 1 ? 0 : 1];
    if (count == LIMIT) return 1;
    ++count;
    return 0;
}

int CIdStringListCache::resetRepeat(const StRepeatKey& key, int kind) {
    std::lock_guard lock(m_lock);
    const auto entry = m_repeats.find(key);
    if (entry == m_repeats.end()) return 0;
    // Clears the counter of this kind and keeps the entry. The next two checks return 0 again, and
    // another reset still returns 1.
    entry->second[kind == 1 ? 0 : 1] = 0;
    return 1;
}

void CIdStringListCache::getTrendValue(const StTrendDataKey& key, TrendValues& values) {
    std::list<std::string> columns;
    {
        // The columns are copied so that the lock can be released before the database is read.
        std::lock_guard lock(m_lock);
        if (const auto known = m_columns.find(key.ulIndicatorGrpID); known != m_columns.end()) columns = known->second;
    }
    // Columns are not cached if no values were found either, so the next call reads the schema
    // again.
    if (CDBConfigReaderInterface::getTrendValue(key, values, columns) != rc::Ok) return;
    std::lock_guard lock(m_lock);
    // Another thread may have stored the columns in the meantime; its entry is then kept. The key
    // is the group alone, so the tables of a group must have the same columns for every
    // granularity.
    m_columns.try_emplace(key.ulIndicatorGrpID, std::move(columns));
}
