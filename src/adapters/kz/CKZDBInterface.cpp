/*
 * Reads and deletes the database records of statistics files that are still to be fetched, and
 * removes them along with their device task. Each method runs a named statement, and those that
 * look for particular files share one set of parameters.
 */
#include "adapters/kz/CKZDBInterface.h"

#include "data_store/query.h"

namespace kz {

namespace {

// Limits how many files one call of getPendingFileInfo returns.
constexpr std::size_t kMostPending = 9;

// The collection time is not passed, so it plays no part in finding a record.
refl::CGnlClass parametersOf(const stKZColReqKey& file) {
    return {{"devId", file.ulDevID},
            {"group", file.ulIndiGrpID},
            {"period", file.ulPeriod},
            {"row", file.ulFileIndx},
            {"file", file.strDestFileName}};
}

} // namespace

u32 CKZDBInterface::deleteTaskInfo(const bulk_file::StDeviceTask& task) {
    const u32 code = BulkTaskTable::deleteTaskInfo(task);
    // The file name stays empty here, which stands for all files of the task. They are deleted
    // even if deleting the task failed, but the task's error is the one returned first.
    const u32 files = deleteFileInfoFromDB({{.ulPeriod = task.key.ulGranularity,
                                             .ulIndiGrpID = static_cast<u32>(task.iIndicatorGrpId),
                                             .ulDevID = task.key.ulDevID}});
    return code != rc::Ok ? code : files;
}

std::vector<stKZColReqKey> CKZDBInterface::getPendingFileInfo() {
    std::vector<stKZColReqKey> files, givenUp;
    // The order of the query decides which files are kept: of 12 rows, the first 9 are returned
    // and the last 3 are deleted.
    query("CKZDBInterfaceDAO::getPendingFileInfo__JoinSql", {},
          [&](u32 row, u32 period, u32 group, u32 devId, refl::CDateTime time, std::string file) {
              (files.size() < kMostPending ? files : givenUp)
                  .push_back({row, period, group, devId, time, std::move(file)});
          },
          {.failed = {rc::QueryFailed, Say::Error, "Failed to getPendingFileInfo"}});
    deleteFileInfoFromDB(givenUp);
    return files;
}

bool CKZDBInterface::isFileInfoPresentInDB(const stKZColReqKey& file) {
    bool isPresent = false;
    query("CKZDBInterfaceDAO::isFileInfoPresentInDB__WrapSql", parametersOf(file), [&](int) { isPresent = true; });
    return isPresent;
}

u32 CKZDBInterface::deleteFileInfoFromDB(const std::vector<stKZColReqKey>& files) {
    dao::CSqlSession session;
    // The first failure ends the loop, so the files after it are not attempted.
    for (const stKZColReqKey& file : files)
        if (const u32 code = codeOfWrite(
                session.Delete("CKZDBInterfaceDAO::deleteFileInfoFromDB__WrapSql", parametersOf(file)), rc::QueryFailed,
                "Fail to delete file info from DB. DevID - " + std::to_string(file.ulDevID) + ", FileName - " +
                    file.strDestFileName + ", period - " + std::to_string(file.ulPeriod)))
            return code;
    return rc::Ok;
}

u32 CKZDBInterface::deleteAllFileInfo() {
    dao::CSqlSession session;
    return codeOfWrite(session.Delete("CKZDBInterfaceDAO::deleteAllFileInfo__WrapSql", {}), rc::StatementFailed,
                       "Fail to delete all file info.");
}

u32 CKZDBInterface::updateFileCollectionTime(u32 devId, refl::CDateTime time) {
    dao::CSqlSession session;
    // Only the device and the time are passed, so this can't be limited to a single file.
    return codeOfWrite(
        session.Update("CKZDBInterfaceDAO::updateFileCollectionTime__WrapSql", {{"devId", devId}, {"time", time}}),
        rc::NoRows,
        "Fail to update file collection time. DevID - " + std::to_string(devId) + ", new Collection time - " +
            time.AsString("%d/%m/%Y %H:%M:%S"));
}

} // namespace kz
