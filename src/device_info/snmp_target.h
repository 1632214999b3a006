#pragma once

#include "common/device_records.h"
#include "snmp/target.h"

// The device at this address, with its SNMP parameters. Communities stay enciphered. Without a valid address the target
// is not valid either.
ZARVO_API SnmpTarget makeSnmpTarget(const stDevSNMPPara&, const std::string& ip);
