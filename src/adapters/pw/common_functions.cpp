#include "adapters/pw/common_functions.h"

#include "adapters/bulk_statistics/statistics_tables.h"
#include "device_info/lookups.h"

namespace pw::CPWAdapterCommonFunctions {

std::string getDeviceNameByDevid(u32 devId) {
    std::string name;
    if (devId != 0 && PMSGetDevName(devId, name) != rc::Ok)
        LogProcess::Warn("Failed to get Device Name foe DevId:" + std::to_string(devId));
    return name;
}

std::string getDevIPbyDeviceId(u32 devId) {
    std::string address;
    if (devId == 0 || PMSGetDevIPByDevID(devId, address) == rc::Ok) return address;
    LogProcess::Warn("Failed to get Device IP for DevId:" + std::to_string(devId));
    return {};
}

std::string getTaskName(u32 devId, u32 period, bool isEVPN) {
    std::string device = getDevIPbyDeviceId(devId);
    bulk_statistics::removeDots(device);
    if (device.empty()) device = std::to_string(static_cast<int>(devId));
    return "n" + device + "_g" + std::to_string(period) + (isEVPN ? "_i10000" : "") + "_y1731_0";
}

} // namespace pw::CPWAdapterCommonFunctions
