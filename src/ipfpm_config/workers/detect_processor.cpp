/*
 * Starts, ends and queries a flow detection on many interfaces at once. pass() splits the item
 * into one item per interface, lets the pool run process() on them and returns those that
 * succeeded. SetDetectConfigOnDev() makes one pass and keeps these interfaces, while
 * QueryFlowDetectResult() repeats passes until one interface has a result or the time is over.
 */
#include "ipfpm_config/workers/detect_processor.h"

#include "common/result_codes.h"
#include "ipfpm_config/mib/detect_operator.h"
#include "pm_common/failure.h"

using namespace std::chrono;
using std::to_string;

namespace {

// Even if a device reports a failure or responds too late, it may have started the detection. The time-out is short, so
// that a silent device doesn't delay the others again.
void undo(stIPFPMDevInfo device, stDetectFlowItem item) {
    device.hasShortTimeout = true;
    item.iOperation = kDelete;
    // The code is ignored: process() has already logged the failure that led here, and the
    // interface is left out anyway.
    CIPFPMDetectMibOperator::getInstance().SetDetectConfMib(device, item);
}

} // namespace

void CIPFPMDetectProcessor::process(stDetectFlowItem& item) {
    // Needs at least one interface; pass() puts exactly one into each item.
    const std::string neId = to_string(item.lstIFInfo.front().neID);
    stIPFPMDevInfo device;
    if (const u32 code = m_devices.get(item.lstIFInfo.front().neID, device)) {
        LogProcess::Error(code, "GetDeviceInfo failed.DevID:" + neId);
        return;
    }
    device.silences = nullptr; // a detection that was started must always be ended
    if (const u32 code = CIPFPMDetectMibOperator::getInstance().SetDetectConfMib(device, item)) {
        LogProcess::Error(code, "[DetectConfMib]Set/Query MIB failed,DevID:" + neId);
        if (item.iOperation == kCreate) undo(std::move(device), std::move(item));
        return;
    }
    // The call can succeed while the item carries an error code. Such an item is left out without
    // an undo, so a query pass with only such items comes back empty and is repeated.
    if (item.iErrorCode != rc::Ok) return;
    const std::lock_guard lock(m_lock);
    m_results.push_back(std::move(item));
}

std::vector<stDetectFlowItem> CIPFPMDetectProcessor::pass(const stDetectFlowItem& item) {
    std::vector<stDetectFlowItem> items;
    // Only these fields are copied, so an error code or a GTP ID from an earlier pass can't leak
    // into the next one.
    for (const stDetectIFInfo& interface : item.lstIFInfo)
        items.push_back({.iOperation = item.iOperation,
                         .iTimeRange = item.iTimeRange,
                         .lstIFInfo = {interface},
                         .oFlowInfo = item.oFlowInfo});
    open(std::move(items), m_threads);
    wait();
    // No lock is needed after wait(). The exchange also empties the member, so that the next pass
    // starts without old results.
    return std::exchange(m_results, {});
}

u32 CIPFPMDetectProcessor::SetDetectConfigOnDev(stDetectFlowItem& item) {
    auto results = pass(item);
    // Returns before the item is changed, so it still lists all its interfaces if none succeeded.
    if (results.empty()) return rc::NoInterfaceLeft;
    item.lstIFInfo.clear();
    for (stDetectFlowItem& result : results) item.lstIFInfo.push_back(std::move(result.lstIFInfo.front()));
    return rc::Ok;
}

u32 CIPFPMDetectProcessor::QueryFlowDetectResult(stDetectFlowItem& item) {
    constexpr seconds window{10}, pause{2};
    const std::string direction = getDirectionText(item);
    LogProcess::Warn(direction + "Query the result of flowInstance ID:" + to_string(item.oFlowInfo.iFlowInstID));
    // The first pass starts at once. The limit is checked after each pause, before a new pass: if
    // passes take almost no time, they start after about 0, 2, 4, 6 and 8 seconds. A pass that has
    // begun is not cut short, so the method can take longer than the window.
    const auto end = steady_clock::now() + window;
    auto results = pass(item);
    while (results.empty()) {
        sleepUnlessStopping(pause);
        if (ZarvoIsExit() || steady_clock::now() > end)
            return failure(rc::FlowTimeout, direction + "Query flow action end timeout fail.");
        results = pass(item);
    }
    const stDetectFlowItem& first = results.front();
    // Replaces the flow information of the item by that of the interface that finished first;
    // other results of the pass are ignored. Direction 1 is forward, and any other value counts as
    // backward.
    stDetectFlowInfo& flow = item.oFlowInfo = first.oFlowInfo;
    const bool isForward = flow.iDirection == 1;
    (isForward ? flow.strForwardGtpID : flow.strBackwardGtpID) = first.strGtpTeId;
    (isForward ? flow.lstForwardIF : flow.lstBackwardIF).push_back(first.lstIFInfo.front());
    LogProcess::Info(direction + (isForward ? "ForwardGTPID:" : "BackwardGTPID:") + first.strGtpTeId);
    return rc::Ok;
}
