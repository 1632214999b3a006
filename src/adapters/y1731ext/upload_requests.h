#pragma once

#include "adapters/bulk_file/device_tasks.h"
#include "pm_common/threads.h"

// In each period the devices are asked for their newest files.
namespace y1731ext {

struct StHisFileReq { // to one device
    u32 ulDevID = 0;
    std::set<bulk_file::stDevInfoKey> tasks;
    _StxFtpConfigInfo oXFtpConfig; // where the files go
    refl::CDateTime oCollectTime;  // this hour
};

namespace CY1731ExtDataCollectSender {
std::map<u32, StHisFileReq> groupTasksByDevice(const CollectTaskSet&);
u32 sendDataCollectionReq(bulk_file::CDevInfoMgmt&, const StHisFileReq&);
} // namespace CY1731ExtDataCollectSender

// A device has one request at most. While it has no room for uploads the request waits, until that of the next period
// takes its place.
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
