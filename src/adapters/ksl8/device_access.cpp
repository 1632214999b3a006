/*
 * Helpers that the parts of the adapter share when they talk to a device: they open a session,
 * build task names, look up attributes of the device type and explain a rejected SET. They keep no
 * state of their own. Work on a device runs inside withDevice, whose session lives only as long as
 * that call.
 */
#include "adapters/ksl8/device_access.h"

#include "adapter_registry/adapter_services.h"
#include "dbgate/dbgate.h"
#include "loggers/pms_logger.h"
#include "pm_common/capabilities.h"
#include "pm_common/database.h"
#include "pm_common/failure.h"
#include "snmp/pp_snmp.h"

namespace ksl8::CKSL8RouterAdapterCommonFunctions {

// Finds the device before opening a session, and runs `work` only if both succeed. The K8Device
// refers to the local session, so `work` must not keep it for later.
u32 withDevice(u32 devId, const std::function<u32(const K8Device&)>& work) {
    DevicePtr record;
    if (const u32 code = CDeviceAdapterProvidedUtil::findDevice(devId, record, true)) return code;
    int status = 0;
    PPSnmp session(status);
    if (status != 0) return failure(rc::NoSnmpSession, "Error in getting Snmp Engine SNMP++ Session Creation Failed");
    return work({session, std::move(record)});
}

std::string getTaskName(const stK8DevInfoKey& key, const std::string& uniqueNmsId, u32 realTimeId) {
    if (realTimeId != 0) return "rtp_" + std::to_string(realTimeId);
    // The name contains the collection type but not the indicator group. Groups with the same
    // type, period and template therefore share one task on the device.
    return 'n' + uniqueNmsId + "_g" + std::to_string(key.ulGranularity) + "_i" + std::to_string(key.ulCollectionType) +
           "_t" + std::to_string(key.ulTmplID);
}

u32 getQLT5400TaskType(u16 devTypeId, u32 templateId, u32& taskType) {
    taskType = 0;
    if (!CCommonDBInterface::isQLT5400DevType(devTypeId)) return rc::Ok;
    dao::CSqlSession session;
    bool isRmon = false;
    const u32 code = CCommonDBInterface::isRMONTemplate(templateId, session, isRmon);
    taskType = isRmon ? QLT5400_TASK_RMON : QLT5400_TASK_SDH;
    // A template without rows is no error: `isRmon` is still false then, so the type is
    // QLT5400_TASK_SDH and the result rc::Ok. Other codes are passed on, and the caller must not
    // use the type.
    return code == rc::NoRows ? u32{rc::Ok} : code;
}

// Looks up the attributes by device type, version, group and period. QLT5400 devices have their
// period converted first, so callers pass the ordinary one.
const structBulkDevTypeAttr* bulkAttributes(const StDeviceInfo& device, u32 indiGrpId, u32 period) {
    const bool isQLT5400 = CCommonDBInterface::isQLT5400DevType(device.usDevTypeID);
    return CBulkDevAttributeMap::getInstance()->getBulkDevTypeAttribute(
        {device.usDevTypeID, device.usDevVersionID, indiGrpId,
         isQLT5400 ? CPMSCommonFunctions::getGranualityForPTN(period) : period},
        device.strDevDetailVersion);
}

u32 getObjectTypeID(const StDeviceInfo& device, u32 indiGrpId) {
    constexpr u32 period = 15; // the rows with this period contain the object types
    const structBulkDevTypeAttr* const attributes = bulkAttributes(device, indiGrpId, period);
    if (attributes && attributes->hostObjTypeId != 0) return attributes->hostObjTypeId;
    failure(rc::Failed, "CKSL8RouterDeviceNormalTaskAdapter::getObjectTypeID Object TypeId is not present: 0");
    return 0;
}

int GetErrInfoOfBulkTaskFailed(const StDeviceInfo& device, const Pdu& refused) {
    // Positions in the PDU start at 1, but get_vb starts at 0: with 5 bindings, position 3 reads
    // get_vb(2), while 0 and 6 are rejected.
    const int position = refused.get_error_index();
    if (position < 1 || position > refused.get_vb_count()) {
        LogProcess::Info("Wrong Error Index: Greater than VB count");
        return 0;
    }
    const Vb& binding = refused.get_vb(position - 1);
    CPMSLogger::writeLog({EnLogLevel::Warn},
                         "DEV_COMMUN_ERROR: Set operation failed::Index of failed Vb is : %d, Oid of failed Vb is : "
                         "%s, Value of failed Vb is : %s, DevId:%u DevTypeID:%u SNMPVer:%d",
                         position, binding.get_printable_oid().c_str(), binding.get_printable_value().c_str(),
                         device.ulDevId, device.usDevTypeID, device.stSnmpPara.iVersion);
    return position;
}

} // namespace ksl8::CKSL8RouterAdapterCommonFunctions
