/*
 * Creates and deletes the tasks on a device that collections need. For a collection task it finds
 * out whether the indicator group is for EVPN and whether the device is in PM mode, and then lets
 * m_tasks do the work. Tasks that fail are removed from the caller's set, and their collections
 * get error codes. Group types, the mode and a time-out are remembered between calls. The mode is
 * stored without a device ID, so one object must serve one device only.
 */
#include "adapters/pw/task_requests.h"

#include "adapters/pw/oam_tasks.h"
#include "bulk_engine/operations/adapter_calls.h"
#include "device_info/polling/device_mgmt.h"
#include "loggers/asn_info_logger.h"
#include "messages/commands.h"
#include "messages/qip8021agop.h"
#include "ne_gateway/ne_gateway.h"
#include "pm_common/failure.h"

#include <algorithm>

namespace pw {

namespace {

constexpr int kPMMode = 1, kNPMMode = 2;

void ConvertErrorCollecionToIndex(const CollectionList& collections, u32 code, CollectionErrorSet& errors) {
    for (const CollectionPtr& collection : collections) errors.insert({collection->oCollectionIndex, code});
}

// Only the first collection gets the reason, because the engine uses the last code that a collection has.
void addErrors(const stCollectionTask& task, u32 code, CollectionErrorSet& errors) {
    // A copy, so that removing the first collection leaves the task's own list whole.
    CollectionList others = task.lstCollection;
    if (others.empty()) return;
    // "No such name" is an error here.
    errors.insert({others.front()->oCollectionIndex, code == kOnlyWarns ? u32{rc::DeviceRefused} : code});
    others.pop_front();
    ConvertErrorCollecionToIndex(others, rc::DeviceRefused, errors);
}

} // namespace

u32 CPWDeviceNormalTaskAdapter::askIfEVPN(u32 indiGrpId, bool& answer) {
    if (const auto known = m_groups.find(indiGrpId); known != m_groups.end()) {
        answer = known->second;
        return rc::Ok;
    }
    const u32 code = CPWDBInterface::GetTestPathTypeByIndiGrpID(indiGrpId, answer);
    // Failures aren't kept, so the next task of the group asks the database again.
    if (code == rc::Ok) m_groups[indiGrpId] = answer;
    return code;
}

bool CPWDeviceNormalTaskAdapter::isInPMMode(u32 devId, bool isForEVPN) {
    // The device's mode is asked for just once, even if that fails. m_isInPMMode then stays empty,
    // and the assumption below is made anew in each call.
    if (!std::exchange(m_isModeRead, true)) {
        int mode = kNPMMode;
        if (CPMSnmpDeviceMgmt::getInstance()->GetPmModeByQcmd(devId, mode) == rc::Ok) m_isInPMMode = mode != kNPMMode;
    }
    // If the NE manager is unavailable, a device that has a task is assumed to be in PM mode.
    return m_isInPMMode.value_or(!m_tasks.getDeviceTaskName({devId, isForEVPN}).empty());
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
    // A request can be answered and still be refused, so the result in the response counts too.
    if (code == rc::Ok) code = response.oResult.result.asUnsigned();
    CAsnInfoLogger::logAsnOperInfo(request, response, code, EnLogLevel::Warn);
    if (code != rc::Ok) return failure(code, "Enable PM mode failed. Devid is:" + std::to_string(devId));
    // Set only after success; prepare() then doesn't switch the mode again for later groups.
    m_isInPMMode = true;
    LogProcess::Warn("The device " + std::to_string(devId) + " was enable PM mode success");
    m_tasks.createMissingTasks(devId);
    return rc::Ok;
}

u32 CPWDeviceNormalTaskAdapter::prepare(const stCollectionTask& task, CollectionErrorSet& errors) {
    bool isForEVPN = false;
    if (const u32 code = askIfEVPN(task.ulIndiGroupID, isForEVPN)) return code;
    if (!isInPMMode(task.ulDevID, isForEVPN)) {
        if (!isForEVPN) return rc::Ok; // its files are fetched from its own server
        // The mode isn't switched if the task's first collection already exists. The collections
        // get errors, but the result is Ok, so the task stays in the caller's set.
        if (CPWOAMTaskMgr::GetCollectionTask(task)) {
            addErrors(task, rc::EvpnNotInNewMode, errors);
            return rc::Ok;
        }
        if (const u32 code = enablePMMode(task.ulDevID)) return code;
    }
    if (m_isSilent) return rc::DeviceTimeout; // it is only waited for once, not for each group
    const u32 code = m_tasks.createTaskOnDevice(task, isForEVPN);
    // After a time-out, the check above ends later calls early. It follows the mode check, so
    // groups that need no task on the device still succeed.
    m_isSilent = code == rc::DeviceTimeout;
    return code;
}

u32 CPWDeviceNormalTaskAdapter::handleAddMOsRequest(CollectTaskSet& tasks, CollectionErrorSet& errors) {
    // The first one determines how often the device measures.
    std::vector<CollectTaskPtr> shortestFirst(tasks.begin(), tasks.end());
    std::ranges::sort(shortestFirst, {}, [](const CollectTaskPtr& task) { return task->ulGranularity; });
    u32 result = rc::Ok;
    for (const CollectTaskPtr& task : shortestFirst) {
        const u32 code = prepare(*task, errors);
        if (code == rc::Ok) continue;
        // The result is the code of the last failure. The loop runs over a copy, so the task can
        // be erased from the set here.
        addErrors(*task, result = code, errors);
        tasks.erase(task);
    }
    return result;
}

u32 CPWDeviceNormalTaskAdapter::handleDeleteMOsRequest(CollectTaskSet& tasks, CollectionErrorSet& errors) {
    u32 result = rc::Ok;
    for (auto next = tasks.begin(); next != tasks.end();) {
        // The iterator moves on first, because erasing the entry would make it invalid.
        const auto entry = next++;
        const stCollectionTask& task = **entry;
        bool isForEVPN = false;
        u32 code = askIfEVPN(task.ulIndiGroupID, isForEVPN);
        if (code == rc::Ok) code = m_tasks.deleteTaskOnDevice(task, isForEVPN, isInPMMode(task.ulDevID, isForEVPN));
        if (code == rc::Ok) continue;
        // Unlike when adding, each collection of the task gets the real code.
        ConvertErrorCollecionToIndex(task.lstCollection, result = code, errors);
        tasks.erase(entry);
    }
    return result;
}

} // namespace pw
