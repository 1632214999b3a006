#include "adapter_registry/northbound_report.h"

#include "data_store/config/indicator_groups.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "pm_common/nbi_format.h"

CNBIDataHandle NorthboundLabels::setDataHandle(const StCollectionReport& report) {
    CNBIDataHandle data;
    data.collectionTime = data.fileTime = report.varMonitorTime;
    data.groupId = report.uIndiGroupID;
    data.granularity = report.uGranularity;
    data.deviceId = static_cast<int>(report.uDevID);
    data.nameTagText = std::to_string(data.deviceId) + "_" + std::to_string(data.granularity);
    Cache<u32, StIndicatorGroupInfo>::Ptr group;
    const u32 code = m_groups.get(data.groupId, group, [&](StIndicatorGroupInfo& read) {
        return getIndiGroupInfoByIndiGroupID(data.groupId, read);
    });
    if (code == rc::Ok) {
        data.headText = group->strGroupText1;
        data.headSuffix = group->strGroupText3;
    } else {
        failure(code,
                "Reading Indicator Group Info from DB failed! Indicator Group ID = " + std::to_string(data.groupId));
    }
    if (CDeviceAdapterInterfaces::GetDevNameByDevID(report.uDevID, data.deviceName) != 0)
        LogProcess::Warn("Failed to get device information DevID = " + std::to_string(report.uDevID));
    data.titleLine = "DeviceID,DeviceName,ResourceID,ResourceName,CollectionTime,GranularityPeriod";
    for (const StReportIndicator& indicator : report.lstIndicator)
        data.titleLine += "," + std::to_string(indicator.ulIndicatorID);
    data.titleLine += '\n';
    return data;
}

void appendLabels(std::string& row, const CNBIDataHandle& data, const StReportResource& resource,
                  std::string_view time) {
    row.append(std::to_string(data.deviceId));
    for (const std::string* const name : {&data.deviceName, &resource.strResID, &resource.strResName}) {
        row += ',';
        appendQuoted(row, *name);
    }
    row.append(",").append(time).append(",").append(std::to_string(data.granularity));
}
