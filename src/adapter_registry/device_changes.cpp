// Reads what notifications say about devices that are already loaded.
#include "adapter_registry/CDeviceInfoMgr.h"
#include "collect_core/devices/changed_resources.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"

u32 CDeviceInfoMgr::updateDevInfo(const AsnResourceReq& request, std::list<u32>& changed) {
    constexpr int kDevice = 1;
    const AsnDistinguishedResource& resource = request.res;
    if (!resource.maintype || !resource.subtype)
        return failure(rc::Failed, "oAsnDistinguishedResource.maintype or oAsnDistinguishedResource.subtype "
                                   "received from TDT is null");
    const u32 devId = *resource.maintype == kDevice ? deviceOf(resource.resDN) : 0;
    if (devId == 0) return failure(rc::Failed, "update not for device!");
    return modifyDeviceInfoByDevIdAndDevTypeId(devId, static_cast<u16>(*resource.subtype),
                                               versionOf(request.attrList).value_or(""), changed);
}

void CDeviceInfoMgr::updateDevName(const AsnNodeAttr& node) {
    const std::string name = node.strLabel ? node.strLabel->text() : "";
    if (name.empty()) return LogProcess::Warn("Empty NE Name, ignored");
    const u32 devId = deviceOf(node.strNodeID);
    if (devId == 0) return;
    if (const RecordPtr record = find(devId))
        record->change([&](StDeviceInfo& device) { device.strDeviceName = name; });
    else
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Device not present in PMS!:%u", devId);
}
