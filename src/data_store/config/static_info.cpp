#include "data_store/config/static_info.h"
#include "data_store/query.h"
#include "frame_support/Names.h"
#include "pm_common/messages.h"
#include "pm_common/settings.h"
#include "zarvo_sdk/server_paths.h"

namespace CDBStaticInfoInterfaceMgr {

void initstaticDBMngr() {
    std::string root;
    if (ns_zarvosdk_wrap::GrxGetServerPath(root, "", "rtsp/QZWPMS") != 1)
        LogProcess::Warn("Failed to load the Config file for Data Access Lib");
    // The library's own file takes precedence over the general one.
    if (!CResourceFileManager::getInstance()->addResourceFile(ZarvoGetConfFullPath("zarvo.cfg")))
        LogProcess::Warn("Error Zarvo config file loading");
    const std::string own = root + "etc/oss_cfg/pms/qzw/revadi/conf/pm_data_store.cfg";
    if (!CResourceFileManager::getInstance()->addResourceFile(own))
        LogProcess::Warn("Load error PMS Data Access configuration file failed.Path : " + own);
}

Result ExecuteUpdateIndex(dao::CSqlSession& session) {
    LogProcess::Info("UPDATE_INDEX:CDBStaticInfoInterfaceMgr::ExecuteUpdateIndex");
    u32 result = rc::Ok;
    for (const char* table :
         {"PMS_MONITOR_INSTANCE", "PMS_COLLECTION", "PMS_INSTANCE_COLLECTION", "PMS_INSTANCE_MEMBER", "PMS_RESOURCE",
          "PMS_RESOURCE_MEMBER", "PMS_TEMPLATE_INDICATOR", "TDT_RES_TYPE_MEMBER"}) {
        const auto status = session.ExecAnySql_Impl("CDBStaticInfoInterfaceMgrDAO::ExecuteUpdateIndex__JoinSql",
                                                    {dao::CParam(FrameUtil::CombineDbNameObject("PMSDB", table))});
        if (status.GetErrCode() == 0) continue;
        LogProcess::Warn(std::string("The indexes could not be rebuilt: ") + table + ": " + status.GetErrText());
        result = rc::IndexFailed;
    }
    return result;
}

u32 getTableIndexes(const std::string& table, const std::string& database, dao::CSqlSession& session,
                    std::list<std::string>& indexes) {
    if (table.empty()) {
        LogProcess::Warn("Table name is invalid!!");
        return rc::Failed;
    }
    return query(session, "CDBStaticInfoInterfaceMgrDAO::getTableIndexes__ExecSql__branch_0",
                 {{"zstrDatabase", database}, {"zstrTableName", table}},
                 [&](std::string name) {
                     if (name != table) indexes.push_back(std::move(name));
                 },
                 {.empty = {rc::Ok, Say::Info, "Couldnot find any index!"}});
}

Result ExecuteUpdateStatistic(const std::string& table, dao::CSqlSession& session, const std::string& database,
                              const std::string&) {
    // Updating the statistics of a table includes those of its indexes.
    const auto status =
        session.ExecAnySql_Impl("CDBStaticInfoInterfaceMgrDAO::ExecuteUpdateStatistic__ExecSql",
                                {{"strCompleteTable", FrameUtil::CombineDbNameObject(database, table)}});
    if (status.GetErrCode() != 0)
        LogProcess::Warn("Update statistics failed for the index!!" + table + ": " + status.GetErrText());
    return rc::Ok;
}

void sendASyncMsgToCollector(const char* data, u16 command, u16 procId, long length) {
    constexpr u16 PM_SERVER = 3010; // collectors accept these commands from it
    const std::string what = "Send Asynchronous request message for (Command=" + std::to_string(command) +
                             ") to the collector deamon(ProcID=" + std::to_string(procId) + ")";
    if (!data) return LogProcess::Warn(what + ", but param pBuf do not enable to be NULL.");
    CmdMSG message(command, {procId, 0}, length > 0 ? std::string(data, std::size_t(length)) : std::string());
    message.header.srcProcId = PM_SERVER;
    message.header.dstTaskMgrId = 111;
    const bool sent = CPMSCommunicator::getInstance()->sendAsyncMsg(std::move(message));
    LogProcess::Warn(what + (sent ? "." : ": the collector is not running."));
}

} // namespace CDBStaticInfoInterfaceMgr
