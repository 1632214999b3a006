#pragma once

#include "pm_common/command_handlers.h"
#include "zarvo_taskmgr/task.h"

// Handles the commands of the IPFPM configurator. Each gets one response.
class CIPFPMConfigTask : public ZarvoGnlTask {
public:
    using ZarvoGnlTask::ZarvoGnlTask;
    void ZarvoTaskCmdRecv(ZarvoCmdMSG*) override;
    static std::span<const CommandHandler<CIPFPMConfigTask>> commands();

private:
    // base_config.cpp, pm_enable.cpp: these change devices, and write to the operation log
    void handleIPFPMBaseConfig(const ZarvoCmdMSG&);
    void handleIPFPMPMEnable(const ZarvoCmdMSG&);

    // planning_queries.cpp
    void HandleQueryMCPLoad(const ZarvoCmdMSG&);
    void HandleQueryTLPInfo(const ZarvoCmdMSG&);
    void HandleCheckTlpIdUsed(const ZarvoCmdMSG&);

    // flow_detection.cpp
    void HandleDetectFlowInfo(const ZarvoCmdMSG&);

    void handleUpdateIPFPMColorConfig(const ZarvoCmdMSG&);
};
