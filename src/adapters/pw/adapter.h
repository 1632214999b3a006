#pragma once

#include "adapters/pw/device_tasks.h"
#include "adapters/pw/meg_names.h"
#include "common/constants.h"

#include <atomic>

namespace pw {

// Deletes files that were fetched more than 3 hours ago. This happens in the first call of each hour, except for the
// first hour.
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
    CollectTaskSet findLostTasks(const CollectTaskSet&) override; // those that the device could not be informed of

    // dispatch.cpp: requests the history files of devices, without waiting for them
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

// Returns "1.3.….2.97.98" for "/MEGID=ab/INDEX=3"; empty: there is no MEG in it.
std::string getCompleteOID(const std::string& column, const std::string& megText);

// Creates the folder for a new cycle below "Y1731"; empty: this failed.
std::string getAndCreateDirectory();

} // namespace pw
