/*
 * Configures devices by SNMP SET: it switches the measured resource of a collection on or off and
 * writes the alarm thresholds of its template. handleDeviceConfiguraion() drives this: it enables
 * first, then sends the thresholds in batches, and destroys rows at former MIB indexes once the
 * last batch was accepted. The requests all end in setOnDevice(), which chooses between a direct
 * session and the channel through the NE manager, and marks a device offline when it times out. A
 * failed enabling is only logged, while a failed threshold write is returned to the caller.
 */
#include "snmp_collector/devices/CDevOperation.h"

#include "collect_core/library.h"
#include "loggers/device_info_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/snmp_requests.h"
#include "pm_common/texts.h"
#include "snmp/pp_snmp.h"
#include "snmp_collector/collections/CMonitoringCollTaskMgr.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"
#include "snmp_collector/indicators/CDataCollectionCommonFunctions.h"
#include "snmp_qx_transport/snmp_over_qx.h"

#include <algorithm>
#include <limits>
#include <mutex>

using CDataCollectionCommonFunctions::getCompleteOID;

namespace {

void failedOnDevice(u32 neId) {
    CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to set on device,Device Id : %u", neId);
}

void setResourceEnableOnDevice(const _stPMCollectionInfo& collection) {
    static std::mutex mutex; // only one collection at a time may enable a resource
    const structCollectionIndex& index = collection.oCollectionIndex;
    const std::string& formula = collection.oPMRes.strEnableFormula;
    const u32 neId = collection.oPMRes.uNeID;
    std::string oid;
    // Without a '[' the formula is one OID template, completed with the granularity and the MIB
    // index. Otherwise fillComplexOIDInfo() has to resolve it, and a nonzero code ends the attempt
    // before anything is sent.
    if (formula.find('[') == formula.npos) {
        oid = getCompleteOID(formula, index.ulGranularity, collection.oPMRes.strMibIndex);
    } else if (const u32 code = CDataCollectionCommonFunctions::fillComplexOIDInfo(
                   formula, neId, collection.oPMRes.strMibIndex, oid, index.ulIndiGroupID)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code}, "Failed to enable the resource %u", neId);
        return;
    }
    // The lock spans both the check and the SET, so two collections that share a resource can't
    // both find it disabled and both write it. It is one lock for all devices and is held while
    // the device answers.
    const std::lock_guard lock(mutex);
    if (oid.empty()) return;
    const u32 result = CDataCollectionCommonFunctions::checkIfResourceEnabled(oid, neId);
    if (result == 1) return;
    DevicePtr device;
    // A failed read gives up only if the device is also marked offline. If it still counts as
    // online, the SET is tried although the present state is unknown.
    if (CSnmpDeviceInfo::getInstance().getDevInfoByDevID(neId, device) != rc::Ok ||
        (result == rc::ReadFailed && !device->ucDevStatus))
        return failedOnDevice(neId); // it didn't respond
    // One kind of monitoring is enough for the value 1. The value 2 is written only if neither the
    // data nor the thresholds are being monitored.
    const bool active = collection.uMonitorStatus == EnCollectionStatus::Monitoring ||
                        collection.uTCAMonitorStatus == EnCollectionStatus::Monitoring;
    Pdu pdu;
    CPMSCommonFunctions::formVbAndToPdu(pdu, oid, active ? 1 : 2);
    if (CDevOperation::setOnDevice(pdu, neId) != rc::Ok) failedOnDevice(neId);
}

// The search doesn't stop at a match, so the last high threshold in template order wins: with high
// thresholds of 70 and then 90 for the same indicator, the one for 90 is returned. The pointer
// refers into the template, which the caller must keep alive.
const structTCAThresholdInfo* findHighThreshold(const _stTemplateInfo& tmpl, u32 indicatorId) { // null: it has none
    const structTCAThresholdInfo* last = nullptr;
    for (const auto& group : tmpl.lstTCAIndiGrp)
        for (const auto& indicator : group.lstIndi)
            for (const structTCAThresholdInfo& threshold : indicator.lstThreshold)
                if (indicator.ulIndicatorID == indicatorId && threshold.bIsHighOrLow) last = &threshold;
    return last;
}

// Clamps before the cast, because converting a double outside the target range is undefined. So -5
// becomes 0, 12.7 becomes 12 and 5e9 becomes 4294967295.
Gauge32 gauge(double value) {
    return {static_cast<std::uint32_t>(std::clamp(value, 0.0, double{std::numeric_limits<std::uint32_t>::max()}))};
}

