#include "adapter_registry/CDeviceAdapterFactory.h"

#include "adapter_registry/CAdapterFactory.h"
#include "loggers/pms_logger.h"
#include "pm_common/devices.h"

CDeviceAdapterFactory* CDeviceAdapterFactory::getInstance() {
    static CDeviceAdapterFactory instance;
    return &instance;
}

void* CDeviceAdapterFactory::getDeviceModifyBulkTaskAdapter(EnTaskChange operation, const StAdapterIdentifier& id) {
    return CAdapterFactory::getInstance()->callAdapterInterface(id, &operation);
}

void BulkCollectorHandlerCallback(const ReportList& records) {
    std::map<u16, CDeviceUtilAdapter*> adapters; // a type without one is looked for once
    for (const ReportPtr& record : records) {
        u16 devTypeId = 0;
        if (CDeviceAdapterInterfaces::GetDevTypeIDByDevID(record->uDevID, devTypeId) != 0) {
            CPMSLogger::writeLog({EnLogLevel::Warn},
                                 "CDeviceAdapterInterfaces::GetDevTypeIDByDevID failed for device id :%u",
                                 record->uDevID);
            continue;
        }
        const auto [adapter, isNew] = adapters.try_emplace(devTypeId);
        if (isNew)
            adapter->second = static_cast<CDeviceUtilAdapter*>(CAdapterFactory::getInstance()->callAdapterInterface(
                {devTypeId, ADAPTER_INTER_FACE_TYPE::Utility, EnCollectorType::Bulk}));
        if (adapter->second && adapter->second->isNBFileMode()) adapter->second->writeNBFile(*record);
    }
}
