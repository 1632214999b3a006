#pragma once

#include "ipfpm_config/devices/device_info.h"
#include "pm_common/threads.h"

// Passes over the interfaces of one flow detection and direction. After a pass the item has the interfaces that took
// it.
class CIPFPMDetectProcessor : public ItemPool<stDetectFlowItem> {
public:
    explicit CIPFPMDetectProcessor(int threads) : m_threads(threads) {}
    ~CIPFPMDetectProcessor() override { wait(); }

    u32 SetDetectConfigOnDev(stDetectFlowItem&);  // 0; 0x4007005A when no interface took it
    u32 QueryFlowDetectResult(stDetectFlowItem&); // 0: the first result; 0x4007005C when none came within 10 seconds

private:
    std::vector<stDetectFlowItem> pass(const stDetectFlowItem&); // the items of the interfaces that went well
    void process(stDetectFlowItem&) override;
    bool isLeftOut(const stDetectFlowItem& item) const override { // what has begun on a device is ended in any case
        return ZarvoIsExit() && item.iOperation != kDelete;
    }

    const int m_threads;
    CommandDevices m_devices; // from the first pass: the last one must not fail for want of them
    std::mutex m_lock;
    std::vector<stDetectFlowItem> m_results;
};