bool hasThresholdsAt(const std::string& mibIndex, const _stPMCollectionInfo& collection) {
    const CollectionList ofDevice =
        CMonitoringCollTaskMgr::getInstance().getCollectionListForDev(collection.oPMRes.uNeID);
    return std::ranges::any_of(ofDevice, [&](const CollectionPtr& one) {
        return one->oCollectionIndex.enColType == EnCollectionType::Tca && one->uTCATmplID != 0 &&
               one->oCollectionIndex.ulIndiGroupID == collection.oCollectionIndex.ulIndiGroupID &&
               one->oPMRes.strMibIndex == mibIndex;
    });
}

// Removes the rows for the resource's earlier MIB indexes. They would now watch a different resource, or none.
void removeFormerThresholds(const _stPMCollectionInfo& collection, const StCollectRes& resource) {
    constexpr std::int32_t destroy = 6;
    for (const std::string& mibIndex : resource.formerIndexes) {
        // Another resource may have taken over this index. If a threshold collection of the same
        // group now sits there, the row is its own, and destroying it would remove live
        // thresholds.
        if (hasThresholdsAt(mibIndex, collection)) continue;
        for (const CollectPlan::Indicator& planned : resource.pPlan->lstSnmpIndiConf) {
            // Each indicator gets its own request. An SNMP SET succeeds or fails as a whole, so
            // one row that the device refuses doesn't keep the rows of other indicators from being
            // removed.
            Pdu pdu;
            for (const std::string& row : {planned.pInfo->strTcaRowOid1, planned.pInfo->strTcaRowOid2})
                if (!row.empty())
                    pdu += Vb(Oid(getCompleteOID(row, collection.oCollectionIndex.ulGranularity, mibIndex)), destroy);
            if (pdu.get_vb_count() == 0) continue;
            // After a timeout, each further request would have to wait as well. Other errors
            // concern just this indicator, so the loop goes on.
            if (CDevOperation::setOnDevice(pdu, collection.oPMRes.uNeID) == rc::DeviceTimeout) return;
        }
    }
}

} // namespace

bool CCommonFunction::IsSLA(u32 indiGroupId) {
    std::shared_ptr<const StIndicatorGroupInfo> group;
    // If the group can't be read, the answer is false, so callers treat it like a group without
    // such tests.
    if (const u32 code = getIndicatorGroupDetailByID(indiGroupId, group)) {
        CPMSLogger::writeLog({EnLogLevel::Error, code},
                             "call getIndicatorGroupDetailByID() Failed in CCommonFunction:IsSLA");
        return false;
    }
    return CPMSCommonFunctions::IsSLAIndicatorGroup(group->nIndiGroupType);
}

CCommonFunction::EnDeviceWrites CCommonFunction::deviceWritesOf(const _stPMCollectionInfo& collection) {
    const EnCollectionType type = collection.oCollectionIndex.enColType;
    // A pure threshold collection counts even with template id 0, a combined one only with a
    // template. Thresholds take precedence over an enabling formula, so this result doesn't mean
    // that there is nothing to enable.
    if (type == EnCollectionType::Tca || (type == EnCollectionType::DataAndTca && collection.uTCATmplID != 0))
        return EnDeviceWrites::Thresholds;
    return collection.oPMRes.strEnableFormula.empty() ? EnDeviceWrites::None : EnDeviceWrites::Enabling;
}

