#pragma once

#include "ipfpm_config/devices/device_info.h"
#include "pm_common/threads.h"

// Process the items of a command in parallel. Call open() and wait(); then the results are complete. A failure only
// affects its item. If the process is stopped, items that have not started have no result.

class CIPFPMBaseConfProcessor : public ItemPool<stIPFPMBaseConfItem> {
public:
    explicit CIPFPMBaseConfProcessor(int scene) : m_scene(scene) {}
    ~CIPFPMBaseConfProcessor() override { wait(); }
    const std::vector<stIPFPMConfResult>& results() const { return m_results; } // in order of completion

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
    // If sequence numbers are repeated, only the first result is kept.
    const PMEnableResults& results() const { return m_results; }

private:
    void process(stPMEnableItem&) override;
    void failed(stPMEnableItem&) override;
    void store(const stPMEnableItem&, u32 code);

    const int m_scene;
    CommandDevices m_devices;
    std::mutex m_lock;
    PMEnableResults m_results;
};
