#pragma once

#include "ipfpm_config/devices/device_info.h"
#include "pm_common/threads.h"

// The items of one command, each on a thread of its own as far as there are any: open(), wait(), and the results are
// there. What fails is the result of its item alone. When the process ends, items that have not begun have none.

class CIPFPMBaseConfProcessor : public ItemPool<stIPFPMBaseConfItem> {
public:
    explicit CIPFPMBaseConfProcessor(int scene) : m_scene(scene) {}
    ~CIPFPMBaseConfProcessor() override { wait(); }
    const std::vector<stIPFPMConfResult>& results() const { return m_results; } // as they came

private:
    void process(stIPFPMBaseConfItem&) override;
    void failed(stIPFPMBaseConfItem&) override;
    void store(stIPFPMConfResult);

    const int m_scene;
    CommandDevices m_devices;
    std::mutex m_lock;
    std::vector<stIPFPMConfResult> m_results;
};

class CPMEnableProcessor : public ItemPool<stPMEnableItem> {
public:
    explicit CPMEnableProcessor(int scene) : m_scene(scene) {}
    ~CPMEnableProcessor() override { wait(); }
    const PMEnableResults& results() const { return m_results; } // of equal sequence numbers the first one

private:
    void process(stPMEnableItem&) override;
    void failed(stPMEnableItem&) override;
    void store(const stPMEnableItem&, u32 code);

    const int m_scene;
    CommandDevices m_devices;
    std::mutex m_lock;
    PMEnableResults m_results;
};
