#pragma once

#include "adapters/ksl8/records.h"

#include <functional>

class PPSnmp;
class Pdu;
struct structBulkDevTypeAttr;

namespace ksl8 {
struct K8Device { // a device during a request
    PPSnmp& session;
    DevicePtr record;
};
} // namespace ksl8

namespace ksl8::CKSL8RouterAdapterCommonFunctions {

// Returns the result of `work`, or the reason why the device can't be queried.
u32 withDevice(u32 devId, const std::function<u32(const K8Device&)>& work);

// "n123_g15_i691_t0", or for a real-time session "rtp_42".
std::string getTaskName(const stK8DevInfoKey&, const std::string& uniqueNmsId, u32 realTimeId);
// 7: RMON, 6: any other; 0: the device has no task types. Fails if the database is unavailable.
u32 getQLT5400TaskType(u16 devTypeId, u32 templateId, u32& taskType);
// The attributes of its device type for a group and period; null: there are none.
const structBulkDevTypeAttr* bulkAttributes(const StDeviceInfo&, u32 indiGrpId, u32 period);
u32 getObjectTypeID(const StDeviceInfo&, u32 indiGrpId); // for the group's resources on the device; 0: none
// Logs which binding of a SET was rejected, and returns its position, starting at 1; 0: the device didn't report it.
int GetErrInfoOfBulkTaskFailed(const StDeviceInfo&, const Pdu& refused);

} // namespace ksl8::CKSL8RouterAdapterCommonFunctions
