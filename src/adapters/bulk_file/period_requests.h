#pragma once

#include "adapter_registry/adapter_interface.h"
#include "pm_common/threads.h"
#include "typereflect/DateTime.h"

// Requests for the files of a period. Devices upload these by themselves, so a request ends here; the log names those
// that waited too long.
namespace bulk_file {

struct stCollectRequest {
    std::vector<CollectTaskPtr> lstCollectTask; // of one device
    int requestClass = 0;                       // a device's requests of one class follow each other
    std::size_t queue = 0;                      // lower ones are served first
    bool isFirst = false;                       // in front of all that wait there
    refl::CDateTime deadline;
};

struct StBulkDeviceReq { // a device's requests of one class
    u32 devId = 0;
    std::deque<stCollectRequest> requests;
    bool isQueued = false;  // or being served
    bool isWaiting = false; // for addWaitingDeviceReqToQueue
};

class ZARVO_API CAsyncRequestProcessor : private RequestWorkers<std::shared_ptr<StBulkDeviceReq>, 3> {
public:
    ~CAsyncRequestProcessor() override { stop(); }
    using LF_ThreadPool::activate;

    void addMsgToQueue(stCollectRequest);
    // Idle: no request waits for a session of CBulkFileReqCount.
    void addWaitingDeviceReqToQueue(const std::shared_ptr<StBulkDeviceReq>&);

private:
    void processMsg(std::shared_ptr<StBulkDeviceReq>&) override;
    void enqueue(const std::shared_ptr<StBulkDeviceReq>&, bool isFirst);

    std::mutex m_lock; // of all devices' requests
    std::map<std::pair<u32, int>, std::shared_ptr<StBulkDeviceReq>> m_devices;
};

} // namespace bulk_file
