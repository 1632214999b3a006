/*
 * Tells the data manager process that a device has new resources, by sending it the device's ID,
 * type and version. CPWBulkDataParserY1731History calls it at most once for each saveDataToDB,
 * after the resources are registered.
 */
#include "adapter_registry/CDeviceInfoMgr.h"
#include "adapters/pw/history_parser.h"
#include "messages/commands.h"
#include "messages/qpmsreschange.h"
#include "pm_common/messages.h"
#include "tracelog/tracelog.h"

namespace pw {

Result sendAutoInstaneNotificationToPMS(u32 devId) {
    DevicePtr device;
    const std::string id = std::to_string(devId);
    // The type and version come from this record, so without it nothing is sent and the lookup's
    // code is returned. The parser logs a failure from here, but its own result doesn't depend on
    // it.
    if (const u32 code = CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device)) {
        LogProcess::Warn("[y1731]>> Failed to get device info for the device..,DeviceID is : " + id);
        return code;
    }
    qPMSResChange::QAsnPMSDevInfoRpt report;
    report.devId = devId;
    report.devTypeId = device->usDevTypeID;
    report.devVerTypeId = device->usDevVersionID;
    report.strDevVersion = device->strDevVersion;
    report.roleID = 0;
    const StReceiverIdentity dataManager{.cmdCode = cmd::ReportDevices, .procId = 3010, .taskMgrId = 5};
    const StSenderIdentity self{
        .procId = ZarvoGetProcId(), .procHandle = ZarvoGetProcHandle(), .deskId = ZarvoGetDeskId(), .taskMgrId = 1};
    if (CPMSCommonFunctions::sendExternalReqMsg(report, dataManager, self) != 0) {
        LogProcess::Warn("[y1731]>>> Failed to send create Auto Instance notification to PMSDm for device :" + id);
        return rc::Failed;
    }
    LogProcess::Info("[y1731]>>> Successfully sent Auto Instance notification to PMSDm for device " + id);
    return rc::Ok;
}

} // namespace pw
