#pragma once

#include "common/device_records.h"
#include "snmp/target.h"

// Creates the target for this address, with the device's SNMP parameters. Communities remain encrypted. If the address
// is invalid, so is the target.
ZARVO_API SnmpTarget makeSnmpTarget(const stDevSNMPPara&, const std::string& ip);
