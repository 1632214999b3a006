#include "adapters/ksl8/adapter_interface.h"

#include "adapter_registry/adapter_services.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"

namespace ksl8 {

std::unique_ptr<CKSL8RouterDeviceNormalTaskAdapter>
CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(CKSL8DevInfoMgmt& tasks, const stCollectionTask&) {
    return std::make_unique<CKSL8RouterDeviceNormalTaskAdapter>(tasks);
}

u32 CKSL8AdapterInterface::ApplyConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    if (tasks.empty()) return failure(rc::Failed, "Input parameter setColTask is Empty");
    CollectionErrorSet refused;
    CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(m_tasks, **tasks.begin())->handleAddMOsRequest(tasks, refused);
    CPMSLogger::writeLog({EnLogLevel::Info}, "ApplyConfigOnDevice, setColTask.size():%zu, setErrTasks.size():%zu",
                         tasks.size(), refused.size());
    const bool isDone = refused.empty();
    errors.merge(refused);
    return isDone ? rc::Ok : rc::Failed;
}

u32 CKSL8AdapterInterface::DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    CollectTaskSet online;
    CDeviceAdapterProvidedUtil::checkDeviceStatusOfCollection(tasks, errors, online);
    if (online.empty()) return rc::Ok;
    const u32 code =
        CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(m_tasks, **online.begin())->handleDelMOsRequest(online, false);
    CPMSLogger::writeLog({EnLogLevel::Info},
                         "DeleteConfigOnDevice, setColTask.size():%zu, setErrTasks.size():%zu, "
                         "ErrorCode:%u",
                         tasks.size(), errors.size(), code);
    return code;
}

u32 CKSL8AdapterInterface::ModifyConfigOnDevice(const CollectTaskPtr& task, EnTaskChange change,
                                                const TaskChangeArgument& argument) {
    if (!task) return failure(rc::MissingRecord, "StCollectTask pointer is NULL");
    u32 code = rc::Failed;
    if (const auto* settings = std::get_if<const _StxFtpConfigInfo*>(&argument);
        settings && change == EnTaskChange::Ftp)
        code = CKSL8RouterDeviceNormalTaskAdapter(m_tasks).setFtpParameters(*task, **settings);
    CPMSLogger::writeLog({EnLogLevel::Info}, "ModifyConfigOnDevice, OperType:%u, DevID:%u, IndiGrpID:%u, ErrorCode:%u",
                         static_cast<u32>(change), task->ulDevID, task->ulIndiGroupID, code);
    return code;
}

u32 CKSL8AdapterInterface::updateCollectionStatus(bool active, const CollectTaskSet& tasks,
                                                  CollectionErrorSet& errors) {
    if (tasks.empty()) return failure(rc::Failed, "Input parameter setColTask is Empty");
    const auto adapter = CKSL8DevTaskAdaptorFactory::getDeviceTaskAdaptor(m_tasks, **tasks.begin());
    return active ? adapter->handleAddMOsRequest(tasks, errors) : u32{adapter->handleDelMOsRequest(tasks, true)};
}

} // namespace ksl8
