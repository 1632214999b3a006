#include "snmp_collector/SnmpCollAppMgr.h"

std::atomic<u32> g_nSnmpColProcHandle = ~0u;
std::atomic<bool> g_isRemoteCollector = false;
