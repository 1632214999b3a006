#pragma once

#include "adapters/pw/device_tasks.h"
#include "adapters/pw/meg_names.h"
#include "common/constants.h"

#include <atomic>

namespace pw {

// Deletes what was fetched more than 3 hours ago, at the first call of each hour but the first one.
class OldCycles {
public:
    void delOldY1731Directory();

private:
    refl::CDateTime m_next = MAX_VARDBDATE;
};

class CPWDataCollectionAdapter : public CDeviceAdaptorInterface {
public:
    explicit CPWDataCollectionAdapter(CPWDevInfoMgmt& tasks) : m_tasks(tasks) {}

    // configuration.cpp: collections on devices
    u32 ApplyConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 DeleteConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 updateCollectionStatus(bool active, const CollectTaskSet&, CollectionErrorSet&) override;
    u32 DeleteForExport(const CollectTaskSet&, CollectionErrorSet&) override;
    CollectTaskSet findLostTasks(const CollectTaskSet&) override; // those that it could not be told of

    // dispatch.cpp: asks for the history files of devices, and does not wait for them
    u32 getPerfData(const CollectTaskSet&, CDataReportListener&) override;

private:
    u32 setTaskStatusOnDevice(const stCollectionTask&, bool active);
    u32 enableCollectionOnDevice(const _stPMCollectionResource&, const DevicePtr&, bool active);

    bool bNeed2handleAutoDiscovery();

    CPWDevInfoMgmt& m_tasks;
    MegNames m_megNames;
    OldCycles m_oldCycles;
    std::atomic<unsigned> m_cycles = 0;
};

// "1.3.….2.97.98" for "/MEGID=ab/INDEX=3"; empty: no MEG is named.
std::string getCompleteOID(const std::string& column, const std::string& megText);

// The folder of the cycle that begins, below "Y1731"; empty: it can't be made.
std::string getAndCreateDirectory();

} // namespace pw
