#include "oam_resources/communicator.h"

namespace {

constexpr u16 kTaskMgr = 33;
constexpr int kThreads = 5;

ZarvoTaskMgr& taskManager() {
    ZarvoAppMgr& process = *ZarvoAppMgr::Instance();
    if (!process.FindTaskMgrByID(kTaskMgr)) // if two threads do this at the same time, only one manager is kept
        process.TMInsertTaskMgr(std::make_unique<ZarvoTaskMgr>(kTaskMgr, kThreads));
    return *process.FindTaskMgrByID(kTaskMgr);
}

} // namespace

bool OAMProxyCommunicator::sendSyncMsg(CmdMSG request, std::unique_ptr<CmdMSG>& reply, std::chrono::seconds timeout) {
    ZarvoTaskMgr& manager = taskManager();
    ZarvoTask task(&manager, "CommonZarvoTask");
    request.header.srcCmdHandle = manager.AllocReqID(&task);
    request.header.srcTaskMgrId = kTaskMgr;
    return task.ZarvoCmdSynSendCB(std::move(request), reply, timeout) != 0;
}
