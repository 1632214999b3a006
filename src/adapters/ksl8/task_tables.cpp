/*
 * Keeps the database records of the tasks and resources on a device, and of the upload server that
 * was set there. Writes open their own session, run a mapped statement by its name and pass the
 * status through the local codeOfWrite; reads go through query, which hands the rows to a
 * callback. Inserting a task takes two statements and therefore a transaction. On removal the
 * resource rows go first, and deleteTaskInfo follows after the device has dropped the task.
 */
#include "adapters/ksl8/database.h"
#include "data_store/query.h"

namespace ksl8 {

namespace {

// Adds the code that belongs to the status, so callers only give a text. The leading :: reaches
// the global function with three arguments, which this one hides.
Result codeOfWrite(const dao::CExecStatus& status, const std::string& what) {
    return ::codeOfWrite(status, codeOf(status), what);
}

} // namespace

Result CKSL8DBInterface::insertTaskInfo(const stK8DevInfoKey& key, const std::string& taskIndex,
                                        EnCollectionType collectionType, const std::vector<StTaskResource>& resources) {
    // Both insertions use this one set of parameters. If the id of this system can't be read,
    // nmsId becomes an empty string and the insertion still goes ahead.
    const refl::CGnlClass params{{"devId", key.ulDevID},
                                 {"taskIndex", taskIndex},
                                 {"indiGrpId", key.ulIndiGrpID},
                                 {"granularity", key.ulGranularity},
                                 {"tmplId", key.ulTmplID},
                                 {"nmsId", uniqueNmsId().value_or("")},
                                 {"collectionType", static_cast<int>(collectionType)},
                                 {"resources", resources}};
    dao::CSqlSession session;
    // The early returns below skip Commit, so a task isn't committed if its resources could not be
    // written.
    dao::CTransaction transaction(session);
    if (const u32 code = codeOfWrite(session.Insert("CKSL8DBInterfaceDAO::insertTaskInfo__WrapSql", params),
                                     "CKSL8DBInterface::insertTaskInfo"))
        return code;
    if (!resources.empty())
        if (const u32 code = codeOfWrite(session.Insert("CKSL8DBInterfaceDAO::insertToResourceTable__WrapSql", params),
                                         "CKSL8DBInterface::insertToResourceTable"))
            return code;
    return codeOfWrite(transaction.Commit(), "CKSL8DBInterface::insertTaskInfo");
}

Result CKSL8DBInterface::deleteFromResourceTable(u32 devId, const std::string& taskIndex,
                                                 const std::vector<std::string>& resIds) {
    // This happens when other groups still use the resources of a request. It counts as success
    // and needs no session.
    if (resIds.empty()) return rc::Ok;
    dao::CSqlSession session;
    return codeOfWrite(session.Delete("CKSL8DBInterfaceDAO::deleteFromResourceTable__WrapSql",
                                      {{"devId", devId}, {"taskIndex", taskIndex}, {"resIds", resIds}}),
                       "CKSL8DBInterface::deleteFromResourceTable");
}

Result CKSL8DBInterface::deleteTaskInfo(u32 devId, const std::string& taskIndex) {
    dao::CSqlSession session;
    return codeOfWrite(
        session.Delete("CKSL8DBInterfaceDAO::deleteTaskInfo__WrapSql", {{"devId", devId}, {"taskIndex", taskIndex}}),
        "Fail to delete Task info.");
}

bool CKSL8DBInterface::isLastTaskOnDevice(u32 devId) {
    int tasks = 0;
    // removeTask asks while its own task is still in the table, so a count of 1 means that it is
    // the last one. If the query fails, the answer is false and the device keeps its upload
    // server.
    return query("CKSL8DBInterfaceDAO::isLastTaskOnDevice__WrapSql", {{"devId", devId}},
                 [&](int count) { tasks = count; }) == rc::Ok &&
           tasks <= 1;
}

u32 CKSL8DBInterface::getUploadServers(const std::function<void(u32, std::string)>& take) {
    return query("CKSL8DBInterfaceDAO::getUploadServers__WrapSql", {},
                 [&](u32 devId, std::string address) { take(devId, std::move(address)); });
}

Result CKSL8DBInterface::setUploadServer(u32 devId, const std::string& address) {
    dao::CSqlSession session;
    return codeOfWrite(
        session.Insert("CKSL8DBInterfaceDAO::setUploadServer__WrapSql", {{"devId", devId}, {"address", address}}),
        "The upload server of a device can't be stored");
}

Result CKSL8DBInterface::removeUploadServer(u32 devId) {
    dao::CSqlSession session;
    return codeOfWrite(session.Delete("CKSL8DBInterfaceDAO::removeUploadServer__WrapSql", {{"devId", devId}}),
                       "The upload server of a device can't be deleted from the table");
}

} // namespace ksl8