u32 CCommonFunction::handleDeviceConfiguraion(const _stPMCollectionInfo& collection, const StCollectRes& resource,
                                              std::atomic<bool>& active) {
    if (!collection.oPMRes.strEnableFormula.empty()) setResourceEnableOnDevice(collection);
    if (deviceWritesOf(collection) != EnDeviceWrites::Thresholds) return rc::Ok;
    TemplatePtr tmpl;
    if (const u32 code = getTemplateInfoByTmplID(collection.uTCATmplID, tmpl)) {
        CPMSLogger::writeLog({EnLogLevel::Warn}, "Failed to get the TCA Template info,Template Id : %u",
                             collection.uTCATmplID);
        return code;
    }
    if (!resource.pPlan) return rc::Ok;

    // The limit is checked before an indicator is added, and an indicator adds up to 4 bindings,
    // so a request can reach 52. With 4 each, 12 indicators give 48, which is not above the limit;
    // the 13th makes 52, and the 14th triggers the sending first. This keeps the values and rows
    // of an indicator in one request.
    constexpr int full = 48;
    const u32 neId = collection.oPMRes.uNeID;
    bool hasObjects = false; // whether the device has any for thresholds
    Pdu pdu;
    const auto send = [&] {
        const u32 code = CDevOperation::setOnDevice(pdu, neId);
        if (code != rc::Ok) failedOnDevice(neId);
        pdu.clear();
        return code;
    };
    for (const CollectPlan::Indicator& planned : resource.pPlan->lstSnmpIndiConf) {
        const StructIndicatorInfo& indicator = *planned.pInfo;
        if (indicator.strTcaValueOid1.empty() && indicator.strTcaValueOid2.empty() && indicator.strTcaRowOid1.empty() &&
            indicator.strTcaRowOid2.empty())
            continue;
        // Set before the threshold is looked up: a device with such objects counts even if the
        // template has no high threshold for them.
        hasObjects = true;
        const structTCAThresholdInfo* const threshold = findHighThreshold(*tmpl, indicator.ulIndicatorID);
        if (!threshold) continue; // lower thresholds can't be written
        if (pdu.get_vb_count() > full)
            if (const u32 code = send()) return code;
        // The type of `value` decides the SNMP type of the binding: Gauge32 for the limits, a
        // signed integer for the row status. An indicator may lack some of the four objects, and
        // those are skipped.
        const auto add = [&](const std::string& oidTemplate, auto value) {
            if (oidTemplate.empty()) return;
            const structCollectionIndex& index = collection.oCollectionIndex;
            pdu += Vb(Oid(getCompleteOID(oidTemplate, index.ulGranularity, collection.oPMRes.strMibIndex)), value);
        };
        constexpr std::int32_t createAndGo = 4;
        add(indicator.strTcaValueOid2, gauge(threshold->dClearValue));
        add(indicator.strTcaValueOid1, gauge(threshold->dTriggerValue));
        add(indicator.strTcaRowOid2, createAndGo);
        add(indicator.strTcaRowOid1, createAndGo);
    }
    // The loop sends only right before it adds more, so the request is empty here only if no
    // threshold was written at all. In that case the former rows stay as well.
    if (pdu.get_vb_count() != 0) {
        if (const u32 code = send()) return code;
        removeFormerThresholds(collection, resource);
    }
    // Reached only if no request failed, so after an error the collection stays active. A combined
    // collection stays active too, because its data must still be polled.
    if (hasObjects && collection.oCollectionIndex.enColType == EnCollectionType::Tca) active = false;
    return rc::Ok;
}

Result CDevOperation::setOnDevice(Pdu& pdu, u32 neId) {
    if (pdu.get_vb_count() == 0) {
        LogProcess::Warn("VB Count is zero");
        return rc::Ok;
    }
    DevicePtr device;
    // A device without an SNMP target of its own is acceptable only if it is reached through the
    // NE manager's channel; `pTarget` is dereferenced below on the other path.
    if (CSnmpDeviceInfo::getInstance().getDevInfoByDevID(neId, device) != rc::Ok ||
        (!device->pTarget && !CPMSCommonFunctions::isBehindNeChannel(*device))) {
        LogProcess::Warn("Failed to get the device info in CDevOperation::setOnDevice");
        return rc::NeManagerUnreachable;
    }
    // Copied for the log, since the security parameters and the SET work on `pdu` itself.
    const Pdu request = pdu;
    int status = 0;
    if (CPMSCommonFunctions::isBehindNeChannel(*device)) {
        status = SnmpOverQx(neId).set(pdu, CPMSCommonFunctions::getSnmpOverQxTarget());
    } else {
        // The constructor reports through `status` whether the session could be opened. If not,
        // the SET is skipped and the same error handling applies.
        PPSnmp session(status);
        CSnmpDeviceInfo::getInstance().handleV3Registration(*device);
        CPMSCommonFunctions::SetSecParamToPdu(device.get(), pdu, nullptr);
        if (status == 0) status = session.set(pdu, *device->pTarget);
    }
    if (status == 0) return rc::Ok;
    // Only a timeout marks the device offline. One that rejects the values has answered and is
    // still reachable.
    if (status == snmp::Timeout) CSnmpDeviceInfo::getInstance().setDevStatus(neId, false);
    const u32 code = CPMSCommonFunctions::getSNMPErrorCode(status);
    if (code == rc::SnmpFailed) return code;
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "DEV_COMMUN_ERROR:Set operation failed in CDevOperation::setOnDevice, the reason is %s",
                         getErrorMsg(code).c_str());
    CDeviceInfoLogger::logDeviceOperInfo(device.get(), {request}, static_cast<unsigned long>(status),
                                         EnLogLevel::Error);
    return code;
}
