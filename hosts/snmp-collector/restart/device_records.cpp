/*
 * Looks up the collector's record of a device by its id.
 */
#include "devices_told.h"
#include "snmp_collector/devices/CSnmpDeviceInfo.h"

DevicePtr recordOf(u32 devId) {
    DevicePtr device;
    CSnmpDeviceInfo::getInstance().getDevInfoByDevID(devId, device, true);
    return device;
}
