/*
 * Writes collected records to the data tables of one indicator group and period. prepare() has to
 * come first: it reads the resource type, fills m_tables for each table type that occurs and opens
 * the tables that the records need. write() builds on this state: it turns resource ids into logic
 * ids, adds unknown resources and inserts the rows table by table in one transaction. Errors are
 * divided into MayWorkLater, after which the caller keeps the records and tries again, and final
 * ones, after which it splits the batch or gives the records up.
 */
#include "data_store/store/table_writer.h"
#include "data_store/query.h"
#include "data_store/resources/logic_ids.h"
#include "pm_common/database.h"
#include <algorithm>
#include <cstdlib>
#include <iterator>
#include <numeric>
#include <string_view>

namespace {

TableType tableType(const StructResourceData& record) {
    switch (record.uReportKind) {
    case 3: return TableType::Aggregated;
    case 4: return TableType::Maximum;
    case 5: return TableType::Minimum;
    default: return TableType::Raw;
    }
}

dao::CExecStatus later(const std::string& text) {
    return {dao::CExecStatus::MayWorkLater, dao::CExecStatus::Other, text};
}

// The text describes what is missing and is used only if the store could be asked. Without a
// connection the result must be MayWorkLater, or the caller would discard records that can still
// be stored.
dao::CExecStatus failure(u32 code, const std::string& text) {
    if (code == rc::NoConnection) return later("it is unavailable"); // whether anything is missing is not known
    return {dao::CExecStatus::Failed, dao::CExecStatus::Other, text};
}

} // namespace

// Only the first record of a table type causes a search, and only the first one of a table opens
// it; the others pass through the loop without a query. The caller makes a new writer for each
// attempt, so a table that was deleted in between is looked up afresh.
dao::CExecStatus TableWriter::prepare(std::span<const ReportPtr> records) {
    const u32 code = CLogicIdInfo::getInstance().getResTypeIDByIndiGroupID(m_indiGroupId, m_resTypeId);
    if (code != rc::Ok) return failure(code, "no such indicator group");
    dao::CSqlSession session;
    for (const ReportPtr& record : records) {
        const TableType type = tableType(*record);
        dao::CExecStatus status;
        if (!m_tables.contains(type)) status = findTables(type, session);
        if (status.GetErrCode() != 0) return status;
        if (Table& table = tableOf(*record); !table.insert) status = open(table, type, session);
        if (status.GetErrCode() != 0) return status;
    }
    return {};
}

dao::CExecStatus TableWriter::findTables(TableType type, dao::CSqlSession& session) {
    std::vector<DataTable> tables;
    const auto find = [&] {
        return CDBCollectionTableInterface::getPMDataTableNames(session, m_indiGroupId, m_granularity, type,
                                                                MIN_VARDBDATE, MAX_VARDBDATE, tables);
    };
    u32 code = find();
    if (code == rc::NoRows) {
        const u32 made = createCollectionTable(m_indiGroupId, m_granularity, int(type), FIRST_TABLE, session,
                                               type != TableType::Raw, "", MIN_VARDBDATE);
        // The second search decides, not the result of the creation. If a table is found now, a
        // failed creation doesn't matter; if there is still none, the code of the creation
        // replaces NoRows, because it tells the cause.
        code = find(); // another writer may have created it
        if (code == rc::NoRows && made != rc::Ok) code = made;
    }
    if (code != rc::Ok) return failure(code, "no data table");
    // The order of the search result is kept, and tableOf() depends on it: its binary search needs
    // ascending begin times.
    for (DataTable& table : tables) m_tables[type].push_back({std::move(table)});
    return {};
}

dao::CExecStatus TableWriter::open(Table& table, TableType type, dao::CSqlSession& session) {
    const std::string name = table.place.database + "." + table.place.name;
    dao::CExecStatus status;
    std::vector<dao::CColumn> columns = dao::TableColumns(session, name, &status);
    if (status.GetErrCode() != 0) return status;
    if (columns.empty()) { // the table was deleted, but its entry in the policy still exists
        // The number after the last underscore is the table's sequence, so a name that ends in _12
        // gives 12. Passing it on recreates the table under the name that the policy already has.
        const int sequence = std::atoi(table.place.name.c_str() + table.place.name.rfind('_') + 1);
        const u32 code =
            createCollectionTable(m_indiGroupId, m_granularity, int(type), sequence, session, true, "", MIN_VARDBDATE);
        // The columns are read again, since they show whether the table exists now, whoever
        // created it. The code of the creation is used only if there are still none.
        columns = dao::TableColumns(session, name, &status);
        if (status.GetErrCode() != 0) return status;
        if (columns.empty()) return failure(code, "no table " + name);
    } else if (CDBCollectionTableInterface::addNewColumns(session, m_indiGroupId, type, table.place, columns) ==
               rc::NoConnection) {
        // Only a lost connection ends the opening here. After other errors the table is used with
        // the columns at hand.
        return later("no columns for new indicators of " + name);
    }
    // This comes last because a filled insert marks the table as open: prepare() skips it from
    // then on, and write() dereferences it without a check.
    table.insert.emplace(table.place, columns);
    return {};
}

