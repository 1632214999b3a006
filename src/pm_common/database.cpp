/*
 * Runs named statements on the database and turns their outcome into result codes, where 0 is
 * success. Lookups of a single value go through firstValue. Facts about device types and task
 * groups come from static tables that all callers share, so these functions open no session of
 * their own. Changes to collections first turn the list into parallel key columns, then run their
 * statements in one transaction and commit last. Check the code before using an output, because
 * many failures leave the caller's value as it was.
 */
#include "pm_common/database.h"

#include "common/constants.h"
#include "common/device_records.h"
#include "common/result_codes.h"
#include "frame_support/Names.h"
#include "pm_common/failure.h"
#include "pm_common/loaded.h"
#include "zarvo_taskmgr/process.h"

#include <algorithm>
#include <atomic>
#include <cstdio>
#include <map>
#include <random>
#include <unistd.h>
#include <vector>

namespace {

constexpr int kBulk = 1000; // rows in an insert

// Each error number becomes StatementFailed, so a function that must tell errors apart, such as
// getMaxId, looks at GetErrCode itself. Ok has to be 0, because callers test the result as a
// condition.
uint32_t codeOf(const dao::CExecStatus& status) { return status.GetErrCode() == 0 ? rc::Ok : rc::StatementFailed; }

// Gets the first column of the first row.
template <class T>
uint32_t firstValue(dao::CSqlSession& session, const char* statement, const refl::CGnlClass& params, T& out) {
    dao::CCursorTable rows;
    if (const uint32_t code = codeOf(session.Select(statement, params, rows))) return code;
    // A NULL counts as no row, so the output is written only when there is a real value.
    if (!rows.FetchNextRow() || rows[0].isNull()) return rc::NoRows;
    out = rows[0].as<T>();
    return rc::Ok;
}

struct DeviceType {
    std::string tdtName;
    bool isQLT5400 = false;
    int periodSupport = 0;
};

const DeviceType* deviceType(uint16_t id) {
    using Types = std::map<uint16_t, DeviceType>;
    static Loaded<Types> types;
    return entryOf(
        types.get("pm_common::deviceTypes",
                  [](Types& all, const Row& row) {
                      // The columns are read by position: id, name, QLT5400 flag, period support.
                      // The statement has to keep this order. A second row with the same id would
                      // replace the first.
                      all[row[0].as<uint16_t>()] = {row[1].as<std::string>(), row[2].as<bool>(), row[3].as<int>()};
                  }),
        id);
}

// Returns the keys of collections, with a list for each column.
refl::CGnlClass keysOf(const CollectionList& collections) {
    std::vector<std::string> resources;
    std::vector<uint32_t> groups, periods;
    std::vector<int> types;
    // Position n of each list belongs to the same collection, so every pass must add exactly one
    // entry to all four lists.
    for (const CollectionPtr& collection : collections) {
        const structCollectionIndex& index = collection->oCollectionIndex;
        resources.push_back(index.strResID);
        groups.push_back(index.ulIndiGroupID);
        periods.push_back(index.ulGranularity);
        types.push_back(static_cast<int>(index.enColType));
    }
    return {{"resId", resources}, {"groupId", groups}, {"period", periods}, {"type", types}};
}

} // namespace

