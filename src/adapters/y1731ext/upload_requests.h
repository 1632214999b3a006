#pragma once

#include "adapters/bulk_file/device_tasks.h"
#include "pm_common/threads.h"

// In each period, requests the latest files from the devices.
namespace y1731ext {

struct StHisFileReq { // a request to a device
    u32 ulDevID = 0;
    std::set<bulk_file::stDevInfoKey> tasks;
    _StxFtpConfigInfo oXFtpConfig; // the destination of the files
    refl::CDateTime oCollectTime;  // the current hour
};

namespace CY1731ExtDataCollectSender {
std::map<u32, StHisFileReq> groupTasksByDevice(const CollectTaskSet&);
u32 sendDataCollectionReq(bulk_file::CDevInfoMgmt&, const StHisFileReq&);
} // namespace CY1731ExtDataCollectSender

// Each device has at most one request. If the device can't accept it because of other uploads, the request waits until
// the one for the next period replaces it.
class CY1731ExtHisFileReqProcessor : private RequestWorkers<u32> { // by device
public:
    explicit CY1731ExtHisFileReqProcessor(bulk_file::CDevInfoMgmt&, int pauseSeconds = 30);
    ~CY1731ExtHisFileReqProcessor() override;
    using LF_ThreadPool::activate;

    void addMsgToQueue(StHisFileReq);

private:
    void processMsg(u32& devId) override;
    void tryAgain();

    bulk_file::CDevInfoMgmt& m_tasks;
    std::mutex m_lock;
    std::map<u32, StHisFileReq> m_requests;
    std::set<u32> m_refused; // not in the queue
    CTimerHandlerTask::Registration m_timer;
};

} // namespace y1731ext
