/*
 * Carries out the items of configuration commands on their devices and collects one outcome per
 * processed item. For each item, process() looks up the device, passes it to the MIB operator and
 * stores the outcome; failed() stores a general failure instead. The items run on several threads,
 * so both classes add to their results under a lock.
 */
#include "ipfpm_config/workers/config_processors.h"

#include "common/result_codes.h"
#include "ipfpm_config/mib/base_config_operator.h"
#include "ipfpm_config/mib/pm_enable_operator.h"
#include "pm_common/failure.h"

using std::to_string;

void CIPFPMBaseConfProcessor::process(stIPFPMBaseConfItem& item) {
    stIPFPMConfResult result{.iSeq = item.iSeq};
    stIPFPMDevInfo device;
    if (m_devices.get(item.neID, device) != rc::Ok) {
        LogProcess::Warn("CIPFPMConfigTask::ActivateParamToDevice, call function getDeviceInfo failed; Device ID " +
                         to_string(item.neID));
        result.errInfo = {.errorCode = rc::InvalidDeviceId};
    } else if (CBaseConfMibOperator::getInstance().SetBaseConfMib(device, item, result, m_scene) != rc::Ok) {
        // The returned code only decides whether this is logged. Details of the failure are in
        // `result`, which the operator was given to fill.
        LogProcess::Warn("CIPFPMConfigTask::ActivateParamToDevice, call function SetBaseConfMib failed; iSeq " +
                         to_string(item.iSeq) + ", Device ID " + to_string(item.neID));
    }
    // Reached on every path, so an unknown device also gets a result with its sequence number.
    store(std::move(result));
}

void CIPFPMBaseConfProcessor::failed(stIPFPMBaseConfItem& item) {
    store({.iSeq = item.iSeq, .errInfo = stIPFPMErrInfo{.errorCode = rc::Failed}});
}

void CIPFPMBaseConfProcessor::store(stIPFPMConfResult result) {
    // Held only while the result is added, so slow devices don't block each other.
    const std::lock_guard lock(m_lock);
    m_results.push_back(std::move(result));
}

void CPMEnableProcessor::process(stPMEnableItem& item) {
    stIPFPMDevInfo device;
    // Holds the code of the step that failed, or rc::Ok if the lookup and the operator both
    // succeeded. It is stored in either case.
    u32 code = m_devices.get(item.neID, device);
    if (code != rc::Ok)
        LogProcess::Warn(
            "CIPFPMConfigTask::ActivateParamToDeviceForPM, call function getDeviceInfo failed; Device ID " +
            to_string(item.neID));
    else if ((code = CPMEnableMibOperator::getInstance().SetPMConfMib(device, item, m_scene)) != rc::Ok)
        LogProcess::Error(code, "CPMEnableMibOperator::SetPMConfMib, Set PM configure MIB to Device failed; iSeq " +
                                    to_string(item.iSeq) + ", Device ID " + to_string(item.neID) + ", iMonitorType " +
                                    to_string(item.iMonitorType));
    store(item, code);
}

void CPMEnableProcessor::failed(stPMEnableItem& item) { store(item, rc::Failed); }

void CPMEnableProcessor::store(const stPMEnableItem& item, u32 code) {
    const std::lock_guard lock(m_lock);
    m_results.try_emplace(item.iSeq, code);
}
