/*
 * Returns the device manager's record, or the pointer as first made.
 */
#include "adapter_registry/CDeviceInfoMgr.h"
#include "devices_told.h"

DevicePtr recordOf(u32 devId) {
    DevicePtr device;
    CDeviceInfoMgr::getInstance()->getDeviceInfo(devId, device);
    return device;
}
