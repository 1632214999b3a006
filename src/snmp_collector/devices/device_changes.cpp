// Reads what notifications from inventory and topology say about devices that are already loaded.
#include "collect_core/devices/changed_resources.h"
#include "loggers/pms_logger.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

namespace {

constexpr int kDevice = 1;

} // namespace

// Entries are judged one by one: a rejected entry is logged and the loop goes on, so one bad
// resource does not stop the others. A device id of 0 skips the entry without a log line.
void CSnmpDeviceInfo::updateDevAttrInfo(const AsnResIfModifyResAttrReqSeqOf& notification, std::list<u32>& changed) {
    for (const AsnResourceTab& resource : notification) {
        if (resource.iResMainType != kDevice)
            LogProcess::Warn("Not device update request , ignored");
        else if (!resource.aResAttrTab)
            LogProcess::Warn("Invalid input received");
        else if (const u32 devId = deviceOf(resource.aResDN))
            modifyDeviceInfoByDevIdAndDevTypeId(devId, static_cast<u16>(resource.iResSubType),
                                                versionOf(resource.aResAttrTab).value_or(""), changed);
    }
}

// The request has a single resource, so the first failed check ends the call. Main type and
// subtype are optional and are tested before they are dereferenced. The main type is compared
// before the subtype is tested, so another kind of resource is logged as such even if it has no
// subtype.
void CSnmpDeviceInfo::updateDevInfo(const AsnResourceReq& request, std::list<u32>& changed) {
    const AsnDistinguishedResource& resource = request.res;
    if (!resource.maintype) return LogProcess::Warn("Invalid input received");
    if (*resource.maintype != kDevice) return LogProcess::Warn("Not device update request , ignored");
    if (!resource.subtype) return LogProcess::Warn("Invalid input received");
    if (const u32 devId = deviceOf(resource.resDN))
        modifyDeviceInfoByDevIdAndDevTypeId(devId, static_cast<u16>(*resource.subtype),
                                            versionOf(request.attrList).value_or(""), changed);
}
