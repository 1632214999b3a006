#pragma once

#include "zarvo_sdk/types.h"

#include <string>

namespace pw::CPWAdapterCommonFunctions {

std::string getDeviceNameByDevid(u32 devId); // empty: not known
std::string getDevIPbyDeviceId(u32 devId);   // likewise

// What the service calls its task on a device: "n10123_g15_y1731_0", by the device's address, or by its id where it has
// none.
std::string getTaskName(u32 devId, u32 period, bool isEVPN);

} // namespace pw::CPWAdapterCommonFunctions
