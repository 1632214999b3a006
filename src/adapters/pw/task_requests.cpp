#include "adapters/pw/task_requests.h"

#include "adapters/pw/oam_tasks.h"
#include "device_info/polling/device_mgmt.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/qip8021agop.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/failure.h"

namespace pw {

namespace {

constexpr int kPMMode = 1, kNPMMode = 2;

void ConvertErrorCollecionToIndex(const CollectionList& collections, u32 code, CollectionErrorSet& errors) {
    for (const CollectionPtr& collection : collections) errors.insert({collection->oCollectionIndex, code});
}

// The first collection tells why, too.
void addErrors(const stCollectionTask& task, u32 code, CollectionErrorSet& errors) {
    if (!task.lstCollection.empty()) errors.insert({task.lstCollection.front()->oCollectionIndex, code});
    ConvertErrorCollecionToIndex(task.lstCollection, rc::DeviceRefused, errors);
}

} // namespace

bool CPWDeviceNormalTaskAdapter::isEVPN(u32 indiGrpId) {
    const auto [group, isNew] = m_groups.try_emplace(indiGrpId, false);
    if (isNew) group->second = CPWDBInterface::GetTestPathTypeByIndiGrpID(indiGrpId);
    return group->second;
}

bool CPWDeviceNormalTaskAdapter::isInPMMode(u32 devId) {
    const auto [known, isNew] = m_modes.try_emplace(devId, false);
    if (isNew) {
        int mode = kNPMMode;
        CPMSnmpDeviceMgmt::getInstance()->GetPmModeByQcmd(devId, mode);
        known->second = mode != kNPMMode;
    }
    return known->second;
}

u32 CPWDeviceNormalTaskAdapter::enablePMMode(u32 devId) {
    LogProcess::Info("Entering opreation current device is N-PM mode, indicatorGrp is EVPN, starting enable PM mode.");
    qip8021agop::QAsnModifyEthOamGlobalInfoReq request;
    auto& ne = request.lstOamGlobalInfos.Append();
    ne.neID = devId;
    ne.iPmModeEnable = kPMMode;
    ne.poOperMask.getOrCreate() = 1;
    qip8021agop::QAsnModifyEthOamGlobalInfoRsp response;
    u32 code = NEP::AskNE(devId, cmd::ModifyEthOamInfo, request, response, std::chrono::seconds(60));
    if (code == rc::Ok) code = response.oResult.result.asUnsigned();
    CAsnInfoLogger::logAsnOperInfo(request, response, code, EnLogLevel::Warn);
    if (code != rc::Ok) return failure(code, "Enable PM mode failed. Devid is:" + std::to_string(devId));
    m_modes[devId] = true;
    LogProcess::Warn("The device " + std::to_string(devId) + " was enable PM mode success");
    m_tasks.createMissingTasks(devId);
    return rc::Ok;
}

// Waits for a silent device once, not for each group.
u32 CPWDeviceNormalTaskAdapter::createTask(const stCollectionTask& task, bool isEVPN) {
    if (m_silent.contains(task.ulDevID)) return rc::DeviceTimeout;
    const u32 code = m_tasks.createTaskOnDevice(task, isEVPN);
    if (code == rc::DeviceTimeout) m_silent.insert(task.ulDevID);
    return code;
}

u32 CPWDeviceNormalTaskAdapter::handleAddMOsRequest(CollectTaskSet& tasks, CollectionErrorSet& errors) {
    u32 result = rc::Ok;
    for (auto next = tasks.begin(); next != tasks.end();) {
        const auto entry = next++;
        const stCollectionTask& task = **entry;
        const bool isForEVPN = isEVPN(task.ulIndiGroupID), isOff = !isInPMMode(task.ulDevID);
        if (isOff && !isForEVPN) continue; // its files are fetched
        u32 code = rc::Ok;
        if (isOff && CPWOAMTaskMgr::GetCollectionTask(task)) {
            addErrors(task, rc::EvpnNotInNewMode, errors);
            continue;
        }
        if (isOff) code = enablePMMode(task.ulDevID);
        if (code == rc::Ok) code = result = createTask(task, isForEVPN);
        if (code == rc::Ok) continue;
        addErrors(task, code, errors);
        tasks.erase(entry);
    }
    return result;
}

u32 CPWDeviceNormalTaskAdapter::handleDeleteMOsRequest(CollectTaskSet& tasks, CollectionErrorSet& errors) {
    u32 result = rc::Ok;
    for (auto next = tasks.begin(); next != tasks.end();) {
        const auto entry = next++;
        const stCollectionTask& task = **entry;
        result = m_tasks.deleteTaskOnDevice(task, isEVPN(task.ulIndiGroupID), isInPMMode(task.ulDevID));
        if (result == rc::Ok) continue;
        ConvertErrorCollecionToIndex(task.lstCollection, result, errors);
        tasks.erase(entry);
    }
    return result;
}

} // namespace pw
