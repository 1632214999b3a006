/*
 * Keeps a list of requests for each pair of device and request class, and takes them off one at a
 * time. addMsgToQueue appends a request and hands the device to the workers; processMsg removes
 * the front request and hands the device over again while others are left. isQueued, guarded by
 * m_lock, prevents a second entry for the same list.
 */
#include "adapters/bulk_file/period_requests.h"

#include "pm_common/clock.h"
#include "tracelog/tracelog.h"

namespace bulk_file {

void CAsyncRequestProcessor::addMsgToQueue(stCollectRequest request) {
    if (request.lstCollectTask.empty()) return LogProcess::Warn("pRequest->lstCollectTask is empty.");
    // Read before the request is moved into the list.
    const u32 devId = request.lstCollectTask.front()->ulDevID;
    const bool isFirst = request.isFirst;
    const std::lock_guard lock(m_lock);
    auto& device = m_devices[{devId, request.requestClass}];
    if (!device) device = std::make_shared<StBulkDeviceReq>(StBulkDeviceReq{.devId = devId});
    device->requests.push_back(std::move(request));
    // Otherwise the device is handed over later, and isFirst has no effect.
    if (!device->isQueued && !device->isWaiting) enqueue(device, isFirst);
}

void CAsyncRequestProcessor::addWaitingDeviceReqToQueue(const std::shared_ptr<StBulkDeviceReq>& device) {
    const std::lock_guard lock(m_lock);
    if (device->isQueued || !device->isWaiting) return;
    if (device->requests.empty()) return LogProcess::Warn("pDevReq is empty");
    device->isWaiting = false;
    enqueue(device, false);
}

// The caller holds m_lock and has made sure that the list isn't empty, because front() needs an
// element.
void CAsyncRequestProcessor::enqueue(const std::shared_ptr<StBulkDeviceReq>& device, bool isFirst) {
    device->isQueued = true;
    RequestWorkers::addMsgToQueue(device, device->requests.front().queue, isFirst);
}

void CAsyncRequestProcessor::processMsg(std::shared_ptr<StBulkDeviceReq>& device) {
    const refl::CDateTime now = CollectClock::instance().now();
    const std::lock_guard lock(m_lock);
    if (const refl::CDateTime deadline = device->requests.front().deadline; deadline < now) {
        constexpr const char* format = "%d/%m/%Y %H:%M:%S";
        LogProcess::Info("Deleting Request from Pending Queue  = " + std::to_string(device->devId) +
                         " coll time: " + deadline.AsString(format) + ", curr time: " + now.AsString(format));
    }
    device->requests.pop_front();
    if (device->requests.empty())
        device->isQueued = false;
    else
        enqueue(device, false);
}

} // namespace bulk_file
