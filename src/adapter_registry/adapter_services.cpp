#include "adapter_registry/adapter_services.h"

#include "adapter_registry/CDeviceInfoMgr.h"
#include "collect_core/collections/abnormal_collections.h"
#include "loggers/pms_logger.h"
#include "pm_common/failure.h"
#include "pm_common/messages.h"
#include "pm_common/snmp_requests.h"
#include "snmp/target.h"

refl::CDateTime CColFrameProvidedUtil::getCollectPeriodStdTime(const refl::CDateTime& time, int periodMinutes) {
    const int minute = time.As_tm().tm_min;
    const std::chrono::milliseconds withinMinute(time.msecs() % 60'000);
    return time - withinMinute - std::chrono::minutes(periodMinutes > 0 ? minute % periodMinutes : minute);
}

u32 CDeviceAdapterProvidedUtil::findDevice(u32 devId, DevicePtr& device, bool usesNeChannel) {
    CDeviceInfoMgr& devices = *CDeviceInfoMgr::getInstance();
    if (const u32 code = devices.getDeviceInfo(devId, device))
        return failure(code, "Failed to get device information for DevID = " + std::to_string(devId));
    const bool isContacted = !usesNeChannel || !CPMSCommonFunctions::isBehindNeChannel(*device);
    if (device->stSnmpPara.iVersion == version3 && isContacted) devices.handleSNMPV3DeviceRegistration(*device);
    return rc::Ok;
}

u32 CDeviceAdapterProvidedUtil::sendMsgToNeMgr(const AsnType& request, AsnTarget response, u32 cmdCode, CProcID to,
                                               std::chrono::seconds timeout) {
    std::string body;
    if (!AsnEncode(request, body)) return failure(rc::EncodeFailed, "Encode Failed, ASN Define: pReqAsnType.");
    CmdMSG message(cmdCode, to, std::move(body));
    message.header.srcProcId = 3010; // the managers see the PM server as the sender, but the answer comes here
    std::unique_ptr<CmdMSG> answer;
    CPMSCommunicator& communicator = *CPMSCommunicator::getInstance();
    // If it didn't respond recently, it gets the request, but isn't waited for.
    if (!communicator.askNeighbour(message, answer, timeout) && !communicator.sendAsyncMsg(message))
        return failure(rc::SendFailed, "Failed to send sync msg out.");
    if (!answer) return failure(rc::SendFailed, "Msg received from is NULL.");
    if (!AsnDecode(response, answer->body))
        return failure(rc::DecodeFailed, "Decode Failed, ASN Define: pRspAsnType !!!");
    return rc::Ok;
}

namespace {

// Polls the device, unless it didn't respond to a poll that has just ended. Commands for a device run one after
// another, so if it is silent, those that are waiting would otherwise block all threads for commands.
bool isOnline(u32 devId) {
    using Clock = std::chrono::steady_clock;
    static std::mutex lock;
    static auto& silent = *new std::map<u32, Clock::time_point>; // the end of the last poll without a response
    {
        const std::lock_guard guard(lock);
        const auto poll = silent.find(devId);
        if (poll != silent.end() && Clock::now() - poll->second < std::chrono::seconds(1)) return false;
    }
    if (CDeviceInfoMgr::getInstance()->getDevConnStatus(devId, true)) return true;
    const std::lock_guard guard(lock);
    silent[devId] = Clock::now();
    return false;
}

} // namespace

bool CDeviceAdapterProvidedUtil::isReachable(u32 devId) {
    if (isOnline(devId)) return true;
    CDeviceInfoMgr& devices = *CDeviceInfoMgr::getInstance();
    DevicePtr device;
    return devices.getDeviceInfo(devId, device) == rc::Ok && device->bIsProxyCollector;
}

void CDeviceAdapterProvidedUtil::checkDeviceStatusOfCollection(const CollectTaskSet& tasks, CollectionErrorSet& errors,
                                                               CollectTaskSet& online) {
    std::map<u32, bool> reachable;
    AbnormalCollections abnormal;
    for (const CollectTaskPtr& task : tasks) {
        if (task->lstCollection.empty()) continue;
        const auto [status, isNew] = reachable.try_emplace(task->ulDevID);
        if (isNew) status->second = isReachable(task->ulDevID);
        if (status->second) {
            online.insert(task);
            continue;
        }
        for (const CollectionPtr& collection : task->lstCollection) {
            errors.insert({collection->oCollectionIndex, rc::DeviceOffline});
            abnormal.add(*collection, EnAbnormal::DeviceFailed, rc::DeviceOffline);
        }
        CPMSLogger::writeLog({EnLogLevel::Debug}, "Dev:%u is not online.", task->ulDevID);
    }
}
