#pragma once

#include "adapters/ksl8/history_files.h"
#include "adapters/ksl8/northbound_writer.h"
#include "adapters/ksl8/old_uploads.h"
#include "adapters/ksl8/task_adapter.h"

namespace ksl8 {

// The engine's calls for K8 devices. These measure and upload on their own.
class CKSL8AdapterInterface : public CDeviceAdaptorInterface {
public:
    explicit CKSL8AdapterInterface(CKSL8DevInfoMgmt&);

    // When devices are due, they get changes of the upload server and of names, including those made while no collector
    // was running.
    u32 getPerfData(const CollectTaskSet&, CDataReportListener&) override;
    u32 ApplyConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 DeleteConfigOnDevice(const CollectTaskSet&, CollectionErrorSet&) override;
    u32 ModifyConfigOnDevice(const CollectTaskPtr&, EnTaskChange, const TaskChangeArgument&) override;
    CollectTaskSet findLostTasks(const CollectTaskSet&) override;
    u32 updateCollectionStatus(bool active, const CollectTaskSet&, CollectionErrorSet&) override;

private:
    void compareNames(const CollectTaskSet&); // repeated until they are all known and set

    CKSL8DevInfoMgmt& m_tasks;
    std::mutex m_namesLock;
    std::set<_StCollectTaskDetails> m_named; // tasks whose names were compared
    OldUploads m_oldUploads;
    CKSLGetHisFile m_historyFiles; // these two are not used yet
    KSLFileWriter m_northboundFiles;
};

namespace CKSL8DevTaskAdaptorFactory {
std::unique_ptr<CKSL8RouterDeviceNormalTaskAdapter> getDeviceTaskAdaptor(CKSL8DevInfoMgmt&, const stCollectionTask&);
}

} // namespace ksl8