namespace CPMSCommonFunctions {

std::string GetPMSDBName() { return dao::DefaultDBName(); }

int GetActivePMDataDBName(std::string& name) {
    name = PMDATADB;
    return 0;
}

void generateTmpTableName(std::string& name, const std::string& prefix) {
    static std::atomic<unsigned> counter = 0;
    char rest[40];
    // In process 255, the first call adds FF_1_ and eight hexadecimal digits to the prefix. The
    // counter separates calls and threads within the process; the random part helps to separate
    // processes that get the same id on another host or after a restart. The text has at most 26
    // characters, so it fits in the buffer.
    std::snprintf(rest, sizeof rest, "%X_%X_%08X", static_cast<unsigned>(::getpid()), ++counter,
                  std::random_device()());
    name = prefix + rest;
}

int dropTable(const std::string& table, dao::CSqlSession& session) {
    return static_cast<int>(codeOf(session.ExecAnySql_Impl("pm_common::dropTable", {{"table", table}})));
}

int getSchemaInfo(const std::string& table, std::list<std::string>& columns, std::list<std::string>* types) {
    dao::CSqlSession session;
    const std::vector<dao::CColumn> found = dao::TableColumns(session, table);
    // No columns means that there is no such table; the caller's lists then stay as they were.
    if (found.empty()) return rc::NoRows;
    columns.clear();
    if (types) types->clear();
    for (const auto& [name, type] : found) {
        columns.push_back(name);
        if (types) types->push_back(type);
    }
    return rc::Ok;
}

int getBulkInserterSize() { return kBulk; }
// 2500 rows give (2500 + 999) / 1000 = 3 inserts, 2000 rows give 2, and 0 rows give 0.
int getNumberOfBulkInserter(int rows) { return (rows + kBulk - 1) / kBulk; }
// 2500 rows leave 500 for the last insert. For 2000 rows the result is 0, although the last insert
// is full.
int getLastBulkInserterSize(int rows) { return rows % kBulk; }

Result InsertAbnomalInstStatusTbl(const _stPMCollectionInfo& collection, uint32_t kind, uint32_t code) {
    return InsertAbnomalInstStatusTbl({{collection.oCollectionIndex, kind, code}});
}

Result InsertAbnomalInstStatusTbl(const std::list<StAbnormalInst>& instances) {
    std::vector<structCollectionIndex> keys;
    std::vector<uint32_t> kinds, codes;
    for (const auto& [index, kind, code] : instances) {
        keys.push_back(index);
        kinds.push_back(kind);
        codes.push_back(code);
    }
    dao::CSqlSession session;
    return codeOf(
        session.Insert("pm_common::storeAbnormal",
                       {{"key", keys}, {"status", kinds}, {"code", codes}, {"time", refl::CDateTime::Now()}}));
}

} // namespace CPMSCommonFunctions

int CPMSCommonDBUtility::checkTableExist(const std::string& table, const std::string& database,
                                         dao::CSqlSession& session, bool& exists) {
    // A table counts as existing if it has at least one column. The answer is only in the output;
    // the return value is Ok in both cases.
    exists = !dao::TableColumns(session, FrameUtil::CombineDbNameObject(database, table)).empty();
    return rc::Ok;
}

int CPMSCommonDBUtility::getTDTNameByDeviceTypeID(uint16_t devTypeId, std::string& tdtName, dao::CSqlSession&) {
    const DeviceType* type = deviceType(devTypeId);
    if (type) tdtName = type->tdtName;
    return type ? rc::Ok : rc::NoRows;
}

int CPMSCommonDBUtility::getResTypeIdByTDTNameAndMainTypeSubType(const std::string& tdtName, int mainType, int subType,
                                                                 uint32_t& resTypeId) {
    dao::CSqlSession session;
    return static_cast<int>(firstValue(session, "pm_common::resourceType",
                                       {{"tdtName", tdtName}, {"mainType", mainType}, {"subType", subType}},
                                       resTypeId));
}

// Adds the pairs to the end of the caller's list. If nothing matches, the result is Ok and the
// list is unchanged.
int CPMSCommonDBUtility::getResMainTypeSubTypeListByResTypeIdAndTDTName(uint32_t resTypeId, const std::string& tdtName,
                                                                        std::list<std::pair<int, int>>& types) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status =
        session.Select("pm_common::typesOfResourceType", {{"resTypeId", resTypeId}, {"tdtName", tdtName}}, rows);
    while (rows.FetchNextRow()) types.emplace_back(rows[0].as<int>(), rows[1].as<int>());
    return static_cast<int>(codeOf(status));
}

int CDBResourcePlugin::getTDTNameByNEID(uint32_t neId, dao::CSqlSession& session, std::string& tdtName) {
    return static_cast<int>(firstValue(session, "pm_common::tdtNameOfDevice", {{"neId", neId}}, tdtName));
}

uint32_t CCommonDBInterface::getCustomGran(std::list<int>& minutes) {
    dao::CSqlSession session;
    dao::CCursorTable rows;
    const auto status = session.Select("pm_common::customPeriods", dao::no_param, rows);
    if (status.GetErrCode() != 0) return rc::StatementFailed;
    minutes.clear();
    while (rows.FetchNextRow()) minutes.push_back(rows[0].as<int>());
    return rc::Ok;
}

bool CCommonDBInterface::isQLT5400DevType(uint16_t devTypeId) {
    const DeviceType* type = deviceType(devTypeId);
    return type && type->isQLT5400;
}

uint32_t CCommonDBInterface::getPeriodSupportType(const structDeviceInfo& device, int& support) {
    const DeviceType* type = deviceType(device.usDevTypeID);
    support = type ? type->periodSupport : 0;
    return rc::Ok;
}

bool CCommonDBInterface::checkDevExist(uint32_t devId, const std::string& table) {
    int found = 0;
    dao::CSqlSession session;
    // The name is compared first, so no query runs for other tables. A failed query gives false,
    // just like a missing row.
    return table == "PMS_UPGRADE_EXPORT_NE" &&
           firstValue(session, "pm_common::isExported", {{"devId", devId}}, found) == 0;
}

