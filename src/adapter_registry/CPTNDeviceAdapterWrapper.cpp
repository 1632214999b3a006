#include "adapter_registry/CPTNDeviceAdapterWrapper.h"

#include "adapter_registry/CAdapterFactory.h"
#include "adapter_registry/adapter_services.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"

#include <dlfcn.h>

namespace {

void* getAdapterInterface_ptn(ADAPTER_INTER_FACE_TYPE, void*) {
    return static_cast<CDeviceAdaptorInterface*>(CPTNDeviceAdapterWrapper::getInstance());
}

template <class Function> void bind(void* library, const char* name, std::atomic<Function*>& function) {
    if (void* found = ::dlsym(library, name))
        function = reinterpret_cast<Function*>(found);
    else
        LogProcess::Warn(std::string("Failed to get the initialize entry point:") + name);
}

#define DEVICE_ADAPTOR "DEVICE_ADAPTOR Name:CPTNDeviceAdapterWrapper::"

u32 logged(const char* operation, u32 code, const CollectionErrorSet& errors) {
    CPMSLogger::writeLog({EnLogLevel::Debug}, DEVICE_ADAPTOR "%s, lstErrTask.size():%zu, ErrorCode:%u ", operation,
                         errors.size(), code);
    return code;
}

} // namespace

CPTNDeviceAdapterWrapper* CPTNDeviceAdapterWrapper::getInstance() {
    static CPTNDeviceAdapterWrapper instance;
    return &instance;
}

u32 CPTNDeviceAdapterWrapper::initializeDll(const StAdapaterInfo* adapter, EnCollectorType type, void* library) {
    if (!adapter) {
        LogProcess::Warn("Get CAdapterFactory instance failed.");
        return rc::Failed;
    }
    bind(library, "ApplyConfigOnDevice", m_apply);
    bind(library, "DeleteConfigOnDevice", m_delete);
    bind(library, "ModifyConfigOnDevice", m_modify);
    bind(library, "updateCollectionStatus", m_updateStatus);
    bind(library, "getPerfData", m_getPerfData);
    for (const auto kind : {ADAPTER_INTER_FACE_TYPE::Config, ADAPTER_INTER_FACE_TYPE::Data})
        CAdapterFactory::getInstance()->registerAdapterInterface({adapter->DevTypeID, kind, type},
                                                                 getAdapterInterface_ptn);
    LogProcess::Debug("CPTNDeviceAdapterWrapper initializing success..");
    return rc::Ok;
}

u32 CPTNDeviceAdapterWrapper::getPerfData(const CollectTaskSet& tasks, CDataReportListener&) {
    const auto function = m_getPerfData.load();
    return function ? function(tasks) : u32(rc::Failed);
}

u32 CPTNDeviceAdapterWrapper::ApplyConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    CPMSLogger::writeLog({EnLogLevel::Debug}, DEVICE_ADAPTOR "ApplyConfigOnDevice, lstColTask.size():%zu ",
                         tasks.size());
    const auto function = m_apply.load();
    return logged("ApplyConfigOnDevice", function ? function(tasks, errors) : u32(rc::Failed), errors);
}

u32 CPTNDeviceAdapterWrapper::DeleteConfigOnDevice(const CollectTaskSet& tasks, CollectionErrorSet& errors) {
    CollectTaskSet online;
    CDeviceAdapterProvidedUtil::checkDeviceStatusOfCollection(tasks, errors, online);
    if (online.empty()) return rc::Ok;
    const auto function = m_delete.load();
    const u32 code = function ? function(online, errors) : failure(rc::Failed, "Failed to DeleteConfigOnDevice()!!!");
    return logged("DeleteConfigOnDevice", code, errors);
}

u32 CPTNDeviceAdapterWrapper::ModifyConfigOnDevice(const CollectTaskPtr& task, EnTaskChange change,
                                                   const TaskChangeArgument& argument) {
    CPMSLogger::writeLog({EnLogLevel::Debug},
                         DEVICE_ADAPTOR "ModifyConfigOnDevice, OperType:%d, DevID:%u, CollType:%d, TaskType:%d, "
                                        "GranularityType:%d, IndiGrpID:%u, lstPMCollection.size():%zu ",
                         static_cast<int>(change), task->ulDevID, static_cast<int>(task->enCollType),
                         static_cast<int>(task->nOperType), task->nGranularityType, task->ulIndiGroupID,
                         task->lstCollection.size());
    const auto function = m_modify.load();
    const u32 code = function ? function(task, change, argument) : u32(rc::Failed);
    CPMSLogger::writeLog({EnLogLevel::Debug}, DEVICE_ADAPTOR "ModifyConfigOnDevice, ErrorCode:%u ", code);
    return code;
}

u32 CPTNDeviceAdapterWrapper::updateCollectionStatus(bool active, const CollectTaskSet& tasks,
                                                     CollectionErrorSet& errors) {
    CPMSLogger::writeLog({EnLogLevel::Info},
                         DEVICE_ADAPTOR "updateCollectionStatus, OperType:%d, lstColTask.size():%zu ", active,
                         tasks.size());
    const auto function = m_updateStatus.load();
    return logged("updateCollectionStatus", function ? function(active, tasks, errors) : u32(rc::Failed), errors);
}
