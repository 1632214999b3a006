#include "collect_core/library.h"
#include "collect_core/collections/follow_ups.h"
#include "collect_core/push/push_task.h"
#include "data_store/query.h"

Result InitCollectorLib(u32 /*isRemoteCollector*/, u32 /*taskMgrId*/) { return collectorLib().InitCollectorLib(); }

void finalizeCollectorLib() {
    FollowUps::fromInventory().settle();
    FollowUps::inDatabase().settle();
    PMSFinishDataAccessInfoLib();
    CPushFilesTask::finish();
    collectorLib().release();
}

Result insertCollectorInfoToDB(int procId, int procHandle, const std::string& collectorName) {
    dao::CSqlSession session;
    const dao::CExecStatus status =
        session.Insert("CCollectorLibInterfaceMgrDAO::insertCollectorInfoToDB__WrapSql",
                       {{"nProcID", procId}, {"nProcHandleID", procHandle}, {"zstrCollectorName", collectorName}});
    if (status.GetErrCode() != 0) {
        logOutcome({rc::InsertFailed, Say::Error, "Collector not registered"}, status.GetErrText(),
                   std::source_location::current());
        return rc::InsertFailed;
    }
    LogProcess::Debug(status.GetRowsDone() == 0 ? "Success : collector info already exists."
                                                : "Success : CollectorLibInterfaceMgr::insertCollectorInfoToDB Exit");
    return rc::Ok;
}

u32 Initialize(std::list<u32>&) { return rc::Ok; }
