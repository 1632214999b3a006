#pragma once

#include "adapter_registry/adapter_interface.h"
#include "common/nbi_records.h"
#include "pm_common/threads.h"

namespace bulk_file {

struct stParseInfo { // a file that a device has uploaded
    std::string strTrapInfo;
    std::vector<CollectTaskPtr> lstCollectTask;
};

// Logs uploaded files. They are kept for external systems.
class ZARVO_API CDeviceResponseProcessor : private RequestWorkers<stParseInfo, 3> {
public:
    ~CDeviceResponseProcessor() override { stop(); }
    using LF_ThreadPool::activate;

    using RequestWorkers::addMsgToQueue;
    void addMsgToQueueDlm(stParseInfo, EnNBFileType);
    void removeFromParsingQueue(EnNBFileType); // also removes everything that waits in its queue. Not used yet

private:
    void processMsg(stParseInfo&) override;
};

} // namespace bulk_file