// Returns the table for the record's time.
TableWriter::Table& TableWriter::tableOf(const StructResourceData& record) {
    // Throws std::out_of_range if prepare() has not found tables for this type, so write() may
    // only get records that were prepared.
    std::vector<Table>& tables = m_tables.at(tableType(record));
    // Finds the first table that begins after the record; the one before it is the right one. With
    // tables that begin at 10 and 20, a record of 15 goes to the first and one of 20 to the
    // second. A record of 5 is older than both and goes to the first.
    const auto next = std::ranges::upper_bound(tables, record.varMonitorTime, {},
                                               [](const Table& table) { return table.place.begin; });
    return next == tables.begin() ? tables.front() : *std::prev(next);
}

dao::CExecStatus TableWriter::write(std::span<const ReportPtr> records) {
    std::vector<long> logicIds;
    u32 code = getLogicIds(records, logicIds);
    // The id -1 stands for a resource that has no logic id yet.
    if (code == rc::Ok && std::ranges::count(logicIds, -1) > 0) {
        code = addResources(records, logicIds);
        if (code == rc::Ok) code = getLogicIds(records, logicIds); // another writer may have added them
        // A resource that is still unknown fails the whole batch, because -1 must not get into a
        // row as its key.
        if (code == rc::Ok && std::ranges::count(logicIds, -1) > 0) code = rc::Failed;
    }
    if (code != rc::Ok) return failure(code, "resources cannot be added");

    std::map<const DataInsert*, std::vector<DataRow>> rows;
    // Rows are grouped by the address of their table's insert, so that each table gets one run.
    // The addresses stay valid because m_tables doesn't change during write().
    for (std::size_t i = 0; i < records.size(); ++i)
        rows[&*tableOf(*records[i]).insert].push_back({logicIds[i], records[i].get()});

    dao::CSqlSession session;
    dao::CTransaction transaction(session);
    for (auto& [insert, part] : rows) {
        // The sort is stable, so records of the same resource keep the order in which they were
        // queued.
        std::ranges::stable_sort(part, {}, &DataRow::logicId); // sorted by key, this takes half the time
        const auto status = insert->run(part, session);
        // Deleted in the meantime; the next prepare() creates it.
        if (status.GetDBMSErrCode() == dao::CExecStatus::NoSuchTable) return later(status.GetErrText());
        // Leaving before Commit() means that rows already inserted for other tables are not
        // committed either, and the caller can repeat the batch in smaller parts.
        if (status.GetErrCode() != 0) return status;
    }
    return transaction.Commit();
}

// The views point into the records, which must therefore stay alive during the call. write()
// matches ids and records by index, so it needs one id for each record, in the same order.
u32 TableWriter::getLogicIds(std::span<const ReportPtr> records, std::vector<long>& logicIds) const {
    std::vector<std::string_view> resIds;
    resIds.reserve(records.size());
    for (const ReportPtr& record : records) resIds.push_back(record->strResID);
    return CLogicIdInfo::getInstance().getPresentLogicIds(resIds, m_resTypeId, logicIds);
}

// Adds the resources without a logic id.
Result TableWriter::addResources(std::span<const ReportPtr> records, const std::vector<long>& logicIds) const {
    // A resource may occur in many records but must be added once. emplace() keeps the first
    // entry, so the name and device come from the first record of the resource.
    std::map<std::string_view, const StructResourceData*> resources;
    for (std::size_t i = 0; i < records.size(); ++i)
        if (logicIds[i] == -1) resources.emplace(records[i]->strResID, records[i].get());
    std::vector<u32> devices;
    std::vector<std::string_view> resIds, names;
    // The three lists are filled in step: the same index means the same resource in each, and in
    // the ids that are made for them below.
    for (const auto& [resId, record] : resources) {
        resIds.push_back(resId);
        names.push_back(record->strResName);
        devices.push_back(record->uDevID);
    }
    dao::CSqlSession session;
    const auto insert = [&] {
        u32 last = 0;
        if (const u32 code = CCommonDBInterface::getMaxId("LogicID", last, int(resources.size()), session))
            return failure(code, "no new logic ids");
        std::vector<u32> ids(resources.size());
        // The counter returns the highest id of the new block. For 3 resources and last = 50, the
        // ids are 48, 49 and 50.
        std::iota(ids.begin(), ids.end(), last + 1 - u32(ids.size()));
        return session.Insert("CDataReportPoolDAO::addResources", {{"logicIds", ids},
                                                                   {"resIds", resIds},
                                                                   {"names", names},
                                                                   {"neIds", devices},
                                                                   {"resTypeId", m_resTypeId},
                                                                   {"indiGroupId", m_indiGroupId}});
    };
    dao::CExecStatus status = insert();
    // A duplicate key leads to one more attempt. The counter is raised first, and insert() then
    // fetches a new block of ids instead of repeating the refused ones. A second failure goes back
    // to write().
    if (status.GetDBMSErrCode() == dao::CExecStatus::DuplicateKey) {
        status = session.Update("CDataReportPoolDAO::raiseLogicIdCounter", dao::no_param);
        if (status.GetErrCode() == 0) status = insert();
    }
    return codeOf(status);
}
