#pragma once

#include "snmp_collector/collect_task.h"
#include "zarvo_taskmgr/task.h"

#include <map>

struct StMendRecord { // a period that is still missing
    u32 uDevID = 0;
    std::string strResID;
    refl::CDateTime varCollectTime;
};

// Static task 2: queries a resource again after a short time, and deletes missing periods. It waits for commands, which
// the collector itself does not send.
class CSnmpStaticMendTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdResp(ZarvoErrorCode, ZarvoCmdMSG*) override;
    void ZarvoTaskTimeInterval(long timerId) override;

private:
    void insertReQueryRes(std::shared_ptr<StCollectRes>);       // after a tenth of its period
    std::map<long, std::shared_ptr<StCollectRes>> m_mapReQuery; // by timer
};
