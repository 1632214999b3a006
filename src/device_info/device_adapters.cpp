#include "device_info/device_adapters.h"

#include "device_info/lookups.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/qdevcharacterop.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/failure.h"

#include <cstdlib>
#include <set>

using namespace std::chrono_literals;
using namespace qdevcharacterop;

namespace {

constexpr u32 kVirtualCluster = 1490;

// Returns the devices that can manage one of the types. A device occurs once for each type that it can manage.
std::list<u32> matchVirtualClusterManageCapability(const std::list<u32>& clusters, const std::set<u32>& typeIds) {
    QAsnVCManageCapabilityReq request;
    for (const u32 devId : clusters) request.lstDevID.push_back(devId);
    CAsnInfoLogger::logAsnInfo(request, 0, EnLogLevel::Warn);
    NEP::CAsnNECmd command;
    NEP::CNEPHelper::New_MultiNECmdImpl(command, cmd::GetManageCapability, request, request.lstDevID, 60s);
    if (!command.Send()) LogProcess::Warn("Fail to send cmd");

    std::list<u32> matching;
    unsigned long code = 0;
    for (QAsnVCManageCapabilityRsp answer; command.Receive(code, answer);) {
        CAsnInfoLogger::logAsnInfo(answer, code, EnLogLevel::Warn);
        if (code != 0) failure(u32(code), "QAsnVCManageCapabilityRsp response failed");
        if (answer.result.errList && !answer.result.errList->empty())
            LogProcess::Warn("QAsnVCManageCapabilityRsp from NE Mgr return QAsnErrInfoList, and it is not empty!");
        for (const QAsnVCManageCapability& capability : answer.lstDevCap) {
            for (const auto& attribute : capability.poExAttrList.valueOrDefault())
                if (attribute.name.text() == "MCDevTypeID" &&
                    typeIds.contains(static_cast<u32>(std::strtol(attribute.value.text().c_str(), nullptr, 10))))
                    matching.push_back(capability.iDevID.asUnsigned());
            if (matching.empty())
                LogProcess::Warn("can not match VirtualCluster's ManageCapability for VirtualCluste.");
        }
    }
    return matching;
}

} // namespace

int CVirtualClusterDeviceAdapter::matchManageCapability(std::list<StructDevTypeInfo>& types, std::list<u32>& devIds) {
    types.push_back({.ulDeviceTypeID = kVirtualCluster,
                     .strDevCategory = "ZOD",
                     .strDeviceTypeName = "VirtualCluster",
                     .strDeviceTypeVersion = "-1"});
    std::list<u32> clusters;
    if (PMSGetDevIDByDevTypeID(kVirtualCluster, clusters) != 0) {
        LogProcess::Debug("CVirtualClusterDeviceAdapter get list of VirtualCluster device failed!");
        return 0;
    }
    if (clusters.empty()) {
        LogProcess::Debug("CVirtualClusterDeviceAdapter can not get anyone VirtualCluster device");
        return 0;
    }
    std::set<u32> typeIds;
    for (const StructDevTypeInfo& type : types) typeIds.insert(type.ulDeviceTypeID);
    devIds.splice(devIds.end(), matchVirtualClusterManageCapability(clusters, typeIds));
    return 0;
}
