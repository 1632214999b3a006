#pragma once

#include "ipfpm_config/devices/device_info.h"
#include "pm_common/threads.h"

// Processes the interfaces of a flow detection for one direction, in several passes. After each pass, the item contains
// the interfaces that succeeded.
class CIPFPMDetectProcessor : public ItemPool<stDetectFlowItem> {
public:
    explicit CIPFPMDetectProcessor(int threads) : m_threads(threads) {}
    ~CIPFPMDetectProcessor() override { wait(); }

    u32 SetDetectConfigOnDev(stDetectFlowItem&); // 0; rc::NoInterfaceLeft if no interface accepted it
    // 0: there is a result; rc::FlowTimeout if there was none within 10 seconds.
    u32 QueryFlowDetectResult(stDetectFlowItem&);

private:
    std::vector<stDetectFlowItem> pass(const stDetectFlowItem&); // the items of the interfaces that succeeded
    void process(stDetectFlowItem&) override;
    bool isLeftOut(const stDetectFlowItem& item) const override { // what was started on a device must always be stopped
        return ZarvoIsExit() && item.iOperation != kDelete;
    }

    const int m_threads;
    CommandDevices m_devices; // loaded in the first pass, in case the database fails before the last one
    std::mutex m_lock;
    std::vector<stDetectFlowItem> m_results;
};
