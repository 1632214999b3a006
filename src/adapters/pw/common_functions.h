#pragma once

#include "zarvo_sdk/types.h"

#include <string>

namespace pw::CPWAdapterCommonFunctions {

std::string getDeviceNameByDevid(u32 devId); // empty: unknown
std::string getDevIPbyDeviceId(u32 devId);   // the same

// The service's name for its task on a device: "n10123_g15_y1731_0". The number comes from the device's address, or is
// its id if it has no address.
std::string getTaskName(u32 devId, u32 period, bool isEVPN);

} // namespace pw::CPWAdapterCommonFunctions
