/*
 * Reads device tasks and their users from the database, and writes, replaces and deletes tasks
 * there. Statements are chosen by id and get named parameters, for the most part from one list
 * built out of a task. Writing a task first deletes the rows the database reports as its
 * duplicates, then inserts the new one, within a single transaction. The collections that go with
 * the replaced tasks are gathered on the way and sent to another process after the commit. Results
 * are rc codes in which zero means success, so callers test them directly.
 */
#include "adapters/bulk_file/device_tasks.h"
#include "bulk_engine/entry/bulk_engine.h"
#include "collect_core/indicators/device_indicators.h"
#include "data_store/query.h"
#include "messages/commands.h"
#include "messages/qpmsservercollectorbase.h"
#include "pm_common/messages.h"
#include "zarvo_taskmgr/process.h"

#include <limits>

namespace bulk_file {

namespace {

// Selects, inserts and deletes share this list, so renaming an entry affects several statements at
// once. A type of -1 is passed as u32, that is 4294967295; keyOf() turns it back.
refl::CGnlClass parametersOf(const StDeviceTask& task) {
    return {{"devId", task.key.ulDevID},         {"name", task.strTaskName},
            {"row", task.iDevTaskIndex},         {"group", task.iIndicatorGrpId},
            {"period", task.key.ulGranularity},  {"resType", static_cast<u32>(task.key.nType)},
            {"status", task.iTaskStatus},        {"version", task.strDevVersion},
            {"mainType", task.key.row.mainType}, {"subType", task.key.row.subType},
            {"procId", kBulkCollectorProcess}};
}

// The group only distinguishes tasks whose type is -1. With type 6, the groups 7 and 8 both give a
// key with group 0, so they share a task if the rest is equal; with type -1 they remain two. The
// type is read as 64 bits because a stored 4294967295 doesn't fit an int; the cast makes it -1
// again.
stDevInfoKey keyOf(u32 devId, u32 period, std::int64_t resType, int group, StRowTypes row) {
    const int type = static_cast<int>(resType);
    return {devId, period, type, type == -1 ? group : 0, row};
}

u32 codeOfWrite(const dao::CExecStatus& status, u32 code) { return ::codeOfWrite(status, code, "PMS_BULK_DEV_TASK"); }

void addCollections(dao::CSqlSession& session, const StDeviceTask& task,
                    qPMSServerCollectorBase::QAsnCollectionList& collections) {
    query(session, "CDLMDBInterfaceDAO::getCollectionsInfoToBeDeleted__WrapSql", parametersOf(task),
          [&](std::string resource, u32 group, int type) {
              qPMSServerCollectorBase::QAsnCollectionIndex index;
              index.collectionType = type;
              index.resID.strFDN = AsnOcts(resource);
              index.resID.neID = task.key.ulDevID;
              index.indiGrpID = group;
              index.period = task.key.ulGranularity;
              index.periodType = 0;
              index.extAttrList.getOrCreate().push_back(
                  {{}, AsnOcts("NE_ID"), AsnOcts(std::to_string(task.key.ulDevID))});
              collections.push_back(std::move(index));
          });
}

// Runs after the database has changed, so a failure to send is only logged and can't undo or fail
// the command.
void haveDeleted(const qPMSServerCollectorBase::QAsnCollectionList& collections) {
    if (collections.empty()) return;
    const StReceiverIdentity server{
        .cmdCode = cmd::CMD_FWD_DELETE_COLLECTIONS_TO_PMSDM, .procId = 3010, .taskMgrId = 7};
    const _StSenderIdentity self{
        .procId = ZarvoGetProcId(), .procHandle = ZarvoGetProcHandle(), .deskId = ZarvoGetDeskId(), .taskMgrId = 1};
    if (CPMSCommonFunctions::sendExternalReqMsg(collections, server, self) != 0)
        LogProcess::Warn("Failed to send CMD_FWD_DELETE_COLLECTIONS_TO_PMSDM notification to PMSDm");
}

} // namespace

u32 BulkTaskTable::loadTasks(std::vector<StDeviceTask>& tasks, u32 firstDevice, u32 lastDevice) {
    return query("CDLMDevInfoMgmtDAO::getAllTaskInfo__WrapSql",
                 {{"adapter", m_adapter}, {"first", firstDevice}, {"last", lastDevice}},
                 [&](u32 devId, std::int64_t resType, int group, u32 period, std::string name, int row,
                     refl::CDateTime mendFrom, std::string version, int status, int mainType, int subType) {
                     // The key may hold 0 instead of the group, so the real group is kept beside
                     // it. Tasks are appended; what the vector already has stays.
                     tasks.push_back({keyOf(devId, period, resType, group, {mainType, subType}), row, group, status,
                                      std::move(name), std::move(version), "", mendFrom});
                 },
                 {.failed = {rc::QueryFailed}});
}

u32 BulkTaskTable::load(std::vector<StDeviceTask>& tasks, ResourceUsers& users) {
    // Caches the types of all groups, so that tasks can be found while the database is unavailable.
    if (u32 type = 0; CDBConfigReaderInterface::getResTypeIdbyIndiGrpID(0, type) == rc::QueryFailed)
        return rc::QueryFailed;
    // The widest range of u32, so that the bounds exclude no device id.
    if (const u32 code = loadTasks(tasks, 0, std::numeric_limits<u32>::max())) return code;
    return query("CDLMDevInfoMgmtDAO::getAllTaskInfo__WrapSql_2",
                 {{"adapter", m_adapter}, {"procId", kBulkCollectorProcess}, {"procHandle", g_usProcHandle.load()}},
                 [&](u32 devId, std::string name, u32 group, u32 period, int type, std::string resource) {
                     users.add({group, period, static_cast<EnCollectionType>(type)}, devId, name, {resource});
                 },
                 {.failed = {rc::QueryFailed}});
}

u32 BulkTaskTable::UpdtTaskInfoInDB(const StDeviceTask& task, std::vector<std::string>&) {
    dao::CSqlSession session;
    refl::CGnlClass params = parametersOf(task);
    params.push_back({"adapter", m_adapter});
    // Declared outside the block because it's sent after the transaction has ended.
    qPMSServerCollectorBase::QAsnCollectionList lost;
    {
        dao::CTransaction transaction(session);
        // Gathers the rows first and deletes them once the query has finished, so that the session
        // isn't changed while its result is being read.
        std::vector<StDeviceTask> older;
        const u32 code =
            query(session, "CDLMDBInterfaceDAO::checkForDuplicateTaskIndex__WrapSql", params,
                  [&](std::string name, int group, u32 period, std::int64_t resType, int mainType, int subType) {
                      // The query returns no device, so the key takes it from the new task. Row,
                      // status and version aren't filled in, and the delete below gets their
                      // defaults.
                      older.push_back({.key = keyOf(task.key.ulDevID, period, resType, group, {mainType, subType}),
                                       .iIndicatorGrpId = group,
                                       .strTaskName = std::move(name)});
                  },
                  {.failed = {rc::QueryFailed}});
        if (code != rc::Ok) return code;
        for (const StDeviceTask& other : older) {
            if (const u32 failed =
                    codeOfWrite(session.Delete("CDLMDBInterfaceDAO::deleteTaskInfo__WrapSql", parametersOf(other)),
                                rc::DeleteFailed))
                return failed;
            // An equal key means that the same task is being written again, and its collections
            // stay. Only a task with another key loses them.
            if (other.key != task.key) addCollections(session, other, lost);
        }
        for (const char* id :
             {"CDLMDBInterfaceDAO::insertTaskInfo__WrapSql", "CDLMDBInterfaceDAO::insertBulkResInfo__WrapSql"})
            if (const u32 failed = codeOfWrite(session.Insert(id, params), rc::StatementFailed)) return failed;
        if (const u32 failed = codeOfWrite(transaction.Commit(), rc::StatementFailed)) return failed;
    }
    // Each failure returns before this line. Otherwise the receiver could delete collections whose
    // tasks are still in the table.
    haveDeleted(lost);
    return rc::Ok;
}

u32 BulkTaskTable::deleteTaskInfo(const StDeviceTask& task) {
    dao::CSqlSession session;
    return codeOfWrite(session.Delete("CDLMDBInterfaceDAO::deleteTaskInfo__WrapSql", parametersOf(task)),
                       rc::DeleteFailed);
}

// Without names nothing has to change, so no session is opened.
u32 BulkTaskTable::updateTaskMonitoringStatus(const std::vector<std::string>& names, bool active) {
    if (names.empty()) return rc::Ok;
    dao::CSqlSession session;
    return codeOfWrite(session.Update("CDLMDBInterfaceDAO::updateTaskMonitoringStatus__WrapSql",
                                      {{"adapter", m_adapter}, {"status", active ? 1 : 0}, {"names", names}}),
                       rc::QueryFailed);
}

} // namespace bulk_file
