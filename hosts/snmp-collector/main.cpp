#include "../common/run_service.h"
#include "snmp_collector/SnmpCollAppMgr.h"

int main(int argc, char** argv) { return runService(Bootstrap, StopService, argc, argv); }
