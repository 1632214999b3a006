#include "device_info/device_batches.h"
#include "device_info/local/local_lookups.h"
#include "messages/commands.h"
#include "messages/qinventoryne.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/devices.h"
#include "pm_common/failure.h"
#include "zarvo_sdk/node.h"

#include <unordered_set>

using namespace std::chrono_literals;

namespace {

stDevProperty propertyOf(const qinventoryne::QAsnNEInfo& ne) {
    stDevProperty property;
    property.iDevID = ne.neID.asUnsigned();
    property.iDevTypeID = static_cast<u16>(ne.neType);
    property.strDevName = ne.name.text();
    property.strDevDetailVersion = ne.version.valueOrDefault().text();
    property.strDevIPAddr = ne.address.valueOrDefault().text(); // not requested, but some managers return it
    if (property.strDevIPAddr.empty())
        CDeviceAdapterInterfaces::GetDevIPByDevID(property.iDevID, property.strDevIPAddr);
    return property;
}

u32 askNeManagers(qcommon::QAsnNEIDList batch, std::list<stDevProperty>& properties) {
    LogProcess::Warn("Send TE_Q_CMD_GET_NE msg,count: " + std::to_string(batch.size()));
    qinventoryne::QAsnGetNEInfoReq request;
    request.neList = std::move(batch);
    auto& wanted = request.attrTemplate.getOrCreate();
    wanted.name.getOrCreate();
    wanted.version.getOrCreate();

    NEP::CAsnNECmd command;
    NEP::CNEPHelper::New_MultiNECmdImpl(command, cmd::TE_Q_CMD_GET_NE, request, request.neList, 60s);
    const auto unreachable = [](unsigned long code) -> u32 {
        failure(u32(code), "GetCheckRightErrString CAsnNECmd::Send failed ");
        return rc::NeManagerUnreachable;
    };
    if (!command.Send()) return unreachable(rc::SendFailed);
    unsigned long code = 0;
    for (qinventoryne::QAsnGetNEInfoRsp answer; command.Receive(code, answer);) {
        if (code != 0) return unreachable(code);
        if (answer.result.result != 0)
            return failure(answer.result.result.asUnsigned(), "oQAsnGetNEInfoRsp returned failed ");
        for (const auto& ne : answer.neInfoList) properties.push_back(propertyOf(ne));
    }
    return rc::Ok;
}

} // namespace

u32 CGrxCommonInterfaces::getDevProperty(const std::list<u32>& devIds, std::list<stDevProperty>& properties) {
    CDeviceAdapterInterfaces::GetDevProperty(devIds, properties);
    std::unordered_set<u32> known;
    for (const stDevProperty& property : properties) known.insert(property.iDevID);
    std::list<u32> missing = devIds;
    missing.remove_if([&](u32 devId) { return known.contains(devId); });
    if (!missing.empty()) {
        LogProcess::Debug("Need to fetch the detail info of ONE from nemgr.");
        const u32 code = inBatches(missing, kNeManagerBatch,
                                   [&](auto batch) { return askNeManagers(std::move(batch), properties); });
        if (code != rc::Ok) return code;
    }
    if (!properties.empty()) return rc::Ok;
    return failure(rc::NoDeviceProperty, "Could not get device property.");
}

u32 CGrxCommonInterfaces::getOTNDeviceInfoFromTopoDB(u32 devId, structDeviceInfo& info) {
    if (!ns_zarvosdk_wrap::IsCloudNode()) return rc::NoDeviceProperty;
    std::list<stDevProperty> properties;
    if (const u32 code = getDevProperty({devId}, properties)) return code;
    const stDevProperty& property = properties.back();
    info.usDevTypeID = property.iDevTypeID;
    info.nDevVersionID = property.iDevVersion;
    info.strDevDetailVersion = property.strDevDetailVersion;
    info.strDeviceName = property.strDevName;
    info.strDeviceIpAddress = property.strDevIPAddr;
    return rc::Ok;
}