bool CCommonDBInterface::isRouterRMONSDHFeature(uint32_t indiGroupId) {
    using Groups = std::map<uint32_t, int>;
    static Loaded<Groups> groups;
    // Only the presence of the group counts; the number stored with it isn't looked at.
    return entryOf(groups.get("pm_common::taskGroups",
                              [](Groups& all, const Row& row) { all[row[0].as<uint32_t>()] = row[1].as<int>(); }),
                   indiGroupId) != nullptr;
}

uint32_t CCommonDBInterface::getTaskType(uint32_t templateId, dao::CSqlSession& session,
                                         EnQLT5400TaskTypeValues& type) {
    int found = 0;
    const uint32_t code = firstValue(session, "pm_common::taskTypeOfTemplate", {{"templateId", templateId}}, found);
    if (code == 0 && found >= QLT5400_TASK_SDH && found <= QLT5400_TASK_RTP) // otherwise the caller's value is kept
        type = static_cast<EnQLT5400TaskTypeValues>(found);
    return code;
}

uint32_t CCommonDBInterface::isRMONTemplate(uint32_t templateId, dao::CSqlSession& session, bool& flag) {
    // Starts with a value other than RMON, because getTaskType returns Ok without setting it if
    // the number is outside 6 to 8. A template with 9 therefore gives false.
    auto type = QLT5400_TASK_SDH;
    const uint32_t code = getTaskType(templateId, session, type);
    if (code == 0) flag = type == QLT5400_TASK_RMON;
    return code;
}

uint32_t CCommonDBInterface::getMaxId(const std::string& counter, uint32_t& id, int step, dao::CSqlSession& session) {
    dao::CCursorTable rows;
    // Three failures are kept apart: an error that may go away, any other error, and success
    // without a row, which means that the counter has reached its limit. The id is set only if a
    // row came back.
    const auto status = session.ExecAnySql_Impl("pm_common::nextId", {{"name", counter}, {"step", step}}, &rows);
    if (status.GetErrCode() == dao::CExecStatus::MayWorkLater) return rc::NoConnection; // the caller repeats this
    if (status.GetErrCode() != 0) return rc::StatementFailed;
    if (!rows.FetchNextRow()) return failure(rc::Failed, "the counter " + counter + " is used up");
    id = rows[0].as<uint32_t>();
    return rc::Ok;
}

Result CCommonDBInterface::backupCollectionInfo(const CollectionList& collections) {
    const refl::CGnlClass keys = keysOf(collections);
    dao::CSqlSession session;
    dao::CTransaction transaction(session);
    // Earlier copies of these collections go first, so that a repeated backup doesn't mix with
    // them. An error in either step returns before Commit.
    if (const uint32_t code = codeOf(session.Delete("pm_common::setAsideOld", keys))) return code;
    if (const uint32_t code = codeOf(session.Insert("pm_common::setAside", keys))) return code;
    return codeOf(transaction.Commit());
}

Result CCommonDBInterface::restoreCollectionInfo(const CollectionList& collections) {
    const refl::CGnlClass keys = keysOf(collections);
    dao::CSqlSession session;
    dao::CTransaction transaction(session);
    if (const uint32_t code = codeOf(session.Insert("pm_common::putBack", keys))) return code;
    refl::CGnlClass own = keys; // another collector may have had these collections when the upgrade began
    own.push_back({"handle", std::vector<uint32_t>(collections.size(), ZarvoGetProcHandle())});
    // Has to run after the rows are put back, since an update reaches only rows that exist. It
    // names all the collections, not just those that were missing.
    if (const uint32_t code = codeOf(session.Update("pm_common::takeOver", own))) return code;
    return codeOf(transaction.Commit());
}

Result CCommonDBInterface::deleteCollectionInfo(const CollectionList& collections, CollectionList& failed) {
    const refl::CGnlClass keys = keysOf(collections);
    dao::CSqlSession session;
    dao::CTransaction transaction(session);
    uint32_t code = codeOf(session.Delete("pm_common::setAsideOld", keys));
    if (code == 0) code = codeOf(session.Delete("pm_common::deleteCollections", keys));
    if (code == 0) code = codeOf(transaction.Commit());
    // The transaction covers the whole list, so after any error all its collections are reported,
    // not just the one that caused it. Entries from earlier calls stay in the list.
    if (code != 0) failed.insert(failed.end(), collections.begin(), collections.end());
    return code;
}
