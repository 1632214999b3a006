#pragma once

#include "adapter_registry/adapter_interface.h"
#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

// Requests for the files of a period. Devices upload these on their own, so requests end here. The log lists those that
// waited too long.
namespace bulk_file {

struct stCollectRequest {
    std::vector<CollectTaskPtr> lstCollectTask; // of one device
    int requestClass = 0;                       // requests of the same class for a device are handled one after another
    std::size_t queue = 0;                      // lower ones are served first
    bool isFirst = false;                       // before all others in that queue
    refl::CDateTime deadline;
};

struct StBulkDeviceReq { // a device's requests of one class
    u32 devId = 0;
    std::deque<stCollectRequest> requests;
    bool isQueued = false;  // or in progress
    bool isWaiting = false; // for addWaitingDeviceReqToQueue
};

class ZARVO_API CAsyncRequestProcessor : private RequestWorkers<std::shared_ptr<StBulkDeviceReq>, 3> {
public:
    ~CAsyncRequestProcessor() override { stop(); }
    using LF_ThreadPool::activate;

    void addMsgToQueue(stCollectRequest);
    // Not used yet: no request waits for a session of CBulkFileReqCount.
    void addWaitingDeviceReqToQueue(const std::shared_ptr<StBulkDeviceReq>&);

private:
    void processMsg(std::shared_ptr<StBulkDeviceReq>&) override;
    void enqueue(const std::shared_ptr<StBulkDeviceReq>&, bool isFirst);

    std::mutex m_lock; // of all devices' requests
    std::map<std::pair<u32, int>, std::shared_ptr<StBulkDeviceReq>> m_devices;
};

} // namespace bulk_file
