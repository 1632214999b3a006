#include "adapters/y1731ext/task_table.h"

#include "bulk_engine/entry/bulk_engine.h"
#include "data_store/query.h"

namespace y1731ext {

using namespace bulk_file;

namespace {

refl::CGnlClass parametersOf(const StDeviceTask& task) {
    return {{"devId", task.key.ulDevID},
            {"mainType", task.key.nType},
            {"subType", task.key.nSubType},
            {"row", task.iDevTaskIndex},
            {"name", task.strTaskName}};
}

} // namespace

u32 CY1731ExtBulkDBInterface::load(std::vector<StDeviceTask>& tasks, ResourceUsers& users) {
    dao::CSqlSession session;
    const Answers answers{.failed = {rc::QueryFailed}};
    const u32 code = query(
        session, "CY1731ExtBulkDBInterfaceDAO::getAllY1731ExtBulkTaskInfoFromDB__WrapSql", {},
        [&](u32 devId, int mainType, int subType, int row, std::string name) {
            tasks.push_back(
                {.key = {devId, 0, mainType, subType}, .iDevTaskIndex = row, .strTaskName = std::move(name)});
        },
        answers);
    if (code != rc::Ok) return code;
    LogProcess::Info("Read " + std::to_string(tasks.size()) + " Y1731 Extension bulk task(s) from DB.");
    return query(
        session, "CY1731ExtBulkDBInterfaceDAO::getAllY1731ExtBulkTaskInfoFromDB__WrapSql_2",
        {{"procId", kBulkCollectorProcess}, {"procHandle", g_usProcHandle.load()}},
        [&](u32 devId, std::string name, u32 group, u32 period, int type, std::string resource) {
            users.add({group, period, static_cast<EnCollectionType>(type)}, devId, name, {resource});
        },
        answers);
}

u32 CY1731ExtBulkDBInterface::UpdtTaskInfoInDB(const StDeviceTask& task, std::vector<std::string>& resources) {
    // Adds the new ones first, so that none are lost if the process crashes in between.
    if (const u32 code = addResources(task, resources)) return code;
    dao::CSqlSession session;
    return codeOfWrite(session.Delete("CY1731ExtBulkDBInterfaceDAO::clearRow__WrapSql", parametersOf(task)),
                       rc::DeleteFailed,
                       "Fail to clear the row of a task. Device ID - " + std::to_string(task.key.ulDevID));
}

u32 CY1731ExtBulkDBInterface::addResources(const StDeviceTask& task, std::vector<std::string>& resources) {
    dao::CSqlSession session;
    std::vector<std::string> failed;
    const u32 code = writeAll(resources, failed, rc::InsertFailed, [&](const std::vector<std::string>& part) {
        refl::CGnlClass params = parametersOf(task);
        params.push_back({"resources", part});
        return session.Insert("CY1731ExtBulkDBInterfaceDAO::insertY1731ExtBulkTaskInfotoDB__WrapSql", params);
    });
    const std::set<std::string> refused(failed.begin(), failed.end());
    std::erase_if(resources, [&](const std::string& resource) { return refused.contains(resource); });
    return resources.empty() ? code : u32{rc::Ok};
}

u32 CY1731ExtBulkDBInterface::deleteResIDFromDBByDevID(const StDeviceTask& task,
                                                       const std::vector<std::string>& resources) {
    refl::CGnlClass params = parametersOf(task);
    params.push_back({"resources", resources});
    dao::CSqlSession session;
    return codeOfWrite(session.Delete("CY1731ExtBulkDBInterfaceDAO::deleteResIDFromDBByDevID__WrapSql", params),
                       rc::DeleteFailed, "Fail to delete ResID from DB by DevID - " + std::to_string(task.key.ulDevID));
}

u32 CY1731ExtBulkDBInterface::deleteTaskInfo(const StDeviceTask& task) {
    dao::CSqlSession session;
    return codeOfWrite(
        session.Delete("CY1731ExtBulkDBInterfaceDAO::deleteY1731ExtBulkTaskInfoFromDB__WrapSql", parametersOf(task)),
        rc::DeleteFailed, "Fail to delete y1731 Ext Bulk Task Info. Device ID - " + std::to_string(task.key.ulDevID));
}

} // namespace y1731ext
